/*
 * Reads numbered texts into a table. load takes in a whole file and hands it to parse, which gets
 * each entry from a Scanner: quoted number, equals sign, quoted text, semicolon. The Scanner eats
 * from the front of a view, so the contents must outlive it. A wrong entry ends the reading, while
 * a number that comes twice is only noted.
 */
#include "platform/texts.h"

#include <charconv>
#include <optional>
#include <set>
#include <utility>

#include "platform/files.h"
#include "zuvcore/widestring.h"

namespace Platform {

namespace {

class Scanner {
public:
    explicit Scanner(std::string_view text) : rest_(text), whole_(text) {}

    int line() const {
        int line = 1;
        for (const char c : whole_.substr(0, whole_.size() - rest_.size())) line += c == '\n';
        return line;
    }

    // Blanks and comments. False for a comment without an end.
    bool skipGaps() {
        for (;;) {
            const auto text = rest_.find_first_not_of(" \t\r\n");
            // With nothing but blanks left, find gives npos, and min turns that into the whole
            // rest.
            rest_.remove_prefix(std::min(text, rest_.size()));
            std::string_view end;
            if (rest_.starts_with("/*"))
                end = "*/";
            else if (rest_.starts_with("//"))
                end = "\n";
            else
                return true;
            const auto at = rest_.find(end, 2);
            if (at == rest_.npos && end != "\n") return false;
            rest_.remove_prefix(at == rest_.npos ? rest_.size() : at + end.size());
        }
    }

    bool atEnd() const { return rest_.empty(); }

    bool take(char c) {
        if (!skipGaps() || !rest_.starts_with(c)) return false;
        rest_.remove_prefix(1);
        return true;
    }

    std::optional<std::string> quoted() {
        if (!take('"')) return {};
        std::string text;
        while (!rest_.empty()) {
            char c = rest_.front();
            rest_.remove_prefix(1);
            if (c == '"') return text;
            if (c == '\\') {
                // At the end of the contents x stands in, as it is no escape, and the text is
                // refused. Both strings have the same order: n is at index 2, as is the line
                // break.
                const auto escape = std::string_view("\"\\nt").find(rest_.empty() ? 'x' : rest_.front());
                if (escape == std::string_view::npos) return {};
                c = "\"\\\n\t"[escape];
                rest_.remove_prefix(1);
            }
            text += c;
        }
        return {};
    }

private:
    std::string_view rest_, whole_;
};

std::optional<std::uint32_t> number(const std::string& key) {
    std::uint32_t value = 0;
    const char* end = key.data() + key.size();
    const auto read = std::from_chars(key.data(), end, value);
    // Refuses an empty key, "12a", where reading stops early, and 4294967296, which is too large.
    if (read.ec != std::errc() || read.ptr != end) return {};
    return value;
}

}  // namespace

Status TextTable::load(const std::filesystem::path& file) {
    std::string contents;
    if (const Status error = readFile(file, contents)) return error;
    return parse(contents);
}

Status TextTable::parse(std::string_view contents) {
    errorLine_ = 0;
    std::set<std::uint32_t> seen;
    for (Scanner scanner(contents);;) {
        // A comment without an end makes skipGaps false, so the entry below fails and is reported.
        if (scanner.skipGaps() && scanner.atEnd()) break;
        const auto key = scanner.quoted();
        const auto id = key ? number(*key) : std::nullopt;
        const auto text = id && scanner.take('=') ? scanner.quoted() : std::nullopt;
        if (!text || !scanner.take(';')) {
            errorLine_ = scanner.line();
            break;
        }
        // seen starts empty with each parse, so replacing a text from an earlier one is no error.
        // The first double number sets the line, but a wrong entry after it takes its place.
        if (!seen.insert(*id).second && !errorLine_) errorLine_ = scanner.line();
        texts_[*id] = Zuv::Utf8ToWide(*text);
    }
    return errorLine_ ? DamagedContents : NoError;
}

const std::wstring* TextTable::find(std::uint32_t number) const {
    const auto found = texts_.find(number);
    return found == texts_.end() ? nullptr : &found->second;
}

}  // namespace Platform
