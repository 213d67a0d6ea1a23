/*
 * Keeps the list of views of an open document and carries changes in its planes to them.
 * updateViews is the centre of it: it gathers from the planes' change marks which channels differ,
 * has the views show those, and then clears the marks it has reported. Opening adds a view to the
 * list, and removing the last one takes the document out of the program. Loops that redraw or
 * close views run over a copy of the list, since such a call may alter it.
 */
#include "tessavel/documentwindow/macvumodocument.h"

#include "platform/files.h"
#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/documentwindow/cutoutsof.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/materials/materialswindow.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tweak/cutouttweaker.h"
#include "zuvcore/pathtext.h"
#include "zuvvumo/channel.h"

MacVumoDocument::MacVumoDocument() = default;

// The path is made absolute, so that it still names the same file after the current directory has
// changed.
MacVumoDocument::MacVumoDocument(const std::filesystem::path& file) {
    filePath = Zuv::TextFromPath(std::filesystem::absolute(file));
}

// Whoever may still refer to this document is told before its members go. The palettes are asked
// for with ifMade, which may give null; then there is nobody to tell.
MacVumoDocument::~MacVumoDocument() {
    Views().pick.forget(*this);
    if (LayerManager* palette = TheApp().ifMade<LayerManager>()) palette->forget(*this);
    if (CutoutManager* palette = TheApp().ifMade<CutoutManager>()) palette->forget(*this);
    if (CWndMatInfo* palette = TheApp().ifMade<CWndMatInfo>()) palette->forget(*this);
}

void MacVumoDocument::setModified(bool isModified) {
    modified = isModified;
    for (const auto& view : openViews) view->window().setModified(modified);
}

bool MacVumoDocument::isSameFile(const std::filesystem::path& file) const {
    return !filePath.empty() && Platform::sameFile(Zuv::PathFromText(filePath), file);
}

// Zero means that no number was taken yet. Once taken it is kept, so later calls return the same
// one.
int MacVumoDocument::untitledNumber() {
    if (number == 0) number = TheApp().nextUntitledNumber();
    return number;
}

// Takes no number itself, unlike untitledNumber, and leaves result as it was when it returns
// false.
bool MacVumoDocument::getUntitledNumber(int& result) const {
    if (!filePath.empty() || number == 0) return false;
    result = number;
    return true;
}

// ---- Windows

Zuv::Handle<VumoView> MacVumoDocument::openView() {
    auto view = CreateDocumentView(*this);
    // A view that couldn't be made goes back as null and stays out of the list. A new one gets the
    // modified mark at once, as setModified reaches only views that are already listed.
    if (!view) return view;
    openViews.push_back(view);
    view->window().setModified(modified);
    return view;
}

void MacVumoDocument::removeView(const VumoView& view) {
    // Keeps the document alive to the end of the function: removeDocument may give up the last
    // other reference to it.
    const Zuv::Handle<MacVumoDocument> alive(this);
    std::erase(openViews, &view);
    if (openViews.empty()) TheApp().removeDocument(*this);
}

VumoView* MacVumoDocument::showWindow() {
    if (openViews.empty()) return nullptr;
    const Platform::Window window = openViews[0]->window();
    window.setCollapsed(false);
    window.show();
    window.select();
    return openViews[0].get();
}

void MacVumoDocument::closeWindows() {
    const Zuv::Handle<MacVumoDocument> alive(this);
    windowsClose = true;
    // Closing a window may lead to removeView, which would upset a loop over openViews itself.
    for (const auto& view : std::vector(openViews)) view->window().close();
    windowsClose = closing = false;
}

void MacVumoDocument::dropWindows() {
    const Zuv::Handle<MacVumoDocument> alive(this);
    // The tweaker is told while the views still exist. Emptying the list doesn't itself call
    // removeDocument, as removeView does after the last view.
    if (CutoutTweaker* tweaker = TheApp().ifMade<CutoutTweaker>()) tweaker->forget(*this);
    openViews.clear();
}

void MacVumoDocument::invalidateViews(int changes) {
    for (const auto& view : std::vector(openViews)) view->invalidateForChange(changes);
}

