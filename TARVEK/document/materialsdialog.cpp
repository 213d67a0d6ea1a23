/*
 * Shows the model's materials with a box each and hides or shows them when the dialog is
 * confirmed. The boxes work on a copy of the hidden flags, kept in step with the materials by
 * index, so cancelling needs no undoing. Only a real difference is written back, through the
 * document, which then draws again.
 */
#include "tarvek/document/materialsdialog.h"

#include <cmath>

#include "tarvek/app/tarvekapp.h"
#include "tarvek/document/materiallist.h"
#include "tarvek/document/tarvekdoc.h"
#include "toolkit/modaldialog.h"

using namespace Platform;

namespace {

// Each row has a box that is checked when the material is hidden.
class HiddenList final : public MaterialList {
public:
    void show(std::vector<Zuv::Material*> shown) {
        // The flags are refilled together with the materials, because every row looks up both by
        // the same index.
        hidden.clear();
        for (const Zuv::Material* material : shown) hidden.push_back(material->hidden);
        setMaterials(std::move(shown));
    }
    bool isChanged() const {
        for (std::size_t i = 0; i < materials.size(); ++i)
            if (materials[i]->hidden != hidden[i]) return true;
        return false;
    }
    void writeBack() const {
        for (std::size_t i = 0; i < materials.size(); ++i) materials[i]->hidden = hidden[i];
    }

private:
    static constexpr int BoxPart = 1;
    static constexpr double boxSide = 12, boxColumn = 22;

    void drawRowLead(Rect& row, Context& context, int item, const Colour&) override {
        // The half puts a line of width 1 onto whole pixels: a row at y 40 of height 17 gives 42 +
        // 0.5.
        const Rect box{row.x + 4.5, std::floor(row.y + (row.height - boxSide) / 2) + 0.5, boxSide, boxSide};
        context.setFillColour(Colour(1, 1, 1));
        context.fillRect(box);
        context.setLineWidth(1);
        context.setStrokeColour(Colour(0.5, 0.5, 0.55));
        context.strokeRect(box);
        if (hidden[std::size_t(item)]) {
            context.moveTo({box.x + 2.5, box.y + 6});
            context.lineTo({box.x + 5, box.y + 9});
            context.lineTo({box.x + 9.5, box.y + 3});
            context.setLineWidth(2);
            context.setStrokeColour(Colour(0.1, 0.1, 0.12));
            context.strokePath();
        }
        // The row is narrowed for the caller, so that what is drawn next begins to the right of
        // the box.
        row.x += boxColumn;
        row.width -= boxColumn;
    }
    int partAtPoint(const Rect& row, Point where, int) override {
        return where.x < row.x + boxColumn ? BoxPart : RowPart;
    }
    // A click on a box leaves the selection alone, or clickPart would no longer find the other
    // selected rows.
    bool clickChangesSelection(Point where) override { return where.x >= boxColumn; }

    // The box of a selected row speaks for all selected rows.
    Status clickPart(int part, int item) override {
        if (part != BoxPart) return EventNotHandled;
        // The clicked box decides for the rest: with one hidden and two visible rows selected, a
        // click on the hidden one shows all three.
        const bool hides = !hidden[std::size_t(item)];
        hidden[std::size_t(item)] = hides;
        if (isItemSelected(item))
            for (const int selected : getSelectedItems()) hidden[std::size_t(selected)] = hides;
        listView().invalidate();
        return NoError;
    }

    std::vector<bool> hidden;
};

class MaterialsDialog : public ModalDialog {
public:
    MaterialsDialog() : ModalDialog("tarvek", "Materials") { list.attach(window, 1); }

    void edit(CTarvekDoc& document) {
        std::vector<Zuv::Material*> materials;
        for (const auto& [name, entry] : document.model->materials()) materials.push_back(entry.material);
        list.show(std::move(materials));
        if (run() && list.isChanged()) document.changeModel([&](Zuv::SmoothModel&) { list.writeBack(); });
        // The dialog outlasts this call, so the list lets go of pointers into a model that may be
        // gone by the next one.
        list.show({});
    }

private:
    HiddenList list;
};

}  // namespace

void EditMaterials(CTarvekDoc& document) { TheApp().lasting<MaterialsDialog>().edit(document); }
