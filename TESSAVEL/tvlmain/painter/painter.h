#pragma once

#include <cstdint>
#include <vector>

#include "tvlmain/brush/applicator.h"
#include "tvlmain/brush/markdynamics.h"
#include "tvlmain/brush/multimarksettings.h"
#include "zuvcore/geometry.h"
#include "zuvcore/random.h"

// How its marks differ at first.
struct PainterDynamics : MarkDynamics {
    PainterDynamics() {
        spreadPercent = 80;
        fade = 100;
        opacity = false;
    }
};

// What the user sets up for the painter. Percentages go from 0 to 100 and angles are in degrees, unless it
// says otherwise.
struct PainterSettings : PainterDynamics {
    enum Shape : int { RoundPen, RectangularPen, Images, ShapeCount };
    int shape = RoundPen;  // without any image, Images is as good as RoundPen

    // Marks of a pen are lines, which may taper.
    int length = 50;              // in pixels
    double lengthDocPercent = 0;  // the length in percent of the document's width; 0: length counts
    int start = 20, end = 10;     // their widths there, in pixels
    bool relative = false;        // or in percent of the length
    int angle = 0;
    int hook = 50;     // the part of the line that lies before the stroke's point
    int wobble = 0;    // how much it bends and waves
    int softness = 0;  // of its edges
    int skew = 0;      // by which the rectangular pen leans

    std::vector<MultiMarkSettings> multiMarks;  // the images, which are laid in turn
    double multiScale = 1;                      // of all of them
    static constexpr double LeastScale = 0.01, LargestScale = 1;

    // Marks can lie on the surfaces in the picture: turned as seen from a direction.
    enum Frame : int { PicturePlane, FacingViewer, FirstSurface, FixedDirection, FrameCount };
    int markFrame = PicturePlane;
    Zuv::Vector<3> reference{0, 0, 1};  // the fixed direction

    double depthScale = 1;  // the farthest marks are so many times as large as the nearest, 1 to 10

    // A matte compares with the middle of each mark or, without reset, with the stroke's first point. It ends
    // lines where their middle reaches what it refuses. When strict, it refuses single pixels, too.
    bool reset = true;
    bool strict = false;

    int delay = 0;  // while the mouse is held still, marks follow each other after so many milliseconds

    // Instead of following the mouse, marks cover the whole picture when the stroke ends: one for each cell.
    bool splatter = false;
    int cellSize = 10, cellSizeY = 10;  // in pixels
    bool splatRandom = true;            // marks stray from their cells
    bool depthSort = false;             // far marks come first

    int plainSpreadPercent = 80;  // spreadPercent without dynamics

    // The same with every value in its range: style files may hold anything.
    PainterSettings withinLimits() const;
};

// Lays whole marks around each point of a stroke, each in one colour: that of the picture in its middle, as
// the stages make it.
class Painter : public Applicator {
public:
    static Zuv::Handle<Painter> create(const PainterSettings& settings);

    static Zuv::QuickRandom random;  // the same seed gives the same marks

    // How one line of these settings lies in a small picture. It wobbles anew each time.
    struct Preview {
        double scale = 1;  // by which it is made smaller
        Zuv::Point<2> start, hook, end;
        double startRadius = 0, endRadius = 0;  // of images 0
    };
    virtual Preview previewGeometry(int width, int height, Zuv::Angle angle) const = 0;
    // One mark as a grey thumb: a line or the first image.
    virtual Zuv::Handle<Thumb> renderPreview(int width, int height) = 0;
};
