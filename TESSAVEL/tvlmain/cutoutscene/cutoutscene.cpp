/*
 * Draws a cutout as it appears in a view and hands a part of that view back as an image with alpha
 * multiplied in. render goes straight to draw, or for a panorama through drawOnFaces, which draws
 * each face in a window of its own and then samples these for the view. draw works in the shared
 * offscreen context: it sets the matrices, goes through slabs of depth from far to near, reads the
 * pixels back and adds blur, outline and locks on the processor. Textures are made on first use,
 * kept in the scene and deleted with it.
 */
#define GL_GLEXT_PROTOTYPES
#include "tvlmain/cutoutscene/cutoutscene.h"

#include <GL/gl.h>
#include <GL/glext.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "platform/offscreengl.h"
#include "toolkit/colourmanagement.h"
#include "tvlmain/cutout/cutoutplacement.h"
#include "tvlmain/cutout/modelbuffers.h"
#include "tvlmain/cutout/modellight.h"
#include "tvlmain/cutoutscene/lockedpart.h"
#include "tvlmain/cutoutscene/openglcapabilities.h"
#include "tvlmain/cutoutscene/outlinedcutout.h"
#include "tvlmain/cutoutscene/panoramainwindow.h"
#include "tvlmain/cutoutscene/shownsurface.h"
#include "tvlmain/document/document.h"
#include "tvlmain/filters/fourfloats.h"
#include "zuvcore/errors.h"
#include "zuvcore/format.h"
#include "zuvcore/parallel.h"
#include "zuvcore/rounding.h"

using Zuv::Point;
using Zuv::Vector;
using Placement = Zuv::NonUniformTransform<3>;
using Matrix = Zuv::Matrix<4>;

namespace {

// OpenGL keeps an error until it is asked for, so one call at the end answers for the calls before
// it.
void throwIfFailed() {
    if (const GLenum error = glGetError())
        throw Zuv::ZuvError(Zuv::FormatWideString(L"OpenGL error 0x%x", unsigned(error)));
}

// From the eye to the view, whose top row comes first in memory.
Matrix projectionOf(const VumoViewBase::Camera& camera) {
    const Matrix window = camera.eyeToWindow.homogeneousMatrix();
    // Points are rows and stand to the left of a matrix, so the factor on the left works first:
    // perspective, and then the window.
    return camera.perspective ? Zuv::PerspectiveTransform<3>().getMatrix() * window : window;
}

void load(GLenum which, const Matrix& matrix) {
    glMatrixMode(which);
    // OpenGL reads column by column and multiplies from the other side. For matrices that hold
    // rows and take points as rows, the two differences cancel out, so nothing is transposed.
    glLoadMatrixd(&matrix[0][0]);
}

// The depths of a window are more than a depth buffer can tell apart. So they are drawn in slabs, from far to
// near, each of which reaches so many times as deep as it begins.
constexpr double DeepestSlab = 3276.8;
std::vector<double> slabBounds(const VumoViewBase::Camera& camera) {
    if (!camera.perspective) return {0, 1};
    const double ratio = std::max(camera.depthRatio, 2.0);
    // A ratio of a million needs log(1e6) / log(3276.8) = 1.7, so 2 slabs with the bounds 0, 0.999
    // and 1. Each reaches 1000 times as deep as it begins.
    const int slabs = std::max(1, int(std::ceil(std::log(ratio) / std::log(DeepestSlab))));
    std::vector<double> bounds;
    for (int i = 0; i < slabs; ++i) bounds.push_back(1 - std::pow(ratio, -double(i) / slabs));
    bounds.push_back(1);
    return bounds;
}

// A source without a model must have an image. Its box is flat and measured in pixels.
Zuv::Extent<3> boxOf(const CutoutSource& source) {
    if (source.model) return source.modelBox();
    return {{0, 0, 0}, {double(source.image->width()), double(source.image->height()), 0}};
}

Zuv::Extent<3> shownPart(const Zuv::Extent<3>& box, const Zuv::Extent<3>& fractions) {
    if (fractions.isEmpty()) return box;
    Zuv::Extent<3> part = box;
    for (int axis = 0; axis < 3; ++axis) {
        const double size = box.max[axis] - box.min[axis];
        // Shares outside 0 to 1 are held to the box. Of a side from 0 to 200, the shares 0.25 to
        // 0.5 leave 50 to 100.
        part.min[axis] = box.min[axis] + size * std::clamp(fractions.min[axis], 0.0, 1.0);
        part.max[axis] = box.min[axis] + size * std::clamp(fractions.max[axis], 0.0, 1.0);
    }
    return part;
}

// Surfaces are lit on the side that one sees, which OpenGL tells by the order of a triangle's corners: seen
// from where its normals point, they go to the left around it.
std::unique_ptr<const Zuv::DirectXModel> meshOf(const CutoutSource& source) {
    auto mesh = source.model ? source.model->DxModel() : nullptr;
    if (!mesh || mesh->triangles.empty()) return nullptr;
    for (auto& [material, corners] : mesh->triangles)
        for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
            const auto &a = corners[i], &b = corners[i + 1], &c = corners[i + 2];
            const Vector<3> ab{b.x - a.x, b.y - a.y, b.z - a.z}, ac{c.x - a.x, c.y - a.y, c.z - a.z};
            // The sum of the three normals will do for an average, as just the sign of the product
            // counts.
            const Vector<3> normal{double(a.nx) + b.nx + c.nx, double(a.ny) + b.ny + c.ny,
                                   double(a.nz) + b.nz + c.nz};
            // Two corners change places when the order disagrees with the normals, and the
            // vertices keep their own data. Without it such a triangle would be lit as if seen
            // from behind.
            if (dot(ab.cross(ac), normal) < 0) std::swap(corners[i + 1], corners[i + 2]);
        }
    return mesh;
}

