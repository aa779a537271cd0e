#pragma once
#include "common/enum_names.h"
#include "wire/packet.h"

// Packets between client and team rooms, for rooms, chat and voice chat. The response to a request has the same type.
namespace wire {

enum class LobbyPacketType : uint8_t {
    KickOut,
    UpdateRoom,
    UpdatePlayer,
    ChatMsg,
    OpCreateRoom,
    OpJoinRoom,
    OpLeaveRoom,
    OpUpdateRoom,
    OpUpdatePlayer,
    OpKickOut,
    OpChat,
    JoinVoice,
    VoiceChannel,
    Speech,
};
ENUM_NAMES(LobbyPacketType, KickOut, UpdateRoom, UpdatePlayer, ChatMsg, OpCreateRoom, OpJoinRoom, OpLeaveRoom,
           OpUpdateRoom, OpUpdatePlayer, OpKickOut, OpChat, JoinVoice, VoiceChannel, Speech)

enum class LobbyRoomState : uint8_t { Waiting, Matching, Playing };
ENUM_NAMES(LobbyRoomState, Waiting, Matching, Playing)
enum class LobbyPlayerState : uint8_t { Waiting, Ready, Playing };
ENUM_NAMES(LobbyPlayerState, Waiting, Ready, Playing)
enum class ChatMsgChannel : uint8_t { Private = 1, PublicRoom = 2, PublicWorld = 3 };
ENUM_NAMES(ChatMsgChannel, Private, PublicRoom, PublicWorld)
enum class RoomCreateRetCode : uint8_t { Success, PlayerNotFound, PlayerAlreadyInRoom, CacheError };
ENUM_NAMES(RoomCreateRetCode, Success, PlayerNotFound, PlayerAlreadyInRoom, CacheError)
enum class UpdateRoomRetCode : uint8_t {
    Success,
    PlayerNotFound,
    RoomNotFound,
    NotEnoughPermission,
    NotAllPlayerReady
};
ENUM_NAMES(UpdateRoomRetCode, Success, PlayerNotFound, RoomNotFound, NotEnoughPermission, NotAllPlayerReady)
enum class UpdatePlayerRetCode : uint8_t { Success, PlayerNotFound, RoomNotFound, RoomIsNotWaiting };
ENUM_NAMES(UpdatePlayerRetCode, Success, PlayerNotFound, RoomNotFound, RoomIsNotWaiting)
enum class KickOutRetCode : uint8_t { Success, PlayerNotFound, RoomNotFound, NotEnoughPermission, CacheError };
ENUM_NAMES(KickOutRetCode, Success, PlayerNotFound, RoomNotFound, NotEnoughPermission, CacheError)
enum class ChatRetCode : uint8_t { Success, PlayerNotFound, RoomNotFound };
ENUM_NAMES(ChatRetCode, Success, PlayerNotFound, RoomNotFound)

struct LobbyPlayerPacket {
    int32_t Id = 0;
    std::string Nickname;
    LobbyPlayerState State{};
    bool IsConnected = false;
    int32_t HeroId = 0;
    int32_t HeroSkinId = 0;
    std::string CustomData; // JSON
    PACKET(LobbyPlayerPacket, Id, Nickname, State, IsConnected, HeroId, HeroSkinId, CustomData)
};
struct LobbyRoomPacket {
    int32_t Id = 0; // 0: no room
    std::string Name;
    std::string QueueName;
    int32_t Size = 0;
    LobbyRoomState State{};
    int32_t HostId = 0;
    bool Recruiting = false;
    int32_t ReqStars = 0;
    std::string CustomData; // JSON
    std::vector<LobbyPlayerPacket> Players;
    PACKET(LobbyRoomPacket, Id, Name, QueueName, Size, State, HostId, Recruiting, ReqStars, CustomData, Players)
};
struct ChatMsgPacket {
    ChatMsgChannel Channel{};
    int32_t SenderId = 0;
    int32_t ReceiverId = 0;
    std::string Content;
    PACKET(ChatMsgPacket, Channel, SenderId, ReceiverId, Content)
};

struct CreateRoomReqPacket {
    std::string Name;
    std::string QueueName;
    int32_t Size = 0;
    bool Recruit = false;
    int32_t ReqStars = 0;
    std::string CustomData;
    int32_t BattleVersion = 0;
    PACKET(CreateRoomReqPacket, Name, QueueName, Size, Recruit, ReqStars, CustomData, BattleVersion)
};
struct CreateRoomRetPacket {
    RoomCreateRetCode Code{};
    int32_t RoomId = 0;
    PACKET(CreateRoomRetPacket, Code, RoomId)
};
struct UpdateRoomReqPacket {
    LobbyRoomState State{};
    bool Recruit = false;
    int32_t ReqStars = 0;
    std::string CustomData;
    PACKET(UpdateRoomReqPacket, State, Recruit, ReqStars, CustomData)
};
struct UpdateRoomRetPacket {
    UpdateRoomRetCode Code{};
    PACKET(UpdateRoomRetPacket, Code)
};
struct UpdatePlayerReqPacket {
    LobbyPlayerState State{};
    int32_t HeroId = 0;
    int32_t SkinId = 0;
    std::string CustomData;
    PACKET(UpdatePlayerReqPacket, State, HeroId, SkinId, CustomData)
};
struct UpdatePlayerRetPacket {
    UpdatePlayerRetCode Code{};
    PACKET(UpdatePlayerRetPacket, Code)
};
struct KickOutReqPacket {
    int32_t TargetId = 0;
    PACKET(KickOutReqPacket, TargetId)
};
struct KickOutRetPacket {
    KickOutRetCode Code{};
    PACKET(KickOutRetPacket, Code)
};
struct ChatReqPacket {
    ChatMsgChannel Channel{};
    int32_t ReceiverId = 0;
    std::string Content;
    PACKET(ChatReqPacket, Channel, ReceiverId, Content)
};
struct ChatRetPacket {
    ChatRetCode Code{};
    PACKET(ChatRetPacket, Code)
};

struct JoinVoicePacket {
    std::string Channel; // empty: only leaves the current one
    std::string Token;   // from "vesko/auth/token"
    PACKET(JoinVoicePacket, Channel, Token)
};
// Sent to all participants after each change.
struct VoiceChannelPacket {
    static constexpr size_t MaxUsers = 22; // all players of a battle; a client needs 140 KB for each
    std::string Channel;
    std::vector<int32_t> Users; // without the receiver: they couldn't join, or may not stay
    PACKET(VoiceChannelPacket, Channel, Users)
};
struct SpeechFrame {                        // 20 ms
    static constexpr size_t MaxBytes = 200; // usual ones have 50 to 90
    uint32_t Number = 0;
    std::vector<uint8_t> Opus;
    PACKET(SpeechFrame, Number, Opus)
};
struct SpeechPacket {
    static constexpr size_t MaxFrames = 2; // packets are what speech costs the server
    int32_t Speaker = 0;                   // set by the server
    std::vector<SpeechFrame> Frames;
    PACKET(SpeechPacket, Speaker, Frames)
};
// False: another kind of message. Damaged packets and too large ones have no frames.
inline bool ReadSpeech(const Bytes& message, SpeechPacket& packet) {
    constexpr size_t MaxSize = SpeechPacket::MaxFrames * (SpeechFrame::MaxBytes + 20) + 20; // bytes, with all fields
    if (message.empty() || LobbyPacketType(message[0]) != LobbyPacketType::Speech) return false;
    if (message.size() > MaxSize) return true;
    try {
        PacketReader reader(std::span<const std::byte>(message).subspan(1));
        packet.Deserialize(reader);
    } catch (const common::DataError&) {
        packet.Frames.clear();
    }
    return true;
}

// In a namespace, as the match rooms have packets and codes of the same names.
namespace Lobby {
enum class KickOutReason : uint8_t { Duplicated = 1, RemovedByHost = 2, RoomDestroyed = 3 };
ENUM_NAMES(KickOutReason, Duplicated, RemovedByHost, RoomDestroyed)
enum class JoinRoomRetCode : uint8_t {
    Success,
    PlayerNotFound,
    RoomNotFound,
    RoomIsFull,
    AlreadyInRoom,
    CacheError,
    RoomIsNotWaiting,
    VersionNotMatch,
};
ENUM_NAMES(JoinRoomRetCode, Success, PlayerNotFound, RoomNotFound, RoomIsFull, AlreadyInRoom, CacheError,
           RoomIsNotWaiting, VersionNotMatch)
enum class LeaveRoomRetCode : uint8_t { Success = 1, PlayerNotFound, RoomNotFound, CacheError, RoomIsMatching };
ENUM_NAMES(LeaveRoomRetCode, Success, PlayerNotFound, RoomNotFound, CacheError, RoomIsMatching)

struct KickOutPacket {
    KickOutReason Reason{};
    PACKET(KickOutPacket, Reason)
};
struct JoinRoomReqPacket {
    int32_t RoomId = 0;
    std::string CustomData; // the player's
    int32_t BattleVersion = 0;
    PACKET(JoinRoomReqPacket, RoomId, CustomData, BattleVersion)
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
} // namespace Lobby

} // namespace wire
