/*
 * Keeps the tree of groups and cutouts that the list shows, with its selection, its marks and the
 * paths through it. Groups hold their children by handles, while children point back with a plain
 * parent_, which is set to null here before a child is let go. The selected_ flag of a row counts
 * only while the groups above it are open; below a closed one the answer comes from further up,
 * and expand writes it into the children. To choose a new row when some are to go, mark those
 * first and then call chooseNextSelection.
 */
#include "tvlmain/cutout/cutoutgroup.h"

#include <algorithm>

#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/program.h"
#include "zuvcore/messages.h"
#include "zuvcore/widestring.h"

namespace {

// Two characters long. setName refuses even a single backslash, so that a name set there can't be
// cut in two when its path is read.
constexpr std::wstring_view Separator = L"\\\\";
constexpr std::uint32_t NameIsTaken = 10054, NameIsInvalid = 10055;

void refuseName(std::uint32_t message, const std::wstring& name) {
    UserDialogue::current().alertText(Zuv::MessageText(message), name, AlertKind::Caution);
}

}  // namespace

// ---- Rows

int CutoutListItem::level() const {
    // The root has level 0, and the rows directly in it have 1.
    int level = 0;
    for (const CutoutGroup* above = parent_; above; above = above->parentGroup()) ++level;
    return level;
}

bool CutoutListItem::allowsUngroup() const { return parent_ && parent_->isSelected(); }

bool CutoutListItem::isSelected() const {
    // The root has no parent and so is never selected. isOpen covers the groups further up too:
    // below a closed one the question climbs until it meets a group whose own parent is open, or
    // the root, which says no.
    if (!parent_) return false;
    return parent_->isOpen() ? selected_ : parent_->isSelected();
}

void CutoutListItem::reveal() {
    if (!parent_) return;
    // From the outermost group inwards, so that expand reads a flag which the group above has
    // already handed down.
    static_cast<CutoutListItem*>(parent_)->reveal();
    parent_->expand();
}

void CutoutListItem::setSelected(bool selected, bool fromList) {
    if (selected != isSelected() && parent_) {
        if (!fromList) reveal();
        // A group can't stay selected as a whole when one of its rows is dropped. The call climbs
        // on through the selected groups above, whose other rows keep their flags.
        if (!selected) parent_->setSelected(false, fromList);
        if (!fromList) CutoutLists::current().selectionChanged(nullptr);
    }
    selected_ = selected;
}

// ---- Groups

CutoutGroup::CutoutGroup(std::wstring name, CutoutGroup& parent) : name_(std::move(name)), open_(false) {
    // This doesn't enter the group in the parent's groups_; findOrCreateGroup does. Unlike a root,
    // it starts closed.
    parent_ = &parent;
    selected_ = true;
}

CutoutGroup::~CutoutGroup() { clear(); }

void CutoutGroup::clear() {
    // A row that is also held elsewhere outlives the group, and would otherwise point to one that
    // is gone. The destructor relies on this too.
    for (const auto& group : groups_) group->parent_ = nullptr;
    for (const auto& cutout : cutouts_) cutout->parent_ = nullptr;
    groups_.clear();
    cutouts_.clear();
}

std::wstring CutoutGroup::path() const {
    std::wstring path = name_;
    // Stops below the root. For Doors in Walls it starts with Doors, puts Walls in front, and ends
    // there because the next group up has no parent.
    for (const CutoutGroup* above = parentGroup(); above && above->parentGroup();
         above = above->parentGroup())
        path = above->name_ + std::wstring(Separator) + path;
    return path;
}

bool CutoutGroup::isEmpty() const {
    // A group with nothing but empty groups in it is empty, though its childCount isn't 0.
    return cutouts_.empty() &&
           std::ranges::all_of(groups_, [](const auto& group) { return group->isEmpty(); });
}

void CutoutGroup::setName(const std::wstring& text) {
    const std::wstring name = Zuv::TrimWhiteSpace(text);
    if (name.empty() || text.find(L'\\') != std::wstring::npos) return refuseName(NameIsInvalid, text);
    if (name == name_) return;
    // A change of case alone, as from walls to Walls, skips the search, which would find this very
    // group and refuse the name.
    if (Zuv::ToLower(name) != Zuv::ToLower(name_) && parentGroup() && parentGroup()->childGroupNamed(name))
        return refuseName(NameIsTaken, name);
    name_ = name;
    // Cutouts are given their group's path as text, so those in the groups below must be told as
    // well.
    updatePaths();
}

