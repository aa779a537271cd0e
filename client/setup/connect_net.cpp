#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/framework/lua_manager.h"
#include "client/net/http_manager.h"
#include "client/net/net_host.h"
#include "client/screens/constants.h"
#include "client/screens/game_load_utils.h"
#include "client/setup/start_up.h"
#include "client/widgets/ui_message_controller.h"
#include "common/lifetimes.h"

namespace client {

// Provides the functions that matchmaking, team rooms and the match connection need from other modules.
void StartUp::ConnectNetHost() {
    NetHost& host = Host();
    host.Token = &GameData::AccessToken;
    host.PostToBackend = [](const std::string& path, const std::string& json) {
        return HttpManager::Instance().PostAsyncByTask(path, json, true); // also during a battle
    };
    host.NotifyScripts = [](const std::string& name, const std::vector<common::Value>& args) {
        LuaManager* scripts = LuaManager::TryInstance(); // null: the game is shutting down
        if (!scripts) return;
        std::vector<common::Value> all{name};
        all.insert(all.end(), args.begin(), args.end());
        scripts->DispatchLuaEvent(all);
    };
    host.SetMap = &GameLoadUtils::SetMapData;
    host.LoadMap = [] { GameLoadUtils::LoadMap(true); };
    host.InitLobby = &Constants::InitLobby;
    host.OnNetWorkError = [] { Constants::OnNetWorkError(); };
    static auto& s_renewals = common::PerGame<std::vector<common::TaskSource<bool>>>();
    static const char s_owner = 0; // owner of the event handler below
    GameEvent::UnRegAllEvent(&s_owner);
    GameEvent::RegEvent("Account_Renewed", &s_owner, [](const GameEvent::Args& args) {
        for (auto& each : std::exchange(s_renewals, {})) each.SetResult(args.at(0).As<bool>());
    });
    // The scripts renew the tokens, and report the result with "Account_Renewed".
    host.RenewSignIn = [] {
        common::Task<bool> renewal = s_renewals.emplace_back().GetTask();
        LuaManager::Instance().DispatchLuaEvent("Account_Renew");
        return renewal;
    };
    host.AskToLogInAgain = [](const std::string& why) {
        UIMessageController::Instance().ShowMessageBox(
            {.Message = why, .Force = true, .ConfirmCb = &Constants::ToLogin});
    };
}

} // namespace client
