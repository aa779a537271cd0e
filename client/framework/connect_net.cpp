#include "client/framework/constants.h"
#include "client/framework/game_data.h"
#include "client/framework/game_load_utils.h"
#include "client/framework/game_setting.h"
#include "client/framework/http_manager.h"
#include "client/framework/start_up.h"
#include "client/net/net_host.h"
#include "client/widgets/ui_message_controller.h"

namespace client {

// What matchmaking, team rooms and the match connection ask of the session.
void StartUp::ConnectNetHost() {
    NetHost& host = Host();
    host.Token = &GameData::AccessToken;
    host.Version = &GameData::Version;
    host.UserId = &GameData::UserId;
    host.UserName = [] { return GameData::UserName(); };
    host.AvatarId = &GameData::AvatarId;
    host.SkinId = [] { return GameData::SkinId; };
    host.AvatarItemId = [] { return GameData::AvatarItemId; };
    host.HeroLevel = [] { return GameData::HeroLevel; };
    host.MasteryLevel = [] { return GameData::MasteryLevel; };
    host.UsesVoice = [] { return GameSetting::UsingVoice; };
    host.PostToBackend = [](const std::string& path, const std::string& json) {
        return HttpManager::Instance().PostAsyncByTask(path, json, false);
    };
    host.SetMap = &GameLoadUtils::SetMapData;
    host.LoadMap = [] { GameLoadUtils::LoadMap(true); };
    host.InitLobby = &Constants::InitLobby;
    host.OnNetWorkError = [] { Constants::OnNetWorkError(); };
    host.AskToLogInAgain = [] {
        UIMessageController::Instance().ShowMessageBox(
            {.Message = "The account has been logged in elsewhere, please log in again.",
             .Force = true,
             .ConfirmCb = &Constants::Logout});
    };
}

} // namespace client