// Leaves the new texture bound, without pixels. As its filter uses smaller copies, it can't be
// drawn with before fillTexture has made them.
GLuint makeTexture(int width, int height, GLint edge) {
    GLuint texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, edge);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, edge);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    return texture;
}

// Fills the bound texture from its first corner on. The pixels may be fewer than the texture
// holds.
void fillTexture(int width, int height, const void* pixels) {
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
    glGenerateMipmap(GL_TEXTURE_2D);
}

// The unit stays active afterwards. Callers therefore set unit 1 first and unit 0 last, so that
// what follows goes to unit 0.
void useUnit(GLenum unit, GLuint texture, GLint mode) {
    glActiveTexture(unit);
    texture ? glEnable(GL_TEXTURE_2D) : glDisable(GL_TEXTURE_2D);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, mode);
}

// Where the part of the view begins in memory, for reading and drawing pixels.
struct Corner {
    int x, y, width, height;
    explicit Corner(const Zuv::IntExtent& part)
        : x(part.min.x),
          y(part.min.y),
          width(part.max.x - part.min.x + 1),
          height(part.max.y - part.min.y + 1) {}
};

// A window so large.
void beginDrawing(const PixelPoint& size, const Corner& corner) {
    glViewport(0, 0, size.x, size.y);
    // Set before clearing, because glClear keeps to the scissor: just the part is cleared and
    // drawn, however large the window is.
    glEnable(GL_SCISSOR_TEST);
    glScissor(corner.x, corner.y, corner.width, corner.height);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glEnable(GL_DEPTH_TEST);
    glEnable(GL_BLEND);
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(0, -4);  // for the rounding of depths
}

void drawDepths(const Corner& corner, const std::vector<float>& depths) {
    glColorMask(false, false, false, false);
    // Nothing but depths may change here, and they must replace those of the slab before, whatever
    // these were. Afterwards nearer things win again.
    glDepthFunc(GL_ALWAYS);
    // In two parts: Mesa keeps copies of the last pictures that were drawn whole, several for each window.
    glWindowPos2i(corner.x, corner.y);
    glDrawPixels(corner.width, 1, GL_DEPTH_COMPONENT, GL_FLOAT, depths.data());
    glPixelStorei(GL_UNPACK_SKIP_ROWS, 1);
    glWindowPos2i(corner.x, corner.y + 1);
    glDrawPixels(corner.width, corner.height - 1, GL_DEPTH_COMPONENT, GL_FLOAT, depths.data());
    glPixelStorei(GL_UNPACK_SKIP_ROWS, 0);
    glDepthFunc(GL_LESS);
    glColorMask(true, true, true, true);
}

// A part of a texture whose colours have alpha multiplied in.
void drawRectangle(GLuint texture, const Zuv::Extent<3>& part, const Vector<2>& toTexture) {
    useUnit(GL_TEXTURE1, 0, GL_REPLACE);
    useUnit(GL_TEXTURE0, texture, GL_REPLACE);
    // The colours hold alpha already, so they are added as they are, and what lies below is
    // weakened by what alpha leaves.
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glBegin(GL_TRIANGLE_FAN);
    for (const Point<2>& p : {Point<2>{part.min.x, part.min.y}, Point<2>{part.max.x, part.min.y},
                              Point<2>{part.max.x, part.max.y}, Point<2>{part.min.x, part.max.y}}) {
        glTexCoord2d(p.x * toTexture.x, p.y * toTexture.y);
        glVertex2d(p.x, p.y);
    }
    glEnd();
}

// Drivers mostly keep blue first. To read it that way and to sort it here takes a third of the time.
void readColours(const Corner& corner, RgbaPixel* pixels) {
    glReadPixels(corner.x, corner.y, corner.width, corner.height, GL_BGRA, GL_UNSIGNED_BYTE, pixels);
    // Errors of the whole drawing up to here come out at this point.
    throwIfFailed();
    SharePixelsAmongCores(std::int64_t(corner.width) * corner.height, corner.height, [&](int row) {
        RgbaPixel* const first = pixels + std::ptrdiff_t(row) * corner.width;
        std::transform(first, first + corner.width, first, [](RgbaPixel p) {
            const auto all = std::bit_cast<std::uint32_t>(p);  // many at once, unlike its members
            // Alpha and green stay, the outer two change places: 0xFF102030 becomes 0xFF302010.
            return std::bit_cast<RgbaPixel>((all & 0xFF00FF00) | (all & 0xFF) << 16 | (all >> 16 & 0xFF));
        });
    });
}

