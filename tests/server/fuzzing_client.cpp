#include "tests/server/fuzzing_client.h"

#include <algorithm>
#include <climits>

#include "sim/model/command_setup.h"
#include "sim/model/input.h"
#include "sim/model/runtime_player.h"
#include "wire/lobby_packets.h"

namespace tests {

using namespace lockstep;
using namespace wire;

FuzzingClient::FuzzingClient(server::GameServer& server, uint32_t seed)
    : InBattle(server), InLobby(server), m_random(seed) {
    m_factories.Add(std::make_unique<SimDebugCommand>());
    m_factories.Add(std::make_unique<GroupedCommand>(&m_factories));
    sim::CommandFactorySetup::AddCommandFactoriesUser(m_factories);
}

void FuzzingClient::Step() {
    InBattle.Serve();
    InLobby.Serve();
    if (InBattle.Peer == 0 || m_random() % 500 == 0) { // sometimes as from another device
        InBattle.Connect(RawClient::Matches);
        InBattle.Send(MatchPacketType::JoinRoom, Match::JoinRoomReqPacket());
        InBattle.Join();
    }
    if (InLobby.Peer == 0) InLobby.Connect(RawClient::Teams);
    for (int i = 0; i < 10; ++i) SendToBattle();
    SendToLobby();
    if (m_random() % 4 == 0) CallApi();
}

int32_t FuzzingClient::RandomNumber() {
    const int32_t near[] = {0, 1, -1, InBattle.Tick, InBattle.Tick + int32_t(m_random() % 200), INT32_MAX, INT32_MIN};
    return near[m_random() % std::size(near)];
}

wire::Bytes FuzzingClient::RandomBytes(size_t maxSize) {
    wire::Bytes bytes(m_random() % (maxSize + 1));
    for (std::byte& each : bytes) each = std::byte(m_random());
    return bytes;
}

wire::Bytes FuzzingClient::RandomCommand() {
    const auto command = m_factories[1 + int(m_random() % uint32_t(m_factories.Count()))].Create();
    CommandBase* const list[] = {command.get()};
    wire::Bytes bytes = m_factories.Encode(list);
    constexpr size_t Head = 4; // bytes of the command's id
    for (uint32_t i = m_random() % 4; i > 0 && bytes.size() > Head; --i)
        bytes[Head + m_random() % (bytes.size() - Head)] = std::byte(m_random());
    return bytes;
}

template <class M>
void FuzzingClient::SendDamaged(M message) {
    wire::Bytes bytes;
    try {
        bytes = EncodeMessage(message);
    } catch (const common::Error&) { // the message can't be encoded
        bytes = RandomBytes(200);
    }
    if (m_random() % 4 == 0 && bytes.size() > 4) { // damaged, with a matching hash
        bytes.resize(bytes.size() - 4);
        if (!bytes.empty()) bytes[m_random() % bytes.size()] ^= std::byte(1 << m_random() % 8);
        bytes = SealMessage(bytes);
    }
    InBattle.Send(MatchPacketType::GameEvent, GameEventPacket{uint8_t(M::Code), bytes, {}}, bytes.size() > 1300);
}

void FuzzingClient::SendToBattle() {
    const int32_t tick = InBattle.Tick;
    switch (m_random() % 8) {
    case 0:
        return SendDamaged(JoinMessage{SessionProtocolVersion, uint8_t(m_random() % 3), uint8_t(m_random()),
                                       RandomNumber(), SessionSetup{22, 30, 30, RandomBytes(30)}});
    case 1:
        return InBattle.Join(std::clamp(RandomNumber(), 0, tick));
    case 2:
        return SendDamaged(ChecksumMessage{tick / 30 * 30, m_random()});
    case 3:
        return SendDamaged(
            SnapshotMessage{int32_t(m_random() % 3000), int32_t(m_random() % 2 * 960), RandomBytes(960)});
    case 4: {
        BattleResult result{m_random() % 2 == 0, InBattle.Room.RoomId, tick - int32_t(m_random() % 60), {}};
        for (const MatchPlayerPacket& player : InBattle.Room.Players) {
            BattlePlayerResult& entry = result.Players.emplace_back();
            entry.Id = player.Id;
            entry.TeamId = player.TeamId;
            entry.KillNum = RandomNumber();
            entry.SelfRank = 21;
        }
        return InBattle.Send(MatchPacketType::SyncResult, result);
    }
    case 5:
        return InBattle.SendBytes(RandomBytes(300), m_random() % 2 == 0);
    default:
        InputMessage message{uint8_t(m_random() % 3), std::clamp(RandomNumber(), 0, tick), tick, tick + 1, {}};
        PlayerTickInput input{TickInputFlags(m_random() % 16), RandomBytes(60),
                              RandomBytes(m_random() % 20 ? 60 : 8000)};
        if (m_random() % 2 == 0) input = {TickInputFlags::Command, sim::Input().ToByteArray(), RandomCommand()};
        const auto players = int32_t(InBattle.Room.Players.size());
        if (m_random() % 50 == 0) input = {{}, {}, sim::RuntimePlayer::ToByteArray({InBattle.Id, 0, 1, players})};
        // Sometimes another player's slot.
        const uint8_t slot = m_random() % 8 ? uint8_t(InBattle.Slot) : uint8_t(m_random() % 22);
        message.Players.push_back({slot, {m_random() % 5 + 1, input}});
        return SendDamaged(message);
    }
}

void FuzzingClient::SendToLobby() {
    const std::string custom = RandomText();
    const auto state = m_random() % 4;
    switch (m_random() % 7) {
    case 0:
        return InLobby.Send(LobbyPacketType::OpCreateRoom,
                            CreateRoomReqPacket{"Room", "battle_royale_team", RandomNumber(), true, 0, custom, 1});
    case 1:
        return InLobby.Send(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{RandomNumber(), custom, 1});
    case 2:
        return InLobby.Send(LobbyPacketType::OpUpdateRoom,
                            UpdateRoomReqPacket{LobbyRoomState(state), true, RandomNumber(), custom});
    case 3:
        return InLobby.Send(LobbyPacketType::OpUpdatePlayer,
                            UpdatePlayerReqPacket{LobbyPlayerState(state), RandomNumber(), RandomNumber(), custom});
    case 4:
        return InLobby.Send(LobbyPacketType::OpChat, ChatReqPacket{ChatMsgChannel(state), RandomNumber(), custom});
    case 5:
        return InLobby.Send(LobbyPacketType::OpKickOut, KickOutReqPacket{RandomNumber()});
    default:
        return InLobby.SendBytes(RandomBytes(100));
    }
}

std::string FuzzingClient::RandomText() {
    const std::string texts[] = {"{}", "", "no data", R"({"ip":"1.2.3.4","port":5})", std::string(3000, '[')};
    return texts[m_random() % std::size(texts)];
}

// An HTTP request of the second account, sometimes for a battle of its own.
void FuzzingClient::CallApi() {
    static constexpr const char* Paths[] = {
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
    if (m_random() % 4 == 0) { // one client in two battles at the same time
        const std::string queue = m_random() % 2 ? "fruit_team" : "battle_royale_single";
        InLobby.Search(int(m_random() % 3), queue);
        return;
    }
    std::string body = "{";
    const size_t first = m_random();
    for (size_t i = 0; i < 6; ++i) {
        const std::string number = std::to_string(RandomNumber());
        const std::string values[] = {number, "[" + number + "," + number + "]", "\"Ann\"", "\"\\u0000\"", "null"};
        body += (i ? ",\"" : "\"") + std::string(Names[(first + i) % std::size(Names)]) +
                "\":" + values[m_random() % std::size(values)];
    }
    InLobby.Post(Paths[m_random() % std::size(Paths)], m_random() % 8 ? body + "}" : RandomText());
}

} // namespace tests
