// Script bindings of the screens, and of the battles that scripts start.
#include "client/bridge/stored_players.h"
#include "client/bridge/world_camera.h"
#include "client/framework/logger_manager.h"
#include "client/net/battle_newbie_data.h"
#include "client/screens/guide_views.h"
#include "client/screens/player_settings.h"
#include "client/screens/result_control.h"
#include "client/screens/ui_lobby_control.h"
#include "client/screens/ui_set.h"
#include "client/widgets/press_by_key.h"
#include "engine/reflect/vectors.h"
#include "engine/script/bind.h"

namespace client {

static UILobbyControl* LiveLobby() { return UILobbyControl::Instance.Get(); }
SCRIPT_TYPE(UILobbyControl).Property("Instance", &LiveLobby);

// UISet also has the settings: UISet.MusicVolume = 0.5
static void UpdateMic(bool change) { PlayerSettings::SetOpenMic(PlayerSettings::OpenMic() != change); }
static void UpdateEar(bool change) { PlayerSettings::SetOpenEar(PlayerSettings::OpenEar() != change); }
static bool OpenTest() { return LoggerManager::OpenTest; }
#define SETTING(name) Property(#name, &PlayerSettings::name, &PlayerSettings::Set##name)
SCRIPT_TYPE(UISet)
    .Functions(SCRIPT_MEMBERS(UISet, Show, Hide))
    .Function("InitData", &PlayerSettings::InitData)
    .Function("UpdateMic", &UpdateMic)
    .Function("UpdateEar", &UpdateEar)
    .Property("OpenTest", &OpenTest, &PlayerSettings::SetOpenTest)
    .SETTING(OpenBot)
    .SETTING(VisualsType)
    .SETTING(MicVolume)
    .SETTING(EarVolume)
    .SETTING(SoundVolume)
    .SETTING(MusicVolume)
    .SETTING(OpenMic)
    .SETTING(OpenEar)
    .SETTING(OpenSound)
    .SETTING(OpenMusic)
    .SETTING(OnJoinOpenMic)
    .SETTING(OnJoinOpenEar)
    .SETTING(OpenHandled)
    .SETTING(Is30Frame)
    .SETTING(BlockFriend)
    .SETTING(BlockTeam);
#undef SETTING

using engine::Object;
static bool IsObjectReached(Object& control) { return IsReached(control); }
SCRIPT_TYPE(Object).Function("IsReached", &IsObjectReached);
SCRIPT_NAMESPACE(RoomData)
    .Function("CheckInMainCamera", &CheckInMainCamera)
    .Function("CheckInMainCamera2", &CheckInMainCamera2);
SCRIPT_TYPE(UIGuideShowView).Functions(SCRIPT_MEMBERS(UIGuideShowView, CheckAllShow));
SCRIPT_TYPE(UIGuideHideView).Functions(SCRIPT_MEMBERS(UIGuideHideView, CheckAllHide));
SCRIPT_TYPE(UIResultControl).Functions(SCRIPT_MEMBERS(UIResultControl, SetGuide));

SCRIPT_RECORD(LobbyOptions); // the options with which the scene "Lobby" was loaded
// options: how the lobby opens after the battle; nil: on its main page.
static void JoinNewbieRoom(const std::string& map, int32_t hero, int32_t skin, int32_t level, int32_t teamSize,
                           int32_t robots, const std::vector<StoredRobot>& robotPools, common::Value options) {
    std::vector<LocalRobotData> pools;
    for (const StoredRobot& each : robotPools) pools.push_back(ToRobot(each));
    BattleNewbieData::JoinNewbieRoom(map, hero, skin, level, teamSize, robots, pools, options);
}
SCRIPT_NAMESPACE(BattleNewbieData).Function("JoinNewbieRoom", &JoinNewbieRoom);
SCRIPT_NAMESPACE(BattleTrainData).Functions(SCRIPT_MEMBERS(BattleTrainData, JoinTrainRoom));
SCRIPT_NAMESPACE(BattleChallengeData).Functions(SCRIPT_MEMBERS(BattleChallengeData, JoinChallengeRoom));

} // namespace client
