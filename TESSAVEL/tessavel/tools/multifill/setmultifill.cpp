/*
 * Keeps the names of the library and category whose styles are applied, with two options, and ties
 * them to the toolbar's controls. A control calls a setter, which stores the choice and calls
 * apply; that gives the document a new applicator with the settings as they are then. Items are
 * looked up by name whenever they are needed, so no pointer to one is kept. The category depends
 * on the library and is cleared or replaced with it.
 */
#include "tessavel/tools/multifill/setmultifill.h"

#include "platform/interfacefile.h"
#include "tessavel/controls/libcatlist.h"
#include "tessavel/stylebrowser/stylebrowser.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/multifill/multifill.h"
#include "tvlmain/styles/stylehosts.h"
#include "tvlmain/toolboxstate.h"

using namespace Platform;

// ---- The settings

void CSetMultiFill::apply() const {
    // Does nothing while another tool is in use, so that loading or changing these settings leaves
    // that tool's applicator in place.
    if (Toolbox().toolMode == ToolMode::MultiFill) SetCurrentApplicator(Zuv::MakeHandle<MultiFill>(fill));
}

void CSetMultiFill::load() {
    constexpr int firstWithOptions = 3;
    fill.library = getString(L"Library", fill.library);
    // The library has to be read first: without one, a stored category is ignored.
    fill.category = fill.library.empty() ? std::wstring() : getString(L"Category", fill.category);
    // Settings with a version below 3 turn both options off without reading them. With version 2,
    // for instance, hasOptions is false and getInt isn't called.
    const bool hasOptions = GlobalSettingsStore().settingsVersion() >= firstWithOptions;
    fill.suspendDrawing = hasOptions && getInt(L"SuspendDrawing", fill.suspendDrawing);
    fill.selectLast = hasOptions && getInt(L"SelectLast", fill.selectLast);
    validate();
}

void CSetMultiFill::save() const {
    putString(L"Library", fill.library);
    putString(L"Category", fill.category);
    putInt(L"SuspendDrawing", fill.suspendDrawing);
    putInt(L"SelectLast", fill.selectLast);
}

void CSetMultiFill::validate() const {
    // No library is a valid choice and not worth a message. The list of styles is built here only
    // for the problem that it finds.
    if (!fill.library.empty() && !TheApp().quiet) ReportMultiFillProblem(fill, MultiFillList(fill).problem);
}

void CSetMultiFill::setLibrary(const StyleItem* library) {
    const std::wstring chosen = library ? library->name() : std::wstring();
    // Choosing the same library again must not clear the category.
    if (chosen == fill.library) return;
    fill.library = chosen;
    fill.category.clear();
    apply();
}

void CSetMultiFill::setCategory(const StyleItem* category) {
    // Null keeps the library and empties the path, which stands for all its categories. A category
    // brings its own library along.
    const std::wstring library = category ? category->library()->name() : fill.library;
    const std::wstring path = category ? category->fullPath() : std::wstring();
    // Both are compared, since two libraries can have categories with the same path.
    if (library == fill.library && path == fill.category) return;
    fill.library = library;
    fill.category = path;
    validate();
    apply();
}

void CSetMultiFill::setOption(bool MultiFillSettings::*option, bool on) {
    fill.*option = on;
    apply();
}

const StyleLib* CSetMultiFill::library() const {
    return fill.library.empty() ? nullptr : FindStyleLibraryByName(fill.library);
}

const StyleItem* CSetMultiFill::category() const {
    // Null in three cases: no category is chosen, its library isn't found, or the library has no
    // such category.
    const StyleLib* const from = fill.category.empty() ? nullptr : library();
    return from ? from->findCategory(fill.category) : nullptr;
}

// ---- The panel

std::span<const ControlRow<SetMultiFill>> SetMultiFill::controlRows() {
    using Row = ControlRow<SetMultiFill>;
    static const auto list = [](LibCatList::Content content) {
        return [content] { return std::make_unique<LibCatList>(content, true, true); };
    };
    // The value of the category control. It carries the library too, because the list must be
    // filled before anything in it can be selected.
    struct Place {
        const StyleLib* library;  // whose categories there are to choose from
        const StyleItem* category;
    };
    static const auto chosen = [](LibCatList& from) -> const StyleItem* { return from.selectedItem(); };
    // Captures the member, so both check boxes share one getter and one setter.
    static const auto option = [](int id, bool MultiFillSettings::*member) {
        return Row::check(
            id, [member](SetMultiFill& p) { return p.settings.fill.*member; },
            [member](SetMultiFill& p, bool on) { p.settings.setOption(member, on); });
    };
    static const Row rows[] = {
        Row::make<LibCatList, const StyleItem*>(
            1, list(LibCatList::Libraries), &LibCatList::select, chosen,
            [](SetMultiFill& p) { return p.settings.library(); },
            [](SetMultiFill& p, const StyleItem* library) { p.settings.setLibrary(library); }),
        Row::make<LibCatList, Place>(
            2, list(LibCatList::Categories),
            [](LibCatList& categories, const Place& place) {
                // The library goes first, as the category is to be selected among that library's
                // own.
                categories.setLibrary(place.library);
                categories.select(place.category);
            },
            [](LibCatList& categories) {
                // The library can be left null here: the setter below reads only the category, and
                // setCategory finds the library from that.
                return Place{nullptr, categories.selectedItem()};
            },
            [](SetMultiFill& p) {
                return Place{p.settings.library(), p.settings.category()};
            },
            [](SetMultiFill& p, const Place& place) { p.settings.setCategory(place.category); }),
        option(3, &MultiFillSettings::suspendDrawing),
        option(4, &MultiFillSettings::selectLast),
    };
    return rows;
}

void SetMultiFill::apply() {
    settings.apply();
    updateControls();
}

Window SetMultiFill::createWindows() {
    InterfaceFile file;
    if (InterfaceFile::open("multifillsettings", file)) return {};
    file.createWindow("MultiFillToolbar", toolbar);
    controls.bind(toolbar, controlRows());
    controls.refresh();
    // There is no settings window to return; the toolbar is fetched through toolbarWindow.
    return {};
}
