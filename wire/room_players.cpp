#include "wire/room_players.h"

#include <algorithm>

namespace wire {

int32_t SquadOf(const MatchPlayerPacket& player, int32_t teamSize) {
    return teamSize == 1 ? player.Id : player.TeamId + 1000; // single players: a squad each
}

std::vector<sim::PlayerData> RoomPlayers(const MatchRoomPacket& room, int32_t teamSize) {
    std::vector<sim::PlayerData> players;
    for (const MatchPlayerPacket& packet : room.Players) {
        sim::PlayerData& player = players.emplace_back();
        player.UserId = packet.Id;
        player.AvatarId = packet.HeroId != 0 ? packet.HeroId : 1007;
        player.SkinId = packet.HeroSkinId != 0 ? packet.HeroSkinId : player.AvatarId * 100 + 1;
        player.Level = packet.HeroLevel;
        player.BotStrength = packet.Strength;
        player.DeathBoxSkinId = packet.DeathBoxSkinId;
        player.KillEffectId = packet.KillEffectId;
        player.EquipmentIds = packet.Equipments;
        player.PropSkinIds = packet.PropSkinIds;
        std::ranges::replace(player.PropSkinIds, ':', ',');
        player.Bot = packet.Art ? sim::BotType::GOAP : sim::BotType::None;
        player.Flag = SquadOf(packet, teamSize);
    }
    std::ranges::stable_partition(players,
                                  [](const sim::PlayerData& player) { return player.Bot == sim::BotType::None; });
    return players;
}

} // namespace wire
