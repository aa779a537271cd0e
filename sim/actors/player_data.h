#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "sim/model/bot_type.h"
#include "sim/model/core.h"

namespace sim {

// Who takes part in a match and what it brings, as the player list tells every peer. In the list's text the fields are
// joined by "*" and the players by "|". Lists within a field are numbers joined by ",".
struct PlayerData {
    int32_t UserId = 0;
    int32_t AvatarId = 0;
    int32_t Flag = 0; // squad
    BotType Bot{};
    FixedVector3 V3;         // where it starts; zero: at a birth point
    int32_t BotStrength = 0; // row of the AI level table
    int32_t Level = 0;
    int32_t SkinId = 0;
    int32_t DeathBoxSkinId = 0;
    int32_t KillEffectId = 0;
    std::string PropSkinIds;  // pairs of prop kind and skin
    std::string GraphIDs;     // started on the avatar
    std::string EquipmentIds; // pairs of equipment and level

    bool operator==(const PlayerData&) const = default;

    static void Encode(const PlayerData& player, std::string& text); // appends, as the next does
    static void Encode(const std::vector<PlayerData>& players, std::string& text);
    // FormatError for anything unsound. The list stays as it was then.
    static PlayerData Decode(std::string_view text);
    static void Decode(std::string_view text, std::vector<PlayerData>& players); // appends
};

} // namespace sim
