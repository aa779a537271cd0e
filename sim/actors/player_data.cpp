#include "sim/actors/player_data.h"

#include <charconv>

#include "common/errors.h"
#include "common/format.h"
#include "common/text.h"
#include "lockstep/math/conversions.h"

namespace sim {

using common::Trim;

namespace {

[[noreturn]] void Fail(std::string_view what, std::string_view text) {
    throw common::FormatError(common::Format("a player's {0} can't be \"{1}\"", what, text));
}

// Moves the text up to the next separator from rest to part. Returns false once the text is used up.
bool Next(std::string_view& rest, bool& isLast, char separator, std::string_view& part) {
    if (isLast) return false;
    size_t end = rest.find(separator);
    part = rest.substr(0, end);
    isLast = end == rest.npos;
    if (!isLast) rest.remove_prefix(end + 1);
    return true;
}

int32_t ToNumber(std::string_view what, std::string_view text) {
    std::string_view digits = Trim(text);
    if (digits.starts_with('+') && !digits.starts_with("+-")) digits.remove_prefix(1);
    int32_t value = 0;
    auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    if (error != std::errc() || end != digits.data() + digits.size()) Fail(what, text);
    return value;
}

BotType ToBot(std::string_view text) {
    int64_t value = 0;
    if (common::EnumFromText(EnumNames(BotType{}), text, &value)) return BotType(value);
    int32_t number = ToNumber("kind", text);
    if (number < 0 || number > int32_t(BotType::Training)) Fail("kind", text);
    return BotType(number);
}

FixedVector3 ToPosition(std::string_view text) {
    std::string_view inside = Trim(text);
    size_t end = inside.find(')');
    if (!inside.starts_with('(') || end == inside.npos) Fail("position", text);
    inside = inside.substr(1, end - 1);
    FixedNum parts[3];
    int count = 0;
    bool isLast = false;
    for (std::string_view part; Next(inside, isLast, ',', part); ++count) {
        if (count == 3) Fail("position", text);
        parts[count] = ParseFixedNum(part);
    }
    if (count != 3) Fail("position", text);
    return {parts[0], parts[1], parts[2]};
}

std::string PositionText(FixedVector3 v) {
    auto part = [](FixedNum n) { return FloatToText(ToFloat(n)); };
    return "(" + part(v.X) + ", " + part(v.Y) + ", " + part(v.Z) + ")";
}

} // namespace

void PlayerData::Encode(const PlayerData& p, std::string& text) {
    text += common::Format("{0}*{1}*{2}*{3}*{4}*{5}*{6}*", p.UserId, p.AvatarId, p.Flag, p.Bot, PositionText(p.V3),
                           p.BotStrength, p.Level);
    text += common::Format("{0}*{1}*{2}*{3}*{4}*{5}", p.SkinId, p.DeathBoxSkinId, p.KillEffectId, p.PropSkinIds,
                           p.GraphIDs, p.EquipmentIds);
}

void PlayerData::Encode(const std::vector<PlayerData>& players, std::string& text) {
    for (const PlayerData& player : players) {
        Encode(player, text);
        if (&player != &players.back()) text += '|';
    }
}

PlayerData PlayerData::Decode(std::string_view text) {
    std::string_view fields[13], rest = text;
    bool isLast = false;
    for (std::string_view& field : fields)
        if (!Next(rest, isLast, '*', field)) Fail("record", text);
    PlayerData p;
    p.UserId = ToNumber("user id", fields[0]);
    p.AvatarId = ToNumber("avatar", fields[1]);
    p.Flag = ToNumber("squad", fields[2]);
    p.Bot = ToBot(fields[3]);
    p.V3 = ToPosition(fields[4]);
    p.BotStrength = ToNumber("strength", fields[5]);
    p.Level = std::max(1, ToNumber("level", fields[6]));
    p.SkinId = ToNumber("skin", fields[7]);
    p.DeathBoxSkinId = ToNumber("death box", fields[8]);
    p.KillEffectId = ToNumber("kill effect", fields[9]);
    p.PropSkinIds = fields[10];
    p.GraphIDs = fields[11];
    p.EquipmentIds = fields[12];
    return p;
}

void PlayerData::Decode(std::string_view text, std::vector<PlayerData>& players) {
    if (text.empty()) return;
    const size_t before = players.size();
    try {
        bool isLast = false;
        for (std::string_view player; Next(text, isLast, '|', player);) players.push_back(Decode(player));
    } catch (...) {
        players.resize(before);
        throw;
    }
}

} // namespace sim
