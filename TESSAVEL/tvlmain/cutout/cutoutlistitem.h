#pragma once

#include <string>

#include "zuvcore/handle.h"

class CutoutGroup;

// A row in the list of a document's cutouts: a group or a cutout.
//
// What is selected in a closed group is the whole group: all that it holds counts as selected or not with it.
class CutoutListItem : public Zuv::Handlable {
public:
    virtual bool isItem() const = 0;  // a cutout
    virtual std::wstring displayName() const = 0;
    virtual void setName(const std::wstring& name) = 0;  // without the blanks around it; an empty one is none
    virtual bool showsAnything() const = 0;
    virtual int childCount() const { return 0; }
    virtual bool expand() { return false; }  // true when there is something in it
    virtual void collapse() {}

    CutoutGroup* parentGroup() const { return parent_; }
    int level() const;  // of the top rows: 1
    virtual bool allowsUngroup() const;

    bool isSelected() const;
    // Opens the groups above a row that changes, so that the user sees it, unless it is the list that tells.
    virtual void setSelected(bool selected, bool fromList = false);

    bool isMarked() const { return marked_; }  // for operations on several
    void setMarked(bool marked) { marked_ = marked; }

protected:
    bool selected_ = false;

private:
    friend class CutoutGroup;
    void reveal();

    CutoutGroup* parent_ = nullptr;
    bool marked_ = false;
};
