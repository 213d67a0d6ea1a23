/*
 * Holds a program's settings in a dictionary that is loaded from the file at the first access and
 * written back whole. read() comes before each access to the values; its status also tells
 * synchronise() whether the old file must be put aside before a new one takes its place.
 */
#include "platform/preferences.h"

#include "platform/files.h"
#include "platform/folders.h"
#include "platform/program.h"
#include "platform/safefile.h"

namespace Platform {

PreferenceDomain::PreferenceDomain(std::string identifier) : identifier_(std::move(identifier)) {}

std::filesystem::path PreferenceDomain::file() const {
    return folderPath(Folder::Preferences) / (identifier_ + ".plist");
}

void PreferenceDomain::read() {
    if (values_) return;
    // Set before anything can fail, so the values are never null afterwards and the file is read
    // only once.
    values_ = std::make_shared<PropertyDictionary>();
    std::string xml;
    PropertyValue root;
    readStatus_ = readFile(file(), xml);
    if (!readStatus_) readStatus_ = readPropertyList(xml, root);
    // No file yet is the normal state of a first start, not an error.
    if (readStatus_ == FileNotFound || readStatus_ == FolderNotFound) {
        readStatus_ = NoError;
    } else if (!readStatus_) {
        if (const auto* dictionary = std::get_if<PropertyDictionaryRef>(&root))
            values_ = *dictionary;
        else
            readStatus_ = DamagedContents;
    }
}

Status PreferenceDomain::readStatus() {
    read();
    return readStatus_;
}

const PropertyValue* PreferenceDomain::find(std::wstring_view key) {
    read();
    return values_->find(key);
}

void PreferenceDomain::set(std::wstring_view key, PropertyValue value) {
    read();
    values_->set(key, std::move(value));
    changed_ = true;
}

void PreferenceDomain::remove(std::wstring_view key) {
    read();
    // Removing a missing key causes no write, whereas set() counts as a change even with an equal
    // value.
    if (values_->remove(key)) changed_ = true;
}

Status PreferenceDomain::synchronise() {
    if (!changed_) return NoError;
    std::string xml;
    if (const Status error = writePropertyList(values_, xml)) return error;
    if (const Status error = makeFolder(file().parent_path())) return error;
    if (readStatus_) {
        // Tries damaged-1, damaged-2 and so on until a name is free.
        Status kept = FileExists;
        for (int number = 1; kept == FileExists; number++)
            kept = renameFile(file(), file().parent_path() /
                                          (identifier_ + ".damaged-" + std::to_string(number) + ".plist"));
        // Any other failure stops here, before the unreadable file would be replaced. changed_
        // stays true, so the next call tries again.
        if (kept && kept != FileNotFound) return kept;
        readStatus_ = NoError;
    }
    const Status error = replaceFile(file(), xml);
    if (!error) changed_ = false;
    return error;
}

PreferenceDomain& preferences() {
    static auto& own = *new PreferenceDomain(program().identifier);
    return own;
}

}  // namespace Platform
