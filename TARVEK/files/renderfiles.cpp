/*
 * Draws a model into a depth image file, as a single picture or as a panorama of six faces. Both
 * ways share renderFile, which asks for the materials if only a part is wanted, gathers the
 * options, calls the drawing function and turns its exceptions into a result and an alert. The
 * drawing functions set up cameras, lights and the file's description, let the model render into a
 * VumoBuff, and then finish it. Finishing comes last because the file isn't complete without it.
 */
#include "tarvek/files/renderfiles.h"

#include <cmath>
#include <numbers>

#include "platform/files.h"
#include "tarvek/app/tarvekapp.h"
#include "tarvek/app/viewerpreferences.h"
#include "tarvek/document/tarvekdoc.h"
#include "tarvek/files/depthimagebuffer.h"
#include "tarvek/files/materialselector.h"
#include "tarvek/identity.h"
#include "tarvek/worker/macprogress.h"
#include "toolkit/alerts.h"
#include "toolkit/cursors.h"
#include "zuvcore/errors.h"
#include "zuvcore/format.h"
#include "zuvcore/messages.h"

namespace fs = std::filesystem;

namespace {

constexpr std::uint32_t DrawingMessage = 21308, StepMessage = 21288, FaceMessage = 7004,
                        CantSaveMessage = 21003;

std::wstring softwareName() { return std::wstring(L"Tarvek ") + TarvekVersion; }

// How the view is drawn, with only the chosen materials if there are any.
Zuv::RenderOptions optionsOf(const CTarvekDoc& document, const std::vector<Zuv::Material*>& chosen) {
    Zuv::RenderOptions options;
    options.shadows = document.view.shadows;
    options.smooth = document.view.smooth;
    options.white = Preferences().renderWhite;
    options.materials.assign(chosen.begin(), chosen.end());
    return options;
}

void drawImage(const CTarvekDoc& document, const fs::path& file, const Zuv::RenderOptions& options) {
    const PictureSize size = TheApp().renderSize();
    const auto camera = CameraForView(document.place, document.view, size, size);
    const auto lights = LightsForView(document.view);
    // The file's description comes from the same camera that encodes its depths, so the two agree.
    const VumoFile::Info info{.width = size.width,
                              .height = size.height,
                              .software = softwareName(),
                              .camera = DocumentCamera(camera->viewInfo(), document.model->units())};
    const auto buffer = Zuv::MakeHandle<VumoBuff>(file, info, *camera, *lights);
    MacProgress progress(Zuv::MessageText(DrawingMessage), Zuv::MessageText(StepMessage));
    document.model->render(*camera, *lights, *buffer, progress, options);
    // Progress is still reported while the file is being completed, so this stage can be abandoned
    // too.
    buffer->finish(*document.model, [&] { progress.report(); });
}

// The faces are the steps of the whole panorama.
class FaceProgress final : public Zuv::Reporter {
public:
    // Holds a reference only, so the whole panorama's progress must outlive it.
    FaceProgress(MacProgress& itsWhole, int itsFace) : whole(itsWhole), face(itsFace) {}
    bool progress(int steps, int step, double fraction) override {
        // The renderer's own steps are squeezed into one face: halfway through step 1 of 4,
        // counted from 0, is (1 + 0.5) / 4 = 0.375 of it.
        return whole.progress(6, face, (step + fraction) / steps);
    }

private:
    MacProgress& whole;
    const int face;
};

void drawPanorama(const CTarvekDoc& document, const fs::path& file, const Zuv::RenderOptions& options) {
    const int size = TheApp().panoramaSize();
    const auto cameras = PanoramaCameras(document.place, document.view, size);
    const auto lights = LightsForView(document.view);
    // The faces stand below one another in one picture: with a size of 512 it is 512 wide and 3072
    // high.
    VumoFile::Info info{.width = size,
                        .height = 6 * size,
                        .software = softwareName(),
                        .camera = DocumentCamera(cameras[0]->viewInfo(), document.model->units())};
    // The description so far is that of the first face alone. Kind, target and angle are replaced
    // to tell of the panorama and of the view it was made from.
    info.camera.kind = CameraKind::CubeMap;
    info.camera.viewTarget = document.place.toModel(document.view.target);
    // The lens is the tangent of half the angle: 1 gives 90 degrees.
    info.camera.viewAngle = Zuv::Angle::fromRadians(2 * std::atan(document.view.lens));
    const auto buffer = Zuv::MakeHandle<VumoBuff>(file, info, *cameras[0], *lights);
    MacProgress whole(Zuv::MessageText(DrawingMessage), Zuv::MessageText(FaceMessage));
    // All faces go into the same buffer, which appends their rows, so the order of the cameras is
    // the order in the file. Finishing must wait until the last face is drawn.
    for (int face = 0; face < 6; ++face) {
        FaceProgress progress(whole, face);
        document.model->render(*cameras[std::size_t(face)], *lights, *buffer, progress, options);
    }
    buffer->finish(*document.model, [&] { whole.report(); });
}

// Without the whole picture the old file stays.
bool renderFile(CTarvekDoc& document, const fs::path& file, bool partial,
                void (*draw)(const CTarvekDoc&, const fs::path&, const Zuv::RenderOptions&)) {
    // Stays empty unless a part is wanted, and then the options name no materials.
    std::vector<Zuv::Material*> chosen;
    if (partial) {
        for (const auto& [name, entry] : document.model->materials()) chosen.push_back(entry.material);
        if (!ChooseMaterials(chosen)) return false;
    }
    // Set only after the dialog, which needs the user's input.
    const WaitCursor busy;
    std::wstring reason;
    try {
        draw(document, file, optionsOf(document, chosen));
        // Reached only when the drawing function has finished the file, since failures leave it by
        // exception.
        return true;
    } catch (const Zuv::Reporter::Abandoned&) {
        // Abandoning isn't an error, so there is no alert.
        return false;
    } catch (const Zuv::ZuvError& error) {
        reason = error.wideWhat();
    } catch (const std::bad_alloc&) {
        // Running out of memory is reported like other failures, with its text looked up by this
        // number.
        constexpr int noMemory = -10;
        reason = Zuv::ErrorText(noMemory);
    }
    AlertText(Zuv::FormatWideString(Zuv::MessageText(CantSaveMessage), Platform::displayName(file)), reason,
              AlertKind::Caution);
    return false;
}

}  // namespace

// False stands alike for a cancelled choice, an abandoned drawing and a failure that the user has
// already been told of.
bool RenderDepthImageFile(CTarvekDoc& document, const fs::path& file, bool partial) {
    return renderFile(document, file, partial, drawImage);
}
bool RenderPanoramaFile(CTarvekDoc& document, const fs::path& file, bool partial) {
    return renderFile(document, file, partial, drawPanorama);
}
