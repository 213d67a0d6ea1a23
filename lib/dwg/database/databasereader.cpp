/*
 * Turns the text of a DXF file into the contents of a database, record by record. The loop in
 * read() gets a record from the groups and hands it to take(), which chooses by the current
 * section where it goes. That section and the current block are state carried from one record to
 * the next, so the records must come in the order of the file. What needs the whole file, such as
 * linking layouts to blocks and naming plot styles, is done after the loop.
 */
#include "dwg/database/databasereader.h"

#include <algorithm>

#include "dwg/database/readentities.h"
#include "dwg/database/readobjects.h"

namespace Zuv {

DatabaseReader::DatabaseReader(DrawingDatabase& itsDatabase, std::string_view text,
                               DrawingDatabase::Damage itsDamage,
                               const DrawingDatabase::Progress& itsProgress)
    : database(itsDatabase),
      names(itsDatabase),
      groups(text),
      size(text.size()),
      damage(itsDamage),
      progress(itsProgress) {}

// A file that ends without "EOF" is refused even when damage may be left out, because then the
// position is at the end and the error is thrown again.
void DatabaseReader::read() {
    if (!beginsWithSection()) throw DrawingError(L"No DXF drawing");
    const bool strict = damage == DrawingDatabase::Damage::Refused;
    for (unsigned count = 0;; ++count) {
        // Outside the try, so that what progress throws for a cancel ends the reading and isn't
        // counted as damage.
        if (count % 256 == 0) progress(double(groups.position()) / double(size));
        try {
            if (!record.read(groups)) groups.fail(L"An early end");
            if (record.kind == "EOF") break;
            // A BadRecord comes from here, when the groups of the record are already read, so the
            // loop can simply go on with the next one.
            take();
        } catch (const BadRecord&) {
            if (strict) groups.fail(L"A value that makes no sense");
            ++database.damaged;
        } catch (const DrawingError&) {
            if (strict || groups.position() >= size) throw;
            ++database.damaged;
            // Takes the groups ahead of the damage. Otherwise the section would stay unknown and
            // its records would be passed over.
            if (record.kind == "SECTION") take();  // the header is one, and long
            groups.skipToRecord();
        }
    }
    // Once more for files without an ENTITIES section, as makeUpLayout needs modelSpace.
    findSpaces();
    makeUpLayout();
    namePlotStyles();
}

bool DatabaseReader::beginsWithSection() try {
    DxfGroup group;
    std::size_t start = 0;
    do {  // comments may come first
        start = groups.position();
        if (!groups.next(group)) return false;
    } while (group.code != 0);
    // Back to the group with the 0, or the first record would be lost. With "999", "comment", "0",
    // "SECTION" on four lines that is position 12.
    groups.goTo(start);
    return group.text() == "SECTION";
} catch (const DrawingError&) {
    // What isn't even made of groups is reported as no DXF drawing, not as an error in some line.
    return false;
}

// Records in sections that have no branch here, and those between sections, are ignored.
void DatabaseReader::take() {
    if (record.kind == "SECTION") {
        section = record.text(2);
        if (section == "ENTITIES") findSpaces();
        if (section == "HEADER") ReadHeader(database.header, record, names);
    } else if (record.kind == "ENDSEC") {
        section = {};
    } else if (section == "TABLES") {
        ReadTableRecord(database, record, names);
    } else if (section == "BLOCKS") {
        takeBlockRecord();
    } else if (section == "ENTITIES") {
        takeEntity(record.integer(67) == 1 ? *paperSpace : *modelSpace);
    } else if (section == "OBJECTS") {
        if (auto object = ReadObject(record, names)) objects.push_back(std::move(object));
    } else if (section == "ACDSDATA" && record.kind == "ACDSRECORD") {
        takeBody();
    }
}

void DatabaseReader::takeBlockRecord() {
    if (record.kind == "BLOCK") {
        const std::string_view name = record.text(2);
        // The table or an earlier mention of the name may have made this record already. It is set
        // before the values are read, so that after a bad value the entities that follow still get
        // into the right block.
        block = &names.record(database.blocks, name);
        // Tells it from blocks that exist only because something mentions their name.
        block->defined = true;
        block->base = record.point(10);
        block->description = names.text(record.text(4));
        const int flags = record.integer(70);
        if (flags & 4) block->otherDrawing = names.text(record.text(1));
    } else if (record.kind == "ENDBLK") {
        block = nullptr;
    } else if (block) {
        takeEntity(*block);
    }
}

void DatabaseReader::takeEntity(DbBlock& to) {
    if (auto entity = ReadEntity(record, groups, names)) to.entities.push_back(std::move(entity));
}

// Since 2013 the bodies of solids stand apart from them.
void DatabaseReader::takeBody() {
    // Collected at the first body, when the entities have been read. The pointers hold, since the
    // blocks own their entities through unique_ptr.
    if (solids.empty())
        for (const auto& one : database.blocks)
            for (const auto& entity : one->entities)
                if (auto* solid = dynamic_cast<DbModelerGeometry*>(entity.get())) solids[solid->id] = solid;
    const auto solid = solids.find(record.handle(320));
    if (solid == solids.end()) return;
    // A body may be spread over many groups, joined in their order: "4143" and "44" give the three
    // bytes "ACD".
    for (const DxfGroup& group : record.groups)
        if (group.code == 310) solid->second->binary += group.bytes();
}

// Blocks like others where the file has tables of them.
void DatabaseReader::findSpaces() {
    modelSpace = &names.record(database.blocks, "*Model_Space");
    paperSpace = &names.record(database.blocks, "*Paper_Space");
}

// Files up to release 14 have none.
void DatabaseReader::makeUpLayout() {
    // Layouts point to their blocks by number; this sets the way back, which also shows whether
    // model space has one.
    for (const auto& object : objects)
        if (const auto* layout = dynamic_cast<DbLayout*>(object.get())) {
            for (const auto& one : database.blocks)
                if (one->id == layout->block) one->layout = layout->id;
        }
    if (modelSpace->layout != 0) return;
    auto layout = std::make_unique<DbLayout>();
    layout->id = names.newId();
    layout->name = L"Model";
    layout->block = modelSpace->id;
    modelSpace->layout = layout->id;
    objects.push_back(std::move(layout));
}

// They only stand for their names, which a dictionary knows.
void DatabaseReader::namePlotStyles() {
    // Gathered first, because a dictionary may stand ahead of the styles that it names.
    std::unordered_map<ObjectId, DbPlotStyleName*> styles;
    for (const auto& object : objects)
        if (auto* style = dynamic_cast<DbPlotStyleName*>(object.get())) styles[style->id] = style;
    for (const auto& object : objects)
        if (const auto* dictionary = dynamic_cast<DbDictionary*>(object.get()))
            for (const auto& [name, id] : dictionary->entries)
                if (const auto found = styles.find(id); found != styles.end()) found->second->name = name;
}

}  // namespace Zuv
