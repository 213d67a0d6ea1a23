/*
 * Moves a library between its file and its objects. Reading parses the property list, makes stored
 * file names absolute and hands the dictionary to takeContents, which builds the categories on it;
 * writing goes the other way through xmlData and replaces the file. A stamp of the file is kept
 * from each read and write, by which a later write notices that somebody else has changed it.
 * readFromData loads from text alone and binds no file.
 */
#include "platform/files.h"
#include "platform/program.h"
#include "platform/safefile.h"
#include "tvlmain/import/webfiles.h"
#include "tvlmain/program.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/styles/stylevalues.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"
#include "zuvcore/reachable.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"

using Platform::PropertyDictionary;
using Platform::PropertyDictionaryRef;

namespace {

constexpr std::uint32_t Opening_ = 10143;  // shown while a library is read

// Libraries without a number of their own get one for this run.
int NextLibraryId() {
    static int next = 1000;
    return next++;
}

PropertyDictionaryRef ParseLibrary(std::string_view xml) {
    Platform::PropertyValue root;
    if (Platform::readPropertyList(xml, root) != Platform::NoError) return nullptr;
    const auto* dictionary = std::get_if<PropertyDictionaryRef>(&root);
    return dictionary ? *dictionary : nullptr;
}

bool MayReplaceNewer(const std::wstring& library) {
    constexpr std::uint32_t hasChanged = 90142, keepBoth = 90490;
    // Not a caution: scripts would agree to that by themselves.
    return UserDialogue::current().alertText(Zuv::FormatWideString(Zuv::MessageText(hasChanged), library),
                                             Zuv::MessageText(keepBoth), AlertKind::NoteWithCancel);
}

}  // namespace

void StyleLib::takeContents(PropertyDictionaryRef root) {
    clear();
    dictionary_ = std::move(root);
    readOwnKeys();
    for (const auto& node : StyleNodes(*dictionary_, L"Categories"))
        categories_.emplace_back(new StyleCat(*this, nullptr, node));
    shadows_.clear();
    frontal_.clear();
    ReadStyleString(dictionary_.get(), L"Shadows", shadows_);
    ReadStyleString(dictionary_.get(), L"Frontal", frontal_);
    // The default for a file without LibID. It is drawn on each load, so rereading such a file
    // changes the id, as from 1000 to 1001.
    id_ = NextLibraryId();
    ReadStyleInt(dictionary_.get(), L"LibID", id_);

    std::vector<std::wstring> addresses;
    ForEachFilename(*dictionary_, [&](const std::wstring& file) {
        if (file.find(L"://") != file.npos) addresses.push_back(file);
    });
    if (!addresses.empty()) WebFiles::current().announce(addresses);
}

int ReadStyleLibrary(StyleLib& library, const std::filesystem::path& file, unsigned opening) {
    const bool create = opening & StyleLib::Create, quiet = opening & StyleLib::Quiet;
    // An open library stays bound to its file; it takes another only after close has emptied
    // file_.
    if (!library.file_.empty() && library.file_ != file) return BoundElsewhere;
    if (file.empty()) return BadName;

    // Taken before the read: if somebody writes meanwhile, the stamp no longer fits the file and
    // isOutdated can notice.
    const Zuv::FileStamp stamp = Zuv::StampOf(file);
    PropertyDictionaryRef root;
    bool writable = true;
    std::string xml;
    const Platform::Status error = Platform::readFile(file, xml);
    if (error == Platform::FileNotFound) {
        if (!create) return NoSuchFile;
    } else if (error) {
        return MacErrorToStatus(error, ReadFailed);
    } else {
        writable = Platform::testWritable(file) == Platform::NoError && !Platform::isSupplied(file);
        if (!xml.starts_with("<?xml")) return Malformed;
        // With Create and Quiet together the contents aren't even parsed; root stays null, and the
        // library starts empty as if the file were missing.
        if (!(create && quiet)) {
            root = ParseLibrary(xml);
            if (!root) return NotStorable;
        }
    }
    const bool isNew = !root;
    if (!quiet && !isNew && !root->get<std::wstring>(L"Name")) return Malformed;

    // Nothing in the library was touched up to here, so the failures above leave it as it was.
    // baseFolder below needs file_ to be set.
    library.file_ = file;
    library.fileStamp_ = stamp;
    library.quiet_ = quiet;
    if (!quiet) UserDialogue::current().showStatusMessage(Opening_);
    if (isNew) root = std::make_shared<PropertyDictionary>();
    library.foundFiles_.clear();
    if (!isNew) MakeFilenamesAbsolute(*root, library.baseFolder(), library.foundFiles_);
    library.takeContents(root);
    // Has to follow takeContents, whose clear resets new_.
    library.new_ = isNew;
    // A file that can't be written marks the library Broken, which blocks edits and saving; a
    // later read can lift that.
    library.flags_ = writable ? library.flags_ & ~StyleItem::Broken : library.flags_ | StyleItem::Broken;
    if (!quiet) UserDialogue::current().hideProgressWindow();
    TellFoundFiles(library.foundFiles_);
    return 0;
}

int WriteStyleLibrary(StyleLib& library) {
    if (!library.quiet_ && Zuv::IsOutdated(library.fileStamp_, library.file_, Zuv::WhileADiskStarts) &&
        !MayReplaceNewer(library.name()))
        return Cancelled;
    const std::string xml = library.xmlData(library.baseFolder(), library.foundFiles_);
    // An empty text would wipe the file, so it stops before replaceFile.
    if (xml.empty()) return NotStorable;
    const Platform::Status error = Platform::replaceFile(library.file_, xml);
    if (error) return MacErrorToStatus(error, WriteFailed);
    // A new stamp, so that the library doesn't take its own write for somebody else's.
    library.fileStamp_ = Zuv::StampOf(library.file_);
    library.modified_ = false;
    return 0;
}

namespace {

// Editing keeps most keys up to date; files of other programs may lack some.
void WriteCategoryKeys(const std::vector<Zuv::Handle<StyleCat>>& categories) {
    for (const auto& category : categories) {
        category->writeOwnKeys();
        WriteCategoryKeys(category->categories());
    }
}

}  // namespace

std::string StyleLib::xmlData(const std::wstring& base, const FoundFiles& found) {
    if (!dictionary_) return {};
    // The keys go into the live dictionaries before the copy is made, so that it contains them.
    writeOwnKeys();
    WriteCategoryKeys(categories_);
    if (!shadows_.empty()) dictionary_->set(L"Shadows", shadows_);
    if (!frontal_.empty()) dictionary_->set(L"Frontal", frontal_);

    std::string xml;
    if (base.empty()) {
        Platform::writePropertyList(dictionary_, xml);
    } else {
        // Works on a copy because the open items need their absolute names.
        const PropertyDictionaryRef stored = deepCopy(*dictionary_);
        MakeFilenamesRelative(*stored, base, found);
        Platform::writePropertyList(stored, xml);
    }
    return xml;
}

bool StyleLib::readFromData(std::string_view xml, const std::wstring& base) {
    PropertyDictionaryRef root = ParseLibrary(xml);
    if (!root) {
        // Here a failed parse empties the library, whereas ReadStyleLibrary leaves it alone.
        clear();
        return false;
    }
    if (!base.empty()) MakeFilenamesAbsolute(*root, base, foundFiles_);
    takeContents(root);
    // isValid looks at this alone, so a library built in memory becomes valid here.
    status_ = 0;
    return true;
}
