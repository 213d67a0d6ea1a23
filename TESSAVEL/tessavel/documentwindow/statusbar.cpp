/*
 * Lays out the controls around the picture and fills the status fields with position, material,
 * channel and zoom. layoutControls gives the controls their frames and ends with
 * refreshStatus(nullptr), so a new layout starts without a mouse position. refreshStatus hands the
 * pixel under the mouse on to the position and material fields, or null when the mouse is off the
 * picture. statusFieldAt goes the other way and finds the field for a point from the frames that
 * the layout has set.
 */
#include <cmath>

#include "platform/text.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/panels.h"
#include "tessavel/tessavelapp.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/document/document.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/messages.h"
#include "zuvcore/units.h"
#include "zuvvumo/channel.h"

// The strip below the picture: where the mouse is, what lies there, and what the window shows of the
// document.

using namespace Platform;

namespace {

constexpr double Thickness = 15, Gap = 3;  // of scroll bars and status bar

// The masks rely on one bit per channel. No cutout channel is listed in either, so showMaterial
// leaves its id at 0 for those.
constexpr int CompositeChannels = CompositeColour | CompositeDepth | CompositeMaterial;
constexpr int BaseChannels = BaseColour | BaseDepth | BaseMaterial;

std::uint32_t channelMessage(int channel) {
    switch (channel) {
        case CompositeDepth:
            return 10011;
        case CompositeMaterial:
            return 10012;
        case BaseColour:
            return 10013;
        case BaseDepth:
            return 10014;
        case BaseMaterial:
            return 10015;
        case CutoutColour:
            return 10026;
        case CutoutDepth:
            return 10050;
        case CutoutMaterial:
            return 10051;
        case CutoutCoverage:
            return 10052;
        case CutoutShadow:
            return 10027;
        // CompositeColour ends up here too, as does a value that the switch doesn't know.
        default:
            return 10010;
    }
}

// "Weathered oak, dark" becomes "Weath…dark".
std::wstring shortened(const std::wstring& text, double width) {
    const auto fits = [&](const std::wstring& t) {
        return measureText(t, SystemFont::SmallSystem).width <= width;
    };
    if (fits(text)) return text;
    // keep counts the letters that stay, the odd one going to the front: the 19 of the example
    // shrink to keep = 9, which is 5 in front and 4 behind. It goes down one by one, so the first
    // text that fits is the longest of its kind.
    for (std::size_t keep = text.size() - 1; keep > 0; --keep) {
        const std::wstring shorter =
            text.substr(0, (keep + 1) / 2) + L'…' + text.substr(text.size() - keep / 2);
        if (fits(shorter)) return shorter;
    }
    // Not measured: this comes back even where it is too wide itself.
    return L"…";
}

}  // namespace

// ---- Layout

void VumoView::layoutControls() {
    // In full screen bar is 0, so the scroll bars are hidden and content gets their room. Their
    // frames are set with the full Thickness all the same.
    const double bar = mode == FullScreen ? 0 : Thickness;
    const double status = Views().statusBarShows ? Thickness : 0;
    const Rect all = ownWindow.contentView().bounds();

    horizontalBar.setFrame({0, all.height - status - Thickness, all.width - Thickness, Thickness});
    verticalBar.setFrame({all.width - Thickness, 0, Thickness, all.height - Thickness - status});
    horizontalBar.setVisible(bar > 0);
    verticalBar.setVisible(bar > 0);
    for (const Control& field :
         {positionField, channelField, channelArrow, zoomField, materialArrow, materialField})
        field.setVisible(status > 0);
    if (status > 0) {
        const double top = all.height - status;
        double right = all.width - Thickness;
        // Goes from right to left: a field keeps its width and is moved to end Gap before the one
        // placed last. Read from the left, the order is position, material, its arrow, channel,
        // its arrow, zoom.
        for (const Control& field : {zoomField, channelArrow, channelField, materialArrow, materialField}) {
            const double width = field.frame().width;
            right -= Gap + width;
            field.setFrame({right, top, width, status});
        }
        positionField.setFrame({Gap, top, std::max(0.0, right - 2 * Gap), status});
    }
    // With scroll bars and status bar, a window of 815 by 630 leaves 800 by 600. The max keeps a
    // tiny window from giving a negative size.
    content.setFrame({0, 0, std::max(0.0, all.width - bar), std::max(0.0, all.height - bar - status)});
    coverContent();
    refreshStatus(nullptr);
}

