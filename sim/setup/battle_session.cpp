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

// A scene may have rules of its own on another one's map.
std::string RulesOf(std::string scene, const std::string& map) {
    if (scene.ends_with("Game")) scene.resize(scene.size() - 4);
    const std::string table = sim::ConfigUtils::GetVariableResPath(scene, "BirthConfig");
    return std::filesystem::exists(common::ContentFile(table)) ? scene : map;
}

// The sessions of a map with the same rules share its settings, which outlive them.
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
    ComponentRegistry::Initialize(&sim::RegisterComponents); // templates name them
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
    sim::ConfigUtils::InitConfig(*frame); // before the systems start, which read the tables
    return frame;
}

} // namespace

void UseBattleRules(SessionStartParameters& parameters) {
    parameters.SessionConfig.PredictionAge = 1;    // nobody moves in a guess: each verified tick tells more
    parameters.SessionConfig.HearsGuesses = false; // what has flared up or sounded can't be taken back
    parameters.FirstAnswer = FirstAnswerOfView;
    parameters.Foresight = ForesightOfView;
    parameters.MakeContext = &MakeContext;
    parameters.MakeFrame = &MakeFrame;
}

} // namespace sim
