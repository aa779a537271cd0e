#include "client/screens/lost_battle.h"

#include <utility>

#include "client/bridge/vorlan_constants.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/game_setting.h"
#include "client/net/match_utils.h"
#include "client/net/net_host.h"
#include "client/screens/constants.h"
#include "client/screens/game_load_utils.h"
#include "client/screens/load_controller.h"
#include "client/screens/ui_lobby_control.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_loading.h"
#include "client/widgets/ui_net_work_loading.h"
#include "common/lifetimes.h"
#include "common/log.h"
#include "engine/app/device.h"

namespace client {

namespace LostBattle {

void ResetGame() {
    VorlanConstants::ResetClient();
    UINetWorkLoading::Instance().HideAll();
    UILoading::Instance().HideAll();
    LoadController::LoadGame(false);
}
bool HasNetwork() {
    const std::string& server = GameSetting::ServerUrl();
    return engine::Device::IsOnline() || server.starts_with("http://127.") || server.starts_with("http://localhost");
}

// Looks for a match room that the player still holds. False: there is no lobby.
static bool CheckOldRoom() {
    // Cancels a pending match request, and enables Play again.
    if (UILobbyControl::Instance) UILobbyControl::Instance->OnMatchTimeout({common::Value(true)});
    return bool(UILobbyControl::Instance);
}

static void Leave() {
    const bool wasInGame = Host().InGame();
    MatchUtils::EndConnection();
    ResetGame();
    MatchUtils::NetWorkIsError = false;
    if (wasInGame)
        DuvSceneManager::Instance().LoadScene("Lobby");
    else if (!CheckOldRoom())
        Constants::ToLogin();
}

// Shows a message if reconnecting takes longer than a moment. Its button leaves the battle.
common::Task<> ShowReconnecting() {
    static auto& s_shown = common::PerGame<std::string>();
    auto comesBack = [] { return MatchFlow::Step() == MatchStep::Reconnecting; };
    if (comesBack() && s_shown.empty()) co_await common::Delay(700);
    const std::string why = !comesBack() ? "" : HasNetwork() ? "Match_ComesBack" : "Match_NoNetwork";
    if (std::exchange(s_shown, why) == why) co_return;
    UINetWorkLoading& overlay = UINetWorkLoading::Instance();
    if (why.empty()) co_return overlay.dialogPage->OnClickCancelBtn();
    overlay.ShowDialog(why, &Leave, "Battle_Lobby", true);
}

} // namespace LostBattle

common::Task<> Constants::OnNetWorkError() {
    common::SimLog::Info("OnNetWorkError: {0}", Host().InGame());
    MatchUtils::NetWorkIsError = true;
    VorlanConstants::ResetClient();
    if (DuvSceneManager::Instance().CurrentSceneName() != "Lobby" && !DuvSceneManager::InGameScene()) {
        MatchUtils::NetWorkIsError = false; // no message to confirm here, and it would block the next battle
        co_return;
    }
    GameLoadUtils::OpenScene(true);
    co_await common::Delay(1000);
    UINetWorkLoading::Instance().ShowDialog(MatchUtils::WhyLost, &LostBattle::Leave, "Common_Tips_Confirm", true);
}

} // namespace client
