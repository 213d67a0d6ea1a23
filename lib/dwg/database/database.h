#pragma once

#include <filesystem>
#include <functional>
#include <span>
#include <unordered_map>

#include "dwg/database/dxfgroups.h"
#include "dwg/database/entities.h"
#include "zuvcore/widestring.h"

namespace Zuv {

// Records of one kind, in the order of the file. Names are the same whatever their case.
template <class Record>
class DbTable {
public:
    auto begin() const { return records.begin(); }
    auto end() const { return records.end(); }
    std::size_t size() const { return records.size(); }
    Record* find(const std::wstring& name) const {
        const auto found = byName.find(ToLower(name));
        return found == byName.end() ? nullptr : found->second;
    }
    Record& add(std::unique_ptr<Record> record) {  // the first one keeps its name
        byName.try_emplace(ToLower(record->name), record.get());
        return *records.emplace_back(std::move(record));
    }

private:
    std::vector<std::unique_ptr<Record>> records;
    std::unordered_map<std::wstring, Record*> byName;
};

// All that a drawing file says and the import asks for.
class DrawingDatabase {
public:
    enum class Damage { Refused, LeftOut };
    // Gets the part that is done, often enough for a cancel, which it may throw.
    using Progress = std::function<void(double)>;

    DrawingDatabase();
    DrawingDatabase(const DrawingDatabase&) = delete;
    ~DrawingDatabase();

    // Throws a DrawingError. Records that make no sense are one, too, or are left out and counted.
    void read(const std::filesystem::path& file, Damage damage, const Progress& progress);
    void saveDxf(const std::filesystem::path& file, bool binary) const;

    DbHeader header;
    DbTable<DbLinetype> linetypes;
    DbTable<DbLayer> layers;
    DbTable<DbTextStyle> textStyles;
    DbTable<DbDimensionStyle> dimensionStyles;
    DbTable<DbView> views, windows;  // the window that is in use is called "*Active"
    DbTable<DbBlock> blocks;         // model space and the sheets of paper are blocks, too
    int damaged = 0;                 // records that were left out

    const DbBlock& modelSpace() const { return *modelSpace_; }
    const DbBlock& paperSpace() const { return *paperSpace_; }  // the current one
    std::vector<const DbLayout*> layouts() const;               // by name

    // What the number stands for; null when there is none of that kind. Some programs give objects of several
    // kinds the same number.
    template <class Kind>
    const Kind* find(ObjectId id) const {
        for (const DbObject* object : findObjects(id))
            if (const auto* found = dynamic_cast<const Kind*>(object)) return found;
        return nullptr;
    }

private:
    std::span<const DbObject* const> findObjects(ObjectId id) const;
    void makeIndex();

    std::vector<std::unique_ptr<DbObject>> objects;  // what stands in no table
    std::vector<const DbObject*> byId;               // in the order of their numbers
    DbBlock* modelSpace_ = nullptr;
    DbBlock* paperSpace_ = nullptr;
    std::string source;  // the file as text, to save it again
};

}  // namespace Zuv
