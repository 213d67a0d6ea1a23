/*
 * Works out how many pixels to add to or cut from each side of a picture. Typed margins and a
 * rectangle drawn in the picture both end up in the raw margins, and update() then refreshes the
 * fields, the size and memory texts, the OK button and the outline. Readers of the result go
 * through extent(), which puts inverted margins right. The document itself is never changed here;
 * the caller gets the margins when the user agrees.
 */
#include "tessavel/properties/extentdialog.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/pointpick.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/document/document.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

constexpr int LeastSide = 10;
constexpr double MostMemoryMB = 2048, WorthTellingMB = 32;
constexpr std::uint32_t NewSize = 12034, MemoryNeeded = 90011;
constexpr int RectangleCursor = 751;

}  // namespace

// Around the new picture.
class CExtentDlg::Outline final : public PseudoCursor {
public:
    explicit Outline(const CExtentDlg& itsDialog) : dialog(itsDialog) {}
    void draw(Context& context, PixelPoint, VumoViewBase& view) override {
        const VumoDocument& document = dialog.document;
        if (&view.document() != &document) return;
        const CanvasMargins m = dialog.extent();
        // Both corners are pixels inside the new picture, hence the - 1. At width 160 with left
        // -20 and right -40 the outline runs from x 20 to 119, which is 100 columns.
        view.drawRect(context, {-m.left, -m.top},
                      {document.width() + m.right - 1, document.height() + m.bottom - 1});
    }

private:
    const CExtentDlg& dialog;
};

class CExtentDlg::RectanglePicker final : public PointPicker {
public:
    explicit RectanglePicker(CExtentDlg& itsDialog) : dialog(itsDialog) {}

private:
    void pressed(const PickPlace&) override { isPressed = true; }
    void moved(const PickPlace& place) override {
        if (isPressed && isDragging()) dialog.dragTo(pressedAt().pixel, place.pixel);
    }
    // How the pick ended makes no difference: the margins of the last move stay.
    void ended(const PickPlace&, Pick) override { isPressed = false; }

    CExtentDlg& dialog;
    bool isPressed = false;
};

CExtentDlg::CExtentDlg(const VumoDocument& about)
    : ModalDialog("imageextent", "ImageExtent"), document(about) {
    const std::pair<int, AnyControl*> controls[] = {{1, &top},          {2, &bottom},  {3, &left},
                                                    {4, &right},        {5, &size},    {7, &ok},
                                                    {100, &memoryPane}, {101, &memory}};
    for (const auto& [id, control] : controls) control->attach(window, id);
    // What is drawn in the picture may reach farther than what can be typed.
    const auto follow = [this](IntegerControl& field, int& margin, int most) {
        field.whenChanged([this, &field, &margin, most](int) {
            // update() writes the limited number back into the field, so typing 500 for the left
            // of a picture 160 wide shows 160. The margins are captured by reference and live as
            // long as the fields do.
            margin = std::clamp(field.getValue(), -most, most);
            update();
        });
    };
    follow(top, margins.top, document.height());
    follow(bottom, margins.bottom, document.height());
    follow(left, margins.left, document.width());
    follow(right, margins.right, document.width());
    MoveBesidePicture(window);
    // The member outlineBefore is constructed before this body runs, so it comes ahead of the
    // change of pseudo cursor here.
    SetPseudoCursor(Zuv::MakeHandle<Outline>(*this));
    update();
}

CExtentDlg::~CExtentDlg() {
    // The outline refers to this dialog, so it has to go before the dialog does.
    Views().erasePseudoCursor();  // the tool's shows where the mouse is, if it is over a picture
    outlineBefore.bringBack();
}

// A rectangle that was drawn the wrong way round is the same rectangle.
CanvasMargins CExtentDlg::extent() const {
    const int width = document.width(), height = document.height();
    CanvasMargins m = margins;
    // Swaps the two edges when they have crossed. Width 160 with left and right both -100 gives
    // -40; the new margins are both -60, and the width is 40. The next line starts from m, so it
    // keeps what was done here.
    if (width + m.left + m.right < 0) m = {-m.right - width, -width - m.left, m.top, m.bottom};
    if (height + m.top + m.bottom < 0) m = {m.left, m.right, -m.bottom - height, -height - m.top};
    return m;
}

void CExtentDlg::update() {
    top.setValue(margins.top);
    bottom.setValue(margins.bottom);
    left.setValue(margins.left);
    right.setValue(margins.right);

    const CanvasMargins m = extent();
    const int width = document.width() + m.left + m.right, height = document.height() + m.top + m.bottom;
    size.setText(Zuv::FormatWideString(Zuv::MessageText(NewSize), width, height));
    const double megabytes = NewDocumentMemoryMB(width, height, nullptr);
    memoryPane.setVisible(megabytes >= WorthTellingMB && megabytes <= MostMemoryMB);
    memory.setText(Zuv::FormatWideString(Zuv::MessageText(MemoryNeeded), Zuv::RoundToPixel(megabytes)));
    // The sides come from extent(), so crossed margins can be agreed to as well. accept() asks
    // this button, which makes this the one place where the limits are checked.
    ok.setEnabled(width >= LeastSide && height >= LeastSide && megabytes <= MostMemoryMB);
    if (VumoView* front = TheApp().frontDocumentView()) Views().drawPseudoCursorAt(*front);
}

void CExtentDlg::dragTo(PixelPoint from, PixelPoint to) {
    const auto [minX, maxX] = std::minmax(from.x, to.x);
    const auto [minY, maxY] = std::minmax(from.y, to.y);
    // Margins count outwards, so a rectangle inside the picture gives negative ones. From x 120 to
    // 20 in a width of 160: left -20, right -40.
    margins = {-minX, maxX - document.width(), -minY, maxY - document.height()};
    update();
}

void CExtentDlg::pickRectangle() {
    window.clearFocus();
    // Fetched before the picker begins and set again afterwards, so that our outline is the one
    // that follows the drag.
    const auto outline = GetPseudoCursor();
    RectanglePicker picker(*this);
    if (!picker.begin(RectangleCursor)) return;
    SetPseudoCursor(outline);
    update();
    LetPick(picker);
    update();
}

Status CExtentDlg::handleEvent(HandlerCall& call, const Event& event) {
    if (!event.is(Events::CommandProcess) || event.valueOr(Params::Command, {}).id != "exPk"_code)
        return ModalDialog::handleEvent(call, event);
    pickRectangle();
    return NoError;
}

bool RunImageExtentDialog(const VumoDocument& document, CanvasMargins& margins) {
    Window::setUserFocus({});  // what is typed in a palette would bring the tool's outline in place of ours
    CExtentDlg dialog(document);
    if (!dialog.run()) return false;
    // Written only on agreement; after a cancel the caller's margins are as they were.
    margins = dialog.extent();
    return true;
}
