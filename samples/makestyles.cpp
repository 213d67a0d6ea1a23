// Makes the sample styles: papers and other grounds that paint breaks up on.
//
//     makestyles FOLDER     writes papers.xml there

#include <cstdio>
#include <filesystem>

#include "platform/application.h"
#include "tvlmain/grain/grainsettings.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylelib.h"
#include "tvlmain/tools.h"

namespace {

struct Ground {
    const wchar_t *category, *name;
    GrainSettings grain;
};
const Ground grounds[] = {
    {L"Paper", L"Smooth", {.bias = 0.75f, .scale = 2, .fractality = 1}},
    {L"Paper", L"Rough", {.bias = 0.5f, .scale = 4, .fractality = 0.6f}},
    {L"Paper", L"Handmade", {.bias = 0.6f, .scale = 10, .fractality = 0.4f}},
    {L"Walls", L"Plaster", {.bias = 0.65f, .scale = 24, .fractality = 0.5f}},
    {L"Walls", L"Weathered", {.invert = true, .bias = 0.45f, .scale = 40, .fractality = 0.3f}},
    {L"The picture", L"Light places", {.type = GrainSettings::Rgb}},
    {L"The picture", L"Dark places", {.type = GrainSettings::Rgb, .invert = true}},
};

}  // namespace

int main(int argc, char** argv) {
    const Platform::Application application(argc, argv);
    if (argc != 2) return std::fputs("makestyles FOLDER\n", stderr), 2;
    const std::filesystem::path file = std::filesystem::path(argv[1]) / "papers.xml";
    std::filesystem::remove(file);
    const auto library = Zuv::MakeHandle<StyleLib>(file, StyleLib::Create | StyleLib::Quiet);
    library->setName(L"Papers");
    for (const Ground& ground : grounds) {
        StyleCat* category = library->findCategory(ground.category);
        if (!category) category = library->addCategory(nullptr, ground.category);
        TsvStyle* style = category->addStyle(ground.name);
        SettingsStore store(style);
        store.putString(L"Toolbox", L"ToolState", L"2001,0,1,0,1,0");  // the brush, with grain
        for (const wchar_t* fields : {L"FldActive", L"FldAvail"}) style->setInt(fields, GrainField);
        style->forgetToolState();
        SaveGrainSettings(store, ground.grain);
    }
    return library->close() ? 1 : 0;
}
