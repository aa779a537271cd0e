#include "tests/server/rascal.h"

#include <algorithm>
#include <climits>

#include "sim/model/command_setup.h"
#include "sim/model/input.h"
#include "sim/model/runtime_player.h"
#include "wire/lobby_packets.h"

namespace tests {

using namespace lockstep;
using namespace wire;

Rascal::Rascal(server::GameServer& server, uint32_t seed) : InBattle(server), Elsewhere(server), m_random(seed) {
    m_factories.Add(std::make_unique<SimDebugCommand>());
    m_factories.Add(std::make_unique<GroupedCommand>(&m_factories));
    sim::CommandFactorySetup::AddCommandFactoriesUser(m_factories);
}

void Rascal::Act() {
    InBattle.Serve(), Elsewhere.Serve();
    if (InBattle.Peer == 0 || m_random() % 500 == 0) { // from another device, too
        InBattle.Connect(Stranger::Matches);
        InBattle.Send(MatchPacketType::JoinRoom, Match::JoinRoomReqPacket());
        InBattle.Join();
    }
    if (Elsewhere.Peer == 0) Elsewhere.Connect(Stranger::Teams);
    for (int i = 0; i < 10; ++i) SpeakInBattle();
    SpeakInTeams();
    if (m_random() % 4 == 0) AskServer();
}

int32_t Rascal::Number() {
    const int32_t near[] = {0, 1, -1, InBattle.Tick, InBattle.Tick + int32_t(m_random() % 200), INT32_MAX, INT32_MIN};
    return near[m_random() % std::size(near)];
}

wire::Bytes Rascal::Some(size_t most) {
    wire::Bytes bytes(m_random() % (most + 1));
    for (std::byte& each : bytes) each = std::byte(m_random());
    return bytes;
}

wire::Bytes Rascal::Command() {
    const auto command = m_factories[1 + int(m_random() % uint32_t(m_factories.Count()))].Create();
    CommandBase* const list[] = {command.get()};
    wire::Bytes bytes = m_factories.Encode(list);
    constexpr size_t Head = 4; // its number
    for (uint32_t i = m_random() % 4; i > 0 && bytes.size() > Head; --i)
        bytes[Head + m_random() % (bytes.size() - Head)] = std::byte(m_random());
    return bytes;
}

template <class M>
void Rascal::Say(M message) {
    wire::Bytes bytes;
    try {
        bytes = EncodeMessage(message);
    } catch (const common::Error&) { // it can't even be written
        bytes = Some(200);
    }
    if (m_random() % 4 == 0 && bytes.size() > 4) { // damaged where the hash doesn't tell
        bytes.resize(bytes.size() - 4);
        if (!bytes.empty()) bytes[m_random() % bytes.size()] ^= std::byte(1 << m_random() % 8);
        bytes = SealMessage(bytes);
    }
    InBattle.Send(MatchPacketType::GameEvent, GameEventPacket{uint8_t(M::Code), bytes, {}}, bytes.size() > 1300);
}

void Rascal::SpeakInBattle() {
    const int32_t tick = InBattle.Tick;
    switch (m_random() % 8) {
    case 0:
        return Say(JoinMessage{SessionProtocolVersion, uint8_t(m_random() % 3), uint8_t(m_random()), Number(),
                               SessionSetup{22, 30, 30, Some(30)}});
    case 1:
        return InBattle.Join(std::clamp(Number(), 0, tick));
    case 2:
        return Say(ChecksumMessage{tick / 30 * 30, m_random()});
    case 3:
        return Say(SnapshotMessage{InBattle.Wanted.empty() ? 1 : InBattle.Wanted.back().Transfer,
                                   int32_t(m_random() % 3000), int32_t(m_random() % 2 * 960), Some(960)});
    case 4: {
        BattleResult result{m_random() % 2 == 0, InBattle.Room.RoomId, tick - int32_t(m_random() % 60), {}};
        for (const MatchPlayerPacket& player : InBattle.Room.Players) {
            BattlePlayerResult& told = result.Players.emplace_back();
            told.Id = player.Id, told.TeamId = player.TeamId, told.KillNum = Number(), told.SelfRank = 21;
        }
        return InBattle.Send(MatchPacketType::SyncResult, result);
    }
    case 5:
        return InBattle.SendBytes(Some(300), m_random() % 2 == 0);
    default:
        InputMessage message{uint8_t(m_random() % 3), std::clamp(Number(), 0, tick), tick, tick + 1, {}};
        PlayerTickInput input{TickInputFlags(m_random() % 16), Some(60), Some(m_random() % 20 ? 60 : 8000)};
        if (m_random() % 2 == 0) input = {TickInputFlags::Command, sim::Input().ToByteArray(), Command()};
        const auto players = int32_t(InBattle.Room.Players.size());
        if (m_random() % 50 == 0) input = {{}, {}, sim::RuntimePlayer::ToByteArray({InBattle.Id, 0, 1, players})};
        const uint8_t slot = m_random() % 8 ? uint8_t(InBattle.Slot) : uint8_t(m_random() % 22); // another's
        message.Players.push_back({slot, {m_random() % 5 + 1, input}});
        return Say(message);
    }
}

void Rascal::SpeakInTeams() {
    const std::string custom = Text();
    const auto state = m_random() % 4;
    switch (m_random() % 7) {
    case 0:
        return Elsewhere.Send(LobbyPacketType::OpCreateRoom,
                              CreateRoomReqPacket{"Room", "battle_royale_team", Number(), true, 0, custom, 1});
    case 1:
        return Elsewhere.Send(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{Number(), custom, 1});
    case 2:
        return Elsewhere.Send(LobbyPacketType::OpUpdateRoom,
                              UpdateRoomReqPacket{LobbyRoomState(state), true, Number(), custom});
    case 3:
        return Elsewhere.Send(LobbyPacketType::OpUpdatePlayer,
                              UpdatePlayerReqPacket{LobbyPlayerState(state), Number(), Number(), custom});
    case 4:
        return Elsewhere.Send(LobbyPacketType::OpChat, ChatReqPacket{ChatMsgChannel(state), Number(), custom});
    case 5:
        return Elsewhere.Send(LobbyPacketType::OpKickOut, KickOutReqPacket{Number()});
    default:
        return Elsewhere.SendBytes(Some(100));
    }
}

std::string Rascal::Text() {
    const std::string texts[] = {"{}", "", "no data", R"({"ip":"1.2.3.4","port":5})", std::string(3000, '[')};
    return texts[m_random() % std::size(texts)];
}

// Over HTTP, in the name of his second account: also for a battle of his own.
void Rascal::AskServer() {
    static constexpr const char* Paths[] = {
        "/auth/name",
        "/auth/password",
        "/analytics",
        "/lobby/chat/users",
        "/lobby/friend/state",
        "/lobby/user/state",
        "/match/ticket/create",
        "/match/ticket/0/delete",
        "/recruit/list/filter",
        "/room/get",
        "/v1/client/account/refresh",
        "/v1/client/battle/settlement/game-completion",
        "/v1/client/challenge/collection/999999999",
        "/v1/client/chest/open",
        "/v1/client/equipment/improve",
        "/v1/client/friend/accept",
        "/v1/client/friend/remove",
        "/v1/client/hero/upgrade",
        "/v1/client/lobby/profile",
        "/v1/client/personal/outline/find_all",
        "/v1/client/season/level",
        "/v1/client/squad/found",
        "/v1/client/squad/join",
        "/v1/client/store/buy",
    };
    static constexpr const char* Names[] = {"userId",  "userIds",  "name",         "userName", "username", "password",
                                            "isLogin", "avatarId", "refreshToken", "id",       "level",    "chestId",
                                            "kind",    "icon",     "skinId",       "roomId",   "guideStep"};
    if (m_random() % 4 == 0) { // his sticks and buttons in two battles at the same time
        const std::string queue = m_random() % 2 ? "fruit_team" : "battle_royale_single";
        Elsewhere.Search(int(m_random() % 3), queue);
        return;
    }
    std::string body = "{";
    const size_t first = m_random();
    for (size_t i = 0; i < 6; ++i) {
        const std::string number = std::to_string(Number());
        const std::string values[] = {number, "[" + number + "," + number + "]", "\"Ann\"", "\"\\u0000\"", "null"};
        body += (i ? ",\"" : "\"") + std::string(Names[(first + i) % std::size(Names)]) +
                "\":" + values[m_random() % std::size(values)];
    }
    Elsewhere.Post(Paths[m_random() % std::size(Paths)], m_random() % 8 ? body + "}" : Text());
}

} // namespace tests
