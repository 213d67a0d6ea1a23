/*
 * Shows the menu for a click in a document view. The place of the click chooses one of three menus
 * from the interface file, which is then fitted to the moment by hiding and checking items, before
 * it pops up and is disposed of. The fitting relies on the order of items in that file as well as
 * on their commands.
 */
#include "platform/interfacefile.h"
#include "platform/program.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/viewcommands.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/shortcuts/shortcutlist.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/toolpanels.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/preferences/preferences.h"

using namespace Platform;

namespace {

void hideItems(Menu menu, int first, int count) {
    // Items count from 1. The count may reach past the end of the menu, as it is cut off there.
    const int last = std::min(first + count - 1, menu.itemCount());
    for (int i = first; i <= last; ++i) menu.item(i).setHidden(true);
}

void prepareMaterialMenu(Menu menu) {
    bool materials = true;
    int position = PixelAndDepth;
    GetPrefStatusbarMaterialVisible(materials);
    GetPrefInfoPosMode(position);
    menu.findCommand("sMat"_code).setChecked(materials);
    menu.findCommand("sImg"_code).setChecked(!materials);
    menu.findCommand("pDep"_code).setChecked(position == PixelAndDepth);
    menu.findCommand("pXyz"_code).setChecked(position == PointInScene);
}

// The planes of cutouts are for whoever looks for a fault.
void prepareChannelMenu(Menu menu) {
    constexpr int channels = 6;
    // The whole item count is more than remains after the channels, which hideItems allows: of 9
    // items, 7 to 9 are hidden.
    if (!TheApp().debug) hideItems(menu, channels + 1, menu.itemCount());
}

// What the tools in use take from the picture, as far as their settings have use for it.
void preparePicks(Menu menu) {
    // Everything from this command to the end of the menu is taken for a pick, so other items must
    // go before the separator above it.
    const int first = menu.findCommand("NnPk"_code).index();
    bool any = false;
    for (int i = first; i <= menu.itemCount(); ++i) {
        const bool shows = CanBeginToolPick(menu.item(i).command());
        menu.item(i).setHidden(!shows);
        any = any || shows;
    }
    if (!any) menu.item(first - 1).setHidden(true);  // the separator
}

}  // namespace

Zuv::Handle<CFloatingCutoutItem> VumoView::cutoutAt(Point where) const {
    Zuv::Handle<CFloatingCutoutItem> cutout;
    // The bounds are checked before the point is turned into a pixel. Outside them, or without
    // floating cutouts, the handle stays empty.
    if (content.bounds().contains(where) && document().floatingCutouts)
        document().floatingCutouts->cutoutAt(cutout, pixelAt(where), 0, true);
    return cutout;
}

void VumoView::preparePictureMenu(Menu menu, Point where) const {
    constexpr int cutoutItems = 6, channelItems = 7;  // with the separators after them
    // The cutout goes along with the menu as a property. Without one, the items at the top that
    // deal with it are hidden, so cutoutItems must match their number in the interface file.
    if (const auto cutout = cutoutAt(where)) {
        menu.findCommand("seCt"_code).setChecked(cutout->isSelected());
        menu.setProperty(program().signature, ContextMenu::Cutout, cutout);
    } else {
        hideItems(menu, 1, cutoutItems);
    }
    // Of these two commands one is always hidden: the first for a cube map, the second for other
    // documents.
    menu.findCommand(document().isCubeMap() ? "zOfi"_code : "zOiv"_code).setHidden(true);
    if (Views().statusBarShows) hideItems(menu, menu.findCommand("cRGB"_code).index(), channelItems);
    preparePicks(menu);
    nameUndo(menu);
}

void VumoView::showContextMenu(Point where) {
    // The view is still written to after popUp returns, and a command chosen meanwhile may have
    // let go of it. This handle keeps it alive until the end.
    const Zuv::Handle<VumoView> alive(this);
    cancelInteraction();
    ownWindow.select();
    const StatusField field = statusFieldAt(where);
    // By now the window has been selected, so such a click still brings that about, only without a
    // menu.
    if (field == StatusField::Elsewhere) return;

    InterfaceFile file;
    Menu menu;
    const char* name = field == StatusField::Channel    ? "channelstatusmenu"
                       : field == StatusField::Material ? "materialstatusmenu"
                                                        : "rightbuttonmenu";
    // Both calls return something other than zero when they fail. The menu then simply doesn't
    // appear.
    if (InterfaceFile::open("tessavel", file) || file.createMenu(name, menu)) return;
    menu.setProperty(program().signature, ContextMenu::Mark, true);
    if (field == StatusField::Channel) prepareChannelMenu(menu);
    if (field == StatusField::Material) prepareMaterialMenu(menu);
    if (field == StatusField::None) preparePictureMenu(menu, where);

    ApplyCustomShortcuts(menu);
    // The flag is set just while popUp runs, which returns when the menu has closed.
    menuIsOpen = true;
    menu.popUp(View::convert(where, content, {}));
    menuIsOpen = false;
    menu.dispose();
}
