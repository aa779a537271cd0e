#include "engine/render/culling_group.h"
#include "tests/engine/render/scene_fixture.h"

namespace engine {
using glm::vec2, glm::vec3, glm::vec4;

struct CameraTest : DrawnScene {};

static void ExpectNear(vec3 a, vec3 b, const char* what, float by = 1e-3f) {
    EXPECT_LT(glm::distance(a, b), by) << what << ": " << a.x << " " << a.y << " " << a.z << ", expected " << b.x << " "
                                       << b.y << " " << b.z;
}

TEST_F(CameraTest, ConvertsBetweenWorldAndScreen) {
    struct Case {
        const char* What;
        vec3 World, Viewport;
        bool IsOrthographic = false;
        vec4 Part{0, 0, 1, 1};
    };
    const float root = std::sqrt(2.f);
    const Case cases[] = {
        {"the middle", {0, 0, 0}, {.5f, .5f, 10 * root}},
        {"nearer, on the same line", {0, 5, -5}, {.5f, .5f, 5 * root}},
        {"behind it", {0, 15, -15}, {.5f, .5f, -5 * root}},
        {"right and up", {10 * root * 16 / 9, 10, 10}, {1, 1, 10 * root}},
        {"orthographic", {5 * 16 / 9.f, 0, 0}, {1, .5f, 10 * root}, true},
        {"in a part of the screen", {0, 0, 0}, {.5f, .5f, 10 * root}, false, {.5f, 0, .5f, .5f}},
    };
    for (const Case& each : cases) {
        Eye->fieldOfView = 90;
        Eye->orthographic = each.IsOrthographic;
        Eye->viewport = each.Part;
        vec3 point = Eye->WorldToViewport(each.World);
        ExpectNear(point, each.Viewport, each.What);
        const vec3 screen = Eye->WorldToScreen(each.World);
        ExpectNear(screen,
                   vec3((vec2(each.Part) + vec2(point) * vec2(each.Part.z, each.Part.w)) * vec2(1280, 720), point.z),
                   each.What, .01f);
        if (point.z < 0) continue;
        ExpectNear(Eye->ScreenToWorld(screen), each.World, each.What, .01f);
        const Ray ray = Eye->ScreenToRay(vec2(screen));
        const float along = glm::dot(each.World - ray.Origin, ray.Direction);
        ExpectNear(ray.Origin + ray.Direction * along, each.World, each.What, .01f);
    }
}

TEST_F(CameraTest, FindsTheGroundUnderThePointer) {
    const std::optional<vec3> ground = Eye->ScreenToRay({640, 360}).AtHeight(0);
    ASSERT_TRUE(ground);
    ExpectNear(*ground, {0, 0, 0}, "ground");
    EXPECT_FALSE(Eye->ScreenToRay({640, 360}).AtHeight(20)) << "the camera looks down";
}

// Cameras with target textures render first, the others by depth. Overlay cameras keep the image and only clear the
// depth.
TEST_F(CameraTest, CamerasRenderInOrder) {
    Camera &portrait = Make("Portrait").Add<Camera>(), &over = Make("Over").Add<Camera>();
    portrait.TargetTexture = MakeTexture({.Width = 64, .Height = 32, .Depth = true});
    portrait.depth = 9;
    portrait.clearFlags = ClearFlags::Color;
    over.role = CameraRole::Overlay;
    over.clearFlags = ClearFlags::Depth;
    Eye->stack = {&over};
    Show("Box", {0, 0, 5});
    Draw();
    std::string targets;
    const std::string text = Drawing->Commands().Text();
    for (size_t at = text.find("target "); at != std::string::npos; at = text.find("target ", at + 1))
        targets += text.substr(at, text.find('\n', at) - at) + "; ";
    EXPECT_EQ(targets,
              "target texture 64x32 clear; target texture 1280x720 clear; target texture 1280x720 clear depth; ");
    EXPECT_EQ(Camera::Main, Eye);
    Eye->SetEnabled(false);
    EXPECT_EQ(Camera::Main, nullptr) << "only base cameras that render to the window count";
    Eye->SetEnabled(true);
}

// A culling group reports only changes of visibility.
TEST_F(CameraTest, ACullingGroupReportsVisibilityChanges) {
    std::vector<vec4> spheres{{0, 0, 0, 1}, {500, 0, 0, 1}, {0, 0, 30, 1}};
    std::string heard;
    CullingGroup group;
    group.Bands = {10, 20};
    group.OnChange = [&](int index, bool isVisible) { heard += std::to_string(index) + (isVisible ? "+ " : "- "); };
    group.SetSpheres(spheres);
    group.Update();
    group.Update();
    EXPECT_EQ(heard, "0+ 1- 2- ") << "the others are beyond the last band";
    spheres[0].x = 500;
    spheres[2].z = 15;
    group.Update();
    EXPECT_EQ(heard, "0+ 1- 2- 0- 2+ ");
    EXPECT_EQ(group.Band(2), 1);
}

} // namespace engine
