#pragma once

#include <functional>
#include <string>
#include <vector>

#include "tvlmain/cutout/cutoutlistitem.h"
#include "tvlmain/cutout/cutoutset.h"

// A named group in the tree of a document's cutouts. The root has no name and is no row of the list.
//
// A path names the groups from the top down to one, with two backslashes in between. Names and paths are
// compared without regard to case.
class CutoutGroup final : public CutoutListItem {
public:
    CutoutGroup() = default;  // a root
    ~CutoutGroup() override;

    const std::wstring& name() const { return name_; }
    std::wstring path() const;
    const std::vector<Zuv::Handle<CutoutGroup>>& groups() const { return groups_; }
    const CutoutSet& cutouts() const { return cutouts_; }
    bool isOpen() const { return open_ && (!parentGroup() || parentGroup()->isOpen()); }
    bool isEmpty() const;  // no cutout in it nor in any group below

    bool isItem() const override { return false; }
    std::wstring displayName() const override { return name_; }
    void setName(const std::wstring& name) override;  // tells the user when it can't be
    bool showsAnything() const override;
    int childCount() const override { return int(groups_.size() + cutouts_.size()); }
    bool expand() override;
    void collapse() override { open_ = false; }
    bool allowsUngroup() const override { return true; }
    void setSelected(bool selected, bool fromList = false) override;

    // ---- Finding and changing

    CutoutGroup* childGroupNamed(const std::wstring& name) const;
    CutoutGroup* findGroup(const std::wstring& path);
    CutoutGroup& findOrCreateGroup(const std::wstring& path);

    void insertCutout(const Zuv::Handle<CFloatingCutoutItem>& cutout);
    bool eraseCutout(CFloatingCutoutItem& cutout);  // and the groups that it leaves empty
    bool replaceCutout(CFloatingCutoutItem& before, const Zuv::Handle<CFloatingCutoutItem>& now);
    void reorderCutout(CFloatingCutoutItem& cutout, int order);
    void clear();

    // ---- All below it

    using Visit = std::function<void(CFloatingCutoutItem&)>;
    void forEachCutout(const Visit& visit) const;
    void forEachSelected(const Visit& visit) const;
    void markAll(bool marked);
    void markSelection();
    void deselectAll();
    int countSelection(int& groups) const;  // cutouts; and groups

    // ---- The rows of the list, from the top: the child groups with theirs, then the cutouts by their order

    void appendRows(std::vector<CutoutListItem*>& rows) const;
    CutoutListItem* chooseNextSelection() const;  // for when the marked rows are gone; may be null

private:
    CutoutGroup(std::wstring name, CutoutGroup& parent);
    CutoutSet::const_iterator find(const CFloatingCutoutItem& cutout) const;
    void updatePaths();

    std::wstring name_;
    std::vector<Zuv::Handle<CutoutGroup>> groups_;
    CutoutSet cutouts_;
    bool open_ = true;
};
