#pragma once

#include <string>

#include "zuvcore/handle.h"
#include "zuvvumo/pixelkinds.h"
#include "zuvvumo/thumb.h"

class VumoDocument;

// A painted layer. What it has no plane for, it leaves as it is below. Copies of the record share its planes.
struct DocumentLayer {
    int id = Zuv::NewSerialNumber();  // by which undo finds the layer again

    Zuv::Handle<RgbaBitmap> colour;
    Zuv::Handle<ZBitmap> depth;
    // Where the depth counts: at 0 not at all, from 1 it hides what lies behind, from 128 it is written too.
    Zuv::Handle<ByteAlphaBitmap> depthMask;
    Zuv::Handle<MatBitmap> material;
    Zuv::Handle<ByteAlphaBitmap> materialMask;  // written from 128

    float opacity = 1;
    int blendType = 0;  // a BlendType
    bool visible = true;
    std::wstring name;
    std::wstring secondText;  // the user's notes

    bool changed = true;  // since the thumbnail was made
    Zuv::Handle<Thumb> thumbnail;

    // These two keep the id. The planes are new ones for the target; they share the source's tiles, or take
    // its pixels from the top left corner on when the documents differ in size.
    void copyInto(const DocumentLayer& source, VumoDocument& target);
    void fromBasePlanes(VumoDocument& target, const VumoDocument& source);

    // Calls the function with each plane that exists.
    template <class Function>
    void forEachPlane(Function function) const {
        if (colour) function(*colour);
        if (depth) function(*depth);
        if (depthMask) function(*depthMask);
        if (material) function(*material);
        if (materialMask) function(*materialMask);
    }
};

// The layer's colour in a square of 100 × 100, made anew when the layer has changed; of a cube map only its
// front. No image without a colour plane.
Platform::Image LayerThumbnailImage(DocumentLayer& layer, const VumoDocument& document);
