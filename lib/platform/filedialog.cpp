/*
 * Runs the dialogs for choosing files or folders, for naming a file to save and for asking about
 * unsaved changes. The asking kinds go to an alert; the others build a window around a FilePanel
 * and show it as a sheet or in a modal loop. Buttons, the program's close and the loss of the
 * window all end in finish, which acts only while the dialog is running, so a run has one result.
 * Parts holds the state, shared by the FileDialog and the window's closures. The program's
 * callback may close the dialog at any step, so code that goes on after it must hold its own
 * references.
 */
#include "platform/filedialog.h"

#include <QPointer>
#include <algorithm>

#include "platform/control.h"
#include "platform/eventkinds.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/internal/alertwindow.h"
#include "platform/internal/dispatch.h"
#include "platform/internal/filepanel.h"
#include "platform/internal/view.h"
#include "platform/internal/window.h"
#include "platform/preferences.h"
#include "platform/program.h"
#include "platform/runloop.h"
#include "platform/workspace.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"
#include "zuvcore/widestring.h"

namespace Platform {
namespace {

using Internal::FilePanel;
using Paths = std::vector<std::filesystem::path>;

constexpr int Margin = 14, RowHeight = 26, Gap = 10;

// Spells the key's four bytes behind a fixed text, highest byte first, so that each key remembers
// its own folder: 0x6F70656E gives “FileDialog open”.
std::wstring preferenceName(Code key) {
    std::wstring name = L"FileDialog ";
    for (int shift = 24; shift >= 0; shift -= 8) name += wchar_t(key >> shift & 0xFF);
    return name;
}

}  // namespace

// The state of one dialog. It must be owned by a shared_ptr from the start, because its methods
// call shared_from_this.
struct FileDialog::Parts : std::enable_shared_from_this<Parts> {
    enum class Kind { Open, Folders, Save, AskSave, AskReview };

    Parts(Kind itsKind, const FileDialogOptions& itsOptions)
        : kind(itsKind), options(itsOptions), name(itsOptions.fileName), format(itsOptions.format) {}

    const Kind kind;
    // Stays as the program gave it. What changes during the dialog, the name and the format, is
    // copied into members of its own.
    const FileDialogOptions options;
    Alert question;  // of the asking kinds

    FileAction action = FileAction::None;
    // Written by takeFiles alone, after its checks have passed.
    Paths files;
    std::wstring name;
    // Counts from 0, while the pop-up button counts from 1; hence the + 1 and - 1 wherever one is
    // set from the other.
    int format = 0;
    // A height of 0 means that the window gets no pane for the program.
    Size area;

    Window window;
    View custom;
    Control formats;
    // Turns null by itself when Qt destroys the panel; the tests of it depend on that.
    QPointer<FilePanel> panel;
    bool running = false;

    // The callback gets a FileDialog of its own on the same Parts, which therefore stay alive
    // until it returns.
    void call(FileDialogStep step) {
        if (!options.callback) return;
        FileDialog dialog(shared_from_this());
        options.callback(dialog, step);
    }

    // The end, whatever led to it; only the first counts.
    void finish(FileAction chosen) {
        if (!running) return;
        // Cleared before anything else, since hiding the window, disposing of it and the callback
        // can each lead back here.
        running = false;
        action = chosen;
        if (panel) panel->decided = nullptr;
        // The window's closures may hold the last other references, and they go with the window.
        // This one is declared before End, so the Parts outlive its destructor too.
        const auto self = shared_from_this();
        const Window gone = std::exchange(window, {});
        // The callback may show alerts of its own, and still reads the program's controls.
        if (gone.sheetParent())
            gone.hideSheet();
        else
            gone.hide();
        // Its destructor does the last steps when finish is left, even if the UserAction call
        // throws: it ends the modal loop, disposes of the window and then reports Terminate. So
        // the program's controls still exist during UserAction and are gone by Terminate.
        struct End {
            Parts& parts;
            const Window window;
            ~End() {
                quitModalLoop(window);
                window.dispose();
                Internal::guardedCommand("the end of a file dialog",
                                         [this] { parts.call(FileDialogStep::Terminate); });
            }
        } end{*this, gone};
        call(FileDialogStep::UserAction);
    }