void CutoutGroup::updatePaths() {
    const std::wstring here = path();
    for (const auto& cutout : cutouts_) cutout->setPath(here);
    for (const auto& group : groups_) group->updatePaths();
}

bool CutoutGroup::showsAnything() const {
    const auto shows = [](const auto& row) { return row->showsAnything(); };
    return std::ranges::any_of(cutouts_, shows) || std::ranges::any_of(groups_, shows);
}

// What was selected as a whole is selected row by row from now on.
bool CutoutGroup::expand() {
    if (!open_) {
        const bool selected = isSelected();
        // While the group was closed these flags didn't count and may be out of date, so they are
        // written before open_ makes them count.
        for (const auto& cutout : cutouts_) cutout->selected_ = selected;
        for (const auto& group : groups_) group->selected_ = selected;
        open_ = true;
    }
    return childCount() > 0;
}

void CutoutGroup::setSelected(bool selected, bool fromList) {
    const bool changes = selected != isSelected();
    // Open itself, but below a closed group: the answer comes from above, and the flags of its
    // rows may differ from it. They are then written even if the selection doesn't change.
    const bool hidden = open_ && !isOpen();
    if (changes || hidden) {
        if (changes) CutoutListItem::setSelected(selected, fromList);
        // A group that has just lost its selection hands nothing down, since that happens when a
        // single row is dropped and the others are to stay selected.
        if (open_ && (selected || !changes)) {
            for (const auto& cutout : cutouts_) cutout->selected_ = selected;
            for (const auto& group : groups_) group->setSelected(selected, true);
        }
    }
    selected_ = selected;
}

// ---- Finding and changing

CutoutGroup* CutoutGroup::childGroupNamed(const std::wstring& name) const {
    const std::wstring wanted = Zuv::ToLower(name);
    for (const auto& group : groups_)
        if (Zuv::ToLower(group->name_) == wanted) return group.get();
    return nullptr;
}

namespace {

// Calls step with each name of the path, which gives the group from which to go on, or null.
template <class Step>
CutoutGroup* followPath(CutoutGroup* group, const std::wstring& path, Step step) {
    // With Walls, two backslashes and Doors, the first name ends at 5 and the next begins at 7; no
    // separator follows, so it ends at the size, 12. Empty names are skipped, and an empty path
    // gives the group it started from.
    for (std::size_t at = 0; group && at < path.size();) {
        const std::size_t end = std::min(path.find(Separator, at), path.size());
        if (end > at) group = step(*group, path.substr(at, end - at));
        at = end + Separator.size();
    }
    return group;
}

}  // namespace

CutoutGroup* CutoutGroup::findGroup(const std::wstring& path) {
    return followPath(
        this, path, [](CutoutGroup& group, const std::wstring& name) { return group.childGroupNamed(name); });
}

CutoutGroup& CutoutGroup::findOrCreateGroup(const std::wstring& path) {
    // The result can be dereferenced because the step returns a found or a new group, not null.
    // New groups go to the end, so they stand in the order in which they were made.
    return *followPath(this, path, [](CutoutGroup& group, const std::wstring& name) {
        if (CutoutGroup* found = group.childGroupNamed(name)) return found;
        group.groups_.push_back(new CutoutGroup(name, group));
        return group.groups_.back().get();
    });
}

CutoutSet::const_iterator CutoutGroup::find(const CFloatingCutoutItem& cutout) const {
    // Compares by address, so the search doesn't depend on the order value of the cutout.
    return cutout.parentGroup() == this
               ? std::ranges::find_if(cutouts_, [&](const auto& own) { return own.get() == &cutout; })
               : cutouts_.end();
}

void CutoutGroup::insertCutout(const Zuv::Handle<CFloatingCutoutItem>& cutout) {
    // The cutout must have left its former group before: parent_ is overwritten here, and the find
    // of that group would no longer reach the handle it still holds.
    cutouts_.insert(cutout);
    cutout->parent_ = this;
}

bool CutoutGroup::eraseCutout(CFloatingCutoutItem& cutout) {
    const auto found = find(cutout);
    if (found == cutouts_.end()) return false;
    cutout.parent_ = nullptr;
    cutouts_.erase(found);
    // When the last cutout leaves Doors, which was alone in Walls, both groups go. The root stays
    // even when it is empty.
    for (CutoutGroup* group = this; group->parent_ && group->childCount() == 0;) {
        // Read before the erase, which may free the group. That can be this one as well, so no
        // member may be used after the loop.
        CutoutGroup* const parent = group->parent_;
        group->parent_ = nullptr;
        std::erase_if(parent->groups_, [&](const auto& child) { return child.get() == group; });
        group = parent;
    }
    return true;
}

