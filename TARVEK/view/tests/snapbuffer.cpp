/*
 * The fixture draws a table top into a buffer, and the tests then ask its snapBuffer what lies at
 * a pixel. Points of the model go through the camera that drew the picture, so the cases can name
 * places instead of pixels. They cover corner, edge, bare face and ground, and at last a pixel
 * where nothing is found.
 */
#include "tarvek/view/snapbuffer.h"

#include <gtest/gtest.h>

#include "tarvek/view/imagebuffer.h"
#include "tarvek/view/scene.h"
#include "zuvtarve/smoothmodel.h"

using Zuv::Point;

namespace {

// A long table top of two triangles, 2 units over the ground, seen along its length.
class SnapTest : public testing::Test {
protected:
    SnapTest() : model(Zuv::NewSmoothModel()) {
        const Point<3> a{-10, 0, 2}, b{10, 0, 2}, c{10, 200, 2}, d{-10, 200, 2};
        model->addTriangle({a, b, c}, {}, L"Top");
        model->addTriangle({a, c, d}, {}, L"Top");
        model->finishModel();
        const Zuv::PerspectiveCamera::Picture picture{200, 200, 1.2, 1.2, 100, 100};
        camera = Zuv::MakeHandle<Zuv::PerspectiveCamera>(picture, Point<3>{0, -30, 20}, 180, -20, 1, 500);
        buffer = Zuv::MakeHandle<ImageBuffer>(200, 200, Platform::EventTarget(), true);
        Zuv::SilentReporter silent;
        model->render(*camera, Zuv::LightSet(), *buffer, silent, {});
    }

    // Looks at where the point appears.
    SnapBuffer::Snap snapAt(const Point<3>& point, int kinds = SnapBuffer::Any) {
        const Point<3> seen = camera->toView(point);
        SnapBuffer::Snap found;
        // An EXPECT, since gtest's ASSERT macros can't leave a function that returns a value.
        // After a miss the caller still compares what found holds.
        EXPECT_TRUE(buffer->snapBuffer->snap({seen.x, seen.y}, *camera, kinds, 6, found));
        return found;
    }

    Zuv::Handle<Zuv::SmoothModel> model;
    Zuv::Handle<Zuv::Camera> camera;
    Zuv::Handle<ImageBuffer> buffer;
};

TEST_F(SnapTest, FindsWhatOneClicksOn) {
    // The flags in kinds say what may be found, and kind must match exactly. At (-9.8, 60) the
    // edge pulls x to -10, but with Face alone x stays -9.8. (2, 40) is 8 units from the side at x
    // = 10 and about as far from the diagonal between the triangles, so just the face is left.
    const struct {
        Point<3> clicked, expected;
        int kinds, kind;
    } cases[] = {
        {{-9.5, 0.5, 2}, {-10, 0, 2}, SnapBuffer::Any, SnapBuffer::Corner | SnapBuffer::Face},
        {{-9.8, 60, 2}, {-10, 60, 2}, SnapBuffer::Any, SnapBuffer::Edge | SnapBuffer::Face},
        {{2, 40, 2}, {2, 40, 2}, SnapBuffer::Any, SnapBuffer::Face},
        {{-9.8, 60, 2}, {-9.8, 60, 2}, SnapBuffer::Face, SnapBuffer::Face},
        {{-18, 20, 0}, {-18, 20, 0}, SnapBuffer::Any, SnapBuffer::Ground},
    };
    for (const auto& c : cases) {
        const SnapBuffer::Snap found = snapAt(c.clicked, c.kinds);
        EXPECT_EQ(found.kind, c.kind) << c.clicked.x << " " << c.clicked.y;
        EXPECT_LT(found.point.distance(c.expected), 1) << found.point.x << " " << found.point.y;
    }
}

TEST_F(SnapTest, SkyHasNoPoint) {
    SnapBuffer::Snap found;
    EXPECT_FALSE(buffer->snapBuffer->snap({100, 2}, *camera, SnapBuffer::Any, 6, found));
}

}  // namespace
