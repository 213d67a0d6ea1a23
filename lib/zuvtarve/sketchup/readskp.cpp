/*
 * Reads a SketchUp document into a new model measured in inches. Views come first, the current one
 * and then those of the pages, followed by the sun, then by geometry with its materials;
 * finishModel() comes when everything is in. A view that can't be read is left out, but a failure
 * in a call made through Checked ends the reading with BadFile. The application has to come from
 * the caller, as the function here that should supply one returns null.
 */
#include "zuvtarve/sketchup/readskp.h"

#include <cmath>

#include "zuvcore/units.h"
#include "zuvtarve/sketchup/calls.h"
#include "zuvtarve/sketchup/geometry.h"

namespace Zuv {

namespace {

NamedView ViewOf(const ISkpCamera& camera, const std::wstring& name) {
    constexpr double halfDegree = 0.5 * 0.017453292519943295;
    NamedView view;
    view.name = name;
    view.eye = camera.get_Eye();
    view.direction = ToVector(camera.get_Target());
    view.parallel = camera.get_Projection();
    if (view.parallel) {
        view.lens = 0;
        view.fit = 1;
        // Half the height of the view, in the model's units. A perspective view has half its size
        // at distance 1 instead.
        view.halfSize = 0.5 * camera.get_Height();
        return view;
    }
    // 1 when the size is that of the height, as in a parallel view, otherwise 2.
    view.fit = camera.get_FieldOfViewIsHeight() ? 1 : 2;
    // An angle of 90 degrees gives tan 45 = 1.
    view.halfSize = std::tan(camera.get_FieldOfView() * halfDegree);
    if (camera.get_Camera2D()) {
        const double scale = camera.get_Scale2D();
        const Point<2> centre = camera.get_Center2D();
        view.lens = 102;
        // A scale of 0 would divide by zero, so such a view stays whole and unshifted. With 90
        // degrees, a scale of 0.5 and the centre at (0.1, 0.2), the half size is 0.5 and the
        // shifts are -0.2 and 0.4.
        if (scale != 0) {
            view.halfSize *= scale;
            view.shiftX = -centre.x / scale;
            view.shiftY = centre.y / scale;
        }
    }
    return view;
}

void AddView(SmoothModel& model, const Handle<ISkpCamera>& camera, const std::wstring& name) {
    if (!camera) return;
    // The view is added after its last call has succeeded, so a camera that fails halfway leaves
    // nothing behind.
    if (auto view = Tried([&] { return ViewOf(*camera, name); })) model.views.push_back(std::move(*view));
}

void ReadPages(const ISkpDocument& document, SmoothModel& model) {
    const auto pages = Tried([&] { return document.get_Pages(); }).value_or(nullptr);
    const int count = pages ? Tried([&] { return pages->get_Count(); }).value_or(0) : 0;
    for (int i = 0; i < count; ++i) {
        const auto item = Tried([&] { return pages->get_Item(i); });
        if (!item) continue;
        // A page that fails to load was skipped above, but a null one throws SkpError and ends the
        // reading.
        const ISkpPage& page = *Needed(*item);
        if (!Tried([&] { return page.get_UseCamera(); }).value_or(false)) continue;
        const auto camera = Tried([&] { return page.get_Camera(); });
        const auto name = Tried([&] { return page.get_Name(); });
        if (camera && name) AddView(model, *camera, *name);
    }
}

void ReadSun(const std::filesystem::path& file, const ISkpDocument& document, SmoothModel& model) {
    const auto options = Checked(file, L"get_ShadowOptions", [&] { return document.get_ShadowOptions(); });
    const auto direction = options.find(L"SunDirection");
    // Without a direction, or with one that isn't a vector, the model gets no sun.
    if (direction == options.end()) return;
    const auto* towards = std::get_if<Vector<3>>(&direction->second);
    if (!towards) return;
    ModelLight sun;
    sun.castsShadows = false;
    if (const auto shown = options.find(L"DisplayShadows"); shown != options.end()) {
        const auto* flag = std::get_if<bool>(&shown->second);
        const auto* number = std::get_if<double>(&shown->second);
        // The option may be a flag or a number: true and 1.0 both cast shadows, 0.0 and a vector
        // don't.
        sun.castsShadows = flag ? *flag : number && *number != 0;
    }
    const Vector<2> onGround{towards->x, towards->y};
    // A direction straight up has no bearing on the ground, so the angle keeps its default. Both
    // angles change sign: a direction 30 degrees up gives an elevation of -30.
    sun.azimuth = onGround.length() > 0 ? -onGround.bearing() : Angle();
    sun.elevation = towards->length() > 0 ? -towards->elevation() : Angle();
    model.lights.push_back(sun);
}

Handle<SmoothModel> Read(const std::filesystem::path& file, const std::wstring& modelName,
                         const SkpOptions& options, Reporter& reporter, ISkpApplication& application) {
    const auto model = NewSmoothModel();
    // Must agree with the surface scale in the geometry, which is reckoned from inches.
    model->setUnits({1, Inch});
    const auto document = Checked(file, L"OpenFile", [&] { return application.OpenFile(file); });
    if (!document) throw BadFile(39, L"failed to open file", file);
    const auto writer =
        Checked(file, L"CreateTextureWriter", [&] { return application.CreateTextureWriter(); });
    if (!writer) throw BadFile(43, L"failed to create TextureWriter2 interface", file);

    AddView(*model, Tried([&] { return document->get_CurrentCamera(); }).value_or(nullptr), L"DEFAULT");
    ReadPages(*document, *model);
    ReadSun(file, *document, *model);
    const auto entities = Checked(file, L"get_Entities", [&] { return document->get_Entities(); });
    if (entities) {
        // Owns the folder of written textures, which is removed at the end of this block; nothing
        // after it may count on those files.
        SkpMaterials materials(file, modelName, *model, *writer);
        SkpGeometry(file, options, *model, materials, reporter).read(*entities);
    }
    model->finishModel();
    return model;
}

}  // namespace

Handle<ISkpApplication> GetSketchUpSkpApplication() { return {}; }

Handle<SmoothModel> ReadModelSkp(const std::filesystem::path& file, const std::wstring& modelName,
                                 const SkpOptions& options, Reporter& reporter,
                                 Handle<ISkpApplication> application) {
    if (!application) throw BadFile(42, L"Failed to load SketchUp Reader", file);
    // An SkpError that Checked hasn't turned into BadFile, such as one from Needed, ends here as a
    // null model, which the caller must expect.
    try {
        return Read(file, modelName, options, reporter, *application);
    } catch (const SkpError&) {
        return {};
    }
}

}  // namespace Zuv