bool CutoutGroup::replaceCutout(CFloatingCutoutItem& before, const Zuv::Handle<CFloatingCutoutItem>& now) {
    const auto found = find(before);
    if (found == cutouts_.end()) return false;
    before.parent_ = nullptr;
    // Not through eraseCutout, which would also remove the group when this was its last cutout.
    cutouts_.erase(found);
    insertCutout(now);
    return true;
}

void CutoutGroup::reorderCutout(CFloatingCutoutItem& cutout, int order) {
    const auto found = find(cutout);
    if (found == cutouts_.end()) {
        cutout.order_ = order;
        return;
    }
    const Zuv::Handle<CFloatingCutoutItem> kept = *found;
    // The set is sorted by order, so that value may change only while the cutout is out of it. The
    // copied handle keeps the cutout alive meanwhile.
    cutouts_.erase(found);
    cutout.order_ = order;
    cutouts_.insert(kept);
}

void CFloatingCutoutItem::setOrder(int order) {
    if (parentGroup())
        parentGroup()->reorderCutout(*this, order);
    else
        order_ = order;
}

// ---- All below

void CutoutGroup::forEachCutout(const Visit& visit) const {
    // Goes into closed groups too. The visitor must not add or remove cutouts or groups here, as
    // the loops are still walking through them.
    for (const auto& cutout : cutouts_) visit(*cutout);
    for (const auto& group : groups_) group->forEachCutout(visit);
}

void CutoutGroup::forEachSelected(const Visit& visit) const {
    if (!open_) {
        if (isSelected()) forEachCutout(visit);
        return;
    }
    for (const auto& cutout : cutouts_)
        if (cutout->isSelected()) visit(*cutout);
    for (const auto& group : groups_) group->forEachSelected(visit);
}

void CutoutGroup::markAll(bool marked) {
    setMarked(marked);
    for (const auto& cutout : cutouts_) cutout->setMarked(marked);
    for (const auto& group : groups_) group->markAll(marked);
}

void CutoutGroup::markSelection() {
    // Below a closed group the rows' own flags don't count, so the answer of the group goes to
    // everything in it. Unselected rows are set to false, which wipes older marks.
    if (!open_) return markAll(isSelected());
    setMarked(isSelected());
    for (const auto& cutout : cutouts_) cutout->setMarked(cutout->isSelected());
    for (const auto& group : groups_) group->markSelection();
}

void CutoutGroup::deselectAll() {
    // Writes the flags directly at every depth, so that no group is opened and CutoutLists isn't
    // told.
    selected_ = false;
    for (const auto& cutout : cutouts_) cutout->selected_ = false;
    for (const auto& group : groups_) group->deselectAll();
}

int CutoutGroup::countSelection(int& groups) const {
    int count = 0;
    // The caller sets groups to its starting value, as it is only added to. A closed, selected
    // group with 3 cutouts adds 1 here and 3 to the result.
    if (isSelected()) ++groups;
    for (const auto& cutout : cutouts_) count += cutout->isSelected();
    for (const auto& group : groups_) count += group->countSelection(groups);
    return count;
}

// ---- Rows

void CutoutGroup::appendRows(std::vector<CutoutListItem*>& rows) const {
    if (!open_) return;
    for (const auto& group : groups_) {
        rows.push_back(group.get());
        group->appendRows(rows);
    }
    for (const auto& cutout : cutouts_) rows.push_back(cutout.get());
}

// The last row above the marked ones or, when there is none, the first below. None when another one is
// selected.
CutoutListItem* CutoutGroup::chooseNextSelection() const {
    std::vector<CutoutListItem*> rows;
    appendRows(rows);
    CutoutListItem* candidate = nullptr;
    bool passedMarked = false;
    const CutoutListItem* inMarked = nullptr;  // the group whose rows go with it
    for (CutoutListItem* row : rows) {
        // Rows inside a marked group go with it, even if they aren't marked. The first row that is
        // no deeper than the group ends the skipping.
        if (inMarked && row->level() > inMarked->level()) continue;
        inMarked = nullptr;
        if (row->isMarked()) {
            passedMarked = true;
            if (!row->isItem()) inMarked = row;
        } else if (row->isSelected()) {
            return nullptr;
        } else if (row->isItem() || !static_cast<CutoutGroup*>(row)->open_) {
            // Of rows A to D with B and C marked, A stays the choice; with A and B marked it is C.
            // An open group is no candidate itself, but its rows are.
            if (!passedMarked || !candidate) candidate = row;
        }
    }
    return candidate;
}
