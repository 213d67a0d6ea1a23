#pragma once

#include <QApplication>

namespace Platform::Internal {

// Every event of Qt's passes here first: input goes its own way (input.h), and what it may dispose of stays
// in memory until it is done.
class QtApplication final : public QApplication {
public:
    using QApplication::QApplication;
    bool notify(QObject* receiver, QEvent* event) override;
    bool event(QEvent* event) override;
};

}  // namespace Platform::Internal
