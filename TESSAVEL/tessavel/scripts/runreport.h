#pragma once

#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <vector>

// What a run couldn't do. It is told when all is over, since nobody may be there before.
class RunReport {
public:
    // In a run on folders: where it looks for pictures, whose turn it is, and how many there were left when
    // the run ended early.
    std::filesystem::path folder;
    std::filesystem::path picture;
    std::size_t picturesLeft = 0;

    void addFailure(const std::wstring& reason);
    void addWritten(const std::filesystem::path& file);  // that the next picture may be written over

    std::wstring text() const;  // for the user; nothing when all went well

    struct Failure {
        std::wstring reason;
        std::wstring sameReason;                      // without the picture's own name
        std::vector<std::filesystem::path> pictures;  // that it concerns, from the folder on

        std::wstring text() const;
    };
    const std::vector<Failure>& failures() const { return failures_; }

private:
    std::vector<Failure> failures_;
    std::map<std::filesystem::path, std::filesystem::path> writtenFor;  // each file's first picture
    std::set<std::filesystem::path> writtenAgain;                       // for others
};
