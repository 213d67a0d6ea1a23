/*
 * Lets the user choose a file and a format, then exports a document or hands the choice to a
 * writer. Both public functions make an ExportData and run a save dialog whose callback leads back
 * to its step(). With a view, the dialog gets extra controls, which are attached at Customize,
 * placed at Start and read when the user saves. Without one, it offers the formats for textures,
 * and the request goes to the writer.
 */
#include "tessavel/exportdialog/exportdialog.h"

#include <algorithm>
#include <cwctype>
#include <memory>
#include <vector>

#include "platform/filedialog.h"
#include "platform/files.h"
#include "platform/imagefile.h"
#include "platform/interfacefile.h"
#include "tessavel/documentwindow/macvumodocument.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/alerts.h"
#include "toolkit/checkcontrol.h"
#include "toolkit/numberfields.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/writtenfile.h"
#include "tvlmain/program.h"
#include "tvlmain/rastexpo/exportrows.h"
#include "tvlmain/rastexpo/rasterexport.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/rounding.h"
#include "zuvcore/widestring.h"

using namespace Platform;

namespace {

enum ControlNumber {
    Options = 1,
    ViewOnly = 2,
    Resize = 3,
    WidthField = 4,
    HeightField = 6,
    KeepProportions = 7,
    MaterialLayers = 8,
    SeparateCutouts = 9,
    SizePane = 100,
    PsdPane = 200,
};
// Published below as ExportDialogControlIds. A new control needs its number here and in the enum,
// and a line in the table of prepareControls(), which ties it to its member.
constexpr int controlNumbers[] = {Options,         ViewOnly,       Resize,          WidthField, HeightField,
                                  KeepProportions, MaterialLayers, SeparateCutouts, SizePane,   PsdPane};

constexpr std::uint32_t Title = 10161, Untitled = 10497, TextureExtensions = 10508, DepthImageKind = 15023;

struct Format {
    Code code;
    std::wstring extension, label;
};

// Formats that would be called alike get their extension as well.
std::vector<std::wstring> labelsOf(const std::vector<Format>& formats) {
    std::vector<std::wstring> labels;
    for (const Format& format : formats) {
        // The count includes the format itself, so 1 means that no other shares its label. Two
        // formats labelled Picture, with .aaa and .bbb, become Picture (.aaa) and Picture (.bbb).
        const bool isAlone = std::ranges::count(formats, format.label, &Format::label) == 1;
        labels.push_back(isAlone ? format.label : format.label + L" (" + format.extension + L")");
    }
    return labels;
}

std::vector<Format> documentFormats(bool cubeMap) {
    std::vector<Format> formats;
    for (const ExportFormat& format : exportFormats())
        formats.push_back({format.code, format.extension, format.kind});
    formats.push_back({RasterFormat::Psd, L".psd", fileKind(L".psd")});
    formats.push_back(
        {RasterFormat::DepthImage, cubeMap ? L".vmp" : L".vmx", Zuv::MessageText(DepthImageKind)});
    if (cubeMap) formats.push_back({RasterFormat::PanoramaMovie, L".mov", fileKind(L".mov")});
    return formats;
}

std::vector<Format> textureFormats() {
    const std::wstring readable = Zuv::MessageText(TextureExtensions);
    std::vector<Format> formats;
    for (const ExportFormat& format : exportFormats())
        if (readable.find(format.extension) != readable.npos)
            formats.push_back({format.code, format.extension, format.kind});
    return formats;
}

// Of this run. Textures may have holes, which not all formats for pictures keep.
int lastPictureFormat = 0, lastTextureFormat = 0;

// Lives as long as its dialog.
class ExportData final : public EventHandler {
public:
    // Members are initialised in the order of their declaration, which must stay as it is:
    // isCubeMap() reads view, and format needs formats and lastFormat. The remembered place may
    // lie beyond the list: with 5 export formats, the movie of a cube map is at place 7, while the
    // list of another document ends at 6, so that dialog starts at 0.
    ExportData(const Zuv::Handle<VumoView>& of, std::function<int(const ExportRequest&)> writer)
        : view(of),
          write(std::move(writer)),
          formats(of ? documentFormats(isCubeMap()) : textureFormats()),
          lastFormat(of ? lastPictureFormat : lastTextureFormat),
          format(lastFormat < static_cast<int>(formats.size()) ? lastFormat : 0) {
        if (!view) return;
        request.view = view.get();
        request.channel = view->displayMode();
    }

    FileDialogOptions dialogOptions() const {
        FileDialogOptions options;
        options.title = options.action = Zuv::MessageText(Title);
        options.preferenceKey = "DExp"_code;
        // Labels, extensions and formats share one order, since the place that dialog.format()
        // gives is used as an index into formats.
        options.formats = labelsOf(formats);
        options.format = format;
        for (const Format& one : formats) options.extensions.push_back(one.extension);
        if (view) {
            options.sheetParent = view->window();
            const std::wstring& path = view->document().filePath;
            options.folder = Zuv::PathFromText(path).parent_path();
            options.fileName = proposedName(format);
        }
        options.refusal = [](const std::filesystem::path& file) {
            return TheApp().whyNotToOverwrite(file, nullptr);
        };
        return options;
    }

