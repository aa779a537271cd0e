#pragma once
#include "lockstep/assets/map.h"
#include "sim/model/frame.h"
#include "sim/model/register_components.h"
#include "sim/setup/map_path.h"
#include "sim/tables/config_utils.h"
#include "tests/content_folder.h"

namespace sim::tests {

// A frame on one of the game's maps, with the game's own content instead of the test content.
struct ContentFrame {
    std::shared_ptr<AssetRegistry> Assets;
    const SimMap* Map;
    std::unique_ptr<FrameContextUser> Context;
    std::unique_ptr<sim::Frame> Frame;

    explicit ContentFrame(const std::string& map, std::vector<std::unique_ptr<lockstep::SystemBase>> systems = {},
                          int32_t seed = 1)
        : Assets(std::make_shared<AssetRegistry>()) {
        SetContentFolder(SourceContentFolder);
        ComponentRegistry::Initialize(&RegisterComponents);
        ConfigUtils::Reset();
        auto simulation = std::make_unique<SimulationSettings>();
        simulation->MapName = map;
        FrameSharedContext::Settings settings;
        settings.Simulation = simulation.get();
        Assets->Add(std::move(simulation), "Session/Settings");
        settings.Systems = std::move(systems);
        settings.Assets = Assets;
        settings.Map = Map = Assets->Find<SimMap>(MapAssetPath(map));
        settings.Seed = seed;
        Context = std::make_unique<FrameContextUser>(std::move(settings));
        Frame = std::make_unique<sim::Frame>(*Context);
        ConfigUtils::InitConfig(*Frame);
    }
    ~ContentFrame() {
        Frame.reset();
        ConfigUtils::Reset();
        SetContentFolder(TestContentFolder);
    }
};

} // namespace sim::tests
