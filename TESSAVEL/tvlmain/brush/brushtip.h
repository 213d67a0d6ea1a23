#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "tvlmain/brush/brushsettings.h"
#include "tvlmain/penmask/penmask.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"
#include "zuvvumo/worldplane.h"

class MaskProfile;
class VumoDocument;

// What makes a mark differ from the next one.
struct MarkVariation {
    float pressure = 1;  // shrinks and softens generated marks, where the settings say so
    double scale = 1;
    double turn = 0;  // in radians

    friend bool operator==(const MarkVariation&, const MarkVariation&) = default;
};

// How its marks fall off towards their edges.
std::unique_ptr<MaskProfile> MakeMaskProfile(const BrushSettings& settings);

// The tip of a brush: makes the masks of its marks and keeps the one that comes next.
class BrushTip {
public:
    explicit BrushTip(const BrushSettings& settings);
    ~BrushTip();

    const Zuv::Handle<PenMask>& mask();
    bool hasImages() const { return !marks.empty(); }  // else its marks are generated
    bool isColoured() const;                           // at least one of them

    void vary(const MarkVariation& by);  // from now on
    const MarkVariation& variation() const { return varied; }
    bool advance();  // to the next image, after the last one to the first; false when there is but one
    // Takes on their size and angle; several images have their own.
    void resize(const BrushSettings& settings);

    // On a surface, all marks of a stroke face the same way.
    void beginStroke(VumoDocument& document, const Zuv::Vector<3>& normal,
                     const std::optional<WorldPlane>& plane);
    void endStroke();

    // The plain mark, made smaller when it is larger than so many pixels.
    Zuv::Handle<PenMask> markWithin(int pixels) const;

private:
    struct Mark {
        Zuv::Handle<RasterTexture> image;
        double scale = 1;  // pixels or millimetres for one pixel of the image
        double aspect = 1;
        Zuv::Angle angle;
        Zuv::Point<2> hook;
        double docPercent = 0;
    };
    void addMark(const MultiMarkSettings& mark, double scale);
    Zuv::Handle<PenMask> makeMask(const MarkVariation& by, const Mark* mark) const;
    Zuv::Handle<PenMask> makeGenerated(const MarkVariation& by) const;
    void makeMasks();
    void attach(PenMask& mask) const;

    BrushSettings settings;
    const std::unique_ptr<MaskProfile> profile;
    const std::uint32_t bristleSeed;  // a brush keeps its bristles, however it is pressed
    std::vector<Mark> marks;

    std::vector<Zuv::Handle<PenMask>> plain;  // of each mark, or the generated one
    std::size_t next = 0;
    MarkVariation varied;
    Zuv::Handle<PenMask> current;  // null until somebody asks

    VumoDocument* document = nullptr;  // during a stroke
    Zuv::Vector<3> strokeNormal;
    std::optional<WorldPlane> strokePlane;
};
