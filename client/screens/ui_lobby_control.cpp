#include "client/screens/ui_lobby_control.h"

#include <algorithm>

#include "client/effects/graphics_controller.h"
#include "client/framework/game_data.h"
#include "client/framework/game_setting.h"
#include "client/framework/lua_manager.h"
#include "client/framework/time_utils.h"
#include "client/net/battle_log_data.h"
#include "client/net/http_manager.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_utils.h"
#include "client/net/voice_chat.h"
#include "client/screens/constants.h"
#include "client/screens/load_controller.h"
#include "client/screens/ui_match_join_lobby.h"
#include "client/screens/ui_set.h"
#include "client/widgets/fly_controller.h"
#include "client/widgets/ui_click_spawner.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_message_controller.h"
#include "common/log.h"
#include "engine/audio/audio.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"

namespace client {

using namespace wire;

namespace SimLog = common::SimLog;

static const engine::NamedSound Matched("Matched");

COMPONENT(UILobbyControl, engine::Component, OnClickPlayBtn, OnClickMoreBtn, OnClickJoinTeamBtn, OnClickTestChestOpen,
          OnClickTestChestOpen2, OnClickTestEnterResult, OnClickTestBtn, OnClickTestBtn2)

void UILobbyControl::OnAwake() {
    Instance = this;
    GameEvent::RegEvent("LobbyControl_On_Play_Click", this, [this](const GameEvent::Args&) { OnClickPlayBtn(); });
    GameEvent::RegEvent("OnMatchFound", this, [this](const GameEvent::Args&) {
        Matched.Play();
        OnMatchFound();
    });
    GameEvent::RegEvent("OnMatchTimeout", this, [this](const GameEvent::Args& args) { OnMatchTimeout(args); });
    GameEvent::RegEvent("Match_Forgotten", this, [this](const GameEvent::Args&) { CheckOldRoom(false, false); });
    GameEvent::RegEvent("Match_Silence", this, [](const GameEvent::Args& args) {
        if (args.at(0).As<bool>()) UIDialogController::Instance().ShowTip("Match_Silence", 0);
    });
    Constants::InitLobby();
    FlyController::InitBase();
}
void UILobbyControl::OnStart() { GraphicsController::Instance().EnablePostProcessing = true; }
void UILobbyControl::OnEnable() {
    GameData::BattleOpenPoisonTip = false;
    // Tells the team that the player is back. This has to come before rejoining a battle, or the team would see the
    // player in the lobby during the battle.
    if (LobbyTeamUtils::InRoom()) LobbyTeamUtils::Instance().UpdatePlayer(int32_t(LobbyPlayerState::Waiting), 0, 0);
    OnMatchTimeout({common::Value(true)}); // cancels a pending match request, and looks for a room to rejoin
    UIClickSpawner::SetOpenClick(true);
}
void UILobbyControl::OnDestroy() {
    if (Instance == this) Instance = nullptr;
    GameEvent::UnRegAllEvent(this);
}

// --- Play

void UILobbyControl::OnClickPlayBtn() {
    if (!MatchFlow::IsFree()) return;
    MatchUtils::LeavesSilentRoom = false; // Play also rejoins a room whose server was silent
    BattleLogData::UpdateStartJoinMatchLogTime(false);
    CheckOldRoom(false, true);
}

engine::ComponentTask<> UILobbyControl::CheckOldRoom(bool withoutMatch, bool isLoading) {
    struct Waiting { // shows the loading indicator
        Waiting() { Count(1); }
        ~Waiting() { Count(-1); }
        static void Count(int32_t more) {
            HttpManager& http = HttpManager::Instance();
            http.SetRequestCount(http.RequestCount() + more);
        }
    };
    constexpr int64_t Timeout = 5000; // ms until Play reports that the server can't be reached
    const int number = ++m_check;
    std::optional<Waiting> waiting;
    if (isLoading) waiting.emplace();
    if (!MatchFlow::HasConnection()) MatchFlow::SetStep(withoutMatch ? MatchStep::Arriving : MatchStep::Asking);
    // A connection that is being closed can't be reused, and no match may start beside it.
    co_await MatchUtils::ConnectionEnd();
    if (number != m_check) co_return;
    if (MatchFlow::IsFree()) MatchFlow::SetStep(withoutMatch ? MatchStep::Arriving : MatchStep::Asking);
    const int64_t begun = TimeUtils::PassedTime();
    RoomCheck check;
    for (int32_t timeout = withoutMatch ? 3000 : 10'000; !check.IsAnswered;
         timeout = std::min(timeout * 2, HttpUtils::Timeout)) {
        try {
            check = co_await MatchUtils::AskForRoom(timeout);
        } catch (const common::Error& error) { // no server is known
            SimLog::Info("{0}", error.what());
            check.IsAnswered = true;
        }
        if (number != m_check) co_return;
        if (check.IsAnswered) break;
        if (!withoutMatch && TimeUtils::PassedTime() - begun > Timeout) {
            withoutMatch = true; // from now on it only looks for a battle to rejoin
            waiting.reset();
            MatchFlow::SetStep(MatchStep::Arriving);
            UIDialogController::Instance().ShowTip(MatchService::Unreachable, 0);
            GameEvent::DispatchEvent("MatchLobby-Type", {common::Value("0")});
        }
        co_await common::Delay(1000);
        if (number != m_check) co_return;
    }
    waiting.reset();
    const bool isLeft = MatchUtils::HasLeftRoom || (withoutMatch && MatchUtils::LeavesSilentRoom);
    if (check.Room && !isLeft) {
        BattleMatchData::Ip = check.Room->ServerIp;
        BattleMatchData::Port = check.Room->ServerPort;
        OnMatchFound();
        co_return;
    }
    MatchUtils::UpdateSuccessMatchTime(true);
    if (!withoutMatch && !check.IsSignedOut) {
        PreStartMatch();
        co_return;
    }
    // Otherwise the team's search has started in the meantime.
    if (MatchFlow::Step() == (withoutMatch ? MatchStep::Arriving : MatchStep::Asking))
        MatchFlow::SetStep(MatchStep::Idle);
    if (!withoutMatch)
        GameEvent::DispatchEvent("MatchLobby-Type", {common::Value("0")}); // the player is asked to sign in again
}

void UILobbyControl::PreStartMatch() {
    if (!LobbyTeamUtils::InRoom()) return StartMatch(false);
    LobbyTeamUtils::UpdateRoomDataWithCallBack(
        int32_t(LobbyRoomState::Matching), std::nullopt, [](bool success, const std::string& message) {
            const bool isAlone = message == LobbyTeamUtils::NoRoom; // the player has just left the room
            if (success || isAlone) {
                if (Instance) Instance->StartMatch(success);
                return;
            }
            UIMessageController::Instance().LuaShowMessageBox(message, false, {}, "", "");
            if (message == ToText(UpdateRoomRetCode::NotAllPlayerReady)) LobbyTeamUtils::Instance().AskMembersToReady();
            if (MatchFlow::Step() == MatchStep::Asking) MatchFlow::SetStep(MatchStep::Idle);
            GameEvent::DispatchEvent("MatchLobby-Type", {common::Value("0")});
        });
}

void UILobbyControl::StartMatch(bool isInRoom) {
    try {
        Search(isInRoom);
    } catch (const common::Error& error) { // otherwise the player would wait for a search that never started
        SimLog::Error("{0}", error.what());
        OnMatchTimeout();
    }
}

void UILobbyControl::Search(bool isInRoom) {
    BattleLogData::SenMatchStart();
    std::string queue = MatchUtils::MatchQueueData().queueName;
    std::vector<MatchPlayer> players{{GameData::UserId(), std::nullopt}};
    if (isInRoom) {
        queue = LobbyTeamUtils::RoomCustomData().matchQueueKey.value_or("");
        players = TeamPlayersToMatchPlayers(LobbyTeamUtils::Instance().RoomData().Players);
    }
    GameEvent::DispatchEvent("MatchLobby-Type", {common::Value("1")});
    MatchUtils::SetQueueName(queue);
    MatchUtils::SetPlayers(std::move(players));
    MatchUtils::UpdateStartMatchTime(0);
    MatchUtils::Match([isInRoom](bool success, const std::string& message) {
        if (!Instance) return; // the lobby has closed in the meantime
        if (!success) {
            SimLog::Info("{0}", message);
            for (const char* known :
                 {MatchService::Unreachable, wire::GameOutdated, wire::ServerOutdated, wire::ServerFull})
                if (message == known) return Instance->OnMatchTimeout({common::Value(message)});
            return Instance->OnMatchTimeout();
        }
        SimLog::Info("匹配请求成功等待加入房间");
        if (isInRoom)
            Instance->ShareMatch(LobbyRoomState::Matching, MatchManager::Instance().TicketId(),
                                 LobbyTeamUtils::Instance().RoomData().HostId, MatchUtils::StartMatchTime);
        else
            LuaManager::Instance().DispatchLuaEvent("Lobby_Set_Is_Matching", true);
    });
}

std::vector<MatchPlayer> UILobbyControl::TeamPlayersToMatchPlayers(const std::vector<LobbyPlayerPacket>& players) {
    constexpr size_t MaxBytes = 256; // bytes; with longer data of one member the server would refuse the whole ticket
    std::vector<MatchPlayer> result;
    for (const LobbyPlayerPacket& player : players) {
        std::string data = common::ToJson(LobbyTeamUtils::Instance().GetPlayerCustomData(player.Id).battleData);
        if (data.size() > MaxBytes) data.clear();
        result.push_back({.Id = player.Id, .CustomData = std::move(data)});
    }
    return result;
}

// Shares the state of the search with the team. Only the host's changes are sent.
void UILobbyControl::ShareMatch(LobbyRoomState state, const std::string& ticket, int32_t sender, int64_t startTime) {
    const SharedSearch search{startTime, ticket, sender, 0};
    LobbyTeamUtils::UpdateRoomData(int32_t(state), LobbyTeamUtils::SetCustomData(common::ToJson(search), false));
}

void UILobbyControl::OnMatchFound() {
    if (BattleData::IsLocal) return; // the player has started an offline battle, and can rejoin the match afterwards
    BattleLogData::SenMatchSuccess();
    SimLog::Info("匹配请求成功等待加入房间");
    if (MatchUtils::InGaming) SimLog::Info("已经在房间中");
    const std::string ip = BattleMatchData::Ip;
    const int32_t port = BattleMatchData::Port;
    MatchUtils::UpdateSuccessMatchTime(false);
    UISet::Hide(); // open settings would cover the battle
    UIMatchJoinLobby::Hide();
    LoadController::LoadGame(true);
    const int64_t startTime = MatchUtils::StartMatchTime;
    if (!MatchUtils::Connect(ip, port)) return OnMatchTimeout(); // there is no address
    if (!LobbyTeamUtils::InRoom()) return;
    LobbyTeamUtils::SetCustomData(common::ToJson(SharedAddress{ip, port}), true);
    ShareMatch(LobbyRoomState::Playing, "", 0, startTime);
    LobbyTeamUtils::Instance().UpdatePlayer(int32_t(LobbyPlayerState::Playing), 0, 0);
}

void UILobbyControl::OnMatchTimeout(const GameEvent::Args& args) {
    const bool isSilent = !args.empty() && args[0].Is<bool>() && args[0].As<bool>();
    const std::string why =
        !args.empty() && args[0].Is<std::string>() ? args[0].As<std::string>() : "Timed out, retrying!";
    MatchUtils::ResetMatchTime();
    LoadController::LoadGame(false);
    if (LobbyTeamUtils::InRoom()) ShareMatch(LobbyRoomState::Waiting, "", 0, 0);
    LuaManager::Instance().DispatchLuaEvent("Lobby_Set_Is_Matching", false);
    if (!isSilent) UIDialogController::Instance().ShowTip(why, 0);
    GameEvent::DispatchEvent("MatchLobby-Type", {common::Value("0")});
    CheckOldRoom(true, false);
}

// --- Other parts of the lobby

void UILobbyControl::OnClickMoreBtn() { UISet::Show(); }
void UILobbyControl::OnClickJoinTeamBtn() { UIMatchJoinLobby::Show(); }

void UILobbyControl::OnFrame() {
    CheckLobbyVoice();
    ShowTests();
}

void UILobbyControl::CheckLobbyVoice() {
    constexpr float Interval = 5;
    if (!GameSetting::UsingVoice) return;
    if (m_checkVoiceTime > 0) m_checkVoiceTime -= engine::Time::Delta();
    const bool hasLeft = !LobbyTeamUtils::InRoom() && VoiceChatUtil::IsMicOpen(); // the former team still listens
    if (m_checkVoiceTime > 0 && !hasLeft) return;
    m_checkVoiceTime = Interval;
    const std::string team = VoiceChatUtil::LobbyTeamName();
    if (team.empty()) return VoiceChatUtil::LeaveTeam("", {});
    VoiceChatUtil::SwitchTeam(team, {});
}

} // namespace client