Platform::Image toImage(std::vector<std::uint8_t> pixels, const Corner& corner, float opacity) {
    if (opacity < 1) {
        // Alpha and colours shrink alike, as alpha is multiplied in. An opacity of 0.5 gives a
        // share of 128, which makes 200 into 100.
        const int share = Zuv::RoundToPixel(double(opacity) * 256);
        for (std::uint8_t& part : pixels) part = std::uint8_t(part * share >> 8);
    }
    const ColourManagement& colours = ColourManagement::instance();
    return colours.convertImage(Platform::Image::owning(
        std::move(pixels), {corner.width, corner.height, Platform::PixelForm::RgbaPremultiplied},
        colours.createWorkingColourSpace(), colours.renderingIntent()));
}

// How far a blur reaches in a view, to each side: its length is in pixels of the picture.
double blurLength(const VumoViewBase& view, const CutoutSettings& settings) {
    if (settings.cutoutStyle != CutoutSettings::Blur) return 0;
    const ZoomRatio zoom = view.zoom();
    // A blur of 30 pixels reaches 15 in a view at half size.
    return double(settings.blurDistance) * zoom.num / zoom.den;
}
Vector<2> blurInWindow(const VumoViewBase& view, const CutoutSettings& settings) {
    return Vector<2>{settings.blurAngle.cos(), settings.blurAngle.sin()} * blurLength(view, settings);
}

// A panorama is drawn face by face: its pixels lie askew in the view, and blurs go along them.
bool showsFaces(const VumoViewBase& view) { return view.visibleFaceRects().count() > 1; }

// Pixels around the visible part of a face that show in it.
int marginOf(const CutoutSettings& settings) { return 1 + LongestCubeStep * ReachOfStyle(settings); }

// What shows at a point between the middles of four pixels. Clear beyond the part.
RgbaPixel blendedAt(std::span<const RgbaPixel> pixels, const Corner& part, const Point<2>& point) {
    // Middles of pixels lie at halves. In a part that begins at 0, the point 3.25 becomes 2.75:
    // column 2 gets 64 of 256 and column 3 the other 192.
    const double x = point.x - part.x - 0.5, y = point.y - part.y - 0.5;
    const int column = int(std::floor(x)), row = int(std::floor(y));
    const auto right = float(int(256 * (x - column))), down = float(int(256 * (y - row)));
    // All sums are whole and below 2^24: so floats hold them exactly.
    FourFloats sum{};
    const auto add = [&](int px, int py, float share) {
        if (unsigned(px) >= unsigned(part.width) || unsigned(py) >= unsigned(part.height)) return;
        const RgbaPixel p = pixels[std::size_t(py) * std::size_t(part.width) + std::size_t(px)];
        sum += __builtin_convertvector(ChannelsOf(p), FourFloats) * share;
    };
    add(column, row, (256 - right) * (256 - down));
    add(column + 1, row, right * (256 - down));
    add(column, row + 1, (256 - right) * down);
    add(column + 1, row + 1, right * down);
    // The four shares add up to 256 * 256, which the shift takes out again, rounding to the
    // nearest.
    return PixelOfChannels((__builtin_convertvector(sum, FourInts) + (1 << 15)) >> 16);
}

// In the window's coordinates, with its depth.
Zuv::Extent<3> extentInWindow(const VumoViewBase::Camera& camera, std::span<const Point<3>> world) {
    Zuv::Extent<3> seen;
    for (const Point<3>& point : world) {
        Point<3> p = camera.worldToEye.preMultiply(point);
        if (camera.perspective) {
            // Dividing by a depth of 0 or less would put the corner in a wrong place, so the whole
            // window and all depths are assumed.
            if (!(p.z > 0)) return {{-1, -1, 0}, {1, 1, 1}};  // reaches behind the eye: it may be anywhere
            p = Zuv::PerspectiveTransform<3>().preMultiply(p);
        }
        seen |= camera.eyeToWindow.preMultiply(p);
    }
    return seen;
}

// The view's pixels that it takes, with so many around it.
Zuv::IntExtent pixelsOf(const Zuv::Extent<3>& seen, const VumoViewBase& view, const Vector<2>& around) {
    const Zuv::IntExtent content = PixelsInWindow(view);
    const double halfWidth = (content.max.x + 1) / 2.0, halfHeight = (content.max.y + 1) / 2.0;
    const auto pixel = [](double position) { return Zuv::ToPixel(std::floor(position)); };
    const double widerX = std::floor(std::abs(around.x) + 0.5), widerY = std::floor(std::abs(around.y) + 0.5);
    // Window coordinates run from -1 to 1 with y upwards, but rows count downwards, so the largest
    // y gives the first row. In a window 800 wide, -0.5 to 0.5 becomes the columns 200 to 600.
    // What falls outside the view is cut off at the end.
    return Zuv::IntExtent(
               {pixel((1 + seen.min.x) * halfWidth - widerX), pixel((1 - seen.max.y) * halfHeight - widerY)},
               {pixel((1 + seen.max.x) * halfWidth + widerX),
                pixel((1 - seen.min.y) * halfHeight + widerY)}) &
           content;
}

}  // namespace