VumoView::StatusField VumoView::statusFieldAt(Point inContent) const {
    if (!Views().statusBarShows) return StatusField::None;
    const View around = ownWindow.contentView();
    const Point p = View::convert(inContent, content, around);
    const Rect all = around.bounds();
    if (!Rect{0, all.height - Thickness, all.width - Thickness, Thickness}.contains(p))
        return StatusField::None;
    const auto between = [&](const Control& from, const Control& to) {
        return p.x > from.frame().x && p.x < to.frame().right();
    };
    if (between(channelField, channelArrow)) return StatusField::Channel;
    // Reaches from the left edge of the position field to the right edge of the material arrow, so
    // the position field counts as Material too. The zoom field falls through to Elsewhere.
    if (between(positionField, materialArrow)) return StatusField::Material;
    return StatusField::Elsewhere;
}

// ---- Position and material

void VumoView::showPosition(const std::wstring& text) { positionField.setText(text); }

void VumoView::refreshStatus(const PixelPoint* mouse) {
    const PixelPoint* pixel = mouse && isInPicture(*mouse) ? mouse : nullptr;
    // While Views shows a message in this window, the position must not overwrite it. The material
    // is refreshed regardless.
    if (!Views().showsMessage(*this)) showPosition(pixel ? describePosition(*pixel) : std::wstring());
    showMaterial(pixel);
}

std::wstring VumoView::describePosition(PixelPoint pixel) const {
    // Takes no pixel: the pick must already belong to the one passed in, or the coordinates and
    // the depth don't match.
    const PickedPoint point = GetPickedPoint();
    int how = PixelAndDepth;
    GetPrefInfoPosMode(how);
    if (how == PixelAndDepth)
        return Zuv::FormatWideString(L"%d/%d %ls", pixel.x, pixel.y,
                                     document().depthText(pixel, point.depth));
    if (point.depth == NoDepth) return {};
    const int unit = GetDisplayUnitType(&document());
    const double scale = MillimetresPerWorldUnit(document().camera) / Zuv::MillimetresPerUnit(unit);
    // Rounds to three decimals after the change of unit: with 10 mm per world unit and a display
    // unit of 1000 mm, scale is 0.01 and 1234.56 becomes 12.346.
    const auto shown = [&](double length) {
        return std::round(length * scale * 1000) / 1000 + 0.0;
    };  // no -0
    const std::wstring text = Zuv::FormatWideString(L"%.3f/%.3f/%.3f", shown(point.world.x),
                                                    shown(point.world.y), shown(point.world.z));
    return Zuv::FormatWideString(Zuv::MessageText(Zuv::UnitNameMessage(unit)),
                                 TheApp().localiseNumberText(text));
}

void VumoView::showMaterial(const PixelPoint* pixel) {
    bool materials = true;
    GetPrefStatusbarMaterialVisible(materials);
    std::wstring text;
    if (!materials) {
        text = Zuv::FormatWideString(Zuv::MessageText(33301), document().width(), document().height());
    } else if (pixel) {
        std::uint16_t id = 0;
        if (channel & BaseChannels) id = document().baseMaterialAt(pixel->x, pixel->y);
        if (channel & CompositeChannels) id = document().compositeMaterialAt(pixel->x, pixel->y);
        if (id) text = document().materialNameCopy(id);
    }
    // materialShown holds the full text, not the shortened one, so like is compared with like. It
    // saves the measuring while the mouse moves within one material.
    if (text == materialShown) return;
    materialShown = text;
    materialField.setText(shortened(text, materialField.frame().width - 1));
}

// ---- Channel and zoom

void VumoView::setDisplayMode(int itsChannel) {
    // std::exchange stores the new channel and returns the old one, so the navigator is
    // invalidated on a change alone. The label is set either way.
    if (std::exchange(channel, itsChannel) != itsChannel) InvalidateNavigator();
    channelField.setText(Zuv::MessageText(channelMessage(channel)));
}

std::wstring ZoomText(ZoomRatio zoom) {
    const auto [num, den] = zoom;
    // Ratios with a 1 in them are shown as they are. Of the others the larger side is divided by
    // the smaller: 3:2 and 2:3 both give 1.5, and the message tells enlarging from reducing.
    if (num == 1 || den == 1) return Zuv::FormatWideString(Zuv::MessageText(33300), num, den);
    const bool enlarges = den < num;
    const std::wstring text = enlarges ? Zuv::FormatWideString(Zuv::MessageText(11152), double(num) / den)
                                       : Zuv::FormatWideString(Zuv::MessageText(11151), double(den) / num);
    return TheApp().localiseNumberText(text);
}

void VumoView::refreshZoomStatus() { zoomField.setText(ZoomText(currentZoom)); }
