/*
 * Joins Qt's labels, edit fields and combo boxes to the events of this layer. Commands and right
 * clicks come in through claim(), typed text through standard() and type(). Commands, from menus
 * or from shortcuts, end in the canEdit() and edit() of the concrete body, so one set of rules
 * decides what is possible. What a field has no use for is returned as not handled, which leaves
 * it to the menus or the default button.
 */
#include "platform/internal/fields.h"

#include <QClipboard>
#include <QCompleter>
#include <QGuiApplication>

#include "platform/input.h"
#include "platform/internal/focus.h"
#include "platform/internal/input.h"

namespace Platform::Internal {
namespace {

constexpr Code Cut = "cut "_code, Copy = "copy"_code, Paste = "past"_code, Clear = "clea"_code,
               SelectAll = "sall"_code;

bool isEditing(Code command) {
    return command == Cut || command == Copy || command == Paste || command == Clear || command == SelectAll;
}

// The command of a key that no menu has taken.
Code editOfKey(QKeyEvent& key) {
    // Clear has no key here, so it comes as a command alone. The 0 at the end means no command,
    // which type() relies on when it tests the result.
    const std::pair<QKeySequence::StandardKey, Code> keys[] = {{QKeySequence::Cut, Cut},
                                                               {QKeySequence::Copy, Copy},
                                                               {QKeySequence::Paste, Paste},
                                                               {QKeySequence::SelectAll, SelectAll}};
    for (const auto& [standard, command] : keys)
        if (key.matches(standard)) return command;
    return 0;
}

bool clipboardHasText() { return !QGuiApplication::clipboard()->text().isEmpty(); }

}  // namespace

StaticTextBody::StaticTextBody(QLabel* itsLabel)
    : TextBody(itsLabel, ControlKind::StaticText), label(*itsLabel) {
    // QLabel would otherwise guess, and show a text with tags in it as markup.
    label.setTextFormat(Qt::PlainText);
}

void StaticTextBody::setWrapping(bool on) {
    label.setWordWrap(on);
    label.setAlignment(Qt::AlignLeft | (on ? Qt::AlignTop : Qt::AlignVCenter));
}

// The menu that one expects at a right click into a text.
void FieldBody::openEditMenu(Point where) {
    WindowBody* owner = window();
    if (!owner) return;
    if (Window::userFocus() != owner->reference()) Window::setUserFocus(owner->reference());
    moveFocus(*owner, reference(), ControlPart::EditText);
    // The field that loses the focus commits its text first, and what the program does then may
    // remove this one.
    if (isGone()) return;
    const Menu menu = Menu::create(0);
    menu.append(L"Cut", Cut);
    menu.append(L"Copy", Copy);
    menu.append(L"Paste", Paste);
    menu.append(L"Clear", Clear);
    menu.appendSeparator();
    menu.append(L"Select All", SelectAll);
    menu.setOwner(reference());
    menu.popUp(where);
    menu.dispose();
}

// An editing command counts as handled even when canEdit() refuses it: Cut without a selection
// does nothing here and isn't passed on.
Status FieldBody::claim(const Event& event) {
    if (event.is(Events::ControlContextualClick)) {
        openEditMenu(event.valueOr(Params::MouseLocation, {}));
        return NoError;
    }
    if (event.eventClass() != Events::CommandClass) return TextBody::claim(event);
    const Command asked = event.valueOr(Params::Command, {});
    if (!isEditing(asked.id)) return EventNotHandled;
    // Other command events than this one ask about the state of the item, which can be set when
    // the command comes from a menu.
    if (event.is(Events::CommandProcess))
        edit(asked.id);
    else if (asked.menu)
        asked.menu.item(asked.item).setEnabled(canEdit(asked.id));
    return NoError;
}

Status FieldBody::standard(const Event& event) {
    return event.is(Events::TextInput) ? type(event) : TextBody::standard(event);
}

Status FieldBody::type(const Event& event) {
    const std::wstring text = event.valueOr(Params::Text, {});
    const std::uint32_t modifiers = event.valueOr(Params::KeyModifiers, 0);
    // Enter ends the input in all fields, Return where breaksLines() is false. A longer text that
    // merely contains a Return is inserted like any other.
    const bool ends =
        text.size() == 1 && (text[0] == KeyChar::Enter || (text[0] == KeyChar::Return && !breaksLines()));
    if (ends) return EventNotHandled;  // the default button's
    QKeyEvent* key = event.valueOr(QtKey, nullptr);
    if (!key) {  // the program's own event
        insert(text);
        return NoError;
    }
    if (modifiers & CommandKey)
        if (const Code wanted = editOfKey(*key)) {
            edit(wanted);
            return NoError;
        }
    // Command keys are the menus'; with arrows and the like they move by words.
    const bool writes = !key->text().isEmpty() && key->text()[0].isPrint();
    // With a modifier held, a key may bring a control character or no text, so its code is tested
    // too. Command-B is a letter by its code and goes to the menus; Command-Left lies outside the
    // range and goes to the widget.
    const bool isLetter = key->key() >= Qt::Key_Space && key->key() <= Qt::Key_AsciiTilde;
    if ((modifiers & CommandKey) && (writes || isLetter)) return EventNotHandled;
    return typeIntoWidget(event);
}

void LineField::mouseDoubleClickEvent(QMouseEvent* event) {
    QLineEdit::mouseDoubleClickEvent(event);
    bool isNumber = false;
    // Reads with a decimal point whatever the locale: "12.5" is selected whole, "12,5" keeps the
    // selection that Qt has just made.
    text().toDouble(&isNumber);
    if (isNumber) selectAll();
}

LineBody::LineBody(QLineEdit* itsLine, QWidget* outer, Code controlKind)
    : FieldBody(outer ? outer : itsLine, controlKind), line(*itsLine) {
    line.setAcceptDrops(false);  // files that are dropped on a field are its window's
}
LinesBody::LinesBody(QPlainTextEdit* itsLines)
    : FieldBody(itsLines, ControlKind::UnicodeEditText), lines(*itsLines) {
    lines.setAcceptDrops(false);
}

void LineBody::setText(const std::wstring& text) {
    // An equal text is left alone, since setting it would drop the selection and the undo history.
    const QString now = QString::fromStdWString(text);
    if (line.text() == now) return;
    line.setText(now);
    showStart();
}

void LineBody::showStart() {
    if (!line.hasFocus()) line.setCursorPosition(0);
}

// Qt wants a start and a length: 2 and 5 select three characters. From 5 to 2 the length is -3,
// and the cursor ends up at the left.
void LineBody::select(int from, int to) { line.setSelection(from, to - from); }

bool LineBody::canEdit(Code edit) const {
    // Copy and Select All come before the test for read-only fields, because they change nothing.
    if (edit == Copy) return line.hasSelectedText();
    if (edit == SelectAll) return !line.text().isEmpty();
    if (line.isReadOnly()) return false;
    return edit == Paste ? clipboardHasText() : line.hasSelectedText();
}

void LineBody::edit(Code edit) {
    if (!canEdit(edit)) return;
    if (edit == Cut) line.cut();
    if (edit == Copy) line.copy();
    if (edit == Paste) line.paste();
    // Without a selection del() would take the character after the cursor; canEdit() has made sure
    // that there is one.
    if (edit == Clear) line.del();
    if (edit == SelectAll) line.selectAll();
}

void LineBody::focusChanged(int part) {
    FieldBody::focusChanged(part);
    const int length = int(line.text().size());
    // Selects backwards, so that the cursor stands at the start and a long text shows its
    // beginning. After a click the cursor stays where the mouse has put it.
    if (part == Window::FocusNext || part == Window::FocusPrevious) line.setSelection(length, -length);
    if (part == Window::FocusNone) line.setCursorPosition(0);
}

void LinesBody::setText(const std::wstring& text) {
    const QString now = QString::fromStdWString(text);
    if (lines.toPlainText() != now) lines.setPlainText(now);
}

void LinesBody::select(int from, int to) {
    // Qt counts the end of the last paragraph as a character: "abc" has four, an empty document
    // one. Positions beyond the text are clamped, since a cursor refuses them.
    const int length = lines.document()->characterCount() - 1;
    QTextCursor cursor = lines.textCursor();
    cursor.setPosition(std::clamp(from, 0, length));
    cursor.setPosition(std::clamp(to, 0, length), QTextCursor::KeepAnchor);
    lines.setTextCursor(cursor);
}

bool LinesBody::canEdit(Code edit) const {
    const bool selected = lines.textCursor().hasSelection();
    if (edit == Copy) return selected;
    if (edit == SelectAll) return !lines.document()->isEmpty();
    if (lines.isReadOnly()) return false;
    return edit == Paste ? clipboardHasText() : selected;
}

void LinesBody::edit(Code edit) {
    if (!canEdit(edit)) return;
    if (edit == Cut) lines.cut();
    if (edit == Copy) lines.copy();
    if (edit == Paste) lines.paste();
    // The cursor is a copy, but it edits the same document. The clear() of the widget would remove
    // the whole text.
    if (edit == Clear) lines.textCursor().removeSelectedText();
    if (edit == SelectAll) lines.selectAll();
}

// The box has to be editable already, or it has no line edit to hand on.
ComboBody::ComboBody(QComboBox* itsBox)
    : LineBody(itsBox->lineEdit(), itsBox, ControlKind::ComboBox), box(*itsBox) {
    // Qt would otherwise add what is typed to the list at the Return key.
    box.setInsertPolicy(QComboBox::NoInsert);
    connect(itsBox, &QComboBox::activated, this, [this] { reportHit(ControlPart::Button); });
}

void ComboBody::setValue(int value) {
    const QSignalBlocker silent(box);
    // Values count from one: 3 is Qt's index 2, and 0 becomes -1, no choice.
    box.setCurrentIndex(value - 1);
    showStart();
}

void ComboBody::setSorted(bool on) {
    // Switching it off keeps the present order; later items then go to the end.
    sorted = on;
    if (on) box.model()->sort(0);
}

void ComboBody::setCompleting(bool on) {
    if (!on) {
        box.setCompleter(nullptr);
        return;
    }
    auto* completer = new QCompleter(box.model(), &box);
    completer->setCompletionMode(QCompleter::InlineCompletion);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    box.setCompleter(completer);
}

void ComboBody::append(const std::wstring& text) {
    const QSignalBlocker silent(box);
    // Qt chooses the first item that comes into an empty box and writes it into the field, so the
    // typed text is kept and put back at the end.
    const QString typed = box.currentText();
    box.addItem(QString::fromStdWString(text));
    if (sorted) box.model()->sort(0);
    box.setEditText(typed);
}

}  // namespace Platform::Internal