// Takes one pixel through the steps of a real drawing: texture, depths, rectangle and reading
// back. Whoever calls it learns from an exception that OpenGL failed at one of them.
void TryCutoutDrawing(const Platform::OffscreenGL& gl) {
    const Platform::OffscreenGL::Current current(gl);
    const Corner corner(Zuv::IntExtent({0, 0}, {0, 0}));
    std::array<RgbaPixel, 4> pixels;
    const GLuint texture = makeTexture(2, 2, GL_CLAMP_TO_EDGE);
    fillTexture(2, 2, pixels.data());
    beginDrawing({gl.width(), gl.height()}, corner);
    drawDepths(corner, {1});
    drawRectangle(texture, {{0, 0, 0}, {1, 1, 0}}, {1, 1});
    glDeleteTextures(1, &texture);
    readColours(corner, pixels.data());
}

CutoutScene::CutoutScene(const CutoutSource& itsSource)
    : source(itsSource), box(boxOf(source)), mesh(meshOf(source)) {}

CutoutScene::~CutoutScene() {
    // A scene that has drawn nothing yet doesn't need the context at all.
    if (!picture && !tint && materialTextures.empty()) return;
    try {
        const Platform::OffscreenGL::Current current(CutoutOpenGL());
        // Deleting texture 0 does nothing, so it doesn't matter which of the two were made. The
        // context must be current, as texture names belong to it.
        glDeleteTextures(1, &picture);
        glDeleteTextures(1, &tint);
        for (const auto& [image, texture] : materialTextures) glDeleteTextures(1, &texture);
    } catch (const Zuv::ZuvError&) {
        // Then they are gone already.
    }
}

bool CutoutScene::isFor(const CutoutSource& other) const {
    return source.image == other.image && source.model == other.model;
}

std::array<Point<3>, 8> CutoutScene::cornersInWorld(const Placing& placing) const {
    const Zuv::Extent<3> part = shownPart(box, placing.shown);
    std::array<Point<3>, 8> corners;
    for (int i = 0; i < 8; ++i) corners[std::size_t(i)] = placing.toWorld.preMultiply(part.corner(i));
    return corners;
}

Zuv::IntExtent CutoutScene::footprintIn(const VumoViewBase& window, const Placing& placing,
                                        const Vector<2>& around) const {
    return pixelsOf(extentInWindow(window.cameraTransform(), cornersInWorld(placing)), window, around);
}

// Tells which pixels of the view the cutout may change. In a panorama it is found on each face
// first, and then the corners of that area are carried into the view and joined.
Zuv::IntExtent CutoutScene::footprint(const VumoViewBase& view, const Placing& placing,
                                      const CutoutSettings& settings) const {
    if (!showsFaces(view)) return footprintIn(view, placing, blurInWindow(view, settings));
    const VumoViewBase::Camera camera = view.cameraTransform();
    const double blur = LongestCubeStep * blurLength(view, settings);
    Zuv::IntExtent all;
    const auto projection = view.document().projection();
    for (const FaceWindow& face : FaceWindow::allIn(view, marginOf(settings))) {
        const Zuv::IntExtent own = footprintIn(face, placing, {blur, blur});
        if (own.isEmpty()) continue;
        std::array<Point<3>, 4> corners;
        for (std::size_t i = 0; i < 4; ++i) {
            // Edges and not middles of the outermost pixels, hence the 1 on the far side. The four
            // values of i give the four corners by their two lowest bits.
            const Point<2> pixel = face.viewToPixel(
                {double(i & 1 ? own.max.x + 1 : own.min.x), double(i & 2 ? own.max.y + 1 : own.min.y)});
            corners[i] = projection->pixelToWorld(
                std::clamp(pixel.x, double(face.part.min.x), double(face.part.max.x)),
                std::clamp(pixel.y, double(face.part.min.y), double(face.part.max.y)), NoDepth);
        }
        // One pixel more around, since blendedAt mixes neighbours.
        all |= pixelsOf(extentInWindow(camera, corners), view, {1, 1});
    }
    return all;
}

CutoutLook CutoutScene::lookOf(const Placing& placing, const CutoutSettings& settings) const {
    return LookOfCutout(settings, placing.tools, bool(source.model),
                        source.image && source.image->channels() & Texture2d::HasColour);
}

Platform::Image CutoutScene::render(const VumoViewBase& view, const Zuv::IntExtent& part,
                                    const Placing& placing, const CutoutSettings& settings) {
    const Corner corner(part);
    // Begins clear, which is needed: blurred slabs are laid over what is there, and pixels on
    // faces without the cutout aren't written.
    std::vector<std::uint8_t> result(std::size_t(4) * corner.width * corner.height);
    RgbaPixel* const pixels = reinterpret_cast<RgbaPixel*>(result.data());
    showsFaces(view) ? drawOnFaces(view, part, placing, settings, pixels)
                     : draw(view, part, placing, settings, {blurInWindow(view, settings), {}}, pixels);
    // The opacity is applied to the finished picture. Were it applied while drawing, the surfaces
    // of a model would show through one another.
    return toImage(std::move(result), corner, placing.tools.fade * lookOf(placing, settings).opacity);
}

