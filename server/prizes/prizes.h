#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "server/accounts/services.h"

// Items and rewards besides those of battles, and what players do with them.
namespace server {

struct Reason { // why the player gets an item, for the client to show
    const char* Why = nullptr;
    int32_t Which = 0;
};
// Gold and chests have fields of their own in the profile; everything else goes to its Items.
void Give(const ServerTables& tables, Profile& profile, int32_t itemId, int32_t count, Reason reason = {});
void GiveAll(const ServerTables& tables, Profile& profile, const std::vector<int32_t>& pairs, Reason reason = {});
void GivePrize(const ServerTables& tables, Profile& profile, int32_t prizeId, Reason reason = {});
// Whether the player has the item, or it is free for all.
bool Owns(const ServerTables& tables, const Profile& profile, int32_t itemId);
bool OwnsHero(const ServerTables& tables, const Profile& profile, int32_t hero, int32_t skin);

// Each season level, mastery level and number of stars brings its prize when it is first reached.
bool AddSeasonExp(const ServerTables& tables, Profile& profile, int32_t exp);  // false: already at the highest level
void AddMastery(const ServerTables& tables, Profile& profile, int32_t change); // of the chosen hero
void ChooseHero(const ServerTables& tables, Profile& profile, int32_t hero);
void AddStars(const ServerTables& tables, Profile& profile, int32_t stars);
bool BuySeasonLevels(const ServerTables& tables, Profile& profile, int32_t upTo); // costs diamonds

// Starts a new day if one has begun: renews daily tasks and offers, and adds a daily gift.
void BeginDay(const Services& services, Account& account);
// Starts a new season, at its first level, if one has begun. If the system clock was wrong, the former one goes on. Not
// before purchases: the client doesn't know the new levels and prices yet.
void BeginSeason(const Services& services, Account& account);
// Random items as its table says, and sometimes the next better chest.
std::vector<OwnedItem> OpenChest(Services& services, Profile& profile, int32_t chestId);
// Adds a won challenge; its first win brings a reward.
void WinChallenge(const ServerTables& tables, Profile& profile, int32_t level);
const char* RaiseLevel(const ServerTables& tables, Profile& profile, int32_t to); // null: done; else the problem
// An offer of the store, such as "Chest", 1. False: not on offer for this player, or not enough money.
bool Buy(const ServerTables& tables, Profile& profile, std::string_view kind, int32_t id);
// Returns null, or the problem.
const char* CreateSquad(Services& services, Account& account, const std::string& name, int32_t icon);
// False: at the highest level, or not enough money.
bool ImproveEquipment(const ServerTables& tables, Profile& profile, int32_t id);
std::string WornEquipment(const Profile& profile);                                 // "equipment id,level,..."
bool ChooseWeaponSkin(const ServerTables& tables, Profile& profile, int32_t skin); // false: not owned
std::string WeaponSkins(const ServerTables& tables, const Profile& profile);       // "weapon id,skin id,..."

} // namespace server
