/*
 * Reads a model file behind a progress window and tells the user what went wrong or was left out.
 * A file whose name is not that of a model is turned away before any reading. Errors are caught in
 * read and come back as text, so that the alerts appear after the wait cursor and the progress
 * reporter are gone.
 */
#include "tarvek/document/openmodel.h"

#include <new>

#include "platform/files.h"
#include "tarvek/app/viewerpreferences.h"
#include "tarvek/worker/macprogress.h"
#include "toolkit/alerts.h"
#include "toolkit/cursors.h"
#include "zuvcore/errors.h"
#include "zuvcore/messages.h"
#include "zuvtarve/modelfiles.h"

namespace {

Zuv::ModelFileOptions chosenOptions() {
    const ViewerPreferences& chosen = Preferences();
    return {.thfSmoothing = Zuv::Angle::fromDegrees(chosen.thfSmoothing),
            .dxfSmoothing = Zuv::Angle::fromDegrees(chosen.dxfSmoothing),
            .skpSmoothing = Zuv::Angle::fromDegrees(chosen.skpSmoothing),
            .ignoreMaterialGroups = chosen.ignoreMaterialGroups,
            .facetLoops = chosen.facetLoops,
            .modelName = Zuv::MessageText(21254)};
}

Zuv::Handle<Zuv::SmoothModel> read(const std::filesystem::path& file, std::wstring& problem,
                                   Zuv::LeftOut& leftOut) {
    const WaitCursor busy;
    const auto reporter = Zuv::MakeHandle<MacProgress>(
        Zuv::FormatWideString(Zuv::MessageText(7003), Platform::displayName(file)), std::wstring());
    try {
        Zuv::ModelFileOptions options = chosenOptions();
        // Points to the caller's object, which outlives the reading and is asked for its text
        // afterwards.
        options.leftOut = &leftOut;
        return Zuv::ReadModelFile(file, options, *reporter);
    } catch (const Zuv::Reporter::Abandoned&) {
    } catch (const Zuv::ZuvError& error) {
        problem = error.wideWhat();
    } catch (const std::bad_alloc&) {
        problem = Zuv::MessageText(21004);
    }
    // Reached after each of the caught failures; what tells them apart is whether the problem has
    // text.
    return {};
}

}  // namespace

Zuv::Handle<Zuv::SmoothModel> OpenModelFile(const std::filesystem::path& file) {
    const std::wstring name = Platform::displayName(file);
    if (!Zuv::IsNamedAsModel(file)) {
        AlertText(Zuv::FormatWideString(Zuv::MessageText(21002), name), {}, AlertKind::Caution);
        return {};
    }
    std::wstring problem;
    Zuv::LeftOut leftOut;
    auto model = read(file, problem, leftOut);
    if (!problem.empty())
        AlertText(Zuv::FormatWideString(Zuv::MessageText(21001), name), problem, AlertKind::Caution);
    // What was left out matters only if there is a model; otherwise the alert about the failure
    // has said enough.
    if (const std::wstring missing = leftOut.text(); model && !missing.empty())
        AlertText(Zuv::FormatWideString(Zuv::MessageText(16002), name), missing, AlertKind::Note);
    return model;
}
