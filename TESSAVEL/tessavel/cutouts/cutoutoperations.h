#pragma once

#include <filesystem>
#include <memory>
#include <vector>

#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/cutout/floatingcutoutimp.h"

struct CutoutPicks;

// What the user does with the cutouts that stand in the front document, by the palette, by menus or in the
// picture; and the light, the shadows and the blending that they share. Without a front document nothing
// happens, but that new ones begin with another light.
//
// "Selected" are the cutouts whose rows are selected in the palette, and those in a selected group.
class CCutoutManager final : private CutoutLists {
public:
    CCutoutManager();
    ~CCutoutManager() override;  // stores the last choice of what they share

    // ---- What all cutouts of a document share. New documents begin with the last choice.

    // Of the front document; without one, what the next one begins with.
    const CutoutDefaults& defaults() const;
    void resetDefaults();                                      // of new documents
    void setShadowDirection(const Zuv::Vector<3>& direction);  // nothing for one without a length
    void setShadowSpread(double spread);                       // 0 to 1
    void setShadowStrength(int percent);
    void setShadowColour(RgbPixel colour);
    void setGeneratesShadows(bool generates);  // in all documents
    void setBlendMode(int blendType);
    void setBlendAlphaPercent(int percent);

    // ---- One cutout

    using Item = Zuv::Handle<CFloatingCutoutItem>;
    void setCutoutVisible(const Item& cutout, bool visible);
    void toggleCutoutShadows(const Item& cutout);
    void selectCutout(const Item& cutout, bool selected, bool exclusive);
    void deleteCutout(const Item& cutout);
    // The cutout tool takes over its settings; doing the last stroke again then places it anew.
    void editCutoutFromView(const Item& cutout);
    void changeCutout(std::uint32_t command, const Item& cutout);  // of the picture's menu

    // ---- The selected ones

    struct Selection {
        int count = 0;
        bool someVisible = false, someHidden = false, someWithSource = false, someWithoutSource = false;
    };
    Selection selectionState() const;
    void setSelectedVisible(bool visible);
    void toggleSelectedVisible();
    void setSelectedShadows(bool shadows);
    void groupSelected();
    void ungroupSelected();
    void deleteSelected();
    void mergeSelected(bool intoCurrentLayer);  // else they become layers of their own
    void editSelectedCutout();                  // when there is just one
    bool isEditing() const;  // doing the last stroke again would place the one that was edited anew

    // Of the only selected cutout, in the units in which lengths are shown.
    bool selectedPosition(Zuv::Vector<3>& position) const;
    void moveSelectedCutout(const Zuv::Vector<3>& position);

    // Draws those again whose light or shadows have changed.
    void regenerateSelected();
    void regenerateAll();

    // ---- Files of cutouts

    void importCutouts();
    void exportCutouts(bool selectedOnly);

    // ---- Clicks into the picture (cutoutpicks.cpp). Each ends when it is asked for again.

    void pickShadowDirection();
    void pickShadowColour();
    void pickSelection();
    bool isPicking() const;  // any of them
    bool isPickingColour() const;
    bool isPickingSelection() const;
    void selectBehind();  // while the selection is picked: aims at the next cutout under the mouse

    // The cutout tool with the settings of a placed one.
    void showInTool(const CFloatingCutoutItemImp& cutout);
    bool isShownInTool(const CFloatingCutoutItemImp& cutout) const;

private:
    void selectionChanged(VumoDocument* document) override;

    void regroupSelected(void (CFloatingCutoutImp::*regroup)());
    void loadCutoutSettings(CFloatingCutoutItemImp& cutout);
    void liftCutout(const Zuv::Handle<CFloatingCutoutItemImp>& original);
    void regenerateSet(const CutoutSet& set);

    const std::unique_ptr<CutoutPicks> picks;
    int editedOrder = -1;  // CFloatingCutoutItem::order, which those that take its place have as well
};

CCutoutManager& TheCutoutManager();

CFloatingCutoutImp* FrontCutouts();  // those of the front document, or null
CutoutSet SelectedCutouts();         // of them

void RecordCutoutStep(VumoDocument& document, int label);  // after a change that undo takes back

// Its picture, text or model is there. False for one that only its row is left of, and for groups.
bool HasCutoutSource(const CutoutListItem& item);

// Adds the cutouts of files of cutouts and of other documents.
void ImportCutoutFiles(const std::vector<std::filesystem::path>& files, VumoDocument& into);
