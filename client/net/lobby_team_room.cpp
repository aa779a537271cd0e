// The team room while the player is in it: room state, members and their shared data.
#include <algorithm>

#include "client/framework/game_data.h"
#include "client/framework/logger_manager.h"
#include "client/framework/time_utils.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_utils.h"
#include "client/net/net_host.h"
#include "common/log.h"

namespace client {

using namespace wire;

// --- Changing the room

void LobbyTeamUtils::UpdateRoom(bool recruit, int32_t state, int32_t reqStars, Callback callback,
                                const std::optional<std::string>& customData) {
    if (!IsHostByUserId(0)) return Invoke(callback, false, "You are not the host");
    const LobbyRoomPacket& room = RoomData();
    std::string data = customData.value_or(LatestCustomData());
    LobbyNetwork.OpUpdateRoom(state == -1 ? room.State : LobbyRoomState(state), recruit,
                              reqStars == -1 ? room.ReqStars : reqStars, data);
    m_sentCustomData = data;
    OnTempUpdateRoomCallback.push_back(std::move(callback));
}
void LobbyTeamUtils::UpdateRoomRecruitInfo(bool recruiting, int32_t reqStars, Callback callback) {
    UpdateRoom(recruiting, -1, reqStars, std::move(callback), {});
}
void LobbyTeamUtils::OnUpdateRoomOp(UpdateRoomRetCode code) {
    LoggerManager::UInfo(common::Format("OnUpdateInfoOp: {0}", code));
    bool ok = code == UpdateRoomRetCode::Success;
    if (!ok) {
        m_sentCustomData.reset();
        LoggerManager::UError(common::Format("Update room info failed: {0}", code));
    }
    Invoke(OnUpdateRoomCallback, ok, ToText(code));
    if (OnTempUpdateRoomCallback.empty()) return;
    const Callback asked = std::move(OnTempUpdateRoomCallback.front());
    OnTempUpdateRoomCallback.pop_front();
    Invoke(asked, ok, ToText(code));
}
void LobbyTeamUtils::UpdateRoomData(int32_t state, const std::optional<std::string>& customData) {
    if (InRoom()) UpdateRoomDataWithCallBack(state, customData, nullptr);
}
void LobbyTeamUtils::UpdateRoomDataWithCallBack(int32_t state, const std::optional<std::string>& customData,
                                                Callback callback) {
    if (!InRoom()) return Invoke(callback, false, NoRoom);
    Instance().UpdateRoom(Instance().RoomData().Recruiting, state, -1, std::move(callback), customData);
}

void LobbyTeamUtils::UpdatePlayer(int32_t state, int32_t heroId, int32_t skinId) {
    LobbyPlayerState wanted = state == -1 ? GetPlayerById(0).State : LobbyPlayerState(state);
    LobbyNetwork.OpUpdatePlayer(wanted, heroId == 0 ? GameData::AvatarId() : heroId,
                                skinId == 0 ? GameData::SkinId : skinId, PlayerCustomData());
}
void LobbyTeamUtils::QuickUpdateRoomMode() {
    GameModeData mode = MatchUtils::ModeData();
    if (mode.roomSize < 2) return common::SimLog::Error("Room size is invalid:" + std::to_string(mode.roomSize));
    MatchQueueData queue = MatchUtils::MatchQueueData();
    SetRoomCustomData(common::ToJson(SharedMode{queue.queueName, queue.isReward}), true);
}

void LobbyTeamUtils::SendMessage(const ChatContent& content, int32_t channel, int32_t receiverId) {
    ChatMsgChannel wanted = channel == -1 ? ChatMsgChannel::PublicRoom : ChatMsgChannel(channel);
    LobbyNetwork.OpChat(wanted, wanted == ChatMsgChannel::Private ? receiverId : 0, common::ToJson(content));
}

// --- The host's call to get ready

static constexpr const char* Called = "called"; // key in the room's custom data: the time of the last call
void LobbyTeamUtils::AskMembersToReady() { SetRoomCustomData(Called, TimeUtils::NowLongTimeStamp(), true); }
void LobbyTeamUtils::HandleCall(const LobbyRoomPacket& room) {
    const common::Value value = GetRoomCustomDataByKey(Called);
    const int64_t called = value.Is<int64_t>() ? value.As<int64_t>() : 0;
    const bool isNew = std::exchange(m_called, called) != called,
               isHere = std::exchange(m_calledIn, room.Id) == room.Id;
    if (isNew && isHere && !IsHostByUserId(0) && GetPlayerById(0).State == LobbyPlayerState::Waiting)
        Host().NotifyScripts("On_Lobby_Team_Called", {});
}

// --- Shared custom data

const std::string& LobbyTeamUtils::LatestCustomData() const {
    // Until the server confirms the data sent last, further changes are merged into those, not into the old room data.
    return m_sentCustomData ? *m_sentCustomData : RoomData().CustomData;
}
std::string LobbyTeamUtils::SetRoomCustomData(const std::string& keyValueJson, bool isSync) {
    if (!IsInRoom()) return {};
    std::string merged = TeamSharedData::Merge(LatestCustomData(), keyValueJson);
    if (isSync) UpdateRoom(RoomData().Recruiting, -1, -1, nullptr, merged);
    return merged;
}
std::string LobbyTeamUtils::SetRoomCustomData(const std::string& key, const common::Value& value, bool isSync) {
    std::string merged = TeamSharedData::Merge(LatestCustomData(), key, value);
    if (isSync) UpdateRoom(RoomData().Recruiting, -1, -1, nullptr, merged);
    return merged;
}
std::string LobbyTeamUtils::SetCustomData(const std::string& json, bool isSync) {
    return Instance().SetRoomCustomData(json, isSync);
}
common::Value LobbyTeamUtils::GetRoomCustomDataByKey(const std::string& key) const {
    return TeamSharedData::ReadMember(RoomData().CustomData, key);
}
TeamRoomCustomData LobbyTeamUtils::CustomData() const {
    return IsInRoom() ? TeamSharedData::Read<TeamRoomCustomData>(RoomData().CustomData) : TeamRoomCustomData();
}
std::string LobbyTeamUtils::PlayerCustomData() const {
    return common::ToJson(
        TeamPlayerCustomData{GameData::AvatarItemId, GameData::HeroLevel, GameData::MasteryLevel, {}});
}

LobbyPlayerPacket LobbyTeamUtils::GetPlayerById(int32_t userId) const {
    const auto& players = RoomData().Players;
    auto found = std::ranges::find(players, userId != 0 ? userId : GameData::UserId(), &LobbyPlayerPacket::Id);
    return found == players.end() ? LobbyPlayerPacket() : *found;
}
TeamPlayerCustomData LobbyTeamUtils::GetPlayerCustomData(int32_t userId) const {
    return TeamSharedData::Read<TeamPlayerCustomData>(GetPlayerById(userId).CustomData);
}
bool LobbyTeamUtils::IsHostByUserId(int32_t userId) const {
    return RoomData().HostId == (userId != 0 ? userId : GameData::UserId());
}

void LobbyTeamUtils::UpdateMatchPlayerCount(int32_t count) {
    if (!InRoom()) return Host().ShowMatchPlayerCount(count);
    if (RoomCustomData().playerCount != count) Instance().SetRoomCustomData("playerCount", count, true);
}

} // namespace client
