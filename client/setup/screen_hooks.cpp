#include "client/setup/screen_hooks.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/panels.h"
#include "client/bridge/room_data.h"
#include "client/bridge/stored_players.h"
#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/runtime_info.h"
#include "client/framework/game_event.h"
#include "client/framework/screen_host.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/net/net_host.h"
#include "client/screens/load_controller.h"
#include "client/screens/lost_battle.h"
#include "client/screens/player_settings.h"
#include "client/screens/ui_combat_control.h"
#include "client/screens/ui_lobby_control.h"
#include "client/screens/ui_set.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/challenge_asset_config.h"
#include "client/tables/game_asset_config.h"
#include "engine/app/application.h"
#include "lockstep/session/network.h"
#include "lockstep/session/runner.h"

namespace client {

void ConnectScreens() {
    NetHost& net = Host();
    net.InGame = [] { return VorlanConstants::InGame; };
    net.EnterRoom = [] { VorlanConstants::EnterRoom(); };
    net.EnterLocalRoom = [](int32_t players) { VorlanConstants::SetEnterLocalRoomCall(players); };
    net.ShowLoading = [] { LoadController::LoadGame(true); };
    net.ShowMatchPlayerCount = &LoadController::SetMatchPlayerCount;
    net.WantsBots = [] { return PlayerSettings::OpenBot() || GameAssetConfig::apiData().openBot; };
    net.RandomName = [] { return AvatarAssetConfig::GetName(); };
    net.ChallengePlayers = [](const std::string& map) {
        std::vector<LocalPlayData> players;
        for (const StoredPlayer& each : ChallengeAssetConfig::Players(map)) players.push_back(ToPlayer(each));
        return players;
    };
    static const char owner = 0;
    GameEvent::UnRegAllEvent(&owner);
    GameEvent::RegEvent("OnMatchStep", &owner, [](const GameEvent::Args&) { LostBattle::ShowReconnecting(); });
    ScreenHost& screens = Screens();
    screens.DestroyCombat = &UICombatControl::Remove;
    screens.ShowSettings = &UISet::Show;
    screens.OpensMic = &PlayerSettings::OpenMic;
    screens.OpensEar = &PlayerSettings::OpenEar;
    screens.SwitchMic = [] { PlayerSettings::SetOpenMic(!PlayerSettings::OpenMic()); };
    screens.SwitchEar = [] { PlayerSettings::SetOpenEar(!PlayerSettings::OpenEar()); };
    screens.StartRuntimeInfo = &RuntimeInfo::Start;
    // Settings are applied each time their table is loaded.
    static common::Connection applied, selfKnown, advance;
    applied.Disconnect();
    applied = GameAssetConfig::Applied.Add([](const GameAssetConfig&) { PlayerSettings::InitData(); });
    selfKnown.Disconnect();
    selfKnown = CameraFollow::OnSelfEntity.Add([](lockstep::EntityHandle) {
        UICombatControl::NeedLoadFinish = true;
        Panels::Newbie.Show();
        Panels::Train.Show();
    });
    // Offline battles are advanced here; online ones by their connection.
    advance.Disconnect();
    if (engine::Application* app = engine::Application::Current())
        advance = app->OnAdvance.Add([](double seconds) { lockstep::SessionRunner::UpdateLocalRunners(seconds); });
    BattleResultData::GetFrameVerified = [] { return VorlanTools::GetFrameVerified(); };
    BattleResultData::GetNickName = [](int32_t userId) {
        const RoomData* data = RoomData::GetData(userId);
        return data ? data->NickName : BattleMatchData::GetName(userId);
    };
}

} // namespace client
