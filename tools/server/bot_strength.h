#pragma once
#include <string>
#include <vector>

#include "tools/server/accounts.h"
#include "tools/server/tables.h"

// How strong the bots are that somebody meets, in hundredths of a level: at 130 three of ten are of level 2, the others
// of level 1. It follows how his battles go, so that everybody wins some.
namespace tools::BotStrength {

int32_t Between(const std::vector<const Account*>& people); // what suits the weakest; the others can help themselves
std::string Weights(int32_t strength);                      // level, weight, …
void Follow(Account& account, int32_t met, bool hasSides, int32_t stars);

} // namespace tools::BotStrength
