#pragma once
#include <cstdint>
#include <string>

#include "tools/server/services.h"

// What a player wins besides a battle's own reward, and what he can do with it.
namespace tools {

// Gold and chests have their places in the profile; all else lies among his items.
void Give(const ServerTables& tables, Profile& profile, int32_t itemId, int32_t count);
void GiveAll(const ServerTables& tables, Profile& profile, std::string_view items); // "1,100,3,10"
bool Owns(const ServerTables& tables, const Profile& profile, int32_t itemId);      // or everybody has it

// Each level, and each number of stars, brings its prize when it is first reached.
void AddSeasonExp(const ServerTables& tables, Profile& profile, int32_t exp);
void AddMastery(const ServerTables& tables, Profile& profile, int32_t change);
void AddStars(const ServerTables& tables, Profile& profile, int32_t stars);

void RefreshTasks(const Services& services, Account& account);               // once a day they begin anew
const char* RaiseLevel(const ServerTables& tables, Profile& profile);        // why not; null: it is done
std::string WeaponSkins(const ServerTables& tables, const Profile& profile); // "1200,1201": a weapon and its skin, …

} // namespace tools
