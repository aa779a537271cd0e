#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "common/json_record.h"
#include "wire/lobby_packets.h"

// Requests and responses of the matchmaking and lobby services: JSON over HTTP.
namespace wire {

// The envelope of every response.
template <class T>
struct CommonResult {
    bool Success = false;
    int32_t Status = 0;
    std::optional<T> Data; // payload; some successful responses have none
    std::string Message;
    RECORD(CommonResult, 0, Success, Status, Data, Message)
    static std::string JsonName(std::string_view field) { return common::LowerFirst(field); }

    static CommonResult Succ(std::optional<T> data) { return {true, 0, std::move(data), "ok"}; }
    static CommonResult Fail(int32_t status, std::string message) { return {false, status, {}, std::move(message)}; }
    static CommonResult Fail(std::string message) { return Fail(-1, std::move(message)); }
};

// JSON members have the fields' names, with a lower-case first letter.
#define SERVICE_RECORD(Type, ...) \
    RECORD(Type, 0, __VA_ARGS__)  \
    static std::string JsonName(std::string_view field) { return common::LowerFirst(field); }

// What phones request first.
struct GameUpdateConfig {
    std::string MinAndroidNativeVersion, MinIOSNativeVersion; // of the program
    std::string GooglePlayUrl, AppStoreUrl;
    std::string HotUpdateAndroidUrl, HotUpdateIOSUrl; // of the content's releases
    RECORD(GameUpdateConfig, 0, MinAndroidNativeVersion, MinIOSNativeVersion, GooglePlayUrl, AppStoreUrl,
           HotUpdateAndroidUrl, HotUpdateIOSUrl)
};

// The addresses of one server node.
struct ServerInfo {
    std::string MatchUrl;
    std::string LobbyUrl;
    std::string LobbyConnectInfo; // "address:port" of the team rooms
    int64_t Since = 0;            // start of the server in ms since 1970; earlier battles are lost
    bool HasVoice = false;        // voice chat is on
    RECORD(ServerInfo, 0, MatchUrl, LobbyUrl, LobbyConnectInfo, Since, HasVoice)
};

// Matchmaking.
enum class MatchTicketState : int32_t { Created, Matching, Cancelled, Timeout, Waiting, MatchFound };
ENUM_NAMES(MatchTicketState, Created, Matching, Cancelled, Timeout, Waiting, MatchFound)

struct MatchPlayer {
    int64_t Id = 0;
    std::optional<std::string> CustomData;
    SERVICE_RECORD(MatchPlayer, Id, CustomData)
};
struct MatchParam {
    bool Bot = false; // start at once, with bots
    int32_t Version = 0;
    SERVICE_RECORD(MatchParam, Bot, Version)
};
// Texts for players whose game and server have different versions. The game updates its content when it starts, but not
// its program.
constexpr const char* GameOutdated = "There is a new version. Open the game again to update!";
constexpr const char* ProgramOutdated = "New version available, please update!";
constexpr const char* ServerOutdated = "Login_OldServer";
constexpr const char* VersionProblem(int32_t game, int32_t server, const char* outdated) { // null: the same version
    return game < server ? outdated : game > server ? ServerOutdated : nullptr;
}
constexpr const char* ServerFull = "Match_Full";
struct TicketCreateRequest {
    std::string QueueName;
    std::optional<std::string> RegionId;
    std::optional<std::string> GroupId;
    std::vector<MatchPlayer> Players;
    MatchParam Param;
    RECORD(TicketCreateRequest, 0, QueueName, RegionId, GroupId, Players, Param)
};
struct TicketCreateResponse {
    std::string TicketId;
    RECORD(TicketCreateResponse, 0, TicketId)
};
struct TicketGetResponse {
    std::string TicketId;
    MatchTicketState State{};
    std::string ServerIp;
    int32_t ServerPort = 0;
    int32_t Count = 0; // players found so far
    std::vector<int32_t> Scores;
    RECORD(TicketGetResponse, 0, TicketId, State, ServerIp, ServerPort, Count, Scores)
};
struct TicketDeleteResponse {
    std::string TicketId;
    RECORD(TicketDeleteResponse, 0, TicketId)
};
struct RoomCheckResponse { // the match room that the player can return to
    std::string ServerIp;
    int32_t ServerPort = 0;
    RECORD(RoomCheckResponse, 0, ServerIp, ServerPort)
};

// Team rooms.
struct CheckRoomResponse {
    int32_t RoomId = 0;
    std::string ServerIp;
    int32_t ServerPort = 0;
    RECORD(CheckRoomResponse, 0, RoomId, ServerIp, ServerPort)
};
struct GetRoomRequest {
    int32_t RoomId = 0;
    RECORD(GetRoomRequest, 0, RoomId)
};
struct GetRoomResponse {
    int32_t RoomId = 0;
    std::string ServerIp;
    int32_t ServerPort = 0;
    RECORD(GetRoomResponse, 0, RoomId, ServerIp, ServerPort)
};
struct GetConnectInfoResponse {
    std::string ServerIp;
    int32_t ServerPort = 0;
    RECORD(GetConnectInfoResponse, 0, ServerIp, ServerPort)
};
struct RecruitFilterRequest {
    int32_t Count = 0;
    std::string QueueName;
    int32_t Stars = 0;
    RECORD(RecruitFilterRequest, 0, Count, QueueName, Stars)
};
struct LobbyRoom { // for the list of recruiting rooms
    int32_t Id = 0;
    std::string Name;
    std::string QueueName;
    LobbyRoomState State{};
    int32_t Size = 0;
    bool Recruiting = false;
    int32_t ReqStars = 0;
    std::string CustomData;
    std::string ServerId;
    std::vector<int32_t> Players;
    SERVICE_RECORD(LobbyRoom, Id, Name, QueueName, State, Size, Recruiting, ReqStars, CustomData, ServerId, Players)
};

// Chat and presence.
enum class ChatContentType : int32_t {
    Unknown = -1,
    Text = 0,
    Emoji = 1,
    Voice = 2,
    Invite = 3,
    TeamApply = 4,
    TeamApplyResult = 5,
    FriendApply = 6,
    FriendApplyResult = 7,
};
ENUM_NAMES(ChatContentType, Unknown, Text, Emoji, Voice, Invite, TeamApply, TeamApplyResult, FriendApply,
           FriendApplyResult)
struct ChatContent {
    ChatContentType ContentType{};
    std::string ContentValue; // its format depends on the type
    SERVICE_RECORD(ChatContent, ContentType, ContentValue)

