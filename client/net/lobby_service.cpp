#include "client/net/lobby_service.h"

#include "client/framework/logger_manager.h"
#include "client/net/net_host.h"
#include "client/net/server_utils.h"

namespace client {

using namespace wire;

namespace {

template <class T>
using Result = LobbyService::Result<T>;

std::string LobbyUrl() {
    if (!ServerUtils::Info) throw common::InvalidOperationError("The lobby's address is not known yet.");
    return ServerUtils::Info->LobbyUrl;
}

template <class T>
common::Task<Result<T>> CallBack(common::Task<Result<T>> call, LobbyService::Callback<T> cb) {
    Result<T> answer = co_await call;
    if (cb) cb(answer);
    co_return answer;
}
template <class T, class Body>
common::Task<Result<T>> Post(const char* path, const Body& body) {
    return HttpUtils::PostAsync<T>(LobbyUrl() + path, common::ToJson(body));
}
// The first record of a list answer.
template <class T>
common::Task<Result<T>> First(common::Task<Result<std::vector<T>>> call) {
    Result<std::vector<T>> list = co_await call;
    if (!list) co_return CommonResult<T>::Fail("no answer");
    if (!list->Success) co_return CommonResult<T>::Fail(list->Status, list->Message);
    if (!list->Data || list->Data->empty()) co_return CommonResult<T>::Fail("user not found");
    co_return CommonResult<T>::Succ(list->Data->front());
}

} // namespace

common::Task<Result<ServerInfo>> LobbyService::GetServerInfoAsync(MatchServerData tempNode) {
    MatchServerData node = ServerUtils::Node();
    if (!tempNode.IsNull()) node = tempNode;
    return HttpUtils::GetAsync<ServerInfo>(node.lobbyUrl + "/lobby/server/info/get");
}

common::Task<Result<CheckRoomResponse>> LobbyService::CheckRoomAsync() {
    if (!ServerUtils::Info) co_return std::nullopt;
    LoggerManager::UInfo("CheckRoom, url: " + LobbyUrl());
    constexpr int32_t Timeout = 5000; // ms; short, as callers repeat the check
    constexpr int32_t SignedOut = 401;
    for (bool isRenewed = false;; isRenewed = true) {
        auto answer = co_await HttpUtils::PostAsync<CheckRoomResponse>(LobbyUrl() + "/room/check", {}, {}, {}, Timeout);
        if (isRenewed || !answer || answer->Status != SignedOut || !Host().RenewSignIn) co_return answer;
        if (!co_await Host().RenewSignIn()) co_return answer; // the token may have expired while the device was asleep
    }
}
common::Task<Result<GetRoomResponse>> LobbyService::GetRoomAsync(GetRoomRequest request) {
    if (!ServerUtils::Info) co_return CommonResult<GetRoomResponse>::Fail("No available server node");
    LoggerManager::UInfo(common::Format("GetRoom, RoomId[{0}], url: {1}", request.RoomId, LobbyUrl()));
    co_return co_await Post<GetRoomResponse>("/room/get", request);
}

common::Task<Result<LobbyRoom>> LobbyService::GetRecruitDataAsync(std::string roomId, Callback<LobbyRoom> cb) {
    return CallBack(HttpUtils::GetAsync<LobbyRoom>(LobbyUrl() + "/recruit/data/get", {}, {{"roomId", roomId}}), cb);
}
common::Task<Result<std::vector<LobbyRoom>>> LobbyService::FilterRecruitListAsync(RecruitFilterRequest request,
                                                                                  Callback<std::vector<LobbyRoom>> cb) {
    return CallBack(Post<std::vector<LobbyRoom>>("/recruit/list/filter", request), cb);
}
common::Task<Result<std::vector<LobbyRoom>>> LobbyService::RefreshRecruitListAsync(
    std::vector<std::string> roomIds, Callback<std::vector<LobbyRoom>> cb) {
    return CallBack(Post<std::vector<LobbyRoom>>("/recruit/list/refresh", roomIds), cb);
}
common::Task<Result<std::vector<ChatMessage>>> LobbyService::GetChatHistoryAsync(
    Callback<std::vector<ChatMessage>> cb) {
    return CallBack(HttpUtils::GetAsync<std::vector<ChatMessage>>(LobbyUrl() + "/lobby/chat/history"), cb);
}

common::Task<Result<std::vector<ChatUserData>>> LobbyService::GetChatUsersAsync(
    std::vector<int32_t> userIds, Callback<std::vector<ChatUserData>> cb) {
    auto cache = m_chatUserCache;
    std::vector<ChatUserData> known;
    std::vector<int32_t> unknown;
    for (int32_t id : userIds) {
        auto found = cache->find(id);
        if (found == cache->end())
            unknown.push_back(id);
        else
            known.push_back(found->second);
    }
    Result<std::vector<ChatUserData>> answer = co_await Post<std::vector<ChatUserData>>("/lobby/chat/users", unknown);
    if (answer && answer->Success) {
        if (!answer->Data) answer->Data.emplace();
        for (const ChatUserData& user : *answer->Data) (*cache)[user.UserId] = user;
        answer->Data->insert(answer->Data->end(), known.begin(), known.end());
    }
    if (cb) cb(answer);
    co_return answer;
}
common::Task<Result<ChatUserData>> LobbyService::GetChatUserAsync(int32_t userId, Callback<ChatUserData> cb) {
    auto found = m_chatUserCache->find(userId);
    if (found == m_chatUserCache->end()) return CallBack(First(GetChatUsersAsync({userId})), cb);
    common::TaskSource<Result<ChatUserData>> source;
    source.SetResult(CommonResult<ChatUserData>::Succ(found->second));
    return CallBack(source.GetTask(), cb);
}

common::Task<Result<std::vector<FriendStateUpdate>>> LobbyService::GetFriendStatesAsync(
    std::vector<int32_t> userIds, Callback<std::vector<FriendStateUpdate>> cb) {
    return CallBack(Post<std::vector<FriendStateUpdate>>("/lobby/friend/state", userIds), cb);
}
common::Task<Result<FriendStateUpdate>> LobbyService::GetFriendStateAsync(int32_t userId,
                                                                          Callback<FriendStateUpdate> cb) {
    return CallBack(First(GetFriendStatesAsync({userId})), cb);
}
common::Task<Result<std::vector<UserState>>> LobbyService::GetUserStatesAsync(std::vector<int32_t> userIds,
                                                                              Callback<std::vector<UserState>> cb) {
    return CallBack(Post<std::vector<UserState>>("/lobby/user/state", userIds), cb);
}
common::Task<Result<UserState>> LobbyService::GetUserStateAsync(int32_t userId, Callback<UserState> cb) {
    return CallBack(First(GetUserStatesAsync({userId})), cb);
}

} // namespace client
