#include "client/net/match_service.h"

#include "client/framework/game_event.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/net_host.h"
#include "client/net/server_utils.h"
#include "common/log.h"

namespace client {

static constexpr int32_t PollInterval = 500; // ms

// The service's answer, and whether there is one with a payload.
template <class T>
struct Answer {
    bool Success = false;
    T Data{};
    int32_t Status = -1;
    std::string Message;

    explicit Answer(const std::optional<CommonResult<T>>& envelope) {
        if (!envelope) return;
        Success = envelope->Success && envelope->Data;
        if (envelope->Data) Data = *envelope->Data;
        Status = envelope->Status;
        Message = envelope->Message;
    }
};

static std::string TicketUrl(const std::string& id, const char* call) {
    return ServerUtils::Info->MatchUrl + "/match/ticket/" + id + call;
}
static std::string Joined(const std::vector<int32_t>& scores) {
    std::string text;
    for (int32_t score : scores) text += (text.empty() ? "" : "|") + std::to_string(score);
    return text;
}

void MatchService::End() {
    TicketId.clear();
    m_isMatching = false;
}

common::Task<> MatchService::StartMatchAsync(MatchData data, StartCallback callback) {
    auto self = shared_from_this();
    TicketId.clear();
    if (!ServerUtils::Info) {
        if (callback) callback(false, "No available server node");
        co_return;
    }
    m_isMatching = true;
    std::optional<CommonResult<TicketCreateResponse>> envelope;
    try {
        LoggerManager::UInfo(common::Format("StartMatch, IsBot: {0}, Version: {1}", data.IsBot, Host().Version()));
        MatchServerData node = ServerUtils::Node();
        TicketCreateRequest request;
        request.QueueName = data.QueueName;
        request.RegionId = node.regionId;
        request.GroupId = node.groupId;
        request.Players = data.Players;
        request.Param = {data.IsBot, data.Version};
        std::string url = ServerUtils::Info->MatchUrl;
        if (LoggerManager::IsOpenUInfo)
            LoggerManager::UInfo("StartMatch, Url: " + url + " \n " + common::ToJson(data.Players) + "\n");
        Host().ShowMatchPlayerCount(1);
        auto post = HttpUtils::PostAsync<TicketCreateResponse>(url + "/match/ticket/create", common::ToJson(request));
        envelope = co_await post;
    } catch (...) { // or every later start would be refused
        End();
        throw;
    }
    Answer<TicketCreateResponse> answer(envelope);
    if (!answer.Success) {
        End();
        LoggerManager::UInfo(common::Format("CreateTicket failed: {0} - {1}", answer.Status, answer.Message));
        if (callback) callback(false, answer.Message);
        co_return;
    }
    LoggerManager::UInfo("Ticket is successfully created: " + answer.Data.TicketId);
    TicketId = answer.Data.TicketId;
    PollTicketStatus("", 0);
    if (callback) callback(true, answer.Data.TicketId);
}

common::Task<> MatchService::PollTicketStatus(std::string ticketId, int32_t matchType) {
    auto self = shared_from_this();
    if (!ticketId.empty()) TicketId = ticketId;
    if (matchType == 1) m_isMatching = true;
    int loop = ++m_loop;
    while (m_isMatching && loop == m_loop) {
        common::Task<bool> check = CheckTicketStatus();
        bool goesOn = co_await check;
        if (!goesOn) break;
        common::Task<> pause = common::Delay(PollInterval);
        co_await pause;
    }
}

common::Task<bool> MatchService::CheckTicketStatus() {
    auto self = shared_from_this();
    if (!m_isMatching || TicketId.empty()) co_return false;
    std::string id = TicketId;
    auto post = HttpUtils::PostAsync<TicketGetResponse>(TicketUrl(id, "/get"));
    auto envelope = co_await post;
    if (!m_isMatching || id != TicketId) co_return false; // cancelled or replaced while the answer was on its way
    Answer<TicketGetResponse> answer(envelope);
    if (answer.Success) co_return OnStatus(answer.Data);
    LoggerManager::UInfo(common::Format("GetTicket failed: {0} - {1}", answer.Status, answer.Message));
    End();
    GameEvent::DispatchEvent("Match_Timeout");
    co_return false;
}

bool MatchService::OnStatus(const TicketGetResponse& ticket) {
    if (ticket.State == MatchTicketState::Waiting) common::SimLog::Info("Room Scores: " + Joined(ticket.Scores));
    if (ticket.State == MatchTicketState::Timeout) {
        End();
        LoggerManager::UInfo("Matchmaking timed out ");
        GameEvent::DispatchEvent("Match_Timeout");
        return false;
    }
    LobbyTeamUtils::UpdateMatchPlayerCount(ticket.Count);
    if (ticket.State != MatchTicketState::MatchFound) {
        LoggerManager::UInfo(common::Format("Still waiting for a match...{0}", ticket.State));
        return true;
    }
    End();
    GameEvent::DispatchEvent("Match_Found", {ticket.ServerIp, ticket.ServerPort});
    common::SimLog::Info("Room Scores: " + Joined(ticket.Scores));
    return false;
}

common::Task<bool> MatchService::CompleteMatchAsync() {
    auto self = shared_from_this();
    if (!m_isMatching) co_return false;
    common::Task<bool> check = CheckTicketStatus();
    bool isWaiting = co_await check;
    if (!isWaiting || TicketId.empty()) co_return false;
    std::string id = TicketId;
    auto post = HttpUtils::PostAsync<TicketDeleteResponse>(TicketUrl(id, "/complete"));
    auto envelope = co_await post;
    if (envelope) common::SimLog::Info("Complete match async:" + common::ToJson(*envelope));
    Answer<TicketDeleteResponse> answer(envelope);
    if (answer.Success)
        LoggerManager::UInfo("Complete match successfully: " + id);
    else
        LoggerManager::UInfo(common::Format("Complete match failed: {0} - {1}", answer.Status, answer.Message));
    co_return answer.Success;
}

common::Task<bool> MatchService::CancelMatchAsync() {
    auto self = shared_from_this();
    if (!m_isMatching) co_return false;
    common::Task<bool> check = CheckTicketStatus();
    bool isWaiting = co_await check;
    if (!isWaiting || TicketId.empty()) co_return false;
    const std::string ticket = TicketId; // the player may search anew before the answer comes
    auto post = HttpUtils::PostAsync<TicketDeleteResponse>(TicketUrl(ticket, "/delete"));
    auto envelope = co_await post;
    if (envelope) common::SimLog::Info("CancelMatchAsync:" + common::ToJson(*envelope));
    Answer<TicketDeleteResponse> answer(envelope);
    if (!answer.Success) {
        LoggerManager::UInfo(common::Format("DeleteTicket failed: {0} - {1}", answer.Status, answer.Message));
        co_return false;
    }
    LoggerManager::UInfo("Ticket is successfully deleted: " + answer.Data.TicketId);
    if (TicketId == ticket) End();
    co_return true;
}

common::Task<std::optional<RoomCheckResponse>> MatchService::CheckRoomAsync() {
    std::optional<RoomCheckResponse> room;
    if (!ServerUtils::Info) co_return room;
    auto post = HttpUtils::PostAsync<RoomCheckResponse>(ServerUtils::Info->MatchUrl + "/match/room/check");
    auto envelope = co_await post;
    IsSignedOut = false;
    if (envelope && envelope->Success) co_return envelope->Data;
    if (envelope) {
        LoggerManager::UError(common::Format("CheckRoom failed: {0} - {1}", envelope->Status, envelope->Message));
        constexpr int32_t SignedOut = 401; // no battle would ever begin
        IsSignedOut = envelope->Status == SignedOut;
        if (IsSignedOut) Host().AskToLogInAgain();
    }
    co_return room;
}

// Goes on by itself: the game may be ending.
static common::Task<> Withdraw(std::string id) {
    auto get = HttpUtils::PostAsync<TicketGetResponse>(TicketUrl(id, "/get"));
    auto envelope = co_await get;
    Answer<TicketGetResponse> answer(envelope);
    bool isWaiting = answer.Success && answer.Data.State != MatchTicketState::Timeout &&
                     answer.Data.State != MatchTicketState::MatchFound;
    if (!isWaiting) co_return;
    auto post = HttpUtils::PostAsync<TicketDeleteResponse>(TicketUrl(id, "/delete"));
    co_await post;
}
void MatchService::Dispose() {
    if (m_isMatching && !TicketId.empty()) Withdraw(TicketId);
    m_isMatching = false;
}

} // namespace client
