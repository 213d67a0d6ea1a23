#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "tvlmain/styles/styleitem.h"
#include "tvlmain/styles/stylevalues.h"
#include "tvlmain/styles/tsvstyle.h"
#include "zuvcore/filestamp.h"

class StyleCat : public StyleItem {
public:
    ~StyleCat() override;

    bool isValid() const override { return true; }
    std::wstring url() const override;
    std::uint32_t flags() const override;
    StyleCat* parentCategory() const override { return parent_; }
    bool isNameTaken(const std::wstring& name) const override;

    const std::vector<Zuv::Handle<StyleCat>>& categories() const { return categories_; }
    const std::vector<Zuv::Handle<TsvStyle>>& styles() const { return styles_; }
    int countStyles(int& categories) const;  // on all levels below; so are the categories

    TsvStyle* findChild(const std::wstring& name) const;  // without regard to case
    bool hasChildNamed(const std::wstring& name) const { return findChild(name) != nullptr; }

    // Null when the category can't be edited, is full, or has a style of that name.
    TsvStyle* addStyle(const std::wstring& name);
    // A copy, with a name of its own.
    TsvStyle* pasteStyle(const Platform::PropertyDictionary& style);
    std::wstring uniqueCopyName(const std::wstring& name) const;
    bool removeStyle(TsvStyle& style);

    void collectMatching(std::vector<Zuv::Handle<StyleItem>>& found, const Tags& wanted, bool all,
                         bool recursive) override;

private:
    StyleCat(StyleLib& library, StyleCat* parent, Platform::PropertyDictionaryRef dictionary);
    TsvStyle* append(Platform::PropertyDictionaryRef dictionary);
    void detach() override;
    friend class StyleLib;

    StyleCat* parent_;
    std::vector<Zuv::Handle<StyleCat>> categories_;
    std::vector<Zuv::Handle<TsvStyle>> styles_;
};

// A library of styles. Closing it, or letting the last handle go, writes what has changed to its file.
class StyleLib : public StyleItem {
public:
    enum Opening : unsigned {
        Create = 1,  // a missing file counts as an empty library
        Lock = 2,    // for reading alone
        // Show nothing, not even what goes wrong: close() tells. With Create, what the file holds is
        // replaced.
        Quiet = 4,
    };

    explicit StyleLib(const std::wstring& name);  // in memory: without a file it is never written
    StyleLib(const std::filesystem::path& file, unsigned opening);
    ~StyleLib() override;

    // 0, or what went wrong when it was read, as Zuv::ErrorText tells.
    int status() const { return status_; }
    bool isValid() const override { return status_ == 0; }
    bool isModified() const { return modified_; }
    bool isNew() const { return new_; }
    std::wstring location() const override;
    void markModified() override { modified_ = true; }
    void giveUpChanges() { modified_ = false; }  // to the file; the library keeps them
    int libraryId() const { return id_; }        // below 1000 when its file has one

    const std::wstring& frontal() const { return frontal_; }
    bool setShadows(const std::wstring& text);
    bool setFrontal(const std::wstring& text);

    // Writes the changes. When that fails it says so, and returns the status.
    int save();
    int close();  // the same, and lets go of the file; after a failure the library stays open
    // These read the file again. When that fails they say so, and the library stays as it is.
    int setLocked(bool locked);  // writes the changes first
    int reload();                // drops them, if the user agrees
    int reloadWithoutAsking();
    // Whether somebody else has written its file since.
    bool isOutdated() const;
    bool hasUnsavedChanges() const { return modified_ && !file_.empty() && !(flags_ & NoWrites); }
    // Takes what the file holds now, if it is outdated and the user agrees to lose changes of his own. A file
    // that can't be read, as while it is being written, leaves it as it is.
    void readAgainIfNewer();

    const std::vector<Zuv::Handle<StyleCat>>& categories() const { return categories_; }  // the top ones
    StyleCat* findCategory(const std::wstring& path) const;
    // Under a parent, or null for the top. Null when the library can't be edited or has that path already,
    // and for a name that would part its path.
    StyleCat* addCategory(StyleCat* parent, const std::wstring& name);
    StyleCat* pasteCategory(StyleCat* parent, const Platform::PropertyDictionary& category);
    bool removeCategory(StyleCat& category);

    void collectMatching(std::vector<Zuv::Handle<StyleItem>>& found, const Tags& wanted, bool all,
                         bool recursive) override;

    // The library as a file holds it. Paths of files that lie under the base folder, which ends with a slash,
    // are stored without it, those of files that were found again as they were.
    std::string xmlData(const std::wstring& base, const FoundFiles& found = {});
    bool readFromData(std::string_view xml, const std::wstring& base);

private:
    friend int ReadStyleLibrary(StyleLib&, const std::filesystem::path&, unsigned);
    friend int WriteStyleLibrary(StyleLib&);

    void clear();
    void takeContents(Platform::PropertyDictionaryRef root);
    std::wstring baseFolder() const;  // of the file, with a slash at its end
    bool takesCategories(const StyleCat* parent) const;
    StyleCat* append(StyleCat* parent, Platform::PropertyDictionaryRef node);

    std::filesystem::path file_;  // empty: none
    Zuv::FileStamp fileStamp_;    // as it was when it was read or written
    std::vector<Zuv::Handle<StyleCat>> categories_;
    std::wstring shadows_, frontal_;
    FoundFiles foundFiles_;
    int status_ = -3;
    int id_ = 0;
    bool new_ = false, modified_ = false, quiet_ = false;
};

// Two objects for one file would overwrite each other's changes. So whoever wants a library by its file gets
// the one that the browser has open, read again if it is outdated and has no unsaved changes; and only
// without one there an object of his own.
StyleLib* FindOpenStyleLibrary(const std::filesystem::path& file);
Zuv::Handle<StyleLib> StyleLibraryAt(const std::filesystem::path& file, unsigned opening);

// 0, or a negative status. The library takes its contents from the file, or writes them to it, safely. What
// somebody else has written there meanwhile is only replaced when the user agrees.
int ReadStyleLibrary(StyleLib& library, const std::filesystem::path& file, unsigned opening);
int WriteStyleLibrary(StyleLib& library);
