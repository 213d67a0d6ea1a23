/*
 * Splits the painted rectangles at the tiles' borders and marks each piece, so that only those
 * pixels have their colour composed again.
 */
#include "tvlmain/brush/outdatepaint.h"

#include "tvlmain/document/document.h"
#include "zuvvumo/drawable.h"
#include "zuvvumo/facerects.h"

void OutdatePaint(VumoDocument& document, const FaceRects& painted) {
    for (int face = 0; face < painted.count(); ++face)
        ForEachBlock(document.tiles, painted[face], [&](const TileArea& part, int) {
            // The far corner is included: 10 pixels from x 256 end at 265.
            const Zuv::IntExtent pixels({part.x, part.y},
                                        {part.x + part.width - 1, part.y + part.height - 1});
            document.markTilePart(document.tiles.tileAt(part.x, part.y),
                                  {.pixels = pixels, .onlyColour = true});
            return true;
        });
}
