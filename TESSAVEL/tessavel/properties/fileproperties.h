#pragma once

#include "tessavel/properties/documentdialog.h"
#include "toolkit/checkcontrol.h"
#include "toolkit/droplistcontrol.h"
#include "toolkit/lengthunitcontrol.h"
#include "toolkit/numberfields.h"
#include "toolkit/viewcontrols.h"

// What a document is: its file, size, resolution and scale, and the texts that the file carries about itself.
class FileProperties final : public DocumentDialog {
public:
    static constexpr int controlIds[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 23};

    FileProperties(MacVumoDocument& document, Platform::Window parent);

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void load();
    void showResolution();
    void takeResolution(double pixelsPerMetre);
    void apply() override;

    FilenameControl file;
    TextControl artist, description, copyright, size, memory, fileSize, fileCompression, software, computer;
    IntegerControl perInch;
    DoubleControl perCentimetre, scale;
    DropListControl resolutionUnit;
    LengthUnitControl unit;
    CheckControl compresses;

    double resolution = 0;  // pixels per metre
};
