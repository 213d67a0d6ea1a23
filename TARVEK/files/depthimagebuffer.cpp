/*
 * Turns the renderer's rows into depth, material and colour rows of a depth image file. Rows come
 * first, through putLine; finish then adds the table that explains the material numbers in them
 * and completes the file. The projection is stored apart from this, converted by DocumentCamera.
 */
#include "tarvek/files/depthimagebuffer.h"

#include <algorithm>
#include <cstring>

VumoBuff::VumoBuff(const std::filesystem::path& path, const VumoFile::Info& info,
                   const Zuv::Camera& itsCamera, const Zuv::Lighting& lights)
    : Buffer(info.width), file(path, info), camera(&itsCamera) {
    file.setLightDirection(-lights.mainDirection());
}

// The row number is ignored: rows are written in the order they come, so a renderer must deliver
// them in sequence.
void VumoBuff::putLine(int, const Line& line) {
    constexpr std::uint32_t noDepth = 0xFFFFFFFF;
    const auto depths = file.zLine();
    const auto materials = file.matLine();
    for (std::size_t x = 0; x < depths.size(); ++x) {
        const Zuv::Material* material = line.materials[x];
        // A pixel without material shows no model, and its depth in the line isn't used.
        depths[x] = material ? camera->depthCode(line.depths[x]) : noDepth;
        materials[x] = material ? std::uint16_t(material->id) : 0;
    }
    std::memcpy(file.rgbLine().data(), line.colours.data(),
                std::min(line.colours.size(), file.rgbLine().size_bytes()));
    file.writeLine();
}

void VumoBuff::finish(const Zuv::Model& model, const std::function<void()>& stillAtWork) {
    // Clamped before scaling, and rounded by the added half: 0.5 gives 128, and 1.2 gives 255.
    const auto byte = [](double part) { return std::uint8_t(std::clamp(part, 0.0, 1.0) * 255 + 0.5); };
    for (const auto& [name, entry] : model.materials()) {
        const Zuv::Material& material = *entry.material;
        file.addMaterial(material.id,
                         {byte(material.colour.red), byte(material.colour.green), byte(material.colour.blue)},
                         material.name);
    }
    file.finish(stillAtWork);
}

ProjectionParams DocumentCamera(const Zuv::CameraViewRecord& record, const Zuv::ModelUnits& units) {
    ProjectionParams camera;
    // Any projection other than 1 counts as perspective.
    camera.kind = record.projection == 1 ? CameraKind::Parallel : CameraKind::Perspective;
    camera.eye = record.origin;
    camera.viewXAxis = record.right;
    camera.viewYAxis = record.up;
    camera.viewDirection = record.direction;
    camera.projectionDirection = record.spareAxis;
    camera.windowMinimum = Zuv::ToPoint(record.firstPixel);
    camera.windowMaximum = Zuv::ToPoint(record.lastPixel);
    camera.nearDepth = record.nearDepth;
    camera.farDepth = record.farDepth;
    camera.lengthScale = units.factor;
    camera.lengthUnit = units.unit;
    return camera;
}
