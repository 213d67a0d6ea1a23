/*
 * Writes a view as lines of plain numbers under a header with the version, and reads those of
 * older versions too. Positions are in the model's coordinates in the file and normalised in the
 * view; ModelPlace converts them both ways. The lines carry no names, so both functions must keep
 * the same order, and the table of versions tells the reader which lines to expect. Once a number
 * can't be read the stream stays failed, and each later read leaves its values alone.
 */
#include "tarvek/view/viewparameterfile.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <locale>
#include <sstream>

#include "platform/files.h"
#include "platform/safefile.h"
#include "toolkit/alerts.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"

using Zuv::Point;

namespace {

// The first entry is the version that is written. The header has to match to the last character.
constexpr struct Version {
    const char* header;
    bool hasPerspective, hasShift, hasShadows;  // each light has them too since 1.3
    bool lightsHaveShadows;
} versions[] = {
    {"Tarvek View Parameters 6.0", true, true, true, true},
    {"Tarvek View Parameters 2.0", true, false, true, true},
    {"Tarvek View Parameters 1.3", false, false, false, true},
    {"Tarvek View Parameters 1.0", false, false, false, false},
};

// Leaves the values alone from the first that can't be read.
template <class... Values>
bool read(std::istream& in, Values&... values) {
    const auto one = [&](auto& value) {
        // Reads into a copy, because a failed >> may store 0 in its target. From "0 x" the first
        // of two values is taken and the second stays.
        auto found = value;
        if (!(in >> found)) return false;
        value = found;
        return true;
    };
    return (one(values) && ...);
}

bool readPoint(std::istream& in, Point<3>& point, const ModelPlace& place) {
    Point<3> found = place.toModel(point);
    // A point is taken whole or not at all; two good coordinates before a bad one change nothing.
    if (!read(in, found.x, found.y, found.z)) return false;
    point = place.toNormalised(found);
    return true;
}

}  // namespace

bool WriteViewParameters(const ViewParameters& view, const std::filesystem::path& file,
                         const ModelPlace& place) {
    std::ostringstream out;
    // Keeps the decimal point a point, whatever locale the program has set; the reader does the
    // same.
    out.imbue(std::locale::classic());
    out.precision(std::numeric_limits<double>::digits10);  // survey coordinates are long
    const Point<3> eye = place.toModel(view.eye), target = place.toModel(view.target);
    out << versions[0].header << '\n'
        << eye.x << ' ' << eye.y << ' ' << eye.z << '\n'
        << target.x << ' ' << target.y << ' ' << target.z << '\n'
        << view.lens << '\n'
        << view.parallel << ' ' << view.perspectiveKind << '\n'
        << view.centreShiftX << ' ' << view.centreShiftY << '\n'
        << view.shadows << '\n'
        << view.smooth << '\n'
        << view.ambientUp << '\n'
        << view.ambientDown << '\n';
    // The file counts angles the other way round and from the south: 210 becomes -30. The reader
    // applies the same 180 - x to get back.
    for (const ViewLight& light : view.lights)
        out << 180 - light.azimuth << ' ' << light.elevation << ' ' << light.intensity << ' '
            << light.castsShadows << '\n';
    // The text is complete before the file is touched.
    if (Platform::replaceFile(file, out.str()) == Platform::NoError) return true;
    AlertText(Zuv::FormatWideString(Zuv::MessageText(21341), Zuv::TextFromPath(file)), {}, AlertKind::Stop);
    return false;
}

bool ReadViewParameters(ViewParameters& view, const std::filesystem::path& file, const ModelPlace& place) {
    std::string contents;
    if (Platform::readFile(file, contents)) return false;
    std::istringstream in(contents);
    in.imbue(std::locale::classic());
    std::string header;
    std::getline(in, header);
    const auto version =
        std::ranges::find_if(versions, [&](const Version& known) { return header == known.header; });
    if (version == std::end(versions)) return false;

    // Read beside the view, so that a lens of 0 or less never gets into it.
    double lens = view.lens;
    if (readPoint(in, view.eye, place) && readPoint(in, view.target, place)) read(in, lens);
    if (lens > 0) view.lens = lens;

    // Unlike most settings, the shift doesn't survive when the file lacks it: a view from an older
    // version is centred.
    view.centreShiftX = view.centreShiftY = 0;
    int kind = ViewParameters::Ordinary;
    read(in, view.parallel);
    if (version->hasPerspective) read(in, kind);
    // Numbers outside the enum, such as 77, give the ordinary perspective, as do versions without
    // one.
    view.perspectiveKind = kind >= 0 && kind <= ViewParameters::AxisPicture ? kind : 0;
    if (version->hasShift) read(in, view.centreShiftX, view.centreShiftY);
    if (version->hasShadows)
        read(in, view.shadows, view.smooth);
    else
        view.shadows = view.smooth = false;
    read(in, view.ambientUp, view.ambientDown);

    // The view keeps its number of lights; those that the file doesn't have are off.
    for (ViewLight& light : view.lights) {
        // A fresh light casts shadows, which holds for version 1.0, where the file doesn't say.
        // One that breaks off half way isn't taken: the old light keeps its angles and goes dark.
        // Lights beyond those of the view are ignored.
        ViewLight found;
        double turned = 0;
        const bool isThere = read(in, turned, found.elevation, found.intensity) &&
                             (!version->lightsHaveShadows || read(in, found.castsShadows));
        found.azimuth = 180 - turned;
        if (isThere)
            light = found;
        else
            light.intensity = 0;
    }
    // With a known header even a file that ends early counts as read.
    return true;
}