    // A depth image has the extension of the document's own file, but not its layers.
    std::wstring proposedName(int of) const {
        // Reads the document, so callers check view first.
        const std::wstring& path = view->document().filePath;
        std::wstring name =
            path.empty() ? Zuv::MessageText(Untitled) : Zuv::TextFromPath(Zuv::PathFromText(path).stem());
        if (formats[of].code == RasterFormat::DepthImage) name += L" " + Zuv::ToLower(formats[of].label);
        return name + formats[of].extension;
    }

    // Customize has to come before Start, because placeControls() moves the pane that
    // prepareControls() has attached. Without a view, or when the window can't be loaded, pane
    // stays empty; the dialog then runs without extra controls, and run() leaves their parts of
    // the request as they were.
    void step(FileDialog& dialog, FileDialogStep what) {
        switch (what) {
            case FileDialogStep::Customize:
                if (view) prepareControls(dialog);
                break;
            case FileDialogStep::Start:
                if (pane) placeControls(dialog);
                break;
            case FileDialogStep::FormatSelected:
                selectFormat(dialog);
                break;
            case FileDialogStep::UserAction:
                if (dialog.action() == FileAction::Save && !dialog.files().empty())
                    run(dialog.files().front());
                break;
            default:
                break;
        }
    }

private:
    bool isCubeMap() const { return view && view->document().isCubeMap(); }

    void prepareControls(FileDialog& dialog) {
        InterfaceFile file;
        if (InterfaceFile::open("tessavel", file) || file.createWindow("RasterExport", source)) return;
        for (const auto& [control, id] :
             std::initializer_list<std::pair<AnyControl*, int>>{{&viewOnly, ViewOnly},
                                                                {&resize, Resize},
                                                                {&width, WidthField},
                                                                {&height, HeightField},
                                                                {&keepProportions, KeepProportions},
                                                                {&materialLayers, MaterialLayers},
                                                                {&separateCutouts, SeparateCutouts},
                                                                {&pane, Options},
                                                                {&sizePane, SizePane},
                                                                {&psdPane, PsdPane}})
            control->attach(source, id);
        const Rect frame = pane.control().frame();
        dialog.setCustomArea({frame.width, frame.height});
    }

    void placeControls(FileDialog& dialog) {
        dialog.customView().addSubview(pane.control());
        // Only after the pane has moved to the dialog, or the controls would go with their window.
        source.dispose();
        installHandler(dialog.customView().window(), {KindOf(ProgramEvent::ControlUpdated)});
        viewOnly.setChecked(false);
        resize.setChecked(false);
        keepProportions.setChecked(true);
        separateCutouts.setChecked(false);
        // The boxes are set first, because the natural size depends on viewOnly. Taking lastSize
        // afterwards makes the proposed size count as known, so leaving a field untouched isn't
        // taken for typing.
        showNaturalSize();
        lastSize = shownSize();
        showControls();
    }

    // Called at the start and after a change of format. The size fields and the resize box are for
    // still images, psdPane for PSD alone. The box for viewOnly serves both, but not the PSD of a
    // cube map.
    void showControls() {
        const Code code = formats[format].code;
        const bool psd = code == RasterFormat::Psd;
        const bool stillImage =
            !psd && code != RasterFormat::DepthImage && code != RasterFormat::PanoramaMovie;
        viewOnly.setVisible(stillImage || (psd && !isCubeMap()));
        resize.setVisible(stillImage);
        sizePane.setVisible(stillImage);
        psdPane.setVisible(psd);
        enableSizes();
    }
    void enableSizes() {
        for (AnyControl* control : std::initializer_list<AnyControl*>{&width, &height, &keepProportions})
            control->setEnabled(resize.isOn());
    }

    // Of what is to be exported, in document pixels.
    std::pair<int, int> naturalSize() const {
        // Both corners belong to the extent, hence the 1: from 0 to 799 are 800 pixels.
        const Zuv::IntExtent extent = ExportExtent(view->document(), viewOnly.isOn(), view.get());
        return {extent.max.x - extent.min.x + 1, extent.max.y - extent.min.y + 1};
    }
    std::pair<int, int> shownSize() const { return {width.getValue(), height.getValue()}; }
    void showNaturalSize() {
        const auto [w, h] = naturalSize();
        width.setValue(w);
        height.setValue(h);
    }
    // Starts from the natural size, not from the numbers shown before, so rounding doesn't add up
    // over several changes. With 800 by 600 and 400 typed as width, the height becomes 400 * 600 /
    // 800 = 300. A natural width of 0 can't be divided by and leaves the height alone.
    void followWidth() {
        const auto [w, h] = naturalSize();
        if (w > 0) height.setValue(Zuv::RoundToPixel(double(width.getValue()) * h / w));
    }
    void followHeight() {
        const auto [w, h] = naturalSize();
        if (h > 0) width.setValue(Zuv::RoundToPixel(double(height.getValue()) * w / h));
    }

