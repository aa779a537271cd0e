#include "server/prizes/bot_strength.h"

#include <algorithm>

namespace server::BotStrength {

static constexpr int32_t Weakest = 1 * OneLevel, Strongest = 10 * OneLevel;
// In battles between two sides a player's strength may fall below the weakest level. The bots on the player's own side
// then get stronger by the difference.
static constexpr int32_t MaxHelped = -3 * OneLevel;

int32_t ForPlayers(const std::vector<const Account*>& people, bool hasSides) {
    // A side without players. The other side's bots get this strength: beside stronger ones its players hardly matter.
    if (people.empty()) return (hasSides ? 3 : 5) * OneLevel;
    auto strengthOf = [hasSides](const Account* each) { return hasSides ? each->SideStrength : each->BotStrength; };
    int32_t strength = strengthOf(*std::ranges::min_element(people, {}, strengthOf));
    // Extra help only if all these players are weak: otherwise one idle friend would win them every battle.
    if (strength < Weakest) strength = std::min(Weakest, strengthOf(*std::ranges::max_element(people, {}, strengthOf)));
    return std::clamp(strength, hasSides ? MaxHelped : Weakest, Strongest);
}

int32_t ForSide(int32_t own, int32_t others) {
    return std::min(std::max(others, Weakest) + std::max(0, Weakest - own), Strongest);
}

std::string Weights(int32_t strength) {
    const int32_t level = strength / OneLevel, next = strength % OneLevel;
    std::string weights = std::to_string(level) + "," + std::to_string(OneLevel - next);
    if (next > 0) weights += "," + std::to_string(level + 1) + "," + std::to_string(next);
    return weights;
}
int32_t Level(int32_t strength, int32_t drawn) { return (strength + drawn) / OneLevel; }

// Among many teams, an average result lowers the strength, so that players win more often than each bot does. Between
// two sides, players should win every other battle.
void Adjust(Account& account, int32_t met, bool hasSides, int32_t stars) {
    constexpr int32_t AmongMany[] = {-30, 0, 20, 50}, OfTwoSides[] = {-75, 0, 0, 75};
    int32_t& strength = hasSides ? account.SideStrength : account.BotStrength;
    const int32_t change = (hasSides ? OfTwoSides : AmongMany)[stars];
    if (change > 0 && met < strength) return; // a good result against weaker bots than usual proves nothing
    strength = std::clamp(strength + change, hasSides ? MaxHelped : Weakest, Strongest);
}

} // namespace server::BotStrength
