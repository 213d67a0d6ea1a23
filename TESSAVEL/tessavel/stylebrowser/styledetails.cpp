/*
 * Shows the details of the selected items in a pane that scrolls inside a frame. attach() binds
 * the controls, then wraps the pane in a scroll view, and has to run before anything is shown.
 * show() fills the fields that all items have and, for a single style, goes on to either the
 * command part or showStyle(), whose helpers each hide what the style doesn't set. The controls
 * are reused from one selection to the next, so each helper has to set visibility both ways.
 * Scrolling is kept in one offset, which placePane() limits and applies.
 */
#include "tessavel/stylebrowser/styledetails.h"

#include <algorithm>

#include "platform/eventkinds.h"
#include "tessavel/stylebrowser/stylecells.h"
#include "toolkit/scrollview.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylelisting.h"
#include "tvlmain/toolboxstate.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

using namespace Platform;

namespace {

// The locks take four consecutive numbers from FirstLockId, 502 to 505, so the next control starts
// at 506.
constexpr int NameId = 201, DescriptionId = 202, UrlId = 203, ApplyId = 204, UpdateId = 205,
              CommandPart = 400, CommandId = 401, StylePart = 500, ToolId = 501, FirstLockId = 502,
              SummaryId = 506, ColourId = 507, TextureId = 508, GrainId = 509, FogId = 510, BlendId = 511,
              ColourAmountId = 512, TextureAmountId = 513, FadeId = 515;
constexpr int Nothing = 821;  // the icon of what is off
constexpr int SmallScroll = 20;

// The order of these rows is the order in which the lock icons appear.
constexpr struct {
    int bit, icon;
    std::uint32_t text;
} lockRows[] = {{PlaneLock, 855, 10693},
                {OrientationLock, 856, 10695},
                {MaterialLock, 857, 10697},
                {ColourLock, 859, 10699}};
constexpr int MaterialListIcon = 858;

std::wstring percent(int value) { return Zuv::FormatWideString(L"%d%%", value); }

// A full amount isn't worth a label: 40 shows "40%", while 100 hides the control.
void showAmount(TextControl& control, int amount) {
    control.setText(percent(amount));
    control.setVisible(amount < 100);
}

// What all items have, or nothing.
template <class Read>
std::wstring common(const StyleItems& items, Read read) {
    // The list must not be empty, as its first item is read; show() sees to that. Texts A, A, B
    // give an empty text.
    const std::wstring first = read(*items.front());
    const bool same = std::ranges::all_of(items, [&](const auto& item) { return read(*item) == first; });
    return same ? first : std::wstring();
}

}  // namespace

std::vector<int> DetailsPaneControl::controlIds() {
    return {200,
            NameId,
            DescriptionId,
            UrlId,
            ApplyId,
            UpdateId,
            CommandPart,
            CommandId,
            StylePart,
            ToolId,
            FirstLockId,
            FirstLockId + 1,
            FirstLockId + 2,
            FirstLockId + 3,
            SummaryId,
            ColourId,
            TextureId,
            GrainId,
            FogId,
            BlendId,
            ColourAmountId,
            TextureAmountId,
            FadeId};
}

// The pane moves up and down in a frame that has the size of what shows.
Status DetailsPaneControl::attach(Window window, int controlId) {
    // A failure is returned before any part is bound or any view is moved.
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    const struct {
        AnyControl& control;
        int id;
    } parts[] = {{name, NameId},
                 {description, DescriptionId},
                 {url, UrlId},
                 {apply, ApplyId},
                 {update, UpdateId},
                 {command, CommandId},
                 {tool, ToolId},
                 {locks[0], FirstLockId},
                 {locks[1], FirstLockId + 1},
                 {locks[2], FirstLockId + 2},
                 {locks[3], FirstLockId + 3},
                 {summary, SummaryId},
                 {colour, ColourId},
                 {texture, TextureId},
                 {grain, GrainId},
                 {fog, FogId},
                 {blend, BlendId},
                 {colourAmount, ColourAmountId},
                 {textureAmount, TextureAmountId},
                 {fade, FadeId}};
    for (const auto& part : parts) part.control.attach(window, part.id);
    description.setMultiLine();
    commandPart.extract(window, CommandPart);
    stylePart.extract(window, StylePart);

    // The size is read while the pane still has the frame from the interface file. The height is
    // the least that placePane() gives the pane, and the width goes into neededWidth().
    const View pane = control(), around = pane.parent();
    width = pane.frame().width;
    height = pane.frame().height;
    scroller = CreateScrollView();
    View::create(PlainViewClass, frame);
    // The scroll view takes the pane's place in the old parent, so frame and layout are copied
    // before the pane moves into the new frame and placePane() alters its position.
    scroller.setFrame(pane.frame());
    scroller.setLayout(pane.layout());
    around.addSubview(scroller);
    frame.addSubview(pane);
    frame.setVisible(true);
    scroller.addSubview(frame);
    Control(scroller).setData(0, ScrollViewData::AutoHide, true);
    scroller.setVisible(true);
    // The frame answers the scroll view's questions and requests, and hears of its own changes of
    // size; handleEvent() deals with them.
    installHandler(frame,
                   {Events::ControlBoundsChanged, Events::ScrollableGetInfo, Events::ScrollableScrollTo});
    placePane();
    return NoError;
}

