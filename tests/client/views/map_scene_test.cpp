#include "client/views/map_scene.h"

#include <gtest/gtest.h>

#include "client/bridge/numbers.h"
#include "common/content.h"
#include "common/json.h"
#include "engine/scene/scene.h"
#include "lockstep/assets/asset.h"
#include "lockstep/assets/map.h"
#include "lockstep/frame/component.h"
#include "sim/model/register_components.h"
#include "tests/content_folder.h"

namespace client {
using namespace engine;

// Generates the scene of each map, and counts draw calls and triangles with the camera all over it.
TEST(MapScene, StaysWithinDrawCallLimits) {
    common::SetContentFolder(SourceContentFolder);
    lockstep::ComponentRegistry::Initialize(&sim::RegisterComponents);
    const auto looks = common::JsonDocument::Load(common::ContentFile("Maps/Looks"));
    for (const std::string& name : MapNames()) {
        lockstep::AssetRegistry assets;
        const auto& map = *assets.Find<lockstep::SimMap>("Maps/" + name);
        Pipeline pipeline(GraphicsDevice::Null());
        Camera& camera = NewObject("Camera").Add<Camera>();
        {
            MapScene scene(pipeline.Models(), map, looks.Root());
            pipeline.Show(&scene);
            DrawStats largest;
            const float edge = ToFloat(map.Max.X) - 4;
            for (float x = -edge; x <= edge; x += 8)
                for (float z = -edge; z <= edge; z += 8) {
                    camera.LookAt({x, 12.5f, z - 9.5f}, {x, .4f, z + .6f});
                    pipeline.Collect();
                    pipeline.Record(0);
                    const DrawStats stats = pipeline.Run();
                    largest.Draws = std::max(largest.Draws, stats.Draws);
                    largest.Triangles = std::max(largest.Triangles, stats.Triangles);
                }
            EXPECT_GT(largest.Triangles, 10000) << name;
            EXPECT_LT(largest.Triangles, 200000) << name << ": characters need the rest";
            EXPECT_LT(largest.Draws, 120) << name;
            pipeline.Show(nullptr);
        }
        camera.Owner().Destroy();
        Scene::Step(0);
    }
}

} // namespace client