void CutoutScene::drawOnFaces(const VumoViewBase& view, const Zuv::IntExtent& part, const Placing& placing,
                              const CutoutSettings& settings, RgbaPixel* pixels) {
    struct Drawn {
        const FaceWindow* window = nullptr;
        Zuv::IntExtent part;
    };
    // By the number of the face. An entry without a window means that the cutout doesn't show
    // there.
    std::array<Drawn, 6> faces;
    // The entries of faces point into this vector, so it must stay as it is until the last pixel
    // is sampled.
    const std::vector<FaceWindow> windows = FaceWindow::allIn(view, marginOf(settings));
    const auto blurSteps = BlurStepsOfCutout(settings, *view.document().projection(),
                                             placing.toWorld.preMultiply(source.middle()));
    for (const FaceWindow& window : windows) {
        const double length = blurLength(window, settings), reach = LongestCubeStep * length;
        const Zuv::IntExtent own = footprintIn(window, placing, {reach, reach});
        if (own.isEmpty()) continue;
        Drawn& face = faces[std::size_t(window.face)];
        const Corner size(own);
        face = {&window, own};
        std::vector<RgbaPixel>& drawnOnIt = facePixels[std::size_t(window.face)];
        // The memory is used again from drawing to drawing, so it has to be cleared each time.
        drawnOnIt.assign(std::size_t(size.width) * std::size_t(size.height), {});
        const Vector<3>& step = blurSteps[std::size_t(window.face)];
        Blur blur;
        // Without a z the lines of the blur are parallel on this face, and one vector will do.
        // Otherwise they meet in a point, and the steps are counted in pixels of the picture: if
        // 30 of them show as 15, one step in the window is 2 there. A length of 0 leaves no blur,
        // and nothing is divided by it.
        if (step.z == 0)
            blur.toEachSide = Vector<2>{step.x, step.y} * length;
        else if (length > 0)
            blur.steps = BlurSteps(step * (settings.blurDistance / length), Zuv::RoundToPixel(length),
                                   window.viewToPixel({own.min.x + 0.5, own.min.y + 0.5}),
                                   length / settings.blurDistance);
        draw(window, own, placing, settings, blur, drawnOnIt.data());
    }

    const PanoramaInWindow panorama(*view.document().projection(), view.cameraTransform(),
                                    PixelsInWindow(view));
    const int width = part.max.x - part.min.x + 1, height = part.max.y - part.min.y + 1;
    SharePixelsAmongCores(std::int64_t(width) * height, height, [&](int row) {
        for (int x = part.min.x, last; x <= part.max.x; x = last + 1) {
            int which = 0;
            Point<3> at;
            Vector<3> step;
            // Gives the last pixel of the row that lies on the same face as x, and with it the
            // face, the first point and the step between pixels. The loop goes on after it, even
            // where a face has nothing drawn.
            last = panorama.faceSpan(x, part.min.y + row, which, part.max.x, at, step);
            const Drawn& face = faces[std::size_t(which)];
            if (!face.window) continue;
            const Corner from(face.part);
            const std::span<const RgbaPixel> drawnOnIt = facePixels[std::size_t(which)];
            RgbaPixel* to = pixels + std::ptrdiff_t(row) * width + (x - part.min.x);
            // The point moves by equal steps before the division by z, so a pixel costs one
            // addition and a division instead of a whole projection.
            for (int i = x; i <= last; ++i, ++to, at += step)
                *to = blendedAt(drawnOnIt, from, face.window->pixelToView({at.x / at.z, at.y / at.z}));
        }
    });
}

