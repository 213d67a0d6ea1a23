/*
 * Sets the C library's locale for the whole process and makes texts for people in the user's own.
 * The process's locale changes only through setUpLocale. Separator and dates use a locale object
 * that is opened for the one call and freed again, so number formatting elsewhere keeps its point.
 */
#include "platform/locale.h"

#include <langinfo.h>
#include <sys/stat.h>

#include <clocale>
#include <cstring>
#include <ctime>
#include <fstream>

#include "zuvcore/reachable.h"
#include "zuvcore/widestring.h"

namespace Platform {

namespace {

// In UTF-8, whatever encoding the user's locale names: any other would lose the characters it lacks.
void sortAsUser() {
    const char* const own = std::setlocale(LC_COLLATE, "");
    // Copied because the next setlocale may overwrite the text behind the pointer. It is null when
    // the locale that the environment names isn't installed.
    std::string name = own ? own : "C";
    if (std::setlocale(LC_CTYPE, name.c_str()) && std::strcmp(nl_langinfo(CODESET), "UTF-8") == 0) return;
    // "de_DE.ISO-8859-1" and "de_DE@euro" both become "de_DE.UTF-8"; a name without either sign is
    // kept whole.
    name = name.substr(0, name.find_first_of(".@")) + ".UTF-8";
    if (!std::setlocale(LC_COLLATE, name.c_str())) std::setlocale(LC_COLLATE, "C.UTF-8");
}

}  // namespace

void setUpLocale() {
    // Has to come first: it leaves LC_CTYPE at the user's locale, which the next line replaces.
    sortAsUser();
    std::setlocale(LC_CTYPE, "C.UTF-8");
    std::setlocale(LC_NUMERIC, "C");
}

wchar_t decimalSeparator() {
    const locale_t user = newlocale(LC_NUMERIC_MASK | LC_CTYPE_MASK, "", nullptr);
    if (!user) return L'.';
    const std::wstring separator = Zuv::Utf8ToWide(nl_langinfo_l(RADIXCHAR, user));
    freelocale(user);
    return separator.size() == 1 ? separator[0] : L'.';
}

namespace {

std::wstring dateText(std::time_t date, const char* format, const char* plainFormat) {
    std::tm parts = {};
    if (!localtime_r(&date, &parts)) return {};
    const locale_t user = newlocale(LC_TIME_MASK | LC_CTYPE_MASK, "", nullptr);
    char text[200];
    // Gives 0 when the text doesn't fit, and the result is then empty.
    const std::size_t length = user ? strftime_l(text, sizeof text, format, &parts, user)
                                    : std::strftime(text, sizeof text, plainFormat, &parts);
    if (user) freelocale(user);
    return Zuv::Utf8ToWide({text, length});
}

}  // namespace

std::wstring modificationDateText(const std::filesystem::path& file) {
    struct stat about = {};
    const bool isThere = Zuv::IsReachable(file) && stat(file.c_str(), &about) == 0;
    return isThere ? dateText(about.st_mtime, "%x %R", "%F %R") : std::wstring();
}

std::wstring presentDateText() { return dateText(std::time(nullptr), "%x %X", "%F %T"); }

std::wstring systemName() {
    std::ifstream file("/etc/os-release");
    const std::string key = "PRETTY_NAME=";
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(key)) continue;
        line.erase(0, key.size());
        // Only a pair of quotes is taken off; escapes within the value stay as they are.
        if (line.size() >= 2 && line.front() == '"' && line.back() == '"')
            line = line.substr(1, line.size() - 2);
        return Zuv::Utf8ToWide(line);
    }
    return {};
}

}  // namespace Platform
