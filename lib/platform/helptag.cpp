/*
 * Keeps help content with views and menu items, and shows a tag on the workspace when told to. The
 * setters only record what they get in the body they find; showHelpTag takes its text directly and
 * reads none of it. The tag is one label in the workspace's window, made when first shown, then
 * reused and merely hidden in between.
 */
#include "platform/helptag.h"

#include <QLabel>
#include <QToolTip>

#include "platform/internal/dispatch.h"
#include "platform/internal/menu.h"
#include "platform/internal/view.h"
#include "platform/internal/window.h"

namespace Platform {
namespace {

constexpr char TagName[] = "help tag";

// Searching by object name instead of keeping a pointer means that nothing dangles if the window
// goes and takes its children along. Null until a tag has been shown.
QLabel* shownTag() {
    return Internal::workspaceArea().window()->findChild<QLabel*>(QLatin1String(TagName),
                                                                  Qt::FindDirectChildrenOnly);
}

}  // namespace

// A call from another thread gets the same error as a view that isn't found.
Status setHelp(View view, const HelpContent& help) {
    auto* body = Internal::onMainThread() ? Internal::find<Internal::ViewBody>(view) : nullptr;
    if (!body) return InvalidControl;
    body->help = help;
    return NoError;
}

Status setHelp(View view, std::function<HelpContent(Point, Rect&)> helpAt) {
    auto* body = Internal::onMainThread() ? Internal::find<Internal::ViewBody>(view) : nullptr;
    if (!body) return InvalidControl;
    body->helpAt = std::move(helpAt);
    return NoError;
}

Status getHelp(View view, HelpContent& help) {
    const auto* body = Internal::onMainThread() ? Internal::find<Internal::ViewBody>(view) : nullptr;
    if (!body) return InvalidControl;
    help = body->help;
    return NoError;
}

Status setHelp(MenuItem item, const HelpContent& help) {
    auto* body = Internal::onMainThread() ? Internal::find<Internal::MenuBody>(item.menu()) : nullptr;
    if (!body) return InvalidMenu;
    // A missing menu and a missing item in an existing menu give different errors.
    Internal::MenuEntry* entry = body->entry(item.index());
    if (!entry) return MenuItemNotFound;
    entry->help = help;
    return NoError;
}

// Qt's own tool tips go when the mouse moves; this one follows it at the caller's will.
void showHelpTag(const Rect& beside, const std::wstring& text) {
    if (!Internal::onMainThread()) return;
    QWidget& screen = *Internal::workspaceArea().window();
    QLabel* tag = shownTag();
    if (!tag) {
        tag = new QLabel(&screen);
        tag->setObjectName(QLatin1String(TagName));
        // Otherwise the tag would catch the mouse events meant for what lies under it.
        tag->setAttribute(Qt::WA_TransparentForMouseEvents);
        // Keeps Qt from reading text with angle brackets as markup.
        tag->setTextFormat(Qt::PlainText);
        tag->setFont(QToolTip::font());
        tag->setPalette(QToolTip::palette());
        tag->setForegroundRole(QPalette::ToolTipText);
        tag->setBackgroundRole(QPalette::ToolTipBase);
        tag->setAutoFillBackground(true);
        tag->setFrameShape(QFrame::Box);
        tag->setMargin(3);
    }
    tag->setText(QString::fromStdWString(text));
    // The placing below needs the size for the new text.
    tag->adjustSize();
    QPoint at(int(beside.x), int(beside.bottom()));
    // No room below puts the tag above: on a screen 800 high, a tag of 20 beside a rectangle from
    // 770 to 790 goes to 750.
    if (at.y() + tag->height() > screen.height()) at.setY(int(beside.y) - tag->height());
    // The inner max keeps the upper limit from going below zero, which clamp doesn't allow; a tag
    // wider than the screen starts at its left edge.
    at.setX(std::clamp(at.x(), 0, std::max(0, screen.width() - tag->width())));
    tag->move(at);
    tag->show();
    tag->raise();
}

void hideHelpTag() {
    if (!Internal::onMainThread()) return;
    if (QLabel* tag = shownTag()) tag->hide();
}

}  // namespace Platform
