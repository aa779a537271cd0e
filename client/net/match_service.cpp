#include "client/net/match_service.h"

#include "client/framework/game_event.h"
#include "client/framework/time_utils.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_utils.h"
#include "client/net/net_host.h"
#include "client/net/server_utils.h"
#include "client/tables/base_config.h"
#include "common/log.h"
#include "engine/net/web.h"

namespace client {

using namespace wire;

static constexpr int32_t PollInterval = 500, PollTimeout = 4000; // ms
// ms without an answer until "Match_Silence" is raised. The service matches no ticket that wasn't polled for so long.
static constexpr int64_t SilenceWarningTime = 5000;
static constexpr int64_t MaxSilence = 300'000; // ms without an answer until polling ends

// The service's answer; successful only with a payload.
template <class T>
struct Answer {
    bool Success = false;
    T Data{};
    int32_t Status = -1; // -1: no answer
    std::string Message;

    explicit Answer(const std::optional<CommonResult<T>>& envelope) {
        if (!envelope) return;
        Success = envelope->Success && envelope->Data;
        if (envelope->Data) Data = *envelope->Data;
        Status = envelope->Status;
        Message = envelope->Message;
    }
};

// The id may come from another player, so it must be escaped.
static std::string TicketUrl(const std::string& id, const char* call) {
    return ServerUtils::Info->MatchUrl + "/match/ticket/" + engine::EscapeUrl(id) + call;
}
static std::string Joined(const std::vector<int32_t>& scores) {
    std::string text;
    for (int32_t score : scores) text += (text.empty() ? "" : "|") + std::to_string(score);
    return text;
}

static common::Task<std::optional<CommonResult<TicketCreateResponse>>> Create(const MatchData& data) {
    LoggerManager::UInfo(common::Format("StartMatch, IsBot: {0}, Version: {1}", data.IsBot, BaseConfig::Version()));
    const MatchServerData node = ServerUtils::Node();
    TicketCreateRequest request;
    request.QueueName = data.QueueName;
    request.RegionId = node.regionId;
    request.GroupId = node.groupId;
    request.Players = data.Players;
    request.Param = {data.IsBot, data.Version};
    const std::string url = ServerUtils::Info->MatchUrl;
    if (LoggerManager::IsOpenUInfo)
        LoggerManager::UInfo("StartMatch, Url: " + url + " \n " + common::ToJson(data.Players) + "\n");
    Host().ShowMatchPlayerCount(1);
    return HttpUtils::PostAsync<TicketCreateResponse>(url + "/match/ticket/create", common::ToJson(request));
}

void MatchService::End() {
    TicketId.clear();
    m_isMatching = false;
    OnAnswered();
}

common::Task<> MatchService::StartMatchAsync(MatchData data, StartCallback callback) {
    auto self = shared_from_this();
    TicketId.clear();
    if (!ServerUtils::Info) {
        if (callback) callback(false, "No available server node");
        co_return;
    }
    m_isMatching = true;
    const int search = ++m_search;
    // A cancelled search: its ticket must not be created after the new one.
    if (auto before = m_creation) co_await before->GetTask();
    if (search != m_search) co_return;
    const auto creation = m_creation = std::make_shared<common::TaskSource<>>();
    std::optional<CommonResult<TicketCreateResponse>> envelope;
    std::exception_ptr problem;
    try {
        for (const int64_t begun = TimeUtils::PassedTime();;) {
            envelope = co_await Create(data);
            const bool isLost = Answer<TicketCreateResponse>(envelope).Status == -1;
            if (!isLost || search != m_search || TimeUtils::PassedTime() - begun > SilenceWarningTime) break;
            co_await common::Delay(PollInterval);
        }
    } catch (...) {
        problem = std::current_exception();
    }
    m_creation.reset();
    creation->SetResult();
    Answer<TicketCreateResponse> answer(envelope);
    if (search != m_search) { // cancelled before the response: delete the ticket
        if (answer.Success && ServerUtils::Info) DeleteTicket(answer.Data.TicketId, m_isMatching ? 0 : m_search);
        co_return;
    }
    if (!answer.Success) End(); // otherwise every later start would be refused
    if (problem) std::rethrow_exception(problem);
    if (!answer.Success) {
        LoggerManager::UInfo(common::Format("CreateTicket failed: {0} - {1}", answer.Status, answer.Message));
        if (callback) callback(false, answer.Status == -1 ? Unreachable : answer.Message);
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
    m_lastAnswer = TimeUtils::PassedTime();
    int loop = ++m_loop;
    while (m_isMatching && loop == m_loop) {
        bool goesOn = co_await CheckTicketStatus();
        if (!goesOn) break;
        co_await common::Delay(PollInterval);
    }
}

common::Task<bool> MatchService::CheckTicketStatus() {
    auto self = shared_from_this();
    if (!m_isMatching || TicketId.empty()) co_return false;
    std::string id = TicketId;
    auto envelope = co_await HttpUtils::PostAsync<TicketGetResponse>(TicketUrl(id, "/get"), {}, {}, {}, PollTimeout);
    if (!m_isMatching || id != TicketId) co_return false; // cancelled or replaced while the answer was on its way
    Answer<TicketGetResponse> answer(envelope);
    if (answer.Success) {
        OnAnswered();
        co_return OnStatus(answer.Data);
    }
    const int64_t silence = TimeUtils::PassedTime() - m_lastAnswer;
    if (answer.Status == -1 && silence < MaxSilence) {
        if (silence > SilenceWarningTime && !std::exchange(m_isSilent, true))
            GameEvent::DispatchEvent("Match_Silence", {true});
        co_return true; // polling continues: a phone that changes networks loses answers
    }
    LoggerManager::UInfo(common::Format("GetTicket failed: {0} - {1}", answer.Status, answer.Message));
    End();
    if (answer.Status == -1)
        GameEvent::DispatchEvent("Match_Timeout", {std::string(Unreachable)});
    else if (silence > SilenceWarningTime && silence < MaxSilence) // the ticket expired while the device was away
        GameEvent::DispatchEvent("Match_Forgotten");
    else
        GameEvent::DispatchEvent("Match_Timeout");
    co_return false;
}

void MatchService::OnAnswered() {
    m_lastAnswer = TimeUtils::PassedTime();
    if (std::exchange(m_isSilent, false)) GameEvent::DispatchEvent("Match_Silence", {false});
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
    bool isWaiting = co_await CheckTicketStatus();
    if (!isWaiting || TicketId.empty()) co_return false;
    std::string id = TicketId;
    auto envelope = co_await HttpUtils::PostAsync<TicketDeleteResponse>(TicketUrl(id, "/complete"));
    if (envelope) common::SimLog::Info("Complete match async:" + common::ToJson(*envelope));
    Answer<TicketDeleteResponse> answer(envelope);
    if (answer.Success)
        LoggerManager::UInfo("Complete match successfully: " + id);
    else
        LoggerManager::UInfo(common::Format("Complete match failed: {0} - {1}", answer.Status, answer.Message));
    co_return answer.Success;
}

common::Task<bool> MatchService::CancelMatchAsync() {
    if (!m_isMatching) co_return false;
    const std::string ticket = TicketId;
    End();
    const int search = ++m_search;
    if (!ticket.empty()) DeleteTicket(ticket, search); // otherwise StartMatchAsync deletes it once it is created
    co_return true;
}
common::Task<> MatchService::DeleteTicket(std::string id, int search) {
    auto self = shared_from_this();
    const std::string remove = TicketUrl(id, "/delete"); // built now, as ServerUtils::Info may be gone after the await
    auto state = co_await HttpUtils::PostAsync<TicketGetResponse>(TicketUrl(id, "/get"));
    Answer<TicketGetResponse> answer(state);
    if (answer.Success && answer.Data.State == MatchTicketState::MatchFound) {
        if (search == m_search && !MatchUtils::InGaming)
            GameEvent::DispatchEvent("Match_Found", {answer.Data.ServerIp, answer.Data.ServerPort});
        co_return;
    }
    auto envelope = co_await HttpUtils::PostAsync<TicketDeleteResponse>(remove);
    if (!envelope) co_return;
    common::SimLog::Info("CancelMatchAsync:" + common::ToJson(*envelope));
    const Answer<TicketDeleteResponse> deleted(envelope);
    if (deleted.Success)
        LoggerManager::UInfo("Ticket is successfully deleted: " + deleted.Data.TicketId);
    else
        LoggerManager::UInfo(common::Format("DeleteTicket failed: {0} - {1}", deleted.Status, deleted.Message));
}

common::Task<RoomCheck> MatchService::AskForRoom(int32_t timeout) {
    constexpr int32_t SignedOut = 401; // the token is refused: no battle would start
    RoomCheck check;
    for (const bool isRenewed : {false, true}) {
        if (!ServerUtils::Info) break;
        const std::string url = ServerUtils::Info->MatchUrl + "/match/room/check";
        auto envelope = co_await HttpUtils::PostAsync<RoomCheckResponse>(url, {}, {}, {}, timeout);
        check.IsAnswered = envelope && envelope->Status != -1;
        if (envelope && envelope->Success) {
            check.Room = envelope->Data;
            if (check.Room && (check.Room->ServerIp.empty() || check.Room->ServerPort == 0)) check.Room.reset();
        }
        if (!envelope || envelope->Success) break;
        LoggerManager::UError(common::Format("CheckRoom failed: {0} - {1}", envelope->Status, envelope->Message));
        if (envelope->Status != SignedOut) break;
        if (!isRenewed && Host().RenewSignIn) { // the token may have expired while the device was asleep
            if (co_await Host().RenewSignIn()) continue;
        }
        check.IsSignedOut = true;
        // The reason is unknown: a reset server may not know the account.
        Host().AskToLogInAgain("Please sign in again.");
        break;
    }
    co_return check;
}
common::Task<std::optional<RoomCheckResponse>> MatchService::CheckRoomAsync() {
    const RoomCheck check = co_await AskForRoom();
    co_return check.Room;
}

void MatchService::Dispose(bool staysOnTicket) {
    // A single request, as the game may be ending. Other players stay on the ticket.
    if (m_isMatching && !staysOnTicket && !TicketId.empty())
        HttpUtils::PostAsync<TicketDeleteResponse>(TicketUrl(TicketId, "/leave"));
    m_isMatching = false;
    ++m_search;
}

} // namespace client
