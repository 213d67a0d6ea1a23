#pragma once

#include <QFileDialog>
#include <QLineEdit>
#include <QUrl>
#include <filesystem>
#include <functional>

namespace Platform::Internal {

// Qt's list of files and folders with its field for a name, to stand in a window of the layer: without
// buttons, and without alerts of its own.
class FilePanel : public QFileDialog {
public:
    explicit FilePanel(QWidget* parent);
    ~FilePanel() override;

    std::function<void(bool agrees)> decided;  // a double click, the Return or the Esc key
    // Folders always show.
    void showOnly(std::function<bool(const std::filesystem::path& file)> shown);

    // A folder that is offered at the left. Nothing when there is none.
    void offerFolder(const std::filesystem::path& folder);

    std::wstring name() const;
    void setName(const std::wstring& name);
    int fieldLeft() const;  // of the name, for fields below it
    void hideProposals();   // the names under the field, which would lie over a question

    void accept() override;
    void reject() override;

private:
    QLineEdit* nameField;
    const QList<QUrl> usualPlaces = sidebarUrls();
};

}  // namespace Platform::Internal
