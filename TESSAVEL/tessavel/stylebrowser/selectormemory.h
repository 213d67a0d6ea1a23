#pragma once

#include <map>
#include <string>

// What the style selector showed last for each tool, and keeps until the next start.
//
// A context is what it is opened for: a tool mode, an effect type, or one of the filters of collectitems.h.
struct SelectorMemory {
    struct Shown {
        std::wstring library;   // its location; empty: none
        std::wstring category;  // its full path
        bool isList = false;
        int nameWidth = 0;  // of the list's column
    };
    std::map<int, Shown> contexts;
    bool isShared = false;      // all tools have the same; texture and grain keep their own
    bool filtersByTool = true;  // leaves out styles for other tools

    const Shown* find(int context) const;  // null: nothing known
    void remember(int context, const Shown& shown);

    void load();
    void save() const;  // without libraries that have been closed
    // As at the first start: of all tools, or of texture or grain alone.
    void reset(int context);

private:
    static constexpr int Everything = -1;
    void parse(std::wstring_view text, int filter);
};

// Texture and grain: only that part of a style is used.
bool IsPartContext(int context);
