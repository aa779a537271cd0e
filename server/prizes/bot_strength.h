#pragma once
#include <string>
#include <vector>

#include "server/accounts/accounts.h"

// The strength of the bots that players meet, in hundredths of a level: at 130, three of ten bots have level 2, the
// others level 1. It follows the player's results, so that everyone wins some battles.
namespace server::BotStrength {

constexpr int32_t OneLevel = 100;

// The strength that suits the weakest of these players.
int32_t ForPlayers(const std::vector<const Account*>& people, bool hasSides);
// The strength of one side's bots, from what suits its own players and what suits the other side's.
int32_t ForSide(int32_t own, int32_t others);
std::string Weights(int32_t strength);          // "level,weight,..." for the client
int32_t Level(int32_t strength, int32_t drawn); // of one bot; drawn: a random number from 0 to 99
// Updates a player's strength after a battle against bots of strength `met`.
void Adjust(Account& account, int32_t met, bool hasSides, int32_t stars);

} // namespace server::BotStrength
