#include "tessavel/scripts/scriptfile.h"

#include "platform/files.h"
#include "tessavel/scripts/scriptcommands.h"
#include "toolkit/progress.h"
#include "zuvcore/errors.h"
#include "zuvcore/textfile.h"

namespace {

constexpr std::size_t LongestLine = 500;  // a longer one is no script
constexpr const wchar_t *Blanks = L" \t", *Quotes = L"\"'";

}  // namespace

void SplitScriptLine(ScriptState& state, const std::wstring& line) {
    state.words.clear();
    for (std::size_t at = 0; (at = line.find_first_not_of(Blanks, at)) != line.npos;) {
        const bool isQuoted = (line[at] == L'"' || line[at] == L'\'') && at + 1 < line.size();
        if (isQuoted) ++at;
        const std::size_t end = std::min(line.find_first_of(isQuoted ? Quotes : Blanks, at), line.size());
        state.words.push_back(line.substr(at, end - at));
        at = end + isQuoted;
    }
}

void RunScriptFile(ScriptState& state, const std::filesystem::path& script) {
    ClearUserCancel();
    try {
        Zuv::TextReader reader = Zuv::TextReader::open(Platform::textFromPath(script));
        const std::filesystem::path folder = std::filesystem::absolute(script).parent_path();
        std::wstring line;
        while (!state.stop && reader.readLine(line) && line.size() <= LongestLine) {
            SplitScriptLine(state, line);
            const ScriptStep step = DoScriptCommand(state.words, folder);
            state.stop = step == ScriptStep::StopsAll || UserCancelled();
            if (step != ScriptStep::Done) return;
        }
    } catch (const Zuv::ZuvError&) {
        // Others go on.
    }
}
