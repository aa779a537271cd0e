#include "server/prizes/bot_strength.h"

#include <algorithm>

namespace server::BotStrength {

static constexpr int32_t Weakest = 1 * OneLevel, Strongest = 10 * OneLevel;
// Where there are sides, by what he lacks to the weakest the bots of his own are stronger.
static constexpr int32_t MostHelped = -3 * OneLevel;

int32_t Between(const std::vector<const Account*>& people, bool hasSides) {
    if (people.empty()) return (hasSides ? 3 : 5) * OneLevel; // beside stronger ones it hardly matters what he does
    auto strengthOf = [hasSides](const Account* each) { return hasSides ? each->SideStrength : each->BotStrength; };
    int32_t strength = strengthOf(*std::ranges::min_element(people, {}, strengthOf));
    // Only who is weak with all his friends is helped: else one who never plays would win them every battle.
    if (strength < Weakest) strength = std::min(Weakest, strengthOf(*std::ranges::max_element(people, {}, strengthOf)));
    return std::clamp(strength, hasSides ? MostHelped : Weakest, Strongest);
}

int32_t OfSide(int32_t own, int32_t others) {
    return std::min(std::max(others, Weakest) + std::max(0, Weakest - own), Strongest);
}

std::string Weights(int32_t strength) {
    const int32_t level = strength / OneLevel, next = strength % OneLevel;
    std::string weights = std::to_string(level) + "," + std::to_string(OneLevel - next);
    if (next > 0) weights += "," + std::to_string(level + 1) + "," + std::to_string(next);
    return weights;
}
int32_t Level(int32_t strength, int32_t drawn) { return (strength + drawn) / OneLevel; }

// Somebody who does as well as the bots loses more than he wins among many, and meets weaker ones. Of two sides one
// wins, and so should he every other time.
void Follow(Account& account, int32_t met, bool hasSides, int32_t stars) {
    constexpr int32_t AmongMany[] = {-30, 0, 20, 50}, OfTwoSides[] = {-75, 0, 0, 75};
    int32_t& strength = hasSides ? account.SideStrength : account.BotStrength;
    const int32_t change = (hasSides ? OfTwoSides : AmongMany)[stars];
    if (change > 0 && met < strength) return; // no wonder, against weaker ones than his
    strength = std::clamp(strength + change, hasSides ? MostHelped : Weakest, Strongest);
}

} // namespace server::BotStrength
