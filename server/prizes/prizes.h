#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "server/accounts/services.h"

// What a player wins besides a battle's own reward, and what he can do with it.
namespace server {

struct Reason { // of a prize that the player is shown
    const char* Why = nullptr;
    int32_t Which = 0;
};
// Gold and chests have their places in the profile; all else lies among his items.
void Give(const ServerTables& tables, Profile& profile, int32_t itemId, int32_t count, Reason reason = {});
void GiveAll(const ServerTables& tables, Profile& profile, const std::vector<int32_t>& pairs, Reason reason = {});
void GivePrize(const ServerTables& tables, Profile& profile, int32_t prizeId, Reason reason = {});
bool Owns(const ServerTables& tables, const Profile& profile, int32_t itemId); // or everybody has it
bool OwnsHero(const ServerTables& tables, const Profile& profile, int32_t hero, int32_t skin);

// Each level, and each number of stars, brings its prize when it is first reached.
bool AddSeasonExp(const ServerTables& tables, Profile& profile, int32_t exp); // false: he was at the top already
void AddMastery(const ServerTables& tables, Profile& profile, int32_t change);
void AddStars(const ServerTables& tables, Profile& profile, int32_t stars);
bool BuySeasonLevels(const ServerTables& tables, Profile& profile, int32_t upTo); // for diamonds

// Tasks begin anew, what is sold by the day is there again, and a present waits for who came back.
void BeginDay(const Services& services, Account& account);
// What its table says, and with luck another chest.
std::vector<OwnedItem> OpenChest(Services& services, Profile& profile, int32_t chestId);
void WinChallenge(const ServerTables& tables, Profile& profile, int32_t level);   // the first one pays
const char* RaiseLevel(const ServerTables& tables, Profile& profile, int32_t to); // why not; null: it is done
// One of the store's: "Chest", 1. False: he can't have it, or can't pay.
bool Buy(const ServerTables& tables, Profile& profile, std::string_view kind, int32_t id);
const char* FoundSquad(Services& services, Account& who, const std::string& name, int32_t icon); // why not
bool ImproveEquipment(const ServerTables& tables, Profile& profile, int32_t id); // false: he can't, or can't pay
std::string WornEquipment(const Profile& profile); // "1,2": an equipment and its level, …
bool ChooseWeaponSkin(const ServerTables& tables, Profile& profile, int32_t skin); // false: it isn't his
std::string WeaponSkins(const ServerTables& tables, const Profile& profile); // "1200,1201": a weapon and its skin, …

} // namespace server
