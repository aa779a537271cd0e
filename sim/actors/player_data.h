#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "sim/model/bot_type.h"
#include "sim/model/core.h"

namespace sim {

// An entry of the player list, which every peer receives: a participant of the match and their equipment. In the list's
// text form, fields are joined by "*" and players by "|"; lists within a field are numbers joined by ",".
struct PlayerData {
    int32_t UserId = 0;
    int32_t AvatarId = 0;
    int32_t Flag = 0; // squad number
    BotType Bot{};
    FixedVector3 V3;         // start position; zero: a birth point
    int32_t BotStrength = 0; // row of the AI level table
    int32_t Level = 0;
    int32_t SkinId = 0;
    int32_t DeathBoxSkinId = 0;
    int32_t KillEffectId = 0;
    std::string PropSkinIds;  // pairs of prop kind and skin
    std::string GraphIDs;     // ids of state graphs to start on the avatar
    std::string EquipmentIds; // pairs of equipment and level

    bool operator==(const PlayerData&) const = default;

    // Both append to text.
    static void Encode(const PlayerData& player, std::string& text);
    static void Encode(const std::vector<PlayerData>& players, std::string& text);
    // Both throw FormatError for invalid text, and leave players unchanged then.
    static PlayerData Decode(std::string_view text);
    static void Decode(std::string_view text, std::vector<PlayerData>& players); // appends
};

} // namespace sim
