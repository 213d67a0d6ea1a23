/*
 * Moves a tool's list of mark images between the settings store and memory. The values of each
 * mark lie under keys that end in its number, counted from 0, and the first number that can't be
 * loaded ends the list. LoadMarks takes over images it already had, reads new ones at once when
 * the store has a style, and otherwise leaves them unread until ReadUnreadMarks is called.
 * SaveMarks numbers without gaps, since a gap would cut off the marks behind it.
 */
#include "tvlmain/brush/marklist.h"

#include <algorithm>
#include <utility>

#include "tvlmain/brush/brushimage.h"
#include "tvlmain/styles/settingsstore.h"
#include "zuvcore/rounding.h"

namespace {

std::wstring numbered(const wchar_t* key, int number) { return key + std::to_wstring(number); }

// A hook of this value counts as missing, and its mark is refused.
constexpr double NoHook = 4294967295.0;

TextureKind kindFor(const MultiMarkSettings& mark) {
    return mark.forceAlpha ? TextureKind::SingleMask : TextureKind::AsStored;
}

bool readImageAgain(MultiMarkSettings& mark) { return ReadMarkAgain(mark, kindFor(mark)); }

// False when there is none of this number, or a broken one.
bool loadMark(const SettingsStore& store, const std::wstring& tool, MarksOf kind, int number,
              MultiMarkSettings& mark) {
    const auto whole = [&](const wchar_t* key, int missing) {
        return store.getInt(tool, numbered(key, number), missing);
    };
    const auto real = [&](const wchar_t* key, double missing) {
        return store.getDouble(tool, numbered(key, number), missing);
    };
    mark.filename = store.getPath(tool, numbered(L"MultiFilename", number), {});
    // The values for missing keys are meant to fail the test below: a size of -1 is under 1, and
    // 1000 degrees are over 360.
    const int size = whole(L"MultiSize", -1), degrees = whole(L"MultiAngle", 1000);
    const double modelSize = real(L"MultiModelSize", -1);
    const bool isSized = kind == MarksOf::SurfaceStamp ? modelSize > 0 : size >= 1;
    if (mark.filename.empty() || !isSized || degrees > 360) return false;
    const double missingHook = kind == MarksOf::Painter ? NoHook : 0;
    mark.hookX = real(L"MultiHookX", missingHook);
    mark.hookY = real(L"MultiHookY", missingHook);
    if (mark.hookX == NoHook || mark.hookY == NoHook) return false;

    mark.angle = Zuv::Angle::fromDegrees(degrees);
    // Only a surface stamp can get here with a smaller size, and then keeps the default.
    if (size >= 1)
        mark.size = std::min(size, LargestMark);  // those that go by the document are worked out anew
    if (modelSize > 0) mark.modelSize = modelSize;
    mark.docPercent = std::clamp(real(L"MultiDocPercent", 0), 0.0, 100.0);
    mark.aspect = real(L"MultiDocRasterAspect", 1);
    // SaveMarks doesn't write this key for the painter, whose marks normally get the 1.
    mark.forceAlpha = whole(L"MultiForceAlpha", 1);
    return true;
}

// Leaves the rest of the mark as it was stored.
void readImage(MultiMarkSettings& mark, bool quiet) {
    // LoadMarkImage also moves the hook to the middle, so it works on a copy from which only the
    // file and image are taken.
    MultiMarkSettings loaded = mark;
    if (!LoadMarkImage(loaded, mark.filename, quiet)) return;
    mark.filename = loaded.filename;
    mark.image = loaded.image;
}

}  // namespace

void LoadMarks(const SettingsStore& store, const std::wstring& tool, MarksOf kind,
               std::vector<MultiMarkSettings>& marks) {
    const std::vector<MultiMarkSettings> before = std::exchange(marks, {});
    // The list's length is the next number to load. The mark is reset each time, or values that
    // loadMark leaves alone would come from the mark before.
    for (MultiMarkSettings mark;
         int(marks.size()) < MostMarks && loadMark(store, tool, kind, int(marks.size()), mark); mark = {}) {
        // forceAlpha must agree too, because it decides which kind of texture is made from the
        // file.
        const auto known = std::ranges::find_if(before, [&](const MultiMarkSettings& old) {
            return old.image && old.filename == mark.filename && old.forceAlpha == mark.forceAlpha;
        });
        if (known != before.end()) {
            mark.image = known->image;
            readImageAgain(mark);
        } else if (store.hasStyle()) {
            readImage(mark, true);
        } else {
            mark.isUnread = true;
        }
        marks.push_back(mark);
    }
}

void ReadUnreadMarks(std::vector<MultiMarkSettings>& marks) {
    // The flag is cleared before reading, so a file that fails is not tried again on the next
    // call.
    for (MultiMarkSettings& mark : marks)
        if (std::exchange(mark.isUnread, false)) readImage(mark, false);
}

bool ReadMarkImagesAgain(std::vector<MultiMarkSettings>& marks) {
    // Counting visits all marks, where a search would stop at the first new image and leave the
    // others old.
    return std::ranges::count_if(marks, readImageAgain) > 0;
}

void SaveMarks(const SettingsStore& store, const std::wstring& tool, MarksOf kind,
               const std::vector<MultiMarkSettings>& marks) {
    // Counts only the marks written, so skipped ones leave no gap.
    int i = 0;
    for (const MultiMarkSettings& mark : marks) {
        if (mark.filename.empty()) continue;  // it would end the list
        store.putPath(tool, numbered(L"MultiFilename", i), mark.filename);
        // loadMark refuses a painter's or flat stamp's mark whose size is under 1.
        store.putInt(tool, numbered(L"MultiSize", i), std::max(mark.size, 1));
        store.putInt(tool, numbered(L"MultiAngle", i), Zuv::RoundToPixel(mark.angle.degrees()));
        store.putDouble(tool, numbered(L"MultiHookX", i), mark.hookX);
        store.putDouble(tool, numbered(L"MultiHookY", i), mark.hookY);
        store.putDouble(tool, numbered(L"MultiDocPercent", i), mark.docPercent);
        store.putDouble(tool, numbered(L"MultiDocRasterAspect", i), mark.aspect);
        if (kind != MarksOf::Painter) {
            store.putDouble(tool, numbered(L"MultiModelSize", i), mark.modelSize);
            store.putInt(tool, numbered(L"MultiForceAlpha", i), mark.forceAlpha);
        }
        ++i;
    }
    store.putPath(tool, numbered(L"MultiFilename", i), {});  // ends a longer list that was there before
}

bool LoadMarkImage(MultiMarkSettings& mark, const std::wstring& path, bool quiet) {
    const auto file = Zuv::MakeHandle<RasterImport>(ImportPurpose::Mark, !quiet);
    if (path.empty() || !file->load(path)) return false;
    const Zuv::Handle<RasterTexture> image = file->makeTexture(kindFor(mark));
    if (!image) return false;
    mark.filename = file->path();
    mark.image = image;
    // An image 101 pixels wide gets its hook at 50.5.
    mark.hookX = image->width() / 2.0;
    mark.hookY = image->height() / 2.0;
    return true;
}
