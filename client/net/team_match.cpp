#include "client/net/team_match.h"

#include "client/framework/game_event.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_manager.h"
#include "client/net/match_utils.h"
#include "client/net/net_host.h"
#include "common/log.h"
#include "engine/scene/component_task.h"

namespace client {

// The battle's address comes from the server, not from the room's data: a host could name any machine there, which
// would receive the players' tokens.
static engine::ComponentTask<> Join(LobbyTeamUtils&) { // cancelled with the component
    constexpr int Tries = 5;                           // the server may not know the battle yet
    if (MatchFlow::HasConnection()) co_return;
    MatchFlow::SetStep(MatchStep::Asking);
    for (int i = 0; i < Tries;) {
        RoomCheck match;
        try {
            match = co_await MatchUtils::AskForRoom(4000);
        } catch (const common::Error& error) {
            common::SimLog::Info("{0}", error.what());
        }
        if (MatchFlow::HasConnection()) co_return;
        if (match.Room) {
            BattleMatchData::Ip = match.Room->ServerIp;
            BattleMatchData::Port = match.Room->ServerPort;
            GameEvent::DispatchEvent("OnMatchFound");
            co_return;
        }
        i += match.IsAnswered;
        co_await common::Delay(1000);
    }
    GameEvent::DispatchEvent("OnMatchTimeout", {common::Value(true)}); // the team plays without this player
}

void TeamMatch::Follow(const LobbyRoomPacket& room, const TeamRoomCustomData& data) {
    const bool isHost = m_team.IsHostByUserId(0), plays = room.State == LobbyRoomState::Playing;
    // Only when the room changes to Playing: a member who returns early must not be pulled into the old battle again.
    const bool wasWaiting = m_lastRoom == room.Id && m_lastState != LobbyRoomState::Playing;
    m_lastRoom = room.Id;
    m_lastState = room.State;
    // The host's own ticket is about to report the match. A reset now would tell the team that the host isn't playing.
    const bool isFound = plays && isHost && MatchManager::Instance().IsMatching();
    if (plays && wasWaiting && !isFound) Join(m_team);
    if (room.State == LobbyRoomState::Matching)
        MatchUtils::UpdateStartMatchTime(data.startMatchTime);
    else if (room.State <= LobbyRoomState::Playing && !isFound)
        MatchUtils::ResetMatchTime();
    Host().ShowMatchPlayerCount(data.playerCount);
    TakeTicketOver(room, data);
}

// When the host who owned the ticket has left, the new host takes it over.
void TeamMatch::TakeTicketOver(const LobbyRoomPacket& room, const TeamRoomCustomData& data) {
    const std::string ticket = data.matchTicketId.value_or("");
    if (room.State != LobbyRoomState::Matching || !m_team.IsHostByUserId(0) || data.matchSenderId == 0 ||
        ticket.empty() || data.matchSenderId == room.HostId)
        return;
    m_team.SetRoomCustomData("matchSenderId", room.HostId, true);
    GameEvent::DispatchEvent("Match_UpdateTicket", {ticket});
}

} // namespace client
