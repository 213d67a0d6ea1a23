/*
 * Fills a dialog with what a document knows about itself and writes the user's edits back. load()
 * copies the document into the controls, and apply() stores just the values that differ and calls
 * KeepNewProperties() if there were any. The resolution takes a path of its own: it is kept in
 * pixels per metre, and the two resolution fields are views of it that showResolution() rewrites.
 */
#include "tessavel/properties/fileproperties.h"

#include <utility>

#include "toolkit/filenameview.h"
#include "toolkit/numbertext.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

constexpr std::uint32_t SizeInPixels = 33301, Megabytes = 33302;
constexpr std::uint32_t NotCompressed = 11004, CompressedByLzw = 11005, CompressionUnknown = 11006;
constexpr int NoCompression = 1, Lzw = 5;  // TIFF codes
constexpr double MetresPerInch = 0.0254;
// One and 10000 pixels per inch, expressed in pixels per metre: about 39.4 and 393701.
constexpr double LeastShown = 1 / MetresPerInch, MostShown = 10000 / MetresPerInch;

std::wstring inMegabytes(std::uintmax_t bytes) {
    return Zuv::FormatWideString(Zuv::MessageText(Megabytes), NumberToText(double(bytes) / (1 << 20), 1));
}

std::wstring sizeOf(const std::wstring& path) {
    const std::filesystem::path file = Zuv::PathFromText(path);
    std::error_code error;
    const std::uintmax_t bytes = Zuv::IsThere(file) ? std::filesystem::file_size(file, error) : 0;
    // An empty text stands for a missing file, an empty one and one whose size can't be read. In
    // the last case file_size() returns the largest number, so the error has to be asked as well.
    return bytes == 0 || error ? std::wstring() : inMegabytes(bytes);
}

std::uint32_t nameOfCompression(int code) {
    return code == Lzw ? CompressedByLzw : code == NoCompression ? NotCompressed : CompressionUnknown;
}

}  // namespace

// The comma makes RegisterFilenameView() run before the base class gets the name of the window; in
// the body it would come after that.
FileProperties::FileProperties(MacVumoDocument& about, Window sheetParent)
    : DocumentDialog((RegisterFilenameView(), "FileProperties"), about, sheetParent) {
    const std::pair<int, AnyControl*> controls[] = {
        {1, &file},      {2, &artist},    {3, &description}, {4, &copyright},
        {5, &size},      {6, &memory},    {7, &perInch},     {8, &resolutionUnit},
        {9, &scale},     {10, &unit},     {11, &fileSize},   {12, &fileCompression},
        {13, &software}, {14, &computer}, {15, &compresses}, {23, &perCentimetre}};
    for (const auto& [id, control] : controls) control->attach(window, id);
    load();
}

void FileProperties::load() {
    const VumoDocument& d = *document;
    file.setPath(d.filePath);
    artist.setText(d.texts.artist);
    description.setText(d.texts.description);
    copyright.setText(d.texts.copyright);
    size.setText(Zuv::FormatWideString(Zuv::MessageText(SizeInPixels), d.width(), d.height()));
    memory.setText(inMegabytes(document->memoryUse()));
    fileSize.setText(sizeOf(d.filePath));
    fileCompression.setText(Zuv::MessageText(nameOfCompression(d.fileCompression)));
    software.setText(d.texts.software);
    computer.setText(d.texts.hostComputer);
    // This is a different field from the compression of the file that is shown above, and the one
    // that apply() changes.
    compresses.setChecked(d.compression == Lzw);
    scale.setValue(d.camera.lengthScale);
    unit.setValue(d.camera.lengthUnit);
    resolution = d.xResolution;
    showResolution();
}

void FileProperties::showResolution() {
    const bool byInch = resolutionUnit.getValue() != 2;
    perInch.setVisible(byInch);
    perCentimetre.setVisible(!byInch);
    const bool canShow = resolution > LeastShown && resolution < MostShown;
    // What shows is rounded, but resolution is not: 11800 per metre shows as 300 per inch and is
    // stored as 11800 if nobody types. A resolution out of range shows as 1 and is likewise kept.
    perInch.setValue(canShow ? Zuv::RoundToPixel(resolution * MetresPerInch) : 1);
    perCentimetre.setValue(canShow ? resolution / 100 : 1);
}

void FileProperties::takeResolution(double pixelsPerMetre) {
    if (pixelsPerMetre > 1 && pixelsPerMetre < 5e7) resolution = pixelsPerMetre;
    // Also after a refusal, so that a typed 0 gives way to the last good value.
    showResolution();
}

Status FileProperties::handleEvent(HandlerCall& call, const Event& event) {
    if (!event.is(KindOf(ProgramEvent::ControlUpdated))) return DocumentDialog::handleEvent(call, event);
    const AnyControl* changed = event.valueOr(ProgramParams::Control, nullptr);
    if (changed == &perInch) takeResolution(perInch.getValue() / MetresPerInch);
    if (changed == &perCentimetre) takeResolution(perCentimetre.getValue() * 100);
    if (changed == &resolutionUnit) showResolution();
    return NoError;
}

void FileProperties::apply() {
    VumoDocument& d = *document;
    bool changes = false;
    const auto store = [&](auto& stored, const auto& value) {
        if (stored == value) return;
        stored = value;
        changes = true;
    };
    // Compared after the same narrowing to float as when stored, or a rounding difference would
    // count as a change. When the two directions differ, agreeing gives both the horizontal one.
    if (float(resolution) != d.xResolution || float(resolution) != d.yResolution) {
        d.xResolution = d.yResolution = float(resolution);
        changes = true;
    }
    store(d.camera.lengthUnit, unit.getValue());
    // A scale of 0 or less is passed over, and the document keeps its own.
    if (scale.getValue() > 0) store(d.camera.lengthScale, scale.getValue());
    store(d.texts.artist, artist.getText());
    store(d.texts.description, description.getText());
    store(d.texts.copyright, copyright.getText());
    // Compares the tick, not the code. A document with a compression that is neither of the two
    // keeps it while the box stays off.
    if (compresses.isOn() != (d.compression == Lzw))
        store(d.compression, compresses.isOn() ? Lzw : NoCompression);
    if (changes) KeepNewProperties(d);
}
