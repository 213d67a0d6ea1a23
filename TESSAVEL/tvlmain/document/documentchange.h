#pragma once

#include "tvlmain/programpart.h"
#include "zuvvumo/channel.h"

class VumoDocument;

// What has become another in a document: Channels in which the picture looks different, and these.
namespace Changed {
inline constexpr int Picture = CompositeColour | CompositeDepth | CompositeMaterial;
inline constexpr int Pixels = 1 << 12;  // wherever planes are marked for it (TileBitmap::changed)
inline constexpr int Layers = 1 << 13;  // which there are, their order and properties, or the current one
inline constexpr int Materials = 1 << 14;
inline constexpr int Cutouts = 1 << 15;  // which are placed, their groups, or what the list says of each
inline constexpr int Size = 1 << 16;     // or the camera; and all pixels
inline constexpr int Everything = Pixels | Layers | Materials | Cutouts | Size;
}  // namespace Changed

// For every operation that changes a document: whatever shows something of it then shows it as it is.
void DocumentChanged(VumoDocument& document, int what);

// Holds back what DocumentChanged says of one document, so that all hear of it at the end, once. Not after an
// exception: showing the document takes memory.
class ChangesGathered {
public:
    explicit ChangesGathered(VumoDocument& itsDocument);
    ~ChangesGathered() noexcept(false);
    ChangesGathered(const ChangesGathered&) = delete;
    ChangesGathered& operator=(const ChangesGathered&) = delete;

private:
    friend void DocumentChanged(VumoDocument& document, int what);

    VumoDocument& document;
    ChangesGathered* const outer;
    int changes = 0;
};

// The program's windows and panels.
class DocumentDisplay : public ProgramPart<DocumentDisplay> {
public:
    virtual void documentChanged(VumoDocument&, int /*what*/) {}
};
