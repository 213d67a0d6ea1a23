#pragma once

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>

#include "platform/internal/control.h"

// Controls with text: static text, edit fields of one line or many, combo boxes.
namespace Platform::Internal {

class TextBody : public ControlBody {
public:
    using ControlBody::ControlBody;

    virtual std::wstring text() const = 0;
    virtual void setText(const std::wstring& text) = 0;
    virtual void select(int, int) {}

    std::wstring title() const override { return text(); }
    void setTitle(const std::wstring& title) override { setText(title); }
};

class StaticTextBody : public TextBody {
public:
    explicit StaticTextBody(QLabel* itsLabel);
    std::wstring text() const override { return label.text().toStdWString(); }
    void setText(const std::wstring& text) override { label.setText(QString::fromStdWString(text)); }
    void setWrapping(bool on);

private:
    QLabel& label;
};

// Types what comes as TextInput and takes the editing commands. Return is left to the window's default
// button, except where it breaks the line.
class FieldBody : public TextBody {
public:
    using TextBody::TextBody;

    Status claim(const Event& event) override;
    Status standard(const Event& event) override;
    Focusing focusing() const override { return Focusing::ByClick; }

    // The editing commands: cut, copy, paste, clear, select all.
    virtual bool canEdit(Code edit) const = 0;
    virtual void edit(Code edit) = 0;

protected:
    bool followsPress() const override { return true; }
    int partAt(Point) const override { return ControlPart::EditText; }
    virtual bool breaksLines() const { return false; }
    virtual void insert(const std::wstring& text) = 0;

private:
    Status type(const Event& event);
    void openEditMenu(Point where);
};

// A double click takes a whole number, not just one side of its point.
class LineField : public QLineEdit {
public:
    using QLineEdit::QLineEdit;

protected:
    void mouseDoubleClickEvent(QMouseEvent* event) override;
};

class LineBody : public FieldBody {
public:
    explicit LineBody(QLineEdit* itsLine, QWidget* outer = nullptr,
                      Code controlKind = ControlKind::UnicodeEditText);

    std::wstring text() const override { return line.text().toStdWString(); }
    void setText(const std::wstring& text) override;
    void select(int from, int to) override;
    bool canEdit(Code edit) const override;
    void edit(Code edit) override;
    void focusChanged(int part) override;

protected:
    void insert(const std::wstring& text) override { line.insert(QString::fromStdWString(text)); }
    void showStart();  // of a long text, unless somebody types there

private:
    QLineEdit& line;
};

class LinesBody : public FieldBody {
public:
    explicit LinesBody(QPlainTextEdit* itsLines);

    std::wstring text() const override { return lines.toPlainText().toStdWString(); }
    void setText(const std::wstring& text) override;
    void select(int from, int to) override;
    bool canEdit(Code edit) const override;
    void edit(Code edit) override;

protected:
    bool breaksLines() const override { return true; }
    void insert(const std::wstring& text) override { lines.insertPlainText(QString::fromStdWString(text)); }

private:
    QPlainTextEdit& lines;
};

class ComboBody : public LineBody {
public:
    explicit ComboBody(QComboBox* itsBox);

    int value() const override { return box.currentIndex() + 1; }
    void setValue(int value) override;
    int maximum() const override { return box.count(); }
    void setSorted(bool on);
    void setCompleting(bool on);
    void append(const std::wstring& text);

    QComboBox& box;

private:
    bool sorted = false;
};

}  // namespace Platform::Internal
