#pragma once

#include <map>
#include <string>

#include "dwg/database/dxfgroups.h"
#include "dwg/entityaxes.h"
#include "zuvcore/reporter.h"
#include "zuvcore/transform.h"
#include "zuvtarve/model.h"

namespace Zuv {

// A layer of a drawing.
struct AutoLay {
    std::wstring name;
    std::wstring material;  // empty or "Global" when it has none of its own
    bool hidden = false;
};

// Entities that are placed by reference.
struct DrawingBlock {
    Point<3> base;
    std::wstring otherDrawing;  // which holds the entities
    std::string_view entities;
};

// Names in drawings are the same whatever their case.
struct DrawingNameLess {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const;
};

// What a drawing file holds: tables that are read at once, and the text of its entities.
class Drawing {
public:
    Drawing(const std::filesystem::path& file, Reporter& reporter);  // throws as ReadModelDwg does
    Drawing(const Drawing&) = delete;

    const std::filesystem::path& file() const { return file_; }
    std::string_view modelSpace() const { return modelSpace_; }
    const std::vector<NamedView>& views() const { return views_; }
    const DrawingBlock* findBlock(std::string_view name) const;
    const AutoLay& layer(std::string_view name);               // old files name layers that no table lists
    std::wstring materialName(std::string_view handle) const;  // empty for none

private:
    void readSections(Reporter& reporter);
    void readHeader(const DxfRecord& section);
    void readLayer(const DxfRecord& record);
    void readView(const DxfRecord& record);
    std::wstring text(std::string_view value) const;

    template <class Value>
    using Table = std::map<std::string, Value, DrawingNameLess>;

    const std::filesystem::path file_;
    const std::string contents_;
    std::string codePage_;  // of its texts; empty for UTF-8
    std::string_view modelSpace_;
    std::vector<NamedView> views_;
    Table<AutoLay> layers_;
    Table<std::string> layerMaterials_;  // handles: the materials stand behind the layers
    Table<std::wstring> materials_;
    Table<DrawingBlock> blocks_;
};

}  // namespace Zuv
