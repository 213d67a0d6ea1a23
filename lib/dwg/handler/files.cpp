/*
 * Opens a drawing into a fresh database and saves it as DXF. openDrawing first drops what belonged
 * to the previous drawing and then tries to read the file, at first refusing damage and then
 * leaving damaged parts out. Meanwhile a Meter turns the part read into steps for a target that
 * wants them. A DrawingError is caught and handed back as text.
 */
#include "dwg/database/database.h"
#include "dwg/dwghandler.h"
#include "dwg/dwgtarget.h"

namespace Zuv {
namespace {

// Tells a target in steps how far reading is.
class Meter {
public:
    // When the target wants no progress, null is kept in its place and the other methods do
    // nothing.
    explicit Meter(DWGTarget* itsTarget)
        : target(itsTarget && itsTarget->reportsProgress() ? itsTarget : nullptr) {
        if (!target) return;
        target->startProgress({});
        target->setProgressLimit(Steps);
    }
    void show(double part) {
        // Only the missing steps are sent: show(0.25) brings the count to 250, and a smaller part
        // after that adds none.
        for (; target && done < int(part * Steps); ++done) target->meterProgress();
    }
    void end() {
        if (target) target->stopProgress();
    }

private:
    static constexpr int Steps = 1000;
    DWGTarget* const target;
    int done = 0;
};

}  // namespace

bool DWGHandler::openDrawing(const std::filesystem::path& file, std::wstring& error) {
    error.clear();
    current = nullptr;
    database.reset();
    // These are keyed by object ids, which mean something else in another drawing.
    visitedBlocks.clear();
    imagePaths.clear();
    for (const auto damage : {DrawingDatabase::Damage::Refused, DrawingDatabase::Damage::LeftOut}) try {
            auto opened = std::make_unique<DrawingDatabase>();
            Meter meter(target);
            opened->read(file, damage, [&](double part) { meter.show(part); });
            meter.end();
            // Taken over only after a complete read, so a failed attempt leaves no half-filled
            // database.
            database = std::move(opened);
            // After a second attempt, error still says why the first one failed.
            return true;
        } catch (const DrawingError& reason) {
            // The same reason from both attempts is told once; different ones stand on lines of
            // their own.
            if (error == reason.wideWhat()) continue;
            if (!error.empty()) error += L'\n';
            error += reason.wideWhat();
        }
    return false;
}

int DWGHandler::damagedRecords() const { return database ? database->damaged : 0; }

void DWGHandler::saveDrawing(const std::filesystem::path&, std::wstring& error) {
    if (database) error = L"DWG drawings can’t be written. Save it as DXF.";
}

void DWGHandler::saveDrawingDXF(const std::filesystem::path& file, bool binary, std::wstring& error) {
    if (!database) return;
    error.clear();
    try {
        database->saveDxf(file, binary);
    } catch (const DrawingError& reason) {
        error = reason.wideWhat();
    }
}

}  // namespace Zuv
