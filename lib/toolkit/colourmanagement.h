#pragma once

#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "platform/colourspace.h"
#include "platform/image.h"
#include "toolkit/prefstore.h"

// What the numbers of documents mean, and how they are shown: a working colour profile, a rendering intent,
// and optionally a soft proof, which shows all pictures as a printer would. Kept in the preferences and read
// at the first use. Main thread only.
class ColourManagement {
public:
    static ColourManagement& instance();

    Platform::RenderingIntent renderingIntent() const { return intent_; }
    // Device RGB when none is chosen.
    Platform::ColourSpace createWorkingColourSpace() const { return working_; }
    // The working profile for embedding in files; nothing when none is chosen.
    std::span<const std::uint8_t> workingProfile() const { return working_.profileBytes(); }

    // To be drawn in place of the image: it, or its soft proof.
    Platform::Image convertImage(const Platform::Image& image) const;
    // A field of one colour as the user sees it in documents.
    Platform::Image patchImage(std::uint8_t red, std::uint8_t green, std::uint8_t blue, int width,
                               int height) const;

    // For choosing. The lists are made once a run; an index counts from 1, 0 means none. A profile that can't
    // be opened counts as none.
    const std::vector<std::wstring>& displayProfiles() const { return displays_.names; }
    const std::vector<std::wstring>& outputProfiles() const { return outputs_.names; }
    int workingIndex() const { return workingIndex_; }
    int targetIndex() const { return targetIndex_; }
    bool softProof() const { return softProof_; }
    void chooseWorking(int index);
    void chooseTarget(int index);
    void setIntent(Platform::RenderingIntent intent) { intent_ = intent; }
    void setSoftProof(bool on) { softProof_ = on; }
    void save();

    ColourManagement();  // as the preferences say; the program uses instance()

private:
    struct Profiles {
        std::vector<std::filesystem::path> files;
        std::vector<std::wstring> names;

        int find(const std::wstring& name) const;
        // Changes the index to 0 when there is no such profile.
        Platform::ColourSpace open(int& index) const;
    };

    PrefString workingName_{L"Settings", L"ICMWorking", {}}, targetName_{L"Settings", L"ICMTarget", {}};
    PrefInt storedIntent_{L"Settings", L"ICMIntent", 0,
                          [](const std::int32_t& value) { return value >= 0 && value <= 4; }};
    PrefBool storedProof_{L"Settings", L"ICMSoftProof", false};

    Profiles displays_, outputs_;
    int workingIndex_ = 0, targetIndex_ = 0;
    Platform::ColourSpace working_, target_;
    Platform::RenderingIntent intent_ = Platform::RenderingIntent::Default;
    bool softProof_ = false;
};

// Lets the user choose. Documents show each choice at once; Cancel takes all of them back.
void RunColourManagementDialog();

void RedrawAllWindows();
