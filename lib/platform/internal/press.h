#pragma once

#include <QMouseEvent>
#include <memory>

// The press of the mouse that came last, and the drag that it began.
namespace Platform::Internal {

struct Press {
    Qt::MouseButton button = Qt::NoButton;
    QPoint where;
    std::uint64_t time = 0;           // milliseconds
    int count = 0;                    // of the clicks that belong together
    const QWidget* widget = nullptr;  // only to compare: it may be gone
    std::uint64_t window = 0;         // gets the drags and the up, wherever they are
    bool rests = true;                // the pointer hasn't left its place, as far as isTremble knows
};
Press& lastPress();
void notePress(const QWidget& widget, const QMouseEvent& press);

// A drag belongs to the button that began it. Others that are pressed meanwhile count for nobody: the finger
// often touches those at a pen's side.
bool isOthersDrag(const QMouseEvent& event);
// The same event as if the other buttons were up; none when they are.
std::unique_ptr<QMouseEvent> withoutOthers(const QMouseEvent& event);

// A menu opens, and a double click selects a word, while the button is still down. Until the pointer has left
// its place it only trembles, above all a pen's: it chooses nothing, and the word stays selected.
bool isTremble(const QWidget& widget, const QMouseEvent& event);

// For each widget that hides. Qt forgets the one that was pressed, and would tell nobody of the rest of the
// drag.
void keepDrag(const QWidget& hidden);

}  // namespace Platform::Internal
