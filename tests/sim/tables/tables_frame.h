#pragma once
#include "lockstep/assets/map.h"
#include "sim/model/frame.h"
#include "sim/model/register_components.h"
#include "sim/tables/config_utils.h"
#include "tests/content_folder.h"

namespace sim::tests {

// A frame on the small test map, with all tables in tests/content/DB loaded, and without systems:
//     TableFrame t;
//     EntityHandle e = t.Frame.Create();
// All tables except scene tables are shared by the process. A test that loads other tables must call
// ConfigUtils::Reset() first, pass an AssetRegistry with its own tables, and call ConfigUtils::Reset() at the end.
struct TableFrame {
    std::shared_ptr<AssetRegistry> Assets;
    FrameContextUser Context;
    sim::Frame Frame;

    explicit TableFrame(std::shared_ptr<AssetRegistry> assets = NewAssets(), bool loadTables = true,
                        std::string_view map = "Maps/Small")
        : Assets(assets), Context(Settings(assets, map)), Frame(Context) {
        Frame.Core().Number = 1;
        Frame.Core().Rng = SessionRandom::FromSeed(1);
        if (loadTables) ConfigUtils::InitConfig(Frame);
    }

    static std::shared_ptr<AssetRegistry> NewAssets() {
        SetContentFolder(TestContentFolder);
        ComponentRegistry::Initialize(&RegisterComponents);
        return std::make_shared<AssetRegistry>();
    }

  private:
    static FrameSharedContext::Settings Settings(std::shared_ptr<AssetRegistry> assets, std::string_view map) {
        FrameSharedContext::Settings settings;
        settings.Assets = assets;
        settings.Map = assets->Find<SimMap>(map);
        auto* simulation = assets->Find<SimulationSettings>("Settings");
        simulation->MapName = settings.Map->SceneName;
        settings.Simulation = simulation;
        return settings;
    }
};

} // namespace sim::tests
