#pragma once
#include "lockstep/assets/map.h"
#include "sim/model/frame.h"
#include "sim/model/register_components.h"
#include "sim/tables/config_utils.h"

namespace sim::tests {

// A frame of the game on the small test map, with every table below tests/content/DB loaded and without systems.
//     TableFrame t;
//     EntityHandle e = t.Frame.Create();
struct TableFrame {
    std::shared_ptr<AssetRegistry> Assets;
    FrameContextUser Context;
    sim::Frame Frame;

    explicit TableFrame(bool loadTables = true) : TableFrame(LoadAssets(), loadTables) {}

    static std::shared_ptr<AssetRegistry> LoadAssets() {
        SetContentFolder(TEST_CONTENT_DIR);
        ComponentRegistry::Initialize(&RegisterComponents);
        return std::make_shared<AssetRegistry>();
    }

  private:
    TableFrame(std::shared_ptr<AssetRegistry> assets, bool loadTables)
        : Assets(assets), Context(Settings(assets)), Frame(Context) {
        Frame.Core().Number = 1;
        Frame.Core().Rng = SessionRandom::FromSeed(1);
        if (loadTables) ConfigUtils::InitConfig(Frame);
    }
    static FrameSharedContext::Settings Settings(std::shared_ptr<AssetRegistry> assets) {
        FrameSharedContext::Settings settings;
        settings.Assets = assets;
        settings.Map = assets->Find<SimMap>("Maps/Small");
        auto* simulation = assets->Find<SimulationSettings>("Settings");
        simulation->MapName = "Small";
        settings.Simulation = simulation;
        settings.Events = FrameEvents::Factories();
        return settings;
    }
};

} // namespace sim::tests
