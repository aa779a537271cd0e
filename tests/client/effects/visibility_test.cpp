#include "client/effects/visibility.h"

#include <gtest/gtest.h>

#include "engine/app/application.h"
#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"

namespace client {

using namespace engine;

TEST(Visibility, UIObjectsStayAboveWhatTheyFollow) {
    Application app({.Title = "Visibility", .Headless = true});
    Camera& camera = NewObject("Camera").Add<Camera>();
    camera.LookAt({0, 10, -10}, {0, 0, 0});
    Object& layer = NewObject("Interface");
    Canvas& canvas = layer.Add<Canvas>();
    Object& sign = NewObject("Sign");
    sign.Rect = std::make_unique<Rect>();
    sign.SetParent(&layer);
    Object& hero = NewObject("Hero");

    IFollowInfo::UpdateFollowPosition(camera, sign, canvas, hero, glm::vec3(0), 0);
    EXPECT_NEAR(glm::length(CanvasPosition(sign)), 0, 0.01f);

    // To the side: exactly above it, or shifted towards the centre.
    hero.Position = {4, 0, 0};
    IFollowInfo::UpdateFollowPosition(camera, sign, canvas, hero, glm::vec3(0), 0);
    const glm::vec2 exact = CanvasPosition(sign);
    const glm::vec2 expected = (glm::vec2(camera.WorldToViewport(hero.Position)) - 0.5f) * canvas.Size;
    EXPECT_NEAR(exact.x, expected.x, 0.01f);
    EXPECT_GT(exact.x, 50);
    IFollowInfo::UpdateFollowPosition(camera, sign, canvas, hero, glm::vec3(0), 0.5f);
    const float shift = 4 / std::sqrt(16 + 200.f) * camera.Aspect() * 0.5f;
    const glm::vec3 moved = hero.Position - glm::vec3(shift, 0, 0);
    EXPECT_NEAR(CanvasPosition(sign).x, (camera.WorldToViewport(moved).x - 0.5f) * canvas.Size.x, 0.1f);

    Object& thing = NewObject("Thing"); // not a UI object
    IFollowInfo::UpdateFollowPosition(camera, thing, canvas, hero, glm::vec3(0), 0);
    EXPECT_EQ(thing.Position, glm::vec3(0));
}

TEST(Visibility, AnImageChangesOnlyToExistingSprites) {
    Application app({.Title = "Visibility", .Headless = true});
    Object& object = NewObject("Sign");
    object.Rect = std::make_unique<Rect>();
    auto& replace = object.Add<ImageReplace>();
    replace._image = &object.Add<Image>();
    replace.sprites = {"Star", "Crown"};
    replace.SetSprite(1);
    EXPECT_EQ(replace._image->sprite, "Crown");
    replace.SetSprite(5);
    EXPECT_EQ(replace._image->sprite, "Crown");
    replace.SetSprite(0);
    EXPECT_EQ(replace._image->sprite, "Star");
}

} // namespace client
