/*
 * Builds a SmoothModel from the objects of a text file, one after another. For each, ThfReader
 * gathers vertices and faces in a KSTNSurface, consolidates it, pairs its edges and sets the
 * smoothing angle, then adds its clump to the model; finishModel comes once, after the last. The
 * text is read strictly forwards, so each method has to take exactly the items that belong to it.
 */
#include "zuvtarve/thf/readthf.h"

#include "solids/surface.h"
#include "zuvtarve/thf/thftext.h"

namespace Zuv {

namespace {

constexpr double Scale = 0.0001;  // a unit of the solids, in the file's units

class ThfReader {
public:
    // The checkpoint captures the parameter, since the member reporter is set only after text has
    // been loaded.
    ThfReader(const std::filesystem::path& file, Angle smoothing, Reporter& itsReporter)
        : text(file, [&] { itsReporter.report(0, 0, 0); }),
          smoothingAngle(smoothing.radians()),
          reporter(itsReporter) {}

    Handle<SmoothModel> read() {
        while (!text.atEnd()) {
            const char first = text.word().front();
            if (first != 'Y' && first != 'y') break;
            readObject();
        }
        model->finishModel();
        return model;
    }

private:
    void readObject() {
        const double start = text.fractionRead();
        double built = start;
        // The mean of two fractions: built stands still while the text is read, then catches up. A
        // single object gives about 0.5 after reading, 0.65 after consolidate and 0.75 when
        // addClump begins.
        const auto report = [&] { reporter.report(0, 0, 0.5 * (text.fractionRead() + built)); };
        KSTNSurface surface;
        surface.clump().checkpoint = report;
        readVertices(surface);
        for (std::int32_t edges = text.integer(); edges > 0; --edges) {
            text.vertexNumber(surface.pointCount());
            text.vertexNumber(surface.pointCount());
            text.name();
        }
        readFaces(surface);

        // Reading is half of the work, the rest this.
        const double read = text.fractionRead() - start;
        surface.consolidate();
        built = start + 0.3 * read;
        surface.pairEdges();
        surface.setSmoothingAngle(smoothingAngle);
        built = start + 0.5 * read;
        model->addClump(surface.clump(), false, {}, Scale, TextureHelper());
    }

    void readVertices(KSTNSurface& surface) {
        const std::int32_t count = text.count();
        for (std::int32_t i = 0; i < count; ++i) {
            surface.clump().countStep();
            Point<3> vertex;
            // A coordinate of 2 becomes 20000 units. addClump gets the same Scale.
            for (int axis = 0; axis < 3; ++axis) vertex[axis] = text.coordinate() / Scale;
            surface.addPoint(vertex);
        }
    }

    // The file says how many loops there are in all, and each face how many of them are its own. A face
    // without any lets one more follow.
    void readFaces(KSTNSurface& surface) {
        std::int64_t last = text.integer();
        for (std::int64_t i = 0; i < last; ++i) {
            surface.clump().countStep();
            const std::int32_t loops = text.count();
            // With 3 loops in all, a face with one leaves last at 3 and a face with two lowers it
            // to 2, which ends the reading after these two faces.
            last += 1 - loops;
            const Clump::FaceRef face = surface.addFace(Quark(text.name()));
            for (std::int32_t loop = 0; loop < loops; ++loop) readLoop(surface, face);
        }
    }

    void readLoop(KSTNSurface& surface, Clump::FaceRef face) {
        const std::int32_t count = text.integer();
        if (count < 1) text.fail(14, L"degenerate loop");
        corners.clear();
        for (std::int32_t i = 0; i < count; ++i) {
            const Clump::PointRef corner = surface.point(text.vertexNumber(surface.pointCount()) - 1);
            // Compares places, not numbers: 1 1 2 3 4 1 becomes 1 2 3 4 1 here, and the last one
            // is dropped below.
            if (corners.empty() || !corners.back()->position.coincides(corner->position))
                corners.push_back(corner);
        }
        if (corners.size() >= 3 && corners.front()->position.coincides(corners.back()->position))
            corners.pop_back();
        // A loop with fewer than three corners left is skipped, but its face has been added
        // already.
        if (corners.size() >= 3) surface.addLoopByRefs(face, corners);
    }

    ThfText text;
    const double smoothingAngle;
    Reporter& reporter;
    const Handle<SmoothModel> model = NewSmoothModel();
    std::vector<Clump::PointRef> corners;  // of the loop that is being read
};

}  // namespace

Handle<SmoothModel> ReadModelThf(const std::filesystem::path& file, Angle smoothing, Reporter& reporter) {
    return ThfReader(file, smoothing, reporter).read();
}

}  // namespace Zuv