    // The order matters: a field is corrected before the sizes are compared, heightLeads is set
    // before the other field follows, and lastSize is taken at the end, so that the number which
    // followed isn't seen as typed later.
    Status handleEvent(HandlerCall&, const Event& event) override {
        AnyControl* changed = nullptr;
        if (event.get(ProgramParams::Control, changed)) return EventNotHandled;
        if (changed == &viewOnly) showNaturalSize();
        if (changed == &resize) enableSizes();
        for (IntegerControl* field : {&width, &height})
            if (changed == field) field->setValue(field->getValue());  // what can't be is corrected at once
        // Fields tell each time that somebody leaves them, changed or not.
        const bool typed = (changed == &width || changed == &height) && shownSize() != lastSize;
        // Take 1000 by 333 with 100 typed as width: the height becomes 33. Merely leaving the
        // height field must not count as typing, or the width would follow it and turn into 33 *
        // 1000 / 333, rounded to 99.
        if (typed) heightLeads = changed == &height;
        // Turning the box on fits the field that wasn't typed last; the typed one keeps its
        // number.
        if (keepProportions.isOn() && (typed || changed == &keepProportions))
            heightLeads ? followHeight() : followWidth();
        lastSize = shownSize();
        return NoError;
    }

    // The file's name follows the format, unless it has an ending of its own.
    void selectFormat(FileDialog& dialog) {
        if (dialog.format() == format) return;
        std::wstring name = dialog.fileName();
        const std::wstring& before = formats[format].extension;
        // Has to be asked before format changes, as the name was proposed for the old one. For a
        // depth image it also holds the label, so swapping the ending alone wouldn't do.
        const bool isProposed = view && name == proposedName(format);
        // lastFormat refers to one of the two variables outside the class, so the choice is
        // remembered even when the dialog is then cancelled.
        format = lastFormat = dialog.format();
        if (isProposed) {
            dialog.setFileName(proposedName(format));
        } else if (Zuv::ToLower(name).ends_with(before)) {
            // The comparison ignores the case of the name: Sunset.PSD turns into Sunset.jpg when
            // .jpg is chosen after .psd. Sunset.old would stay as it is.
            name.replace(name.size() - before.size(), before.size(), formats[format].extension);
            dialog.setFileName(name);
        }
        if (pane) showControls();
    }

    void run(const std::filesystem::path& file) {
        request.path = file;
        request.format = formats[format].code;
        if (!view) {
            write(request);
            return;
        }
        if (pane) {
            request.viewOnly = viewOnly.isOn();
            request.resize = resize.isOn();
            request.width = width.getValue();
            request.height = height.getValue();
            request.materialLayers = materialLayers.isOn();
            request.mergeCutouts = !separateCutouts.isOn();
        }
        DoDocumentOperation(view->document().paintingState, DocumentOperation::Export, &request);
    }

    const Zuv::Handle<VumoView> view;
    const std::function<int(const ExportRequest&)> write;
    const std::vector<Format> formats;
    int& lastFormat;
    int format;
    ExportRequest request;

    Window source;  // holds the controls until the dialog has room for them
    AnyControl pane, sizePane, psdPane;
    CheckControl viewOnly, resize, keepProportions, materialLayers, separateCutouts;
    std::pair<int, int> lastSize;
    bool heightLeads = false;  // it was typed last
    IntegerControl width{1, 30'000, 1, 8'000}, height{1, 30'000, 1, 8'000};
};

// The callback holds a share of data, so data lives as long as the callback is kept, even after
// show() has returned.
void show(const std::shared_ptr<ExportData>& data, const std::wstring& title = {}) {
    FileDialogOptions options = data->dialogOptions();
    if (!title.empty()) options.title = title;
    options.callback = [data](FileDialog& dialog, FileDialogStep step) { data->step(dialog, step); };
    FileDialog::saveFile(options).run();
}

}  // namespace

const std::span<const int> ExportDialogControlIds = controlNumbers;

void ShowExportDialog(const Zuv::Handle<VumoView>& view) {
    show(std::make_shared<ExportData>(view, nullptr));
}

// Gives the path of the written file, or an empty text when the user cancelled or writing failed.
// save refers to path and write in this function, so the dialog has to be finished when show()
// returns.
std::wstring ExportPicture(const std::function<int(RasterExport&)>& write, const std::wstring& title) {
    constexpr std::uint32_t CantBeSaved = 90016;
    std::wstring path;
    const auto save = [&](const ExportRequest& request) {
        // The inner function ends the wait cursor before an alert can appear.
        const int status = [&] {
            const WaitCursorShown waiting;
            return write(*CreateRasterExport(request.path, request.format));
        }();
        if (status == 0)
            path = Zuv::TextFromPath(request.path);
        else if (status != Cancelled)
            AlertText(Zuv::FormatWideString(Zuv::MessageText(CantBeSaved), displayName(request.path)),
                      WriteErrorText(status), AlertKind::Caution);
        return status;
    };
    show(std::make_shared<ExportData>(nullptr, save), title);
    return path;
}
