#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "platform/geometry.h"
#include "platform/menu.h"
#include "platform/window.h"

namespace Platform {

class Context;
class Toolbar;
class ToolbarItem;

// What a command event asks for, and where it was chosen.
struct Command {
    Code id = 0;
    Menu menu;     // none when it didn't come from a menu
    int item = 0;  // from 1
    bool fromMenu = false;

    friend bool operator==(const Command&, const Command&) = default;
};

// The events that the layer sends, with what they carry. Parameters marked "answer" may be changed by a
// handler.
namespace Events {

// The program comes to the front or leaves it.
inline constexpr Code ApplicationClass = "appl"_code;
inline constexpr EventKind ApplicationActivated{ApplicationClass, 1};
inline constexpr EventKind ApplicationDeactivated{ApplicationClass, 2};

// What the desktop asks of the program: Params::Files with the middle two.
inline constexpr Code RequestClass = "aevt"_code;
inline constexpr EventKind OpenApplication{RequestClass, "oapp"_code};
inline constexpr EventKind OpenDocuments{RequestClass, "odoc"_code};
inline constexpr EventKind PrintDocuments{RequestClass, "pdoc"_code};
inline constexpr EventKind QuitApplication{RequestClass, "quit"_code};

// Params::Command, Params::MenuContext; for a toolbar's item also Params::ToolbarItem.
inline constexpr Code CommandClass = "cmds"_code;
inline constexpr EventKind CommandProcess{CommandClass, 1};
inline constexpr EventKind CommandUpdateStatus{CommandClass, 2};

// Params::KeyCharacter, KeyCode, KeyModifiers; the last has only the modifiers.
inline constexpr Code KeyboardClass = "keyb"_code;
inline constexpr EventKind KeyDown{KeyboardClass, 1};
inline constexpr EventKind KeyRepeat{KeyboardClass, 2};
inline constexpr EventKind KeyUp{KeyboardClass, 3};
inline constexpr EventKind KeyModifiersChanged{KeyboardClass, 4};

// Params::Text, KeyModifiers: what a key is about to type into the focused control.
inline constexpr Code TextInputClass = "text"_code;
inline constexpr EventKind TextInput{TextInputClass, 2};

// Params::Menu; end: MenuDismissed; populate and opening: MenuContext.
inline constexpr Code MenuClass = "menu"_code;
inline constexpr EventKind MenuEndTracking{MenuClass, 2};
inline constexpr EventKind MenuOpening{MenuClass, 4};
inline constexpr EventKind MenuPopulate{MenuClass, 9};

// Params::MouseLocation, WindowMouseLocation, KeyModifiers; down, up, dragged: MouseButton, ClickCount, and
// with a pen Pressure; wheel: WheelDelta.
inline constexpr Code MouseClass = "mous"_code;
inline constexpr EventKind MouseDown{MouseClass, 1};
inline constexpr EventKind MouseUp{MouseClass, 2};
inline constexpr EventKind MouseMoved{MouseClass, 5};
inline constexpr EventKind MouseDragged{MouseClass, 6};
inline constexpr EventKind MouseWheelMoved{MouseClass, 10};

// Params::PenEntering, PenPointer.
inline constexpr Code TabletClass = "tblt"_code;
inline constexpr EventKind TabletProximity{TabletClass, 2};

// Params::Window.
inline constexpr Code WindowClass = "wind"_code;
inline constexpr EventKind WindowActivated{WindowClass, 5};
inline constexpr EventKind WindowDeactivated{WindowClass, 6};
inline constexpr EventKind WindowGetClickActivation{WindowClass, 7};  // answer: ClickActivation
inline constexpr EventKind WindowShown{WindowClass, 24};
inline constexpr EventKind WindowHidden{WindowClass, 25};
// CurrentBounds (answer), OriginalBounds, BoundsAttributes. The bounds are those of the content.
inline constexpr EventKind WindowBoundsChanging{WindowClass, 26};
inline constexpr EventKind WindowBoundsChanged{WindowClass, 27};  // CurrentBounds, BoundsAttributes
inline constexpr EventKind WindowDragStarted{WindowClass, 30};
inline constexpr EventKind WindowDragCompleted{WindowClass, 31};
inline constexpr EventKind WindowCollapsed{WindowClass, 67};
inline constexpr EventKind WindowExpanded{WindowClass, 70};
inline constexpr EventKind WindowClose{WindowClass, 72};   // unhandled, it closes and disposes of the window
inline constexpr EventKind WindowClosed{WindowClass, 73};  // the window and its properties still exist
// The workspace has changed its size: AvailableBounds.
inline constexpr EventKind WindowConstrain{WindowClass, 83};

// Params::View, the one that the event is about. Hits, clicks and drags go on to the views around it when
// nobody took them; the others are its own affair, as are those of the class ScrollableClass.
inline constexpr Code ControlClass = "cntl"_code;
inline constexpr EventKind ControlHit{ControlClass, 1};               // Part, KeyModifiers
inline constexpr EventKind ControlHitTest{ControlClass, 3};           // ViewPoint; answer: Part
inline constexpr EventKind ControlDraw{ControlClass, 4};              // DrawContext, DrawArea
inline constexpr EventKind ControlSetFocusPart{ControlClass, 7};      // Part, also as answer
inline constexpr EventKind ControlContextualClick{ControlClass, 12};  // ViewPoint, WindowMouseLocation
// The same, ClickCount, MouseButton, KeyModifiers, Part.
inline constexpr EventKind ControlClick{ControlClass, 13};
inline constexpr EventKind ControlGetClickActivation{ControlClass, 17};  // the same; answer: ClickActivation
// Files from elsewhere, in Params::Files. Only a window with automatic drag tracking says when they come and
// go. What nobody receives is opened like the desktop's own requests.
inline constexpr EventKind ControlDragEnter{ControlClass, 18};  // answer: AcceptsDrop
inline constexpr EventKind ControlDragLeave{ControlClass, 20};
inline constexpr EventKind ControlDragReceive{ControlClass, 21};
inline constexpr EventKind ControlTrackingAreaEntered{ControlClass, 23};  // TrackingArea, ViewPoint
inline constexpr EventKind ControlTrackingAreaExited{ControlClass, 24};
inline constexpr EventKind ControlTrack{ControlClass, 51};            // ViewPoint; answer: Part
inline constexpr EventKind ControlGetPartRegion{ControlClass, 101};   // Part; answer: DrawArea
inline constexpr EventKind ControlSetData{ControlClass, 103};         // Part, DataTag, Data
inline constexpr EventKind ControlGetData{ControlClass, 104};         // Part, DataTag; answer: Data
inline constexpr EventKind ControlSubviewAdded{ControlClass, 152};    // Subview
inline constexpr EventKind ControlSubviewRemoved{ControlClass, 153};  // Subview
inline constexpr EventKind ControlBoundsChanged{ControlClass, 154};   // OldFrame, NewFrame
inline constexpr EventKind ControlInitialize{ControlClass, 1000};     // answer: Features

// A view inside a scroll view.
inline constexpr Code ScrollableClass = "scrl"_code;
// Answer: ImageSize, ViewSize, LineSize, Origin.
inline constexpr EventKind ScrollableGetInfo{ScrollableClass, 1};
inline constexpr EventKind ScrollableInfoChanged{ScrollableClass, 2};
inline constexpr EventKind ScrollableScrollTo{ScrollableClass, 10};  // Origin

// To the delegate of a toolbar: Params::Toolbar.
inline constexpr Code ToolbarClass = "tbar"_code;
inline constexpr EventKind ToolbarGetDefaultIdentifiers{ToolbarClass, 1};  // Identifiers, a list to add to
inline constexpr EventKind ToolbarGetAllowedIdentifiers{ToolbarClass, 2};
inline constexpr EventKind ToolbarCreateItem{ToolbarClass, 3};  // Identifier; answer: ToolbarItem

// To the procedure of a registered class.
inline constexpr Code ObjectClass = "hiob"_code;
inline constexpr EventKind ObjectConstruct{ObjectClass, 1};   // ConstructedObject; answer: Instance
inline constexpr EventKind ObjectInitialize{ObjectClass, 2};  // ConstructedObject
inline constexpr EventKind ObjectDestruct{ObjectClass, 3};

}  // namespace Events

// Bits of Params::MenuContext.
inline constexpr std::uint32_t MenuBarTracking = 1 << 16;
inline constexpr std::uint32_t PopUpTracking = 1 << 17;
inline constexpr std::uint32_t KeyMatching = 1 << 18;
inline constexpr std::uint32_t CommandSearch = 1 << 20;

// Params::ClickActivation: what a press of the mouse does besides being seen.
enum class ClickActivation : std::uint32_t { Nothing = 0, Handle = 1, Activate = 2, ActivateAndHandle = 3 };

// Bits of Params::BoundsAttributes.
inline constexpr std::uint32_t UserDrag = 1;
inline constexpr std::uint32_t UserResize = 2;
inline constexpr std::uint32_t SizeChanged = 4;
inline constexpr std::uint32_t OriginChanged = 8;

// Params::PenPointer.
enum class PenPointer : std::uint32_t { Unknown = 0, Pen = 1, Cursor = 2, Eraser = 3 };

namespace Params {

// What posted events are sent to.
inline constexpr Param<EventTarget> PostTarget{"ptrg"_code};

// The object that the event is about.
inline constexpr Param<Platform::Window> Window{"----"_code};
inline constexpr Param<Platform::View> View{"----"_code};
inline constexpr Param<Platform::Menu> Menu{"----"_code};
inline constexpr Param<Platform::Command> Command{"----"_code};

inline constexpr Param<std::vector<std::filesystem::path>> Files{"file"_code};  // paths

inline constexpr Param<std::uint32_t> MenuContext{"mctx"_code};
inline constexpr Param<std::uint32_t> MenuDismissed{"mdis"_code};  // 1: an item was chosen

inline constexpr Param<char32_t> KeyCharacter{"kchr"_code};  // see input.h for those without a sign
inline constexpr Param<std::uint32_t> KeyCode{"kcod"_code};
inline constexpr Param<std::uint32_t> KeyModifiers{"kmod"_code};
inline constexpr Param<std::wstring> Text{"tstx"_code};

inline constexpr Param<Point> MouseLocation{"mloc"_code};        // in the workspace
inline constexpr Param<Point> WindowMouseLocation{"wmou"_code};  // from the corner of the title bar
inline constexpr Param<std::uint32_t> MouseButton{"mbtn"_code};  // 1 left, 2 right, 3 middle
inline constexpr Param<std::uint32_t> ClickCount{"ccnt"_code};
inline constexpr Param<int> WheelDelta{"mwdl"_code};          // whole notches, positive away from the user
inline constexpr Param<std::uint32_t> Pressure{"pres"_code};  // 0 to 65535; absent without a pen
inline constexpr Param<bool> PenEntering{"pent"_code};
inline constexpr Param<Platform::PenPointer> PenPointer{"pptr"_code};

inline constexpr Param<Platform::ClickActivation> ClickActivation{"clac"_code};
inline constexpr Param<Bounds> AvailableBounds{"avlb"_code};
inline constexpr Param<Bounds> CurrentBounds{"crct"_code};
inline constexpr Param<Bounds> OriginalBounds{"orct"_code};  // before the drag or resize began
inline constexpr Param<std::uint32_t> BoundsAttributes{"attr"_code};

inline constexpr Param<int> Part{"cprt"_code};
inline constexpr Param<Point> ViewPoint{"mouv"_code};  // in the view's own coordinates
inline constexpr Param<Context*> DrawContext{"cntx"_code};
inline constexpr Param<Area> DrawArea{"rgnh"_code};
inline constexpr Param<std::uint64_t> TrackingArea{"ctra"_code};
inline constexpr Param<bool> AcceptsDrop{"drop"_code};
inline constexpr Param<Code> DataTag{"cdtg"_code};
inline constexpr Param<std::any> Data{"cdbf"_code};
inline constexpr Param<Platform::View> Subview{"csub"_code};
inline constexpr Param<Rect> OldFrame{"oldf"_code};
inline constexpr Param<Rect> NewFrame{"newf"_code};
inline constexpr Param<std::uint32_t> Features{"cftr"_code};

inline constexpr Param<Size> ImageSize{"imsz"_code};
inline constexpr Param<Size> ViewSize{"vwsz"_code};
inline constexpr Param<Size> LineSize{"lnsz"_code};
inline constexpr Param<Point> Origin{"orgn"_code};

inline constexpr Param<Platform::Toolbar> Toolbar{"tbar"_code};
inline constexpr Param<Platform::ToolbarItem> ToolbarItem{"tbit"_code};
inline constexpr Param<std::string> Identifier{"tbii"_code};
inline constexpr Param<std::vector<std::string>*> Identifiers{"marr"_code};

inline constexpr Param<Object> ConstructedObject{"hioi"_code};
inline constexpr Param<void*> Instance{"inst"_code};

}  // namespace Params
}  // namespace Platform