double DetailsPaneControl::neededWidth() const { return width + ScrollBarWidth; }

void DetailsPaneControl::placePane() {
    const Rect room = frame.bounds();
    // With a height of 600 and room for 400, the offset stays between 0 and 200. With room for 700
    // the inner max makes the upper limit 0 rather than -100, which clamp needs, as its limits
    // must not be reversed.
    scrolled = std::clamp(scrolled, 0.0, std::max(0.0, height - room.height));
    // Moving the pane up by the offset is what scrolls it. In a frame higher than the pane needs,
    // the pane grows to fill it.
    control().setFrame({0, -scrolled, room.width, std::max(height, room.height)});
}

Status DetailsPaneControl::handleEvent(HandlerCall& call, const Event& event) {
    // The callback stores the wanted offset as it comes; placePane() then brings it into range.
    // Events that aren't about scrolling go on to the base class.
    const Status status = FollowScrollView(event, frame, {height, SmallScroll, scrolled}, [this](double y) {
        scrolled = y;
        placePane();
    });
    return status == EventNotHandled ? AnyControl::handleEvent(call, event) : status;
}

void DetailsPaneControl::show(const StyleItems& items) {
    // Null for no item as well as for several: the name then stays empty, and the three fields
    // can't be edited.
    StyleItem* const only = items.size() == 1 ? items.front().get() : nullptr;
    name.setText(only ? only->name() : std::wstring());
    const auto describe = [](const StyleItem& item) { return item.description(); };
    const auto address = [](const StyleItem& item) { return item.url(); };
    description.setText(items.empty() ? std::wstring() : common(items, describe));
    url.setText(items.empty() ? std::wstring() : common(items, address));
    const bool editable = only && !(only->flags() & StyleItem::NoEdits);
    for (AnyControl* const field : {&name, &description, &url}) field->setEnabled(editable);

    // Null also for a library or a category, so that both parts and both buttons are hidden before
    // the early return.
    TsvStyle* const style = only && only->kind == StyleItem::Style ? static_cast<TsvStyle*>(only) : nullptr;
    commandPart.setVisible(style && style->isCommand());
    stylePart.setVisible(style && !style->isCommand());
    apply.setVisible(style && !style->isCommand());
    update.setVisible(style && !style->isCommand());
    if (!style) return;
    if (style->isCommand()) {
        command.setText(StyleCommandText(style->command));
    } else {
        showStyle(*style);
        // Only the update button depends on whether the item may be edited; the apply button is
        // left as it is.
        update.setEnabled(editable);
    }
}

void DetailsPaneControl::showStyle(TsvStyle& style) {
    showTool(style);
    showLocks(style);
    showColourAndTexture(style);
    showGrainFogAndBlend(style);
}

void DetailsPaneControl::showTool(TsvStyle& style) {
    const std::wstring text = StyleCellText(style, StyleColumns::Tool);
    // A style with neither tool nor effect has an empty text, and so gets no picture either.
    const Image picture = text.empty() ? Image() : StyleIconImage(style, ToolField);
    tool.setVisible(bool(picture));
    if (picture) tool.setImage(picture, {});
    summary.setText(text);
}

