#include "server/battles/session_check.h"

#include "sim/commands/match_end.h"
#include "sim/commands/msg.h"
#include "sim/commands/rebirth.h"
#include "sim/commands/sync_players.h"
#include "sim/commands/test.h"
#include "sim/model/command_setup.h"
#include "sim/model/runtime_player.h"
#include "wire/room_players.h"

namespace server {

using namespace lockstep;

SessionCheck::SessionCheck(const GameMode& mode) : m_mode(mode) { // the same command ids as in every session
    m_factories.Add(std::make_unique<SimDebugCommand>());
    m_factories.Add(std::make_unique<GroupedCommand>(&m_factories));
    sim::CommandFactorySetup::AddCommandFactoriesUser(m_factories);
}

void SessionCheck::Sent(const wire::MatchRoomPacket& room) {
    std::string list;
    sim::PlayerData::Encode(wire::RoomPlayers(room, m_mode.TeamSize), list);
    m_lists[room.Time].insert(std::move(list));
}

bool SessionCheck::IsHonest(int32_t user, const PlayerTickInput& input) const {
    try {
        if (HasFlag(input.Flags, TickInputFlags::Command)) {
            for (const auto& command : m_factories.Decode(input.Data))
                if (!IsAllowed(*command)) return false;
            return true;
        }
        return input.Data == sim::RuntimePlayer::ToByteArray({user, 0, m_mode.TeamSize, m_mode.PlayerCount});
    } catch (const common::Error&) {
        return false;
    }
}

bool SessionCheck::IsAllowed(const CommandBase& command) const {
    if (auto* group = CommandCast<GroupedCommand>(&command)) {
        for (const auto& member : group->Commands)
            if (!IsAllowed(*member)) return false;
        return true;
    }
    if (auto* list = CommandCast<sim::CommandSyncPlayers>(&command)) {
        auto sent = m_lists.find(list->TimeStamp);
        return sent != m_lists.end() && sent->second.contains(list->Data);
    }
    // With an older list a client could begin the battle with players who never joined.
    if (auto* end = CommandCast<sim::CommandMatchEnd>(&command))
        return IsPlaying && end->TimeStamp == m_lists.rbegin()->first;
    constexpr int32_t Effect = 1; // a message that shows an effect to all players; no emote of the game uses it
    if (auto* message = CommandCast<sim::CommandMsg>(&command)) return message->Type != Effect;
    // These are for testers, such as respawning at once.
    return !CommandCast<sim::CommandTest>(&command) && !CommandCast<sim::CommandRebirth>(&command);
}

} // namespace server
