#pragma once

#include <string>

#include "toolkit/anycontrol.h"

// A field with a list of texts to choose from, which completes what is typed. The interface file gives the
// first items.
class ComboBoxControl : public AnyControl {
public:
    Platform::Status attach(Platform::Window window, int controlId) override;

    void setAutoSort() { control().setSorted(true); }
    void appendItem(const std::wstring& text) { control().appendToList(text); }
    void removeAllItems();
    void setText(const std::wstring& text) { control().setText(text); }
    std::wstring getText() const { return control().text(); }

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
};