void CutoutScene::draw(const VumoViewBase& view, const Zuv::IntExtent& part, const Placing& placing,
                       const CutoutSettings& settings, const Blur& blur, RgbaPixel* pixels) {
    const VumoViewBase::Camera camera = view.cameraTransform();
    const Zuv::IntExtent content = PixelsInWindow(view);
    const ShownSurface& surface = ShownSurface::of(view, camera);
    const CutoutLook look = lookOf(placing, settings);

    Platform::OffscreenGL& gl = CutoutOpenGL();
    const PixelPoint size{content.max.x + 1, content.max.y + 1};
    // The buffer grows and isn't made smaller here, so that windows of different sizes don't make
    // it anew at each turn.
    if (size.x > gl.width() || size.y > gl.height())  // the faces of a panorama take turns
        gl.resize(std::max(size.x, gl.width()), std::max(size.y, gl.height()));
    const Platform::OffscreenGL::Current current(gl);
    const Corner corner(part);
    beginDrawing(size, corner);
    if (source.image) usePicture(look);

    // OpenGL carries a light into eye space by the matrix that is loaded when the light is set. So
    // the lights, which are given in the world, go between the two matrices; after the second they
    // would turn with the cutout.
    load(GL_MODELVIEW, camera.worldToEye.homogeneousMatrix());
    if (look.isLit) light(placing.toWorld, view.document().cutoutDefaults.lightDirection);
    load(GL_MODELVIEW, placing.toWorld.homogeneousMatrix() * Matrix(camera.worldToEye.homogeneousMatrix()));
    const Matrix projection = projectionOf(camera);
    const Zuv::Extent<3> seen = extentInWindow(camera, cornersInWorld(placing));
    // Below half a pixel the reach would round to 0, and the simpler way without reading depths
    // back will do.
    const bool isBlurred = blur.toEachSide.length() >= 0.5 || blur.steps.size() > 1;
    const std::vector<double> slabs = slabBounds(camera);
    const auto eachSlab = [&](const auto& work) {
        // From far to near, as each slab is laid over the earlier ones.
        for (std::size_t i = slabs.size() - 1; i > 0; --i) {
            const double lower = slabs[i - 1], depth = slabs[i] - lower;
            // Slabs that the cutout doesn't reach are skipped.
            if (seen.min.z > slabs[i] || seen.max.z < lower) continue;
            // Stretches the slab's depths to the -1 to 1 that OpenGL expects, and what lies
            // outside is clipped. From 0.999 to 1 the factor is 2000 and the shift -1999, so 0.999
            // becomes -1 and 1 becomes 1. The -1 for y puts the top row first in memory.
            Placement toBuffer = Placement::makeScaling(1, -1, 2 / depth);
            toBuffer.postMultiply(Zuv::UniformTransform<3>::makeTranslation({0, 0, -2 * lower / depth - 1}));
            load(GL_PROJECTION, projection * toBuffer.homogeneousMatrix());
            work(lower, slabs[i]);
        }
    };
    const auto draw = [&] { source.image ? drawPicture(placing.shown) : drawModel(look, placing); };
    const bool isOutlined = settings.cutoutStyle == CutoutSettings::Outline;
    if (isOutlined) {
        // Draws the whole shape once without the surface, for the line to follow. The depths of
        // one slab mean nothing in the next, so they are cleared each time.
        eachSlab([&](double, double) {
            glClear(GL_DEPTH_BUFFER_BIT);
            source.image ? drawPicture({}) : draw();  // a picture has no line where it is cropped
        });
        drawn.setSize(corner.width, corner.height);
        readColours(corner, drawn.colours.data());
        // The shape has been read, and what is drawn next must begin clear again. Its copy in
        // drawn stays untouched until the line is drawn, because the outline style has no blur
        // that would use drawn as well.
        glClear(GL_COLOR_BUFFER_BIT);
    }
    eachSlab([&](double lower, double upper) {
        // Gives the surface's depths in this slab's own measure, to match what is drawn in it.
        surface.readDepths(before, part, lower, upper);
        if (isBlurred) {  // as a whole, and only then hidden
            glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
            // A blurred picture spreads beyond its edges, where it has drawn no depths. The plane
            // supplies them, and as a picture counts as flat they aren't averaged.
            if (source.image) drawPlaneAround();
            draw();
            drawn.setSize(corner.width, corner.height);
            readColours(corner, drawn.colours.data());
            glReadPixels(corner.x, corner.y, corner.width, corner.height, GL_DEPTH_COMPONENT, GL_FLOAT,
                         drawn.depths.data());
            const double endless = surface.endless(lower, upper);
            blur.steps.empty() ? drawn.blur(blur.toEachSide, bool(source.image), endless)
                               : drawn.blur(blur.steps, bool(source.image), endless);
            drawn.layOver(pixels, before);
        } else {
            // Here the surface's depths go into the buffer first and OpenGL itself hides what is
            // behind them. Colours of the slabs gather in the buffer and are read once at the end.
            drawDepths(corner, before);
            draw();
        }
    });
    // The context is shared and keeps its state, so the next picture would otherwise be lit too.
    glDisable(GL_LIGHTING);
    // A blurred cutout is in pixels already, put there by layOver.
    if (!isBlurred) readColours(corner, pixels);
    if (isOutlined) {
        const ZoomRatio zoom = view.zoom();
        DrawCutoutLine({pixels, drawn.colours.size()}, drawn.colours, corner.width,
                       double(settings.outlineWidth) * zoom.num / zoom.den,
                       LineOfCutout(settings, placing.tools));
    }
    // Last, so that locks take away from the line as well.
    if (placing.tools.locks) ClearLockedPixels(*placing.tools.locks, view, part, pixels);
}

// ---- Pictures

