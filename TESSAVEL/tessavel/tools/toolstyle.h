#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <tuple>

#include "tvlmain/styles/settingstable.h"
#include "zuvcore/geometry.h"

// The base of each tool's settings object (CSetFill, CSetBrush, …) and of its panel: reads and writes values
// under the tool's name. Whether they go to the preferences or into a style is known to the global settings
// store alone.
//
// A settings class has apply, which builds the tool's stages from the values and installs them, reset, load
// and save, in this order. Its destructor saves, so that the last values reach the preferences.
class CToolStyle {
public:
    // At most 15 characters are kept. Without a name nothing is stored.
    explicit CToolStyle(const std::wstring& toolName) : name(toolName.substr(0, 15)) {}
    virtual ~CToolStyle() = default;

    // ---- Single values. The default comes back when there is none of that kind; false: not stored.

    std::wstring getPath(const wchar_t* key, const std::wstring& standard) const;
    std::wstring getString(const wchar_t* key, const std::wstring& standard) const;
    double getDouble(const wchar_t* key, double standard) const;
    Zuv::Vector<3> getVector(const wchar_t* key, const Zuv::Vector<3>& standard) const;
    int getInt(const wchar_t* key, int standard) const;  // booleans are 0 and 1

    bool putPath(const wchar_t* key, const std::wstring& path) const;
    bool putString(const wchar_t* key, const std::wstring& text) const;
    bool putDouble(const wchar_t* key, double number) const;
    bool putVector(const wchar_t* key, const Zuv::Vector<3>& vector) const;
    bool putInt(const wchar_t* key, int number) const;

    // Whether the store says anything of the tool: a style holds only what was on when it was made. What else
    // it selects stays as the user has it.
    virtual bool isStored() const;

    // ---- All that a table has (tvlmain/styles/settingstable.h)

    template <class Table, class Record>
    void loadTable(const Table& table, Record& record) const {
        if (!name.empty()) LoadSettings(GlobalSettingsStore(), name, table, record);
    }
    template <class Table, class Record>
    void saveTable(const Table& table, const Record& record) const {
        if (!name.empty()) SaveSettings(GlobalSettingsStore(), name, table, record);
    }

private:
    const std::wstring name;
};

// Copies records. What it returns puts the copies back, as often as it is called: CToolUI::copySettings.
template <class... Records>
std::function<void()> CopyOf(Records&... records) {
    return [&records..., copies = std::tuple<Records...>(records...)] { std::tie(records...) = copies; };
}
