#pragma once
#include "common/enum_names.h"
#include "wire/packet.h"

// Packets between client and match room: joining, the battle's session, results and rewards.
namespace wire {

enum class MatchPacketType : uint8_t {
    KickOut = 0,
    JoinRoom = 1,
    LeaveRoom = 2,
    SyncRoom = 3,
    StartGame = 4,
    GameEvent = 5,
    SyncResult = 6,
    Settlement = 7,
    RttTest = 255,
};
ENUM_NAMES(MatchPacketType, KickOut, JoinRoom, LeaveRoom, SyncRoom, StartGame, GameEvent, SyncResult, Settlement,
           RttTest)

enum class StartGameRetCode : uint8_t { Success, RoomNotFound };
ENUM_NAMES(StartGameRetCode, Success, RoomNotFound)
enum class MatchRoomState : uint8_t { Matching, Playing, Finished, Destroying, Destroyed };
ENUM_NAMES(MatchRoomState, Matching, Playing, Finished, Destroying, Destroyed)

// In a namespace, as the team rooms have packets and codes of the same names.
namespace Match {
enum class KickOutReason : uint8_t { Duplicated = 1 }; // the account has a newer connection
ENUM_NAMES(KickOutReason, Duplicated)
enum class JoinRoomRetCode : uint8_t { Success, PlayerNotFound, RoomNotFound };
ENUM_NAMES(JoinRoomRetCode, Success, PlayerNotFound, RoomNotFound)
enum class LeaveRoomRetCode : uint8_t { Success, RoomNotFound, SyncDataNotFound, PlayerNotDead };
ENUM_NAMES(LeaveRoomRetCode, Success, RoomNotFound, SyncDataNotFound, PlayerNotDead)

struct KickOutPacket {
    KickOutReason Reason{};
    PACKET(KickOutPacket, Reason)
};
struct JoinRoomReqPacket {
    PACKET(JoinRoomReqPacket)
};
struct JoinRoomRetPacket {
    JoinRoomRetCode Code{};
    PACKET(JoinRoomRetPacket, Code)
};
struct LeaveRoomReqPacket {
    PACKET(LeaveRoomReqPacket)
};
struct LeaveRoomRetPacket {
    LeaveRoomRetCode Code{};
    PACKET(LeaveRoomRetPacket, Code)
};
} // namespace Match

struct StartGameReqPacket {
    PACKET(StartGameReqPacket)
};
struct StartGameRetPacket {
    StartGameRetCode Code{};
    PACKET(StartGameRetPacket, Code)
};
struct RttTestPacket {
    int64_t Ticks = 0; // the sender's clock: units of 100 ns since the year 1
    PACKET(RttTestPacket, Ticks)
};

// A message of the lockstep session (lockstep/session/protocol.h).
struct GameEventPacket {
    uint8_t EventCode = 0; // lockstep::SessionMessage
    Bytes Data;
    std::vector<int32_t> Targets; // unused: the relay chooses the receivers
    PACKET(GameEventPacket, EventCode, Data, Targets)
};

struct MatchPlayerPacket {
    int32_t Id = 0;
    std::string NickName;
    bool Art = false; // a bot
    int32_t Strength = 0;
    int32_t HeroId = 0;
    int32_t HeroLevel = 0;
    std::string Equipments;
    int32_t HeroSkinId = 0;
    int32_t DeathBoxSkinId = 0;
    int32_t KillEffectId = 0;
    int32_t PlaneSkinId = 0;
    std::string PropSkinIds;
    std::string CustomData;
    int32_t TeamId = 0;
    bool IsConnected = false;
    bool IsLeft = false;
    PACKET(MatchPlayerPacket, Id, NickName, Art, Strength, HeroId, HeroLevel, Equipments, HeroSkinId, DeathBoxSkinId,
           KillEffectId, PlaneSkinId, PropSkinIds, CustomData, TeamId, IsConnected, IsLeft)
};
struct MatchRoomPacket {
    std::string RoomId;
    std::string QueueName;
    MatchRoomState State{};
    int64_t Time = 0; // ms since 1970; increases with each change of the players
    int32_t Seed = 0;
    int32_t MaxPlayers = 0;
    std::string BotWeights;
    std::vector<MatchPlayerPacket> Players;
    PACKET(MatchRoomPacket, RoomId, QueueName, State, Time, Seed, MaxPlayers, BotWeights, Players)
};

struct BattleWeaponResult {
    int32_t W1Val = 0, W2Val = 0, W3Val = 0, W4Val = 0, W5Val = 0, W6Val = 0, W7Val = 0;
    PACKET(BattleWeaponResult, W1Val, W2Val, W3Val, W4Val, W5Val, W6Val, W7Val)
    static std::string JsonName(std::string_view field);
};
struct BattlePlayerResult {
    int32_t Id = 0;
    std::string Name;
    int32_t AvatarId = 0;
    int32_t SkinId = 0;
    bool Art = false;
    int32_t TeamId = 0;
    int32_t SelfRank = 0;
    int32_t TeamRank = 0;
    int32_t KillNum = 0;
    int32_t SkillHarm = 0;
    int32_t TacHarm = 0;
    int32_t Cure = 0;
    int32_t Bear = 0;
    int32_t SkillKillNum = 0;
    int32_t TacKillNum = 0;
    int32_t SurviveTime = 0; // in ticks
    int32_t UseTacNum = 0;
    int32_t PickNum = 0;
    int32_t KillNpcNum = 0;
    int32_t KillEliteNpcNum = 0;
    int32_t TotalHarmVal = 0;
    int32_t NpcHarmVal = 0;
    BattleWeaponResult WeaponHarm;
    BattleWeaponResult WeaponKill;
    PACKET(BattlePlayerResult, Id, Name, AvatarId, SkinId, Art, TeamId, SelfRank, TeamRank, KillNum, SkillHarm, TacHarm,
           Cure, Bear, SkillKillNum, TacKillNum, SurviveTime, UseTacNum, PickNum, KillNpcNum, KillEliteNpcNum,
           TotalHarmVal, NpcHarmVal, WeaponHarm, WeaponKill)
    static std::string JsonName(std::string_view field);
};
struct BattleResult {
    bool IsEnd = false;
    std::string RoomId;
    int32_t Tick = 0;
    std::vector<BattlePlayerResult> Players;
    PACKET(BattleResult, IsEnd, RoomId, Tick, Players)
    static std::string JsonName(std::string_view field);
    bool IsNull() const { return RoomId.empty(); }
};

struct MissionChangePacket {
    int32_t MissionId = 0;
    int32_t ChangeValue = 0;
    PACKET(MissionChangePacket, MissionId, ChangeValue)
};
struct SettlePlayerPacket {
    int32_t UserId = 0;
    int32_t Score = 0;
    int32_t Stars = 0;
    int32_t Gold = 0;
    int32_t PassExp = 0;
    int32_t CrateExp = 0;
    std::vector<int32_t> GainedCrateIds;
    std::vector<MissionChangePacket> MissionChangeData;
    int32_t MasteryExp = 0; // not sent: the result screen computes it
    PACKET(SettlePlayerPacket, UserId, Score, Stars, Gold, PassExp, CrateExp, GainedCrateIds, MissionChangeData)
};
struct SettleRoomPacket {
    std::string RoomId;
    std::vector<SettlePlayerPacket> Players;
    PACKET(SettleRoomPacket, RoomId, Players)
};

// For logs.
std::string ToText(const BattleWeaponResult& result);
std::string ToText(const BattlePlayerResult& result);
std::string ToText(const BattleResult& result);
std::string ToText(const MatchPlayerPacket& player);
std::string ToText(const MatchRoomPacket& room);

// Why a match connection ended. No code is set yet, so events have 0.
namespace MatchConnectStatus {
constexpr int32_t Undefined = 0, Success = 1, ServerFull = 2, DuplicatedLogin = 3, UserRequestedDisconnect = 4,
                  GenericDisconnect = 5, Timeout = 6;
}
struct MatchDisconnectCode {
    int32_t Code = MatchConnectStatus::Undefined;
    void SetDisconnectCode(int32_t code) { Code = code; }
    void Clear() { Code = MatchConnectStatus::Undefined; }
    bool HasTransitionReason() const { return Code != MatchConnectStatus::Undefined; }
};

} // namespace wire
