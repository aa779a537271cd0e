#include "sim/setup/battle_session.h"

#include <filesystem>
#include <map>

#include "common/content.h"
#include "common/errors.h"
#include "lockstep/assets/asset.h"
#include "lockstep/assets/map.h"
#include "sim/model/frame.h"
#include "sim/model/register_components.h"
#include "sim/model/runtime_config.h"
#include "sim/setup/map_path.h"
#include "sim/setup/offline_battle.h"
#include "sim/setup/system_setup.h"
#include "sim/tables/config_utils.h"

namespace sim {

using namespace lockstep;

namespace {

// A scene can have its own rules on another scene's map.
std::string RulesOf(const std::string& scene, const std::string& map) {
    const std::string rules = sim::RulesName(scene);
    const std::string table = sim::ConfigUtils::GetVariableResPath(rules, "BirthConfig");
    return std::filesystem::exists(common::ContentFile(table)) ? rules : map;
}

// Sessions with the same map and rules share their settings, which outlive them.
const SimulationSettings& SettingsOf(const std::string& map) {
    static std::map<std::string, SimulationSettings> settings;
    auto [it, isNew] = settings.try_emplace(map);
    if (isNew) {
        const auto* common = sim::SharedAssets()->Find<SimulationSettings>("Settings");
        if (!common) throw common::DataError("the content has no settings");
        it->second = *common;
        it->second.MapName = map;
    }
    return it->second;
}

std::unique_ptr<FrameSharedContext> MakeContext(const SessionStartParameters& parameters) {
    ComponentRegistry::Initialize(&sim::RegisterComponents); // templates refer to components by name
    const std::string path = MapAssetPath(parameters.MapName), map = path.substr(path.find('/') + 1);
    FrameSharedContext::Settings settings;
    settings.Systems = sim::SystemSetup::CreateSystems();
    settings.Assets = sim::SharedAssets();
    settings.Map = dynamic_cast<SimMap*>(sim::SharedAssets()->Find(path));
    if (!settings.Map) throw common::ArgumentError("there is no map " + map);
    settings.Simulation = &SettingsOf(RulesOf(parameters.MapName, map));
    settings.Session = parameters.SessionConfig;
    settings.Seed = sim::RuntimeConfig::FromByteArray(parameters.RuntimeConfig).Seed;
    auto context = std::make_unique<sim::FrameContextUser>(std::move(settings));
    context->IsLocal = parameters.GameMode == SessionGameMode::Local;
    return context;
}

std::unique_ptr<FrameCore> MakeFrame(FrameSharedContext& context) {
    auto frame = std::make_unique<sim::Frame>(static_cast<sim::FrameContextUser&>(context));
    sim::ConfigUtils::InitConfig(*frame); // must run before the systems start, which read the tables
    return frame;
}

} // namespace

void UseBattleRules(SessionStartParameters& parameters) {
    // Predict from every new verified tick: predicted frames have no player movement, so old ones go stale.
    parameters.SessionConfig.PredictionAge = 1;
    // Events of predicted frames can't be revoked once an effect was shown or a sound played.
    parameters.SessionConfig.DeliversPredictions = false;
    parameters.FeedbackKey = FeedbackKeyOfView;
    parameters.PredictionHook = PredictionHookOfView;
    parameters.MakeContext = &MakeContext;
    parameters.MakeFrame = &MakeFrame;
}

} // namespace sim
