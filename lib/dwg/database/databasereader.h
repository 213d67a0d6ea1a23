/*
 * Declares the reader that carries a text through one pass into a DrawingDatabase; after read(),
 * its caller collects the two spaces and the objects from it.
 */
#pragma once

#include "dwg/database/drawingnames.h"

namespace Zuv {

// Goes through the text of a file and fills a database.
class DatabaseReader {
public:
    // Neither the text nor progress is copied, so both must outlive the reader.
    DatabaseReader(DrawingDatabase& itsDatabase, std::string_view text, DrawingDatabase::Damage itsDamage,
                   const DrawingDatabase::Progress& itsProgress);

    void read();

    DbBlock *modelSpace = nullptr, *paperSpace = nullptr;
    std::vector<std::unique_ptr<DbObject>> objects;

private:
    bool beginsWithSection();
    void take();
    void takeBlockRecord();
    void takeEntity(DbBlock& block);
    void takeBody();
    void findSpaces();
    void makeUpLayout();
    void namePlotStyles();

    DrawingDatabase& database;
    DrawingNames names;
    DxfGroups groups;
    DxfRecord record;
    const std::size_t size;
    const DrawingDatabase::Damage damage;
    const DrawingDatabase::Progress& progress;
    // A view of the text, empty between sections.
    std::string_view section;
    DbBlock* block = nullptr;  // whose entities come just now
    std::unordered_map<ObjectId, DbModelerGeometry*> solids;
};

}  // namespace Zuv
