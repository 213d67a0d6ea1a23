#pragma once

#include <functional>
#include <vector>

#include "tvlmain/tweak/tweakcursor.h"

// Placed cutouts of a document that the user changes together. One of them has the handles; whatever is done
// to it happens to all. Undo takes all the changes of one such object for a single step.
class CutoutTweak {
public:
    // Takes those of the cutouts that are visible and have a source. The handles go to the first of them or,
    // if it is among them, to the given one.
    explicit CutoutTweak(const CutoutSet& cutouts, const CFloatingCutoutItem* withHandles = nullptr);

    bool isEmpty() const { return cutouts_.empty(); }
    bool contains(const CFloatingCutoutItem& cutout) const;
    bool isSameAs(const CutoutTweak& other) const;  // changes the same cutouts
    bool isPlaced() const;  // false when something else has taken one of them out of the document
    std::size_t count() const { return cutouts_.size(); }
    CFloatingCutoutItemImp& withHandles() const { return *cutouts_[current_]; }
    VumoDocument& document() const { return cutouts_.front()->data().mutableDocument(); }

    // Shows the handles, for one drag. The cursor also follows the mouse.
    CTweakCursor& showHandles();
    void chooseOther(int which);  // gets the handles: 0 for the first after the one that has them

    // These draw the cutouts anew, without shadows. When the user cancels, those that aren't done yet stay as
    // they were.
    void apply(const CutoutChange& change, VumoViewBase& view);
    enum class Axis { Across, Up, Away };  // of the one with the handles, as it shows
    void nudge(Axis axis, double millimetres, VumoViewBase& view);

    bool canUndo() const;
    void undo();  // all since the start

    void castShadows();   // that are missing since
    void recordStyles();  // one for each changed cutout, while styles are recorded

private:
    using Item = Zuv::Handle<CFloatingCutoutItemImp>;
    // What a cutout is to become. The index counts from the one with the handles.
    using ChangeOf = std::function<CutoutChange(const CFloatingCutoutItemImp& cutout, std::size_t index)>;
    void changeAll(const ChangeOf& change, VumoViewBase& view);
    struct Step;
    PixelPoint startAfter(const std::vector<Step>& steps, const CFloatingCutoutItemImp& cutout) const;
    void beginStep();
    std::size_t placeOf(std::size_t index) const { return (current_ + index) % cutouts_.size(); }

    std::vector<Item> cutouts_;
    std::vector<Item> originals_;  // empty until something was changed
    std::size_t current_ = 0;
    Zuv::Handle<CTweakCursor> cursor_;
};
