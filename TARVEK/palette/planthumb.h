#pragma once

#include "tarvek/document/tarvekdoc.h"
#include "toolkit/thumbsettings.h"

// What the next click in one of the small pictures does.
enum class PlanTool { None, Eye, Target, Centre };
PlanTool CurrentPlanTool();
void SetPlanTool(PlanTool tool);

// The model from above or from the side, with the eye, the target and the line between them, which the user
// drags. Shift moves both. The right button frames what is to fill the picture, the middle one moves it.
class PEThumb : public ThumbSettings {
public:
    PEThumb(Platform::Object made, ThumbnailKind itsKind);

private:
    enum class Grip { None, Eye, Target, Line, Square, Picture };

    void draw(Platform::Context& context) override;
    int hitTest(Platform::Point where) override;
    bool track(int part, Platform::Point where) override;
    void beginTracking(Platform::Point where) override;
    void endTracking(Platform::Point where, bool cancelled) override;
    void mouseEntered() override;
    void mouseExited() override;
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    Platform::Status handleRows(const Platform::Event& event);

    void drawPicture(Platform::Context& context, CTarvekDoc& document);
    void drawFeedback(Platform::Context& context, const CTarvekDoc& document) const;
    void useTool(CTarvekDoc& document, PlanTool tool, Platform::Point where) const;
    void moveView(CTarvekDoc& document, Platform::Point where) const;

    Grip gripAt(const CTarvekDoc& document, Platform::Point where) const;
    Platform::Point squareCorner(Platform::Point where) const;  // opposite to where the drag began

    const ThumbnailKind kind;
    Grip grip = Grip::None;
    Platform::Point start, current;  // of the drag

    Zuv::Handle<const ImageBuffer> arriving;  // is being drawn, and has so many rows
    int arrivedRows = 0;
};

struct PlanThumb final : PEThumb {
    static constexpr const char* ClassId = "tarvek.plan";
    explicit PlanThumb(Platform::Object made) : PEThumb(made, ThumbnailKind::Plan) {}
};
struct ElevThumb final : PEThumb {
    static constexpr const char* ClassId = "tarvek.elevation";
    explicit ElevThumb(Platform::Object made) : PEThumb(made, ThumbnailKind::Elevation) {}
};
