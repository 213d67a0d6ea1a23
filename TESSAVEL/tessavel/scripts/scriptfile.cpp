/*
 * Runs one script from its file. RunScriptFile reads a line at a time and hands it to doLine,
 * which splits it into state.words and lets DoScriptCommand act on them. A LineFailed is noted and
 * the next line follows; another ZuvError leaves the loop and so ends the script. The ScriptState
 * belongs to the caller, so that stop, report and unsaved carry over to the next script that gets
 * it.
 */
#include "tessavel/scripts/scriptfile.h"

#include <algorithm>

#include "platform/files.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/scripts/alertsnoted.h"
#include "tessavel/scripts/scriptcommands.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/cancellablework.h"
#include "toolkit/opendialogs.h"
#include "toolkit/progress.h"
#include "zuvcore/errors.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/textfile.h"

namespace {

constexpr std::uint32_t FailedAtLine = 90062, LineTooLong = 90063;
constexpr std::size_t LongestLine = 500;  // a longer one is no script
constexpr const wchar_t* Blanks = L" \t";

// An error that only this line suffers from is noted; others end the script.
void doLine(ScriptState& state, const std::wstring& line, const std::filesystem::path& folder,
            const std::function<void(const std::wstring&)>& note) {
    // Thrown outside the try, and no LineFailed, so it ends the script: 500 characters pass, 501
    // don't.
    if (line.size() > LongestLine) throw Zuv::ZuvError(Zuv::MessageText(LineTooLong));
    SplitScriptLine(state, line);
    try {
        DoScriptCommand(state, folder);
    } catch (const LineFailed& failure) {
        note(failure.wideWhat());
    }
}

}  // namespace

ScriptState::ScriptState() : unsaved(TheApp().documents()) { forgetSaved(); }

// The constructor puts in the open documents and this only takes out, so a picture that a script
// changes after its removal doesn't come back in.
void ScriptState::forgetSaved() {
    std::erase_if(unsaved, [](const auto& document) {
        const auto isAsked = [](const Zuv::Handle<VumoView>& view) { return HasSheet(view->window()); };
        return !document->isModified() && std::ranges::none_of(document->views(), isAsked);
    });
}

void SplitScriptLine(ScriptState& state, const std::wstring& line) {
    state.words.clear();
    for (std::size_t at = 0; (at = line.find_first_not_of(Blanks, at)) != line.npos;) {
        const bool isQuoted = (line[at] == L'"' || line[at] == L'\'') && at + 1 < line.size();
        if (isQuoted) ++at;
        // Without a closing quote find gives npos, and the word runs to the end of the line.
        const std::size_t end =
            std::min(isQuoted ? line.find(line[at - 1], at) : line.find_first_of(Blanks, at), line.size());
        state.words.push_back(line.substr(at, end - at));
        // Steps over the closing quote, so "a b"c makes two words. After an unclosed one, at is
        // size() + 1, where find_first_not_of finds nothing more.
        at = end + isQuoted;
    }
}

void RunScriptFile(ScriptState& state, const std::filesystem::path& script) {
    const CancellableWork work;
    int number = 0;  // 0 until it is open
    const auto note = [&](const std::wstring& reason) {
        const std::wstring name = Platform::displayName(script);
        state.report.addFailure(
            number ? Zuv::FormatWideString(Zuv::MessageText(FailedAtLine), name, number, reason)
                   : name + L": " + reason);
    };
    const AlertsNoted alerts(note);
    try {
        Zuv::TextReader reader = Zuv::TextReader::open(Zuv::TextFromPath(script));
        const std::filesystem::path folder = std::filesystem::absolute(script).parent_path();
        std::wstring line;
        while (!state.stop && reader.readLine(line)) {
            ++number;
            state.forgetSaved();
            doLine(state, line, folder, note);
            state.stop |= UserCancelled();
        }
    } catch (const Zuv::ZuvError& error) {
        // The error has skipped the check in the loop. Once the user has cancelled, it isn't noted
        // as a failure.
        state.stop |= UserCancelled();
        if (!state.stop) note(error.wideWhat());
    }
}
