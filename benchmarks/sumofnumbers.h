#pragma once

#include <charconv>
#include <filesystem>
#include <fstream>
#include <string>

// The plain way to read a text file: all its numbers, one after the other.
inline double SumOfNumbers(const std::filesystem::path& path) {
    std::string text(std::filesystem::file_size(path), ' ');
    std::ifstream(path, std::ios::binary).read(text.data(), static_cast<std::streamsize>(text.size()));
    double sum = 0, number = 0;
    for (const char *at = text.data(), *end = at + text.size(); at != end;) {
        const char* const stop = std::from_chars(at, end, number).ptr;
        if (stop == at) {
            ++at;
        } else {
            sum += number;
            at = stop;
        }
    }
    return sum;
}