    Status ask();
    Status choose();
    void build();
    void decide(bool agrees);
    bool takeFiles();
    std::filesystem::path shownFolder() const;
    Paths selected() const;
    Paths selectedFolders() const;
    std::wstring extension() const;
    int formatOf(const std::filesystem::path& file) const;
    std::filesystem::path withoutProposedEnding(const std::filesystem::path& typed) const;
    bool chooseFormatOf(const std::filesystem::path& file);
    void rememberFolder() const;
};

namespace {

// Ends the dialog when its window is disposed of without an answer, as with its parent.
struct EndWithWindow {
    explicit EndWithWindow(std::function<void()> itsEnd) : end(std::move(itsEnd)) {}
    // Comes when the last closure or variable that shares this object goes. After an ordinary
    // answer it comes as well, but finish then finds the dialog no longer running and does
    // nothing.
    ~EndWithWindow() { Internal::guardedCommand("the end of a file dialog", end); }
    const std::function<void()> end;
};

}  // namespace

Status FileDialog::Parts::ask() {
    running = true;
    const auto end =
        std::make_shared<EndWithWindow>([self = shared_from_this()] { self->finish(FileAction::Cancel); });
    // Button 1 is the default text, 3 the other text, and anything else cancels: for AskReview, 1
    // gives Review, 3 gives Discard and 2 gives Cancel. The function captures end only to keep it
    // alive, so that a sheet that goes without an answer counts as cancelled.
    const auto answered = [self = shared_from_this(), end](int button) {
        const bool saves = self->kind == Kind::AskSave;
        self->finish(button == 1   ? (saves ? FileAction::SaveChanges : FileAction::Review)
                     : button == 3 ? (saves ? FileAction::DontSaveChanges : FileAction::Discard)
                                   : FileAction::Cancel);
    };
    if (options.sheetParent) return Internal::showAlertSheet(question, options.sheetParent, answered);
    answered(runAlert(question));
    return NoError;
}

std::wstring FileDialog::Parts::extension() const {
    if (options.extensions.empty()) return {};
    // The format is held within the list. With the endings .png and .jpg, format 5 gives min(5,
    // 1), so .jpg, and a negative one gives .png. The subtraction needs the test for an empty list
    // above.
    return options.extensions[std::min(std::size_t(std::max(0, format)), options.extensions.size() - 1)];
}

// The place of the name's ending among those of the formats; -1 when none has it.
int FileDialog::Parts::formatOf(const std::filesystem::path& file) const {
    // Only the file's ending is put into lower case and its short form, not the list. The
    // program's endings must therefore be written like .jpg and .tif, with the dot: “Yard.JPEG” is
    // looked up as .jpg.
    std::wstring ending = Zuv::ToLower(Zuv::TextFromPath(file.extension()));
    if (ending == L".jpeg") ending = L".jpg";
    if (ending == L".tiff") ending = L".tif";
    const auto found = std::ranges::find(options.extensions, ending);
    return ending.empty() || found == options.extensions.end() ? -1 : int(found - options.extensions.begin());
}

// What is typed over a proposed name stands before its ending: "yard.vmx" becomes "yard.vmx.vmx".
std::filesystem::path FileDialog::Parts::withoutProposedEnding(const std::filesystem::path& typed) const {
    const auto hasTwo = [this](const std::filesystem::path& file) {
        return formatOf(file) >= 0 && formatOf(file.stem()) >= 0;
    };
    // With the proposal “plan.vmx”, a typed “yard.vmx.vmx” becomes “yard.vmx”, as both its endings
    // belong to formats. If the proposal itself has two such endings, or there is none, the
    // doubling is taken as meant and stays.
    if (options.fileName.empty() || hasTwo(Zuv::PathFromText(options.fileName)) || !hasTwo(typed))
        return typed;
    return typed.parent_path() / typed.stem();
}

// That with the ending of a typed name. False when none of the formats has it.
bool FileDialog::Parts::chooseFormatOf(const std::filesystem::path& file) {
    const int wanted = formatOf(file);
    // A name can pick a format only when each format has an ending of its own place in the list.
    if (options.formats.size() != options.extensions.size() || wanted < 0) return false;
    // Formats may share an ending, and the search finds only the first of them. With .tif, .tif,
    // .png and format 1 chosen, “a.tif” gives 0; comparing the endings keeps the user's choice of
    // 1.
    if (extension() == options.extensions[std::size_t(wanted)] || wanted == format) return true;
    format = wanted;
    formats.setValue(format + 1);
    call(FileDialogStep::FormatSelected);
    return true;
}

void FileDialog::Parts::rememberFolder() const {
    // Without a key nothing is remembered. What is kept is the folder around the first file, so
    // for a chosen folder it is the one that contains it.
    if (!options.preferenceKey || files.empty()) return;
    preferences().set(preferenceName(options.preferenceKey), Zuv::TextFromPath(files.front().parent_path()));
}

// Needs a living panel, as do the methods that call it.
std::filesystem::path FileDialog::Parts::shownFolder() const {
    return Zuv::PathFromText(panel->directory().absolutePath().toStdWString());
}

Paths FileDialog::Parts::selected() const {
    // Qt takes the mark of an inch for quotes around names.
    const std::wstring typed = panel->name();
    // An absolute path typed by the user stands by itself, since the / of std::filesystem then
    // drops the folder on its left.
    const std::filesystem::path whole = shownFolder() / Zuv::PathFromText(typed);
    std::error_code error;
    // The text is tried as one name first, so that a file whose name contains quotes is found
    // before Qt splits the text at them. Only if no such file exists does Qt's list count.
    if (!typed.empty() && std::filesystem::exists(whole, error)) return {whole};
    Paths all;
    for (const QString& file : panel->selectedFiles()) all.push_back(Zuv::PathFromText(file.toStdWString()));
    return all;
}

Paths FileDialog::Parts::selectedFolders() const {
    Paths folders = selected();
    // A path that can't be examined counts as no folder and is dropped too.
    std::erase_if(folders, [](const std::filesystem::path& file) {
        std::error_code error;
        return !std::filesystem::is_directory(file, error);
    });
    // With nothing typed, the folder being shown is the choice. A typed name that is no folder
    // leaves the list empty instead, and takeFiles then says so.
    if (folders.empty() && panel->name().empty()) folders.push_back(shownFolder());
    return folders;
}

// Reads what the user chose. False when the dialog stays open.
bool FileDialog::Parts::takeFiles() {
    const std::filesystem::path typed = shownFolder() / Zuv::PathFromText(panel->name());
    // Comes before the other questions to the file system, which could block for long on a disk
    // that doesn't answer.
    if (!Zuv::IsReachable(typed, Zuv::WhileADiskStarts)) {
        runAlert({.kind = Alert::Kind::Caution,
                  .message = L"The disk with “" + Zuv::TextFromPath(typed) + L"” doesn’t answer."});
        return false;
    }
    Paths chosen;
    if (kind == Kind::Save) {
        const std::wstring wanted =
            Zuv::TextFromPath(withoutProposedEnding(Zuv::PathFromText(panel->name())));
        // Shown in the field as well, so the user sees the shortened name if the dialog stays
        // open.
        if (wanted != panel->name()) panel->setName(wanted);
        std::filesystem::path file = shownFolder() / Zuv::PathFromText(wanted);
        std::error_code error;
        if (wanted.empty()) return false;
        // The name of an existing folder leads into that folder instead of saving over it.
        if (std::filesystem::is_directory(file, error)) {
            panel->setDirectory(QString::fromStdWString(Zuv::TextFromPath(file)));
            return false;
        }
        if (!std::filesystem::is_directory(file.parent_path(), error)) {
            runAlert({.kind = Alert::Kind::Caution,
                      .message = L"There is no folder “" + Zuv::TextFromPath(file.parent_path()) + L"”."});
            return false;
        }
        const std::wstring suffix = extension();
        // With .png chosen, “yard” becomes “yard.png”. “yard.jpg” keeps its name and switches the
        // format if .jpg is among them. “yard.v2” has no known ending and becomes “yard.v2.png”.
        // The switch calls the program back.
        if (!Zuv::ToLower(Zuv::TextFromPath(file)).ends_with(Zuv::ToLower(suffix)) && !chooseFormatOf(file))
            file += Zuv::PathFromText(suffix);
        // Asked only now, so the program judges the name with its final ending. For a supplied
        // folder the fixed text below takes the place of the program's answer.
        std::wstring refusal = options.refusal ? options.refusal(file) : std::wstring();
        if (isSupplied(file))
            refusal = L"This folder belongs to " + program().name + L". Please choose one of your own.";
        if (!refusal.empty()) {
            runAlert({.kind = Alert::Kind::Caution, .message = refusal});
            return false;
        }
        // Comes last, so the user is asked about replacing only a file that nothing else forbids.
        if (std::filesystem::exists(file, error) && !Internal::mayReplace(file)) return false;
        name = Zuv::TextFromPath(file.filename());
        chosen.push_back(file);
    } else if (kind == Kind::Folders) {
        chosen = selectedFolders();
        if (chosen.empty()) {
            runAlert({.kind = Alert::Kind::Caution,
                      .message = L"There is no folder “" + panel->name() + L"” here."});
            return false;
        }
    } else {
        const Paths all = selected();
        // While a path is typed, its folders are selected one after the other, and stay so.
        const bool hasFile = std::ranges::any_of(all, [](const std::filesystem::path& file) {
            std::error_code error;
            return std::filesystem::is_regular_file(file, error);
        });
        for (const std::filesystem::path& file : all) {
            std::error_code error;
            if (std::filesystem::is_directory(file, error)) {
                // For a typed a/b/x.png the selection may hold a, a/b and the file: the two
                // folders are skipped and x.png is chosen. Without a file among them, the first
                // folder is opened and the dialog stays.
                if (hasFile) continue;
                panel->setDirectory(QString::fromStdWString(Zuv::TextFromPath(file)));
                return false;
            }
            if (!std::filesystem::exists(file, error)) {
                const bool isHere = file.parent_path() == shownFolder();  // a path can be typed, too
                runAlert({.kind = Alert::Kind::Caution,
                          .message = isHere ? L"There is no file “" + displayName(file) + L"” here."
                                            : L"There is no file “" + Zuv::TextFromPath(file) + L"”."});
                return false;
            }
            chosen.push_back(file);
        }
        if (chosen.empty()) return false;
    }
    // Changed only here, so a refused attempt leaves the earlier result alone.
    files = std::move(chosen);
    return true;
}

void FileDialog::Parts::decide(bool agrees) {
    Internal::guardedCommand("a file dialog", [&] {
        // Both copies are needed because takeFiles runs alerts and the program's callback, and
        // finish empties the member window.
        const auto self = shared_from_this();
        const Window own = window;
        if (!running) return;
        if (panel) panel->hideProposals();
        if (!agrees) {
            finish(FileAction::Cancel);
        } else if (takeFiles() && own.exists()) {
            rememberFolder();
            finish(kind == Kind::Save ? FileAction::Save : FileAction::Open);
        }
    });
}

// Stacks the panel, the formats, the program's pane and the buttons from top to bottom, leaving
// out what isn't wanted. Saving with formats and no pane: the formats are at 14 + 300 + 10 = 324,
// the buttons at 324 + 26 + 10 = 360, and the height is 360 + 26 + 14 = 400.
void FileDialog::Parts::build() {
    const bool saves = kind == Kind::Save;
    const double width = std::max(660.0, area.width + 2 * Margin), listHeight = saves ? 300 : 380;
    const bool hasFormats = !options.formats.empty();
    const double formatTop = Margin + listHeight + Gap,
                 areaTop = formatTop + (hasFormats ? RowHeight + Gap : 0);
    const double buttonTop = areaTop + (area.height > 0 ? area.height + Gap : 0);
    const double height = buttonTop + RowHeight + Margin;

    const Bounds room = Workspace::usableBounds();
    // Centred in the usable room; when the window is wider than that, it starts at the left edge
    // instead of before it.
    const int left = room.left + std::max(0, int(room.width() - width) / 2), top = room.top + 40;
    window = Window::create(options.sheetParent ? WindowClass::Sheet : WindowClass::MovableModal,
                            {.resizable = true}, {left, top, left + int(width), top + int(height)});
    window.setTitle(!options.title.empty() ? options.title : saves ? L"Save As" : L"Open");
    // The least height leaves 160 for the panel: in the case of 400 above, 400 - 300 + 160 = 260.
    window.setSizeLimits({520, height - listHeight + 160}, {1e5, 1e5});
    const View content = window.contentView();

    auto* host = Internal::find<Internal::ViewBody>(content)->widget();
    panel = new FilePanel(host);
    auto* guest = new Internal::ViewBody(panel, {}, true);
    // Tied to all four sides, so the panel takes up any change of the window's size, while the
    // rows below keep to the bottom edge.
    guest->layout = {true, true, true, true};
    guest->setFrame({Margin, Margin, width - 2 * Margin, listHeight});
    panel->setAcceptMode(saves ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    panel->setFileMode(saves              ? QFileDialog::AnyFile
                       : options.multiple ? QFileDialog::ExistingFiles
                                          : QFileDialog::ExistingFile);
    if (!saves) panel->offerFolder(program().samples);
    std::filesystem::path folder = options.folder;
    // The remembered folder wins over the program's if it answers and is still a folder. When the
    // program names none, it is taken without these tests, and the next lines may still replace
    // it.
    if (const auto* last = preferences().get<std::wstring>(preferenceName(options.preferenceKey))) {
        const std::filesystem::path remembered = Zuv::PathFromText(*last);
        std::error_code unknown;
        // Of one that was renamed the panel would show what is left of its path.
        if (folder.empty() ||
            (Zuv::IsReachable(remembered) && std::filesystem::is_directory(remembered, unknown)))
            folder = remembered;
    }
    if (!Zuv::IsReachable(folder)) folder = folderPath(Folder::Home);
    if (folder.empty())
        folder = Zuv::PathFromText(panel->directory().absolutePath().toStdWString());  // the last one
    // What becomes of a sample is the user's.
    if (saves && sameFile(folder, program().samples)) folder = folderPath(Folder::Home);
    panel->setDirectory(QString::fromStdWString(Zuv::TextFromPath(folder)));
    panel->setLabelText(QFileDialog::LookIn, QStringLiteral("Folder:"));
    // When folders are chosen, the program's own filter isn't used.
    if (kind == Kind::Folders)
        panel->showOnly([](const std::filesystem::path&) { return false; });
    else if (options.filter)
        panel->showOnly(options.filter);
    // Captures a bare this. That holds because finish takes the function away before it disposes
    // of the window, and the closures set up in choose keep the Parts alive until then.
    panel->decided = [this](bool agrees) { decide(agrees); };
    panel->show();

    // Lines the pop-up button up with the panel's own field: if the panel answers 100, the button
    // starts at 114 and the label before it is 100 wide.
    const double fieldLeft = Margin + panel->fieldLeft();
    const View::Layout below{.left = true, .bottom = true}, atRight{.right = true, .bottom = true};
    if (hasFormats) {
        const Control label = Control::create(ControlKind::StaticText,
                                              {Margin, formatTop, fieldLeft - Margin, RowHeight}, L"Format:");
        formats = Control::create(ControlKind::PopUpButton, {fieldLeft, formatTop, 280, RowHeight});
        for (const std::wstring& item : options.formats) formats.menu().append(item);
        formats.setRange(1, int(options.formats.size()));
        formats.setValue(format + 1);
        for (const Control& control : {label, formats}) {
            control.setLayout(below);
            content.addSubview(control);
        }
    }
    if (area.height > 0) {
        custom = Control::create(ControlKind::UserPane, {Margin, areaTop, area.width, area.height});
        custom.setLayout(below);
        content.addSubview(custom);
    }
    // The argument right is the distance from the window's right edge to the button's. At a width
    // of 660 the agreeing button starts at 660 - 14 - 90 = 556, and Cancel, with 114, at 456,
    // which leaves the gap of 10.
    const auto addButton = [&](int number, const std::wstring& text, double right) {
        const Control button =
            Control::create(ControlKind::PushButton, {width - right - 90, buttonTop, 90, RowHeight}, text);
        button.setControlId({Internal::AnswerSignature, number});
        button.setLayout(atRight);
        content.addSubview(button);
        return button;
    };
    const std::wstring agree = !options.action.empty() ? options.action
                               : saves                 ? L"Save"
                               : kind == Kind::Folders ? L"Choose"
                                                       : L"Open";
    window.setDefaultButton(addButton(1, agree, Margin));
    window.setCancelButton(addButton(2, L"Cancel", Margin + 90 + Gap));
}

Status FileDialog::Parts::choose() {
    running = true;
    const auto self = shared_from_this();
    // Comes before build, which reads the size of the program's pane and the format; a size set
    // later has no effect on this window.
    call(FileDialogStep::Customize);
    build();
    if (kind == Kind::Save) panel->setName(name);
    // The closure owns a share of the Parts, so they stay while a sheet is open, even after run
    // has returned.
    Internal::onAnswer(window, [self](int button) { self->decide(button == 1); });
    const auto end = std::make_shared<EndWithWindow>([self] { self->finish(FileAction::Cancel); });
    const Control popUp = formats;
    // Captures end only for its lifetime: when the window's handlers are dropped without an
    // answer, its destructor cancels the dialog. The variable in choose holds a share too, so in
    // the modal case this waits until choose returns.
    Handler::install(window, {Events::ControlHit}, [self, end, popUp](HandlerCall&, const Event& event) {
        // Without formats popUp is empty and would equal the empty view of an event that names
        // none, hence the second test.
        if (event.valueOr(Params::View, {}) != popUp || !popUp) return EventNotHandled;
        self->format = popUp.value() - 1;
        self->call(FileDialogStep::FormatSelected);
        return NoError;
    });
    // Both steps come after build and before the window is shown, so the program can fill its
    // controls unseen.
    call(FileDialogStep::Start);
    if (custom) call(FileDialogStep::AdjustArea);
    if (!running) return NoError;  // the program has closed it already
    if (options.sheetParent) return window.showSheet(options.sheetParent);
    // A copy, since finish empties the member while the loop is still running on this window.
    const Window own = window;
    own.show();
    own.select();
    return runModalLoop(own);
}

FileDialog FileDialog::chooseFiles(const FileDialogOptions& options) {
    return FileDialog(std::make_shared<Parts>(Parts::Kind::Open, options));
}

FileDialog FileDialog::chooseFolders(const FileDialogOptions& options) {
    return FileDialog(std::make_shared<Parts>(Parts::Kind::Folders, options));
}

FileDialog FileDialog::saveFile(const FileDialogOptions& options) {
    return FileDialog(std::make_shared<Parts>(Parts::Kind::Save, options));
}

FileDialog FileDialog::askSaveChanges(const FileDialogOptions& options, bool quitting) {
    auto asking = std::make_shared<Parts>(Parts::Kind::AskSave, options);
    const std::wstring name = options.fileName.empty() ? L"this document" : L"“" + options.fileName + L"”";
    asking->question = {
        .kind = Alert::Kind::Caution,
        .message = L"Do you want to save the changes to " + name +
                   (quitting ? L" before quitting?" : L" before closing it?"),
        .explanation = options.message.empty() ? L"Changes that aren’t saved are lost." : options.message,
        .defaultText = L"Save",
        .cancel = true,
        .otherText = L"Don’t Save"};
    return FileDialog(asking);
}

// The wording is plural, so it fits a count of two or more.
FileDialog FileDialog::askReviewDocuments(const FileDialogOptions& options, int count) {
    auto asking = std::make_shared<Parts>(Parts::Kind::AskReview, options);
    asking->question = {.kind = Alert::Kind::Caution,
                        .message = std::to_wstring(count) +
                                   L" documents have changes that aren’t saved. Do you want to "
                                   L"review them before quitting?",
                        .explanation = L"Changes that aren’t saved are lost.",
                        .defaultText = L"Review Changes…",
                        .cancel = true,
                        .otherText = L"Discard Changes"};
    return FileDialog(asking);
}

Status FileDialog::run() {
    if (!Internal::onMainThread()) return WrongThread;
    // Only a dialog that is still open is refused; after its end it can be run again.
    if (parts->running) return BadParameter;
    if (parts->options.sheetParent && !parts->options.sheetParent.exists()) return InvalidWindow;
    // The callback may destroy the FileDialog that run was called on, so this share keeps the
    // Parts until the end of the run.
    const auto kept = parts;
    const bool asks = kept->kind == Parts::Kind::AskSave || kept->kind == Parts::Kind::AskReview;
    return asks ? kept->ask() : kept->choose();
}

// Has the effect of Cancel, callbacks included, and does nothing when the dialog isn't running.
void FileDialog::close() {
    const auto kept = parts;
    kept->finish(FileAction::Cancel);
}

FileAction FileDialog::action() const { return parts->action; }
const std::vector<std::filesystem::path>& FileDialog::files() const { return parts->files; }

// While the panel exists this is the text of its field, which the user may be changing. Afterwards
// it is the stored name, which takeFiles has set with its ending when a file was saved.
std::wstring FileDialog::fileName() const { return parts->panel ? parts->panel->name() : parts->name; }

// Before the panel exists the name is only stored; choose then puts it into the field, but only
// when saving.
void FileDialog::setFileName(const std::wstring& name) {
    parts->name = name;
    if (parts->panel) parts->panel->setName(name);
}

int FileDialog::format() const { return parts->format; }

// Read only when the window is built, so the Customize step is the last chance to set it.
void FileDialog::setCustomArea(Size size) { parts->area = size; }
View FileDialog::customView() const { return parts->custom; }

}  // namespace Platform
