/*
 * Appends binary blocks to a Vumo file: beginBlock() goes to an even offset at its end and returns
 * it, and the write calls that follow put their values there in the machine's own byte order,
 * without padding. Whoever starts a block keeps the offset, to name it elsewhere in the file.
 */
#include "zuvvumo/vumoblockstream.h"

#include "platform/safefile.h"

std::uint64_t VumoBlockStream::position() const { return file_.position(); }

void VumoBlockStream::writeBytes(const void* bytes, std::size_t count) {
    if (!file_.write(bytes, count)) throw PStatusSet(WriteFailed);
}
void VumoBlockStream::writeVector(const Zuv::Vector<3>& value) {
    for (int i = 0; i < 3; ++i) writeDouble(value[i]);
}
void VumoBlockStream::writePoint(const Zuv::Point<3>& value) {
    for (int i = 0; i < 3; ++i) writeDouble(value[i]);
}

// At the end of the file and at an even offset.
std::uint64_t VumoBlockStream::beginBlock() {
    file_.seek(file_.size());
    // A file of 1001 bytes gets a zero byte, and the block begins at 1002.
    if (file_.position() % 2 != 0) writeU8(0);
    return file_.position();
}

void VumoBlockStream::writeCamera(const ProjectionParams& camera) {
    writeU32(static_cast<std::uint32_t>(camera.reserved));
    writeU32(static_cast<std::uint32_t>(camera.kind));
    writePoint(camera.eye);
    // The kind written above tells a reader which layout follows: 80 bytes for a cube map, 144 for
    // the others.
    if (camera.kind == CameraKind::CubeMap) {
        writeVector(camera.viewYAxis);
        writeVector(camera.viewDirection);
        writePoint(camera.viewTarget);
        writeDouble(camera.viewAngle.degrees());
    } else {
        writeVector(camera.viewXAxis);
        writeVector(camera.viewYAxis);
        writeVector(camera.viewDirection);
        writeVector(camera.projectionDirection);
        writePoint(camera.windowMinimum);
        writePoint(camera.windowMaximum);
    }
    writeDouble(camera.nearDepth);
    writeDouble(camera.farDepth);
    writeDouble(camera.lengthScale);
    writeU32(static_cast<std::uint32_t>(camera.lengthUnit));
}
