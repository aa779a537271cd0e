#pragma once
#include <functional>
#include <map>

#include "client/net/http_utils.h"
#include "client/tables/match_queue_config.h"

namespace client {

using wire::ChatMessage, wire::ChatUserData, wire::FriendStateUpdate, wire::LobbyRoom, wire::UserState;

// HTTP calls of the lobby server: service addresses, recruiting rooms, chat, online states. Each returns the service's
// envelope, after passing it to the callback, if any.
class LobbyService {
  public:
    template <class T>
    using Result = std::optional<wire::CommonResult<T>>;
    template <class T>
    using Callback = std::function<void(const Result<T>&)>;

    common::Task<Result<wire::ServerInfo>> GetServerInfoAsync(MatchServerData tempNode); // empty: the selected node
    common::Task<Result<wire::CheckRoomResponse>> CheckRoomAsync(); // the team room that the player still belongs to
    common::Task<Result<wire::GetRoomResponse>> GetRoomAsync(wire::GetRoomRequest request);
    common::Task<Result<LobbyRoom>> GetRecruitDataAsync(std::string roomId, Callback<LobbyRoom> cb = {});
    common::Task<Result<std::vector<LobbyRoom>>> FilterRecruitListAsync(wire::RecruitFilterRequest request,
                                                                        Callback<std::vector<LobbyRoom>> cb = {});
    common::Task<Result<std::vector<LobbyRoom>>> RefreshRecruitListAsync(std::vector<std::string> roomIds,
                                                                         Callback<std::vector<LobbyRoom>> cb = {});
    common::Task<Result<std::vector<ChatMessage>>> GetChatHistoryAsync(Callback<std::vector<ChatMessage>> cb = {});
    // Known users are served from a cache.
    common::Task<Result<std::vector<ChatUserData>>> GetChatUsersAsync(std::vector<int32_t> userIds,
                                                                      Callback<std::vector<ChatUserData>> cb = {});
    common::Task<Result<ChatUserData>> GetChatUserAsync(int32_t userId, Callback<ChatUserData> cb = {});
    common::Task<Result<std::vector<FriendStateUpdate>>> GetFriendStatesAsync(
        std::vector<int32_t> userIds, Callback<std::vector<FriendStateUpdate>> cb = {});
    common::Task<Result<FriendStateUpdate>> GetFriendStateAsync(int32_t userId, Callback<FriendStateUpdate> cb = {});
    common::Task<Result<std::vector<UserState>>> GetUserStatesAsync(std::vector<int32_t> userIds,
                                                                    Callback<std::vector<UserState>> cb = {});
    common::Task<Result<UserState>> GetUserStateAsync(int32_t userId, Callback<UserState> cb = {});
    void Dispose() {}

  private:
    std::shared_ptr<std::map<int32_t, ChatUserData>> m_chatUserCache =
        std::make_shared<std::map<int32_t, ChatUserData>>(); // shared with pending calls
};

} // namespace client
