/*
 * Gives painter tests a fixture that paints strokes with chosen settings and measures where the
 * picture turned dark. Settings start from still(), which takes the random spread away so that
 * positions can be foretold, and images() adds image marks to them.
 */
#pragma once

#include <algorithm>

#include "platform/context.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/painter/painter.h"
#include "tvlmain/testing/strokes.h"
#include "tvlmain/testing/testroom.h"

// The painter as the user's tool, in black on white.
class Painting : public Strokes {
protected:
    // Marks that fall where the mouse is.
    static PainterSettings still() {
        PainterSettings settings;
        settings.plainSpreadPercent = settings.spreadPercent = 0;
        return settings;
    }
    static MultiMarkSettings imageMark(int width, int height, int size) {
        auto image = Zuv::MakeHandle<RasterArray>();
        image->width = width;
        image->height = height;
        // The cast comes before the product, so that large sizes are not multiplied as int.
        image->colour.resize(std::size_t(width) * height);
        MultiMarkSettings mark;
        mark.image = MakeTexture(*image, TextureKind::SingleMask);
        // Dividing by 2.0 keeps the half: an image 5 pixels wide is hooked at 2.5.
        mark.hookX = width / 2.0;
        mark.hookY = height / 2.0;
        mark.size = size;
        return mark;
    }
    static PainterSettings images(std::vector<MultiMarkSettings> marks) {
        PainterSettings settings = still();
        settings.shape = PainterSettings::Images;
        settings.multiMarks = std::move(marks);
        return settings;
    }

    void paintAt(const PainterSettings& settings, const StrokePoint& at) {
        paint(Painter::create(settings), {at});
    }

    // What is darker than half.
    Zuv::IntExtent painted() {
        // Stays empty when nothing is dark enough: 127 doesn't count, 128 does.
        Zuv::IntExtent extent;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x)
                if (darkness(x, y) > 127) extent.include({x, y});
        return extent;
    }
};