// Only those that are on show, one after the other.
void DetailsPaneControl::showLocks(TsvStyle& style) {
    // -1 stands for a style that doesn't set the locks, which must be told apart from 0, a style
    // that turns them all off.
    const int mask = style.activeFields & MatteField ? style.toolState().lockMask : -1;
    const bool hasList = SettingsStore(&style).getInt(L"Matte", L"MaterialList", 0) != 0;
    std::size_t used = 0;
    if (mask != -1)
        for (const auto& row : lockRows) {
            // Locks that are on fill the controls from the left without gaps: with the plane and
            // colour bits set, locks[0] gets icon 855, locks[1] gets 859 and the other two are
            // hidden.
            if (!(mask & row.bit)) continue;
            const int icon = row.bit == MaterialLock && hasList ? MaterialListIcon : row.icon;
            locks[used].setVisible(true);
            locks[used++].setIcon(Icon::numbered(icon), Zuv::MessageText(row.text));
        }
    // A style that sets the locks but has none of the four on still shows one icon, unlike a style
    // that leaves them alone, which shows none.
    if (mask != -1 && used == 0) {
        locks[used].setVisible(true);
        locks[used++].setIcon(Icon::numbered(871), Zuv::MessageText(10701));
    }
    for (; used < std::size(locks); ++used) locks[used].setVisible(false);
}

void DetailsPaneControl::showColourAndTexture(TsvStyle& style) {
    const ToolState& state = style.toolState();
    const bool setsColour = style.activeFields & ColourField;
    colour.setVisible(setsColour);
    // Hidden first, since showAmount() is reached only when the style sets a colour; otherwise the
    // amount of the style shown before would remain.
    colourAmount.setVisible(false);
    if (setsColour) {
        const RgbPixel c = state.colour;
        // Below 100 the level is part of the message too, so the two formats take different
        // numbers of values.
        colour.setColour(
            c.red, c.green, c.blue,
            state.resultLevel >= 100
                ? Zuv::FormatWideString(Zuv::MessageText(10703), c.red, c.green, c.blue)
                : Zuv::FormatWideString(Zuv::MessageText(10702), state.resultLevel, c.red, c.green, c.blue));
        showAmount(colourAmount, state.resultLevel);
    }
    const bool setsTexture = style.activeFields & TextureField;
    texture.setVisible(setsTexture);
    textureAmount.setVisible(false);
    if (!setsTexture) return;
    // A texture that is set to off shows the icon for nothing, and its amount stays hidden.
    if (!state.textureOn) return texture.setIcon(Icon::numbered(Nothing), Zuv::MessageText(10705));
    texture.setImage(StyleIconImage(style, TextureField), Zuv::MessageText(10704));
    showAmount(textureAmount, state.textureLevel);
}

void DetailsPaneControl::showGrainFogAndBlend(TsvStyle& style) {
    const ToolState& state = style.toolState();
    const bool setsGrain = style.activeFields & GrainField;
    grain.setVisible(setsGrain);
    // Grain mode 0 means that the style turns grain off, which is shown, while a style that
    // doesn't set grain shows nothing here.
    if (setsGrain && !state.grainMode) grain.setIcon(Icon::numbered(Nothing), Zuv::MessageText(10707));
    if (setsGrain && state.grainMode)
        grain.setImage(StyleIconImage(style, GrainField), Zuv::MessageText(10706));
    // The fog mode is the index into this table: 0 is off, 1 has icon 813 and 2 has icon 814.
    static constexpr struct {
        int icon;
        std::uint32_t text;
    } fogs[] = {{Nothing, 10710}, {813, 10708}, {814, 10709}};
    // The range is checked before the table is read, so an unknown mode hides the control instead
    // of reading beyond the end.
    const bool showsFog =
        (style.activeFields & FogField) && state.fogMode >= 0 && state.fogMode < int(std::size(fogs));
    fog.setVisible(showsFog);
    if (showsFog)
        fog.setIcon(Icon::numbered(fogs[state.fogMode].icon), Zuv::MessageText(fogs[state.fogMode].text));

    const bool setsBlend = style.activeFields & BlendField;
    blend.setVisible(setsBlend);
    // Hidden before the early return, so that no amount of an earlier style remains without its
    // blend mode.
    fade.setVisible(false);
    if (!setsBlend) return;
    blend.setText(Zuv::MessageText(BlendModeMessage(state.blendMode)));
    showAmount(fade, state.fade);
}