    static ChatContent Create(ChatContentType type, std::string value) { return {type, std::move(value)}; }
    static int32_t GetContentType(ChatContentType type) { return int32_t(type); }
    static int32_t GetMsgChannel(ChatMsgChannel channel) { return int32_t(channel); }
};
struct ChatMessage {
    ChatMsgChannel Channel{};
    int32_t SenderId = 0;
    int32_t ReceiverId = 0; // only of private messages
    std::string Content;    // a ChatContent's JSON
    int64_t SendTime = 0;   // ms since 1970
    SERVICE_RECORD(ChatMessage, Channel, SenderId, ReceiverId, Content, SendTime)

    // Of Content. If that is no JSON object, the type is Unknown and the value is the text itself.
    ChatContentType ContentType() const { return Parsed().ContentType; }
    std::string ContentValue() const { return Parsed().ContentValue; }

  private:
    ChatContent Parsed() const;
};
struct ChatUserData {
    int32_t UserId = 0;
    std::string UserName;
    int32_t PictureItemId = 0;
    std::string PictureUrl;
    SERVICE_RECORD(ChatUserData, UserId, UserName, PictureItemId, PictureUrl)
};
enum class LobbyUserState : uint8_t { Offline, Online, InRoom, InGame };
ENUM_NAMES(LobbyUserState, Offline, Online, InRoom, InGame)
struct FriendStateUpdate {
    int32_t UserId = 0;
    LobbyUserState State{};
    SERVICE_RECORD(FriendStateUpdate, UserId, State)
    static int32_t GetStateValue(LobbyUserState state) { return int32_t(state); }
};
struct UserState {
    int32_t UserId = 0;
    LobbyUserState State{};
    int64_t OfflineTimestamp = 0; // ms since 1970
    SERVICE_RECORD(UserState, UserId, State, OfflineTimestamp)
};

} // namespace wire
