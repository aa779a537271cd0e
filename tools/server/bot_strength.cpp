#include "tools/server/bot_strength.h"

#include <algorithm>

namespace tools::BotStrength {

static constexpr int32_t Level = 100, Weakest = 1 * Level, Strongest = 10 * Level;

int32_t Between(const std::vector<const Account*>& people) {
    int32_t strength = people.empty() ? 5 * Level : Strongest;
    for (const Account* each : people) strength = std::min(strength, each->BotStrength);
    return std::clamp(strength, Weakest, Strongest);
}

std::string Weights(int32_t strength) {
    const int32_t level = strength / Level, next = strength % Level;
    std::string weights = std::to_string(level) + "," + std::to_string(Level - next);
    if (next > 0) weights += "," + std::to_string(level + 1) + "," + std::to_string(next);
    return weights;
}

// Somebody who does as well as the bots loses more than he wins among many, and meets weaker ones. With nine others in
// two sides a battle tells little about him.
void Follow(Account& account, int32_t met, bool hasSides, int32_t stars) {
    constexpr int32_t AmongMany[] = {-30, 0, 20, 50}, OfTwoSides[] = {-10, 0, 0, 10};
    const size_t of = size_t(std::clamp(stars, 0, 3));
    const int32_t change = hasSides ? OfTwoSides[of] : AmongMany[of];
    if (change > 0 && met < account.BotStrength) return; // no wonder, against weaker ones than his
    account.BotStrength = std::clamp(account.BotStrength + change, Weakest, Strongest);
}

} // namespace tools::BotStrength
