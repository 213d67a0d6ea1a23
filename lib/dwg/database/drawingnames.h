#pragma once

#include <set>
#include <unordered_map>

#include "dwg/database/database.h"
#include "dwg/database/dxftext.h"

namespace Zuv {

// What the names in a drawing's records stand for. A name that no table has gets a record all the same: old
// files leave out much.
class DrawingNames {
public:
    explicit DrawingNames(DrawingDatabase& itsDatabase) : database(itsDatabase) {}

    DxfText text;

    ObjectId layer(std::string_view name) { return id(database.layers, layers, name.empty() ? "0" : name); }
    ObjectId linetype(std::string_view name) { return id(database.linetypes, linetypes, name); }
    ObjectId textStyle(std::string_view name) { return id(database.textStyles, textStyles, name); }
    ObjectId block(std::string_view name) { return id(database.blocks, blocks, name); }

    const DbDimensionStyle& dimensionStyle(std::string_view name) {
        return record(database.dimensionStyles, name.empty() ? "Standard" : name);
    }

    // The record of that name, or a new one. It keeps its handle unless another record of the table has it.
    template <class Record>
    Record& record(DbTable<Record>& table, std::string_view name, ObjectId handle = 0) {
        const std::wstring itsName = text(name);
        if (Record* found = table.find(itsName)) return *found;
        auto created = std::make_unique<Record>();
        created->name = itsName;
        created->id = handle != 0 && handles.emplace(&table, handle).second ? handle : newId();
        return table.add(std::move(created));
    }
    ObjectId newId() { return next++; }

private:
    using Known = std::unordered_map<std::string_view, ObjectId>;  // by the names as the file has them

    template <class Record>
    ObjectId id(DbTable<Record>& table, Known& known, std::string_view name) {
        if (name.empty()) return 0;
        const auto found = known.find(name);
        return found != known.end() ? found->second : known[name] = record(table, name).id;
    }

    DrawingDatabase& database;
    Known layers, linetypes, textStyles, blocks;
    std::set<std::pair<const void*, ObjectId>> handles;  // with their tables
    ObjectId next = ObjectId(1) << 56;                   // above all that programs give
};

}  // namespace Zuv
