#include <gtest/gtest.h>

#include "common/format.h"
#include "common/json_record.h"
#include "wire/lobby_packets.h"
#include "wire/match_packets.h"

using namespace wire;

namespace {

template <class T, class P>
std::string Hex(T type, const P& packet) {
    PacketWriter writer;
    writer.Put(type);
    packet.Serialize(writer);
    std::string out;
    for (std::byte b : writer.Data()) out += common::Format(out.empty() ? "{0:X2}" : " {0:X2}", int(b));
    return out;
}
Bytes FromHex(std::string_view hex) {
    Bytes out;
    for (size_t i = 0; i < hex.size(); i += 3)
        out.push_back(std::byte(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16)));
    return out;
}
template <class P>
P Read(const Bytes& bytes) {
    PacketReader reader(bytes);
    P packet;
    packet.Deserialize(reader);
    return packet;
}

TEST(Packets, AreEncodedInTheProtocolsFormat) {
    const std::pair<std::string, std::string> cases[] = {
        {Hex(MatchPacketType::JoinRoom, Match::JoinRoomReqPacket{}), "01"},
        {Hex(MatchPacketType::LeaveRoom, Match::LeaveRoomReqPacket{}), "02"},
        {Hex(MatchPacketType::StartGame, StartGameReqPacket{}), "04"},
        {Hex(MatchPacketType::RttTest, RttTestPacket{0x0102}), "FF 02 01 00 00 00 00 00 00"},
        {Hex(MatchPacketType::GameEvent, GameEventPacket{3, FromHex("0A 0B"), {-1, 258}}),
         "05 03 02 00 0A 0B 02 00 FF FF FF FF 02 01 00 00"},
        {Hex(MatchPacketType::SyncRoom, MatchRoomPacket{"abc", "", MatchRoomState::Playing, 1, 2, 3, "", {}}),
         "03 04 00 61 62 63 00 00 01 01 00 00 00 00 00 00 00 02 00 00 00 03 00 00 00 00 00 00 00 00 00"},
        {Hex(MatchPacketType::Settlement, SettlePlayerPacket{1, 2, 3, 4, 5, 6, {}, {{7, 8}}, 99}),
         "07 01 00 00 00 02 00 00 00 03 00 00 00 04 00 00 00 05 00 00 00 06 00 00 00 00 00 01 00 00 00 07 00 00 00 08 "
         "00 00 00"},
        {Hex(LobbyPacketType::OpJoinRoom, Lobby::JoinRoomReqPacket{42, "{}", 7}),
         "05 2A 00 00 00 03 00 7B 7D 07 00 00 00"},
        {Hex(LobbyPacketType::OpLeaveRoom, Lobby::LeaveRoomReqPacket{}), "06"},
        {Hex(LobbyPacketType::OpKickOut, KickOutReqPacket{1000}), "09 E8 03 00 00"},
    };
    for (const auto& [is, wanted] : cases) EXPECT_EQ(is, wanted);

    PacketWriter writer;
    BattlePlayerResult{}.Serialize(writer);
    EXPECT_EQ(writer.Data().size(), 20 * 4 + 2 + 1 + 14 * 4u); // ints, name, bool, weapons
    writer.Reset();
    MatchPlayerPacket{}.Serialize(writer);
    EXPECT_EQ(writer.Data().size(), 9 * 4 + 4 * 2 + 3u);
}

TEST(Packets, SurviveSerialization) {
    MatchRoomPacket room{"r", "q", MatchRoomState::Finished, -5, 6, 7, "1,2", {}};
    room.Players.push_back({1, "Ann", true, 2, 3, 4, "5", 6, 7, 8, 9, "10", "{}", 11, true, false});
    room.Players.push_back({12, "Bé", false, 0, 0, 0, "", 0, 0, 0, 0, "", "", 0, false, true});
    PacketWriter writer;
    room.Serialize(writer);
    EXPECT_EQ(common::ToJson(Read<MatchRoomPacket>(writer.Data())), common::ToJson(room));

    EXPECT_FALSE(Read<LobbyPlayerPacket>(FromHex("01 00 00 00 00 00 00 02 00 00 00 00 00 00 00 00 00 00")).IsConnected);
    EXPECT_EQ(ToText(Read<KickOutRetPacket>(FromHex("C8")).Code), "200");
    EXPECT_EQ(ToText(Read<Lobby::LeaveRoomRetPacket>(FromHex("01")).Code), "Success");
    EXPECT_EQ(Read<SettlePlayerPacket>(Bytes(30)).MasteryExp, 0);
}

TEST(Packets, TruncatedPacketsAreRefused) {
    EXPECT_THROW(Read<Match::KickOutPacket>({}), common::DataError);
    EXPECT_THROW(Read<GameEventPacket>(FromHex("01 05 00 00")), common::DataError);
    EXPECT_THROW(Read<GameEventPacket>(FromHex("01 00 00 FF FF 00 00")), common::DataError);
    Bytes players(2 + 2 + 1 + 8 + 4 + 4 + 2);
    for (std::byte b : FromHex("FF FF FF 7F")) players.push_back(b);
    EXPECT_THROW(Read<MatchRoomPacket>(players), common::DataError);
    players.back() = std::byte(0xFF); // below 0
    EXPECT_TRUE(Read<MatchRoomPacket>(players).Players.empty());
    PacketWriter writer;
    EXPECT_THROW(writer.Put(std::string(65535, 'x')), common::ArgumentError);
    EXPECT_THROW(writer.Put(std::vector<int32_t>(16384)), common::ArgumentError);
}

TEST(Packets, ReadWellInLogs) {
    EXPECT_EQ(ToText(MatchRoomPacket{"r", "q", MatchRoomState::Playing, 5, 6, 7, "w", {{}}}),
              "RoomId:r,Time:5,Status:PlayingMaxPlayerCount:7,BotWeights:w,Seed:6Players:[Id:0, NickName:, Art:False, "
              "Strength:0, HeroId:0, HeroLevel:0,Equipments:, HeroSkinId:0, DeathBoxSkinId:0, KillEffectId:0, "
              "PlaneSkinId:0, PropSkinIds:, CustomData:, TeamId:0, IsConnected:False, IsLeft:False]");
    EXPECT_EQ(common::ToJson(BattleResult{true, "r", 3, {}}), R"({"end":true,"roomId":"r","tick":3,"players":[]})");
    EXPECT_NE(ToText(BattlePlayerResult{}).find("NpcHarmVal：0,WeaponHarm:W1Val:0,"), std::string::npos);
    EXPECT_TRUE(BattleResult{}.IsNull());
}

} // namespace
