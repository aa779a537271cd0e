#include "client/screens/screen_hooks.h"

#include "client/framework/screen_host.h"
#include "client/framework/vorlan_tools.h"
#include "client/input/local_input.h"
#include "client/net/battle_result_data.h"
#include "client/net/net_host.h"
#include "client/screens/load_controller.h"
#include "client/screens/vorlan_constants.h"

namespace client {

void ConnectScreens() {
    NetHost& net = Host();
    net.InGame = [] { return VorlanConstants::InGame; };
    net.EnterRoom = [] { VorlanConstants::EnterRoom(); };
    net.EnterLocalRoom = [](int32_t players) { VorlanConstants::SetEnterLocalRoomCall(players); };
    net.ShowLoading = [] { LoadController::LoadGame(true); };
    net.ShowMatchPlayerCount = &LoadController::SetMatchPlayerCount;
    ScreenHost& screens = Screens();
    screens.HideLoading = [] { LoadController::LoadGame(false); };
    screens.ResetClient = [] { VorlanConstants::ResetClient(); };
    screens.ResetGame = [] { VorlanConstants::ResetGame(); };
    screens.LeaveGame = [] { VorlanConstants::InGame = false; };
    screens.HideLocalInput = [] { LocalInput::Hide(); };
    BattleResultData::GetFrameVerified = [] { return VorlanTools::GetFrameVerified(); };
}

} // namespace client
