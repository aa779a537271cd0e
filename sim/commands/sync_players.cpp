#include "sim/commands/sync_players.h"

#include "sim/actors/avatar_utils.h"
#include "sim/actors/player_data.h"
#include "sim/match/frame_extensions.h"
#include "sim/tables/birth_config.h"

namespace sim {
namespace {

const CommandSyncPlayers* FindNewest(Frame& frame) {
    if (frame.HasMainLink()) return CommandSyncPlayers::GetCommand(frame, frame.Global()->MainLink.Player);
    const CommandSyncPlayers* newest = nullptr;
    for (PlayerSlot player : CommandExtensions::GetPlayers(frame)) {
        const CommandSyncPlayers* command = CommandSyncPlayers::GetCommand(frame, player);
        if (command && command->TimeStamp > (newest ? newest->TimeStamp : 0)) newest = command;
    }
    return newest;
}

} // namespace

const CommandSyncPlayers* CommandSyncPlayers::GetCommand(Frame& frame, PlayerSlot player) {
    const auto* command = CommandExtensions::GetSentCommand<CommandSyncPlayers>(frame, player);
    return command && command->TimeStamp > frame.Global()->TimeStamp ? command : nullptr;
}

void CommandSyncPlayers::Check(Frame& frame) {
    if (!FrameExtensions::InMatching(frame)) return;
    const CommandSyncPlayers* newest = FindNewest(frame);
    if (!newest) return;
    // An invalid list doesn't change the time stamp, so that a valid one with the same stamp is still accepted.
    std::vector<PlayerData> players;
    try {
        PlayerData::Decode(newest->Data, players);
        AvatarUtils::CheckPlayers(players);
    } catch (const std::exception& error) {
        SimLog::Warn("Rejected a player list: {0}", error.what());
        return;
    }
    frame.Global()->TimeStamp = newest->TimeStamp;
    AvatarUtils::UpdatePlayers(frame, players);
    if (BirthConfig::IsAITraining) frame.GameMatchEnd();
}

} // namespace sim
