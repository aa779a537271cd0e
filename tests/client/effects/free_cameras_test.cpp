#include "client/effects/free_cameras.h"

#include <gtest/gtest.h>

#include "engine/app/application.h"
#include "engine/render/renderer.h"

namespace client {

struct FreeCameras : testing::Test {
    engine::Application app{{.Title = "Free cameras", .Headless = true}};
    Object &target = engine::NewObject("Target"), &other = engine::NewObject("Other"),
           &camera = engine::NewObject("Orbit");
    CameraFollow3D& orbit = [this]() -> CameraFollow3D& {
        camera.Position = {0, 0, -20};
        return camera.Add<CameraFollow3D>();
    }();
    ~FreeCameras() override {
        for (Object* each : {&target, &other, &camera}) each->Destroy();
        app.Frame(0);
    }
};

TEST_F(FreeCameras, OnlyTheFollowedEntityHasTheTag) {
    orbit.SetEntity(&target);
    EXPECT_EQ(target.Tag, CameraFollow3D::EntityTag);
    orbit.SetEntity(&other);
    EXPECT_EQ(target.Tag, "");
    EXPECT_EQ(other.Tag, CameraFollow3D::EntityTag);
}

TEST_F(FreeCameras, TheCameraRisesAboveObstacles) {
    orbit.SetEntity(&target);
    other.Position = {0, 0, -10}; // half-way
    other.Add<engine::ModelRenderer>();
    const auto height = [&] {
        app.Frame(0.1);
        return camera.WorldPosition().y;
    };
    EXPECT_NEAR(height(), 0, 0.01f);
    orbit.keepFocus = true;
    EXPECT_GT(height(), 2);
    EXPECT_GT(glm::dot(camera.Forward(), glm::normalize(target.WorldPosition() - camera.WorldPosition())), 0.999f);
    other.Position = {8, 0, -10};
    EXPECT_NEAR(height(), 0, 0.01f);
}

} // namespace client
