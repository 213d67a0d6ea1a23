#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolpanels.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/testing/samepicture.h"
#include "tvlmain/testing/testdocument.h"
#include "zuvcore/messages.h"
#include "zuvvumo/materialremap.h"

// For tests that paint with everything there is.
namespace Testing {

struct WayToPaint {
    std::string name;
    std::function<void()> choose;
};

// Each tool, and each effect.
inline std::vector<WayToPaint> waysToPaint() {
    std::vector<WayToPaint> ways;
    const auto add = [&](std::uint32_t message, std::function<void()> choose) {
        const std::wstring name = Zuv::MessageText(message);
        ways.push_back({std::string(name.begin(), name.end()), std::move(choose)});
    };
    for (const ToolRow& tool : Tools())
        if (IsAvailable(tool.mode) && tool.mode != ToolMode::ColourPick)
            add(tool.name, [&] { ChooseTool(tool.mode); });
    for (const EffectRow& effect : Effects())
        if (IsAvailable(effect.type) && effect.type != EffectType::Paint)
            add(effect.name, [&] { ChooseEffect(effect.type); });
    return ways;
}

// A document as it was, whatever becomes of it: to see that undo or its file bring back exactly that.
class KeptPicture {
public:
    explicit KeptPicture(VumoDocument& document) {
        document.flattenAll();
        static_cast<DocumentContent&>(content) = document;
        // Copies of the record share its planes, which go on changing.
        const auto keep = []<class Plane>(Zuv::Handle<Plane>& plane) {
            plane = Zuv::MakeHandle<Plane>(*plane);
        };
        keep(content.baseColour), keep(content.baseDepth), keep(content.baseMaterial);
        keep(content.compositeColour), keep(content.compositeDepth), keep(content.compositeMaterial);
        for (std::size_t i = 0; i < content.layers.size(); ++i)
            content.layers[i].copyInto(document.layers[i], content);
        content.floatingCutouts = nullptr;  // they go with their document
    }
    // The same material may have another number in a document that was opened again: cutouts bring theirs one
    // after the other.
    void numberMaterialsAsIn(const VumoDocument& document) {
        MaterialRemap remap;
        std::map<std::uint16_t, MaterialEntry> renumbered;
        for (const auto& [id, material] : content.materials) {
            const std::uint16_t there = document.findMaterialByName(material.name);
            remap.set(id, there ? there : id);
            renumbered.emplace(there ? there : id, material);
        }
        content.materials.swap(renumbered);
        for (const auto& plane : {content.baseMaterial, content.compositeMaterial})
            remap.apply(*plane, [](int) {});
        for (const DocumentLayer& layer : content.layers)
            if (layer.material) remap.apply(*layer.material, [](int) {});
    }
    void expectIn(VumoDocument& document) const {
        document.flattenAll();
        ExpectSamePicture(document, content);
    }

private:
    TestDocument content;
};

}  // namespace Testing