// Its colours have alpha multiplied in, so that soft edges blend without taking in what is clear.
void CutoutScene::usePicture(const CutoutLook& look) {
    // The tint is mixed into the texels, so another look means filling the texture again, and the
    // same look costs nothing.
    if (pictureLook == look) return;
    const RasterTexture& image = *source.image;
    const CutoutTextureSize size = ChooseCutoutTextureSize(CurrentOpenGL(), image.width(), image.height());
    // How many pixels of the image go to one texel. An image 3000 wide in 1500 texels gives 2, and
    // the first texel is sampled at its middle, at 1.
    const double across = double(image.width()) / size.imageWidth,
                 down = double(image.height()) / size.imageHeight;
    std::vector<std::array<std::uint8_t, 4>> texels;
    texels.reserve(std::size_t(size.imageWidth) * std::size_t(size.imageHeight));
    for (int y = 0; y < size.imageHeight; ++y)
        for (int x = 0; x < size.imageWidth; ++x) {
            RgbPixel colour;
            float alpha = 1;
            image.sample(colour, alpha, (x + 0.5) * across, (y + 0.5) * down, std::max(across, down));
            const auto mixed = [&](int own, int tinted) {
                // From the own colour towards the tint by its strength, and then times alpha: 200
                // towards 100 by 0.25 is 175, and at alpha 0.4 that is 70.
                return Zuv::RoundToByte(double(alpha) * (own + (tinted - own) * double(look.tintStrength)));
            };
            texels.push_back({mixed(colour.red, look.tint.red), mixed(colour.green, look.tint.green),
                              mixed(colour.blue, look.tint.blue), Zuv::RoundToByte(255.0 * double(alpha))});
        }
    if (!picture) picture = makeTexture(size.width, size.height, GL_CLAMP_TO_EDGE);
    glBindTexture(GL_TEXTURE_2D, picture);
    fillTexture(size.imageWidth, size.imageHeight, texels.data());
    // The image may fill less than the texture. With 1500 of 2048 texels its right edge lies at
    // 0.73.
    pictureRight = double(size.imageWidth) / size.width;
    pictureBottom = double(size.imageHeight) / size.height;
    pictureLook = look;
}

void CutoutScene::drawPicture(const Zuv::Extent<3>& shown) const {
    // The corners are in pixels of the image, so these factors turn its far edges into
    // pictureRight and pictureBottom. A cropped picture keeps its scale and loses its sides.
    drawRectangle(picture, shownPart(box, shown), {pictureRight / box.max.x, pictureBottom / box.max.y});
}

// The depths of the plane that it lies in, as far as a blur may carry it.
void CutoutScene::drawPlaneAround() const {
    // Twice the size on each side, five times the picture in all.
    const Vector<3> wider = (box.max - box.min) * 2;
    const Point<3> from = box.min - wider, to = box.max + wider;
    glColorMask(false, false, false, false);
    // Set again for each slab, as the end of this method leaves the picture's larger offset
    // behind.
    glPolygonOffset(0, -4);
    useUnit(GL_TEXTURE1, 0, GL_REPLACE);
    useUnit(GL_TEXTURE0, 0, GL_REPLACE);
    glBegin(GL_TRIANGLE_FAN);
    glVertex2d(from.x, from.y);
    glVertex2d(to.x, from.y);
    glVertex2d(to.x, to.y);
    glVertex2d(from.x, to.y);
    glEnd();
    glPolygonOffset(0, -8);  // so that the picture isn't hidden by it
    glColorMask(true, true, true, true);
}

// ---- Models

// The same light that a placed model gets, whose brightest surface shows its full colour.
void CutoutScene::light(const Placement& toWorld, const Vector<3>& towards) const {
    // Gives OpenGL lights in the world's directions and shares out their strengths so that the
    // brightest corner comes to 1. Needs a mesh, and the matrix from the world to the eye already
    // loaded.
    const auto lights = LightOfPlacedModel(toWorld, towards);
    double brightest = 0;
    for (const auto& [material, corners] : mesh->triangles)
        for (const auto& corner : corners) {
            const Vector<3> normal{corner.nx, corner.ny, corner.nz};
            // Both sides of a surface can be seen, so the opposite normal counts too.
            brightest = std::max({brightest, lights->colour(normal).green, lights->colour(-normal).green});
        }
    const auto shine = [&](GLenum which, const Vector<3>& from, double strength) {
        // If the brightest corner would get 1.25, the main light goes down to 0.8 and the light
        // from all around from 0.5 to 0.4.
        const float share = float(strength / brightest);
        const float diffuse[] = {share, share, share, 1}, none[] = {0, 0, 0, 1},
                    position[] = {float(from.x), float(from.y), float(from.z), 0};
        glLightfv(which, GL_DIFFUSE, diffuse);
        glLightfv(which, GL_AMBIENT, none);
        glLightfv(which, GL_SPECULAR, none);
        glLightfv(which, GL_POSITION, position);
        strength != 0 ? glEnable(which) : glDisable(which);
    };
    shine(GL_LIGHT0, {0, 0, 1}, 0.1);
    shine(GL_LIGHT1, {0, 0, -1}, -0.1);  // what faces downwards gets as much less
    // Without a direction this light is switched off, and the others remain.
    shine(GL_LIGHT2, towards, towards.length() > 0 ? 1 : 0);
    const float allAround = float(0.5 / brightest), ambient[] = {allAround, allAround, allAround, 1};
    glLightModelfv(GL_LIGHT_MODEL_AMBIENT, ambient);
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, 1);
    // The colour set for each material then takes the place of the lit surface's own, on both
    // sides.
    glColorMaterial(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE);
    glEnable(GL_COLOR_MATERIAL);
    // The placement may scale the model and its normals with it, which would change the
    // brightness.
    glEnable(GL_NORMALIZE);
    glEnable(GL_LIGHTING);
    glFrontFace(toWorld.isReflection() ? GL_CCW : GL_CW);  // the rows are upside down
}

