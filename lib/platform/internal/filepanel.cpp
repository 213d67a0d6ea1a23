#include "platform/internal/filepanel.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QFileIconProvider>
#include <QFileSystemModel>
#include <QHeaderView>
#include <QLayout>
#include <QMimeDatabase>
#include <QSortFilterProxyModel>
#include <QSplitter>
#include <QTreeView>
#include <QUrl>

#include "platform/internal/object.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"

namespace Platform::Internal {
namespace {

class FileFilter : public QSortFilterProxyModel {
public:
    FileFilter(QObject* parent, std::function<bool(const std::filesystem::path&)> itsShown)
        : QSortFilterProxyModel(parent), shown(std::move(itsShown)) {}

    // The model knows folders from files, and sizes from their texts.
    void sort(int column, Qt::SortOrder order) override { sourceModel()->sort(column, order); }

protected:
    bool filterAcceptsRow(int row, const QModelIndex& parent) const override {
        const auto* files = static_cast<const QFileSystemModel*>(sourceModel());
        const QModelIndex index = files->index(row, 0, parent);
        if (files->isDir(index)) return true;
        bool accepted = false;
        guarded("the filter of a file dialog",
                [&] { accepted = shown(Zuv::PathFromText(files->filePath(index).toStdWString())); });
        return accepted;
    }

private:
    const std::function<bool(const std::filesystem::path&)> shown;
};

// By the names alone. Qt looks into files whose names say nothing, and some of the system's never answer.
class IconsByName : public QFileIconProvider {
public:
    using QFileIconProvider::icon;
    QIcon icon(const QFileInfo& file) const override {
        if (file.isDir()) return QFileIconProvider::icon(file);
        const QMimeType kind = kindOf(file);
        return QIcon::fromTheme(kind.iconName(), QIcon::fromTheme(kind.genericIconName(), icon(File)));
    }
    QString type(const QFileInfo& file) const override {
        return file.isDir() ? QFileIconProvider::type(file) : kindOf(file).comment();
    }

private:
    static QMimeType kindOf(const QFileInfo& file) {
        return QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchExtension);
    }
};

}  // namespace

FilePanel::FilePanel(QWidget* parent) : QFileDialog(parent) {
    setWindowFlags(Qt::Widget);
    setOption(DontUseNativeDialog);
    setSizeGripEnabled(false);
    static auto& icons = *new IconsByName;
    setIconProvider(&icons);
    for (const char* own : {"buttonBox", "fileTypeLabel", "fileTypeCombo"})
        if (auto* widget = findChild<QWidget*>(QLatin1String(own))) widget->hide();
    if (layout()) layout()->setContentsMargins(0, 0, 0, 0);
    if (auto* list = findChild<QTreeView*>(QStringLiteral("treeView"))) {
        list->header()->hideSection(2);  // the type, which the picture and the name tell
        list->header()->resizeSection(0, 270);
        list->header()->resizeSection(1, 80);
        list->header()->setStretchLastSection(true);
    }
    if (auto* parts = findChild<QSplitter*>(QStringLiteral("splitter"))) parts->setSizes({120, 500});
    nameField = findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
    // What is typed after a click on a place is the name of a file there.
    if (auto* places = findChild<QAbstractItemView*>(QStringLiteral("sidebar")))
        connect(places, &QAbstractItemView::clicked, nameField, [this] { nameField->setFocus(); });
    // Qt selects in the list what is being typed. Where no window manager says that the program is active, it
    // then writes that item's name over a typed path.
    disconnect(nameField, &QLineEdit::textChanged, this, nullptr);
}

// Qt keeps what stands at the left, for other programs too.
FilePanel::~FilePanel() {
    setSidebarUrls(usualPlaces);
    // Its list of files would wait for the thread that looks at them, and that for a disk that is gone. It is
    // left behind.
    if (auto* files = findChild<QFileSystemModel*>(); files && !Zuv::AreAllDisksReachable())
        files->setParent(nullptr);
}

void FilePanel::showOnly(std::function<bool(const std::filesystem::path&)> shown) {
    setProxyModel(new FileFilter(this, std::move(shown)));
}

void FilePanel::offerFolder(const std::filesystem::path& folder) {
    std::error_code error;
    if (folder.empty() || !std::filesystem::is_directory(folder, error)) return;
    const QUrl place = QUrl::fromLocalFile(QString::fromStdWString(Zuv::TextFromPath(folder)));
    setSidebarUrls(QList<QUrl>(usualPlaces) << place);
}

std::wstring FilePanel::name() const {
    return nameField ? nameField->text().trimmed().toStdWString() : std::wstring();
}

void FilePanel::setName(const std::wstring& name) {
    if (!nameField) return;
    // Otherwise a file that has the new name is selected beside the old one, and the field names both.
    for (auto* list : findChildren<QAbstractItemView*>())
        if (list->selectionModel()) list->selectionModel()->clearSelection();
    const QString text = QString::fromStdWString(name);
    nameField->setText(text);
    // What is typed next replaces the name and keeps the extension.
    const auto dot = text.lastIndexOf(QLatin1Char('.'));
    nameField->setSelection(0, int(dot > 0 ? dot : text.size()));
}

int FilePanel::fieldLeft() const {
    if (!nameField || !layout()) return 0;
    layout()->activate();
    return nameField->mapTo(this, QPoint()).x();
}

void FilePanel::hideProposals() {
    QCompleter* completer = nameField ? nameField->completer() : nullptr;
    if (completer && completer->popup()->isVisible()) completer->popup()->hide();
}

void FilePanel::accept() {
    if (decided) decided(true);
}

void FilePanel::reject() {
    if (decided) decided(false);
}

}  // namespace Platform::Internal