// ---- What has changed. Every plane is marked when somebody paints in it.

namespace {

bool isChanged(const TileBitmap* plane) { return plane && plane->changed(); }
void clear(TileBitmap* plane) {
    if (plane) plane->clearChanged();
}

constexpr int Composite = CompositeColour | CompositeDepth | CompositeMaterial;
constexpr Channel CutoutPlanes[] = {CutoutColour, CutoutDepth, CutoutMaterial, CutoutCoverage, CutoutShadow};

}  // namespace

// Turns the marks into channel bits and leaves them set. Depth painted on a visible layer counts
// for the colour too: with nothing else changed, the result is CompositeColour | CompositeDepth.
int MacVumoDocument::changedChannels() {
    int changes = 0;
    if (isChanged(baseColour.get())) changes |= BaseColour;
    if (isChanged(baseDepth.get())) changes |= BaseDepth;
    if (isChanged(baseMaterial.get())) changes |= BaseMaterial;
    {
        const Zuv::SharedInterlock reading(layerInterlock);
        for (DocumentLayer& layer : layers) {
            const bool painted = isChanged(layer.colour.get());
            // Noted before hidden layers are skipped, because clearChanged drops the mark of a
            // hidden layer's colour without any channel having reported it.
            if (painted) layer.changed = true;
            if (!layer.visible) continue;
            if (painted) changes |= CompositeColour;
            if (isChanged(layer.depth.get()) || isChanged(layer.depthMask.get()))
                changes |= CompositeColour | CompositeDepth;
            if (isChanged(layer.material.get()) || isChanged(layer.materialMask.get()))
                changes |= CompositeMaterial;
        }
    }
    for (const auto& cutout : CutoutsOf(*this)) {
        const FloatingCutoutData& data = cutout->data();
        if (isChanged(data.colour().get())) changes |= CompositeColour;
        if (isChanged(data.coverage().get()) || isChanged(data.shadow().get())) changes |= Composite;
    }
    if (TheApp().debug)
        for (const Channel plane : CutoutPlanes)
            if (isChanged(channelBitmap(plane).get())) changes |= plane;
    return changes;
}

void MacVumoDocument::clearChanged(int channels) {
    if (channels & BaseColour) clear(baseColour.get());
    if (channels & BaseDepth) clear(baseDepth.get());
    if (channels & BaseMaterial) clear(baseMaterial.get());
    {
        const Zuv::SharedInterlock reading(layerInterlock);
        for (const DocumentLayer& layer : layers) {
            // That a hidden layer was painted on is noted: its small picture would be made again and again.
            if (channels & CompositeColour || !layer.visible) clear(layer.colour.get());
            // Depth and material marks of a hidden layer stay, so that they are reported once it
            // is visible again.
            if (!layer.visible) continue;
            if (channels & CompositeDepth) clear(layer.depth.get()), clear(layer.depthMask.get());
            if (channels & CompositeMaterial) clear(layer.material.get()), clear(layer.materialMask.get());
        }
    }
    // This one bit is enough as a test: changedChannels sets it for a change in any of the three
    // planes.
    if (channels & CompositeColour)
        for (const auto& cutout : CutoutsOf(*this)) {
            const FloatingCutoutData& data = cutout->data();
            clear(data.colour().get());
            clear(data.coverage().get());
            clear(data.shadow().get());
        }
    if (TheApp().debug)
        for (const Channel plane : CutoutPlanes)
            if (channels & plane) clear(channelBitmap(plane).get());
}

void MacVumoDocument::updateViews(const VumoView* except, bool discardBackingStores, bool relayout,
                                  int channels) {
    // Read once before the loop and cleared after it, so that all views get the same changes. If
    // the base colour was painted and channels is BaseDepth, each gets BaseColour | BaseDepth. The
    // view left out isn't told, though the marks go for it as well, so it must show the change by
    // itself.
    const int changes = changedChannels() | channels;
    for (const auto& view : std::vector(openViews)) {
        if (view == except) continue;
        if (discardBackingStores) view->discardBackingStore();
        if (relayout) view->layoutControls();
        view->invalidateForChange(changes);
    }
    clearChanged(changes);
}