// Whether it lies on a surface more than once. Else its edges must not mix with those on the other side.
bool CutoutScene::repeats(const Zuv::RasterData& image) const {
    constexpr float rounding = 1e-4f;
    const auto isBeyond = [](float place) { return place < -rounding || place > 1 + rounding; };
    // Looks at the corners of just those materials that use this image. A place of 1.00005 is
    // still taken for the edge, while 1.5 means that it repeats.
    return std::ranges::any_of(mesh->triangles, [&](const auto& look) {
        return look.first.texture == &image && std::ranges::any_of(look.second, [&](const auto& corner) {
                   return isBeyond(corner.u) || isBeyond(corner.v);
               });
    });
}

GLuint CutoutScene::textureOf(const Zuv::RasterData& image) {
    // A new entry begins as 0, which is no texture, and is then filled in place. Images are told
    // apart by their address.
    GLuint& texture = materialTextures[&image];
    if (!texture) {
        // Callers come here with unit 1 still active, and binding the new texture there would push
        // out the tint.
        glActiveTexture(GL_TEXTURE0);
        texture = makeTexture(image.width(), image.height(), repeats(image) ? GL_REPEAT : GL_CLAMP_TO_EDGE);
        fillTexture(image.width(), image.height(), image.pixels().data());
    }
    return texture;
}

void CutoutScene::drawModel(const CutoutLook& look, const Placing& placing) {
    if (look.ownMaterials && look.tintStrength > 0 && tintLook != look) {
        // A single texel holds the tint, with its strength as alpha: 0.6 becomes 153.
        const std::array<std::uint8_t, 4> texel{look.tint.red, look.tint.green, look.tint.blue,
                                                Zuv::RoundToByte(255.0 * double(look.tintStrength))};
        if (!tint) tint = makeTexture(1, 1, GL_REPEAT);
        glBindTexture(GL_TEXTURE_2D, tint);
        fillTexture(1, 1, texel.data());
        tintLook = look;
    }
    const Zuv::Extent<3> part = shownPart(box, placing.shown);
    for (int axis = 0; axis < 3; ++axis)
        for (const bool upper : {false, true}) {
            const GLenum plane = GLenum(GL_CLIP_PLANE0 + 2 * axis + upper);
            // A plane keeps the points where its equation isn't negative. For a lower bound of 50
            // that is x - 50, so 40 is cut away; for an upper one it is max - x. OpenGL carries
            // planes into eye space by the matrix loaded now, so they are in the model's own
            // coordinates.
            double equation[4] = {0, 0, 0, upper ? part.max[axis] : -part.min[axis]};
            equation[axis] = upper ? -1 : 1;
            glClipPlane(plane, equation);
            placing.shown.isEmpty() ? glDisable(plane) : glEnable(plane);
        }

    // This mode mixes the tint over the lit surface by the tint's alpha and leaves the surface's
    // own alpha alone.
    useUnit(GL_TEXTURE1, look.ownMaterials && look.tintStrength > 0 ? tint : 0, GL_DECAL);
    // Colours are multiplied by alpha on the way in, while alpha itself is added whole. So the
    // buffer ends up with alpha multiplied in, as it does for pictures.
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    // Fully clear texels are dropped before they leave a depth, which would hide what is drawn
    // behind them later.
    glEnable(GL_ALPHA_TEST);
    glAlphaFunc(GL_GREATER, 0);
    glEnableClientState(GL_VERTEX_ARRAY);
    glEnableClientState(GL_NORMAL_ARRAY);
    glEnableClientState(GL_TEXTURE_COORD_ARRAY);
    for (const auto& [material, corners] : mesh->triangles) {
        const bool isTextured = look.ownMaterials && material.texture && !material.texture->isEmpty();
        useUnit(GL_TEXTURE0, isTextured ? textureOf(*material.texture) : 0, GL_MODULATE);
        // With a texture the colour filters it, without one it is the material's own, and without
        // own materials the model is in the tint alone.
        if (isTextured)
            glColor3d(material.filterColour.red(), material.filterColour.green(),
                      material.filterColour.blue());
        else if (look.ownMaterials)
            glColor3d(material.colour.red, material.colour.green, material.colour.blue);
        else
            glColor3ub(look.tint.red, look.tint.green, look.tint.blue);
        constexpr GLsizei step = sizeof(Zuv::DirectXModel::Vertex);
        // OpenGL reads straight from the mesh, whose vertices hold place, normal and texture place
        // side by side. The pointers are set anew for each material, as each has its own array.
        glVertexPointer(3, GL_FLOAT, step, &corners.front().x);
        glNormalPointer(GL_FLOAT, step, &corners.front().nx);
        glTexCoordPointer(2, GL_FLOAT, step, &corners.front().u);
        glDrawArrays(GL_TRIANGLES, 0, GLsizei(corners.size()));
    }
    // Left on, these would also act on what is drawn next in the shared context.
    glDisable(GL_ALPHA_TEST);
    for (int plane = 0; plane < 6; ++plane) glDisable(GLenum(GL_CLIP_PLANE0 + plane));
}
