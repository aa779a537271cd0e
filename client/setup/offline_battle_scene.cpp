#include "client/setup/offline_battle_scene.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/handheld_manager.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/game_data.h"
#include "client/framework/ui_manager.h"
#include "client/net/battle_match_data.h"
#include "client/screens/load_controller.h"
#include "client/screens/ui_combat_control.h"
#include "client/setup/screen_hooks.h"
#include "client/setup/start_up.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/base_config.h"
#include "client/tables/game_mode_asset_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "common/errors.h"
#include "common/lifetimes.h"
#include "engine/app/application.h"
#include "engine/scene/random.h"
#include "engine/scene/scene.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/setup/offline_battle.h"

namespace client {

static bool IsTaken(const std::map<int32_t, std::string>& names, const std::string& name) {
    return std::ranges::count_if(names, [&](const auto& each) { return each.second == name; }) > 1;
}

OfflineBattleScene::OfflineBattleScene(const OfflineBattleOptions& options) {
    engine::Application& app = *engine::Application::Current();
    BaseConfig::InitConfig(); // loads the language
    StartUp::ConnectNetHost();
    ConnectScreens();
    UIManager::Instance().DestroyRootDefaultBackground();
    HandheldManager::Instance(); // creates the instance, which registers its event handlers
    DuvSceneManager::Instance(); // otherwise the camera would stay with the previous battle
    if (GameData::UserId() == 0) GameData::SetUserId(1001);
    if (GameData::UserName().empty()) GameData::SetUserName(MultilingualAssetConfig::GetContentByKey("Me_Title"));
    engine::Random::SetSeed(uint32_t(options.Seed));

    const auto& modes = GameModeAssetConfig::Instance().modes;
    const auto mode = options.Mode ? std::ranges::find(modes, options.Mode, &GameModeData::id)
                                   : std::ranges::find(modes, options.Map + "Game", &GameModeData::mapName);
    const std::string scene = options.Mode && mode != modes.end() ? mode->mapName : options.Map + "Game";
    if (!engine::Scene::IsKnown(scene))
        throw common::ArgumentError("there is no scene " + scene + "; the modes' maps are " + sim::SampleMaps());
    const int count = options.Players ? options.Players : mode == modes.end() ? 22 : mode->playerCount;
    std::vector<LocalPlayData> players;
    const std::vector<int32_t> heroes = AvatarAssetConfig::Instance().GetIds();
    for (int i = 0; i < count; ++i) {
        LocalPlayData& player = players.emplace_back();
        player.roleId = heroes[size_t(options.Hero + i) % heroes.size()];
        player.skinId = player.roleId * 100 + 1;
        player.botType = i || !options.Steered ? sim::BotType::GOAP : sim::BotType::None;
        player.botStrength = 2 + i % 3;
    }
    BattleMatchData::InitRoomData();
    BattleMatchData::InitMapData(scene, mode == modes.end() ? 1 : mode->teamSize, count);
    BattleData::SetLocal(2, 0, 0, 1, "", "", 1, 0, {}, players);
    VorlanConstants::SetEnterLocalRoomCall(1);
    engine::Scene::Load(scene);
    for (int i = 0; !VorlanTools::GetFrameVerified(); ++i) {
        if (i == 100) throw common::DataError("the battle doesn't start");
        app.Frame(1 / 30.);
        auto& names = BattleMatchData::LocalNameDict;
        for (auto& [user, name] : names)
            for (int tries = 0; tries < 20 && (name == "Robot" || IsTaken(names, name)); ++tries)
                name = AvatarAssetConfig::GetName();
    }
}

OfflineBattleScene::~OfflineBattleScene() {
    if (!CanMakeSingletons()) return; // the game has quit, which ended the battle
    UICombatControl::Remove();
    VorlanConstants::ResetClient();
    LoadController::LoadGame(false);
    common::EndLifetime(common::Lifetime::Battle);
    engine::Scene::Load("Empty");
    for (int i = 0; i < 3; ++i) engine::Application::Current()->Frame(1 / 30.);
}

bool OfflineBattleScene::IsFighting() const {
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    const auto* hands = frame ? frame->TryGet<sim::WeaponContainer>(CameraFollow::Self()) : nullptr;
    return hands && hands->LastAttackTick > 0 && frame->Number() - hands->LastAttackTick < 3;
}

} // namespace client
