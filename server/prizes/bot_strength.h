#pragma once
#include <string>
#include <vector>

#include "server/accounts/accounts.h"

// How strong the bots are that somebody meets, in hundredths of a level: at 130 three of ten are of level 2, the others
// of level 1. It follows how his battles go, so that everybody wins some.
namespace server::BotStrength {

constexpr int32_t OneLevel = 100;

// What suits the weakest; the others can help themselves.
int32_t Between(const std::vector<const Account*>& people, bool hasSides);
// Of a side's bots, by what suits its own people and those whom they meet.
int32_t OfSide(int32_t own, int32_t others);
std::string Weights(int32_t strength);                                    // level, weight, …
int32_t Level(int32_t strength, int32_t drawn);                           // of one bot, who has drawn 0 to 99
void Follow(Account& account, int32_t met, bool hasSides, int32_t stars); // after a battle with these

} // namespace server::BotStrength
