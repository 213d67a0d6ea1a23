/*
 * Chooses the reader for a model file by its extension. One table holds the kinds, and the
 * questions about a file and the reading itself all go through kindOf, so they agree on what a
 * model is. Readers report to a MemoryWatch, which passes progress on to the caller's reporter and
 * stops the reading when memory runs short.
 */
#include "zuvtarve/modelfiles.h"

#include <algorithm>
#include <new>

#include "zuvcore/clock.h"
#include "zuvcore/memory.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"
#include "zuvtarve/3ds/read3ds.h"
#include "zuvtarve/errors.h"
#include "zuvtarve/fbx/readfbx.h"
#include "zuvtarve/sketchup/readskp.h"
#include "zuvtarve/thf/readthf.h"

namespace Zuv {
namespace {

using File = const std::filesystem::path&;
using Options = const ModelFileOptions&;

// Read without a lock, so it has to be set before other threads ask about files.
DrawingReader readDrawing = nullptr;

Handle<SmoothModel> ReadDrawing(File file, Options o, Reporter& r) {
    return readDrawing(file, r, o.dxfSmoothing, o.facetLoops, false, o.leftOut);
}

struct Kind {
    const wchar_t* extension;
    bool canBeRead;  // else the reader says why not
    Handle<SmoothModel> (*read)(File, Options, Reporter&);
};
constexpr Kind kinds[] = {
    {L"thf", true, [](File file, Options o, Reporter& r) { return ReadModelThf(file, o.thfSmoothing, r); }},
    {L"3ds", true,
     [](File file, Options o, Reporter& r) {
         return ReadModel3ds(file, r, o.ignoreMaterialGroups, o.leftOut);
     }},
    {L"fbx", true, [](File file, Options o, Reporter& r) { return ReadModelFbx(file, r, o.leftOut); }},
    {L"dxf", true, ReadDrawing},
    {L"dwg", false, ReadDrawing},
    {L"skp", false,
     [](File file, Options o, Reporter& r) {
         return ReadModelSkp(file, o.modelName, {.smoothing = o.skpSmoothing}, r);
     }},
};

const Kind* kindOf(File file) {
    const std::wstring extension = ToLower(TextFromPath(file.extension()));
    const auto* found = std::ranges::find_if(kinds, [&](const Kind& kind) {
        // The dot is tested first: without an extension the text is empty, and substr(1) would
        // throw.
        return extension.substr(0, 1) == L"." && extension.substr(1) == kind.extension;
    });
    // Until a reader for drawings is installed, dxf and dwg count as unknown, like any other
    // extension.
    if (found == std::end(kinds) || (!readDrawing && found->read == ReadDrawing)) return nullptr;
    return found;
}

// A small file can repeat its contents without end. The system would rather end the program, with all that is
// open in it, than refuse it memory: this does so in time.
class MemoryWatch final : public Reporter {
public:
    explicit MemoryWatch(Reporter& itsReporter) : reporter(itsReporter) {}

    bool progress(int steps, int step, double fraction) override {
        // Asking the system at each step would be slow, so it looks at most every 0.1 seconds; the
        // first call always does. A reader that reports no progress isn't watched.
        if (const double now = CurrentTimeSeconds(); now >= nextLook) {
            constexpr double between = 0.1;
            nextLook = now + between;
            if (ReadSystemMemory().available < toLeave) throw std::bad_alloc();
        }
        return reporter.progress(steps, step, fraction);
    }

private:
    Reporter& reporter;
    // Fixed when reading starts, so what the reader takes doesn't shift the limit.
    const std::uint64_t toLeave = MemoryToLeave(ReadSystemMemory());
    double nextLook = 0;
};

}  // namespace

void InstallDrawingReader(DrawingReader reader) { readDrawing = reader; }

bool IsModelFile(File file) {
    const Kind* kind = kindOf(file);
    return kind && kind->canBeRead;
}

bool IsNamedAsModel(File file) { return kindOf(file); }

Handle<SmoothModel> ReadModelFile(File file, Options options, Reporter& reporter) {
    const Kind* kind = kindOf(file);
    if (!kind) throw BadFile(0, L"No model", file);
    // Lives only for this call: a reader mustn't keep the reporter it is given.
    MemoryWatch watch(reporter);
    return kind->read(file, options, watch);
}

}  // namespace Zuv
