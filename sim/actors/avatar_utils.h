#pragma once
#include <span>
#include <vector>

#include "sim/model/bot_type.h"
#include "sim/model/core.h"

// The avatars: the characters of players and bots. They follow the player list while the match gathers its players.
// Simulation thread only, but for the look-ups on a ThreadFrameView.
namespace sim {

struct AvatarLevelData;
struct IAIData;
struct PlayerData;
struct PropData;

namespace AvatarUtils {

// Throws for a list that can't be applied whole: an avatar or a strength that isn't in the tables, broken pairs,
// a start outside the world.
void CheckPlayers(const std::vector<PlayerData>& players);
// Creates who is new, changes squads, and removes who is no longer named, with all it left behind. Only while matching.
void UpdatePlayers(Frame& frame, const std::vector<PlayerData>& players);
EntityHandle CreateAvatar(Frame& frame, const PlayerData& player); // or the user's avatar that is there
EntityHandle GenerateAvatarEntity(Frame& frame, BotType bot);
int32_t GetBotPlayer(Frame& frame); // the highest player number from 20 down that no avatar has

// A level below 0: a human's.
void InitAI(Frame& frame, EntityHandle entity, const IAIData& data, int32_t level, BotType bot);
void InitAvatarLevelData(Frame& frame, EntityHandle entity);
void SetAvatarLevelItemData(Frame& frame, EntityHandle entity, const AvatarLevelData& data);
void InitEquipment(Frame& frame, EntityHandle entity, std::span<const int32_t> equipmentIds); // pairs of id and level
void SetEquipmentItemData(Frame& frame, EntityHandle entity, int32_t equipmentId, int32_t level);

// Skins.
void InitPersonalize(Frame& frame, EntityHandle entity, int32_t deathBoxSkinId, int32_t killEffectId,
                     std::span<const int32_t> propSkinIds);                            // pairs of prop kind and skin
int32_t GetSelfPropSkinId(ThreadFrameView frame, EntityHandle entity, int32_t kindId); // 0: none chosen
// The skin of a prop that this entity receives: the prop's own special one, else the entity's choice.
int32_t GetPropSkinId(ThreadFrameView frame, EntityHandle entity, int32_t propId, int32_t skinId);
int32_t GetPropSkinId(ThreadFrameView frame, EntityHandle entity, const PropData& prop, int32_t skinId);

// An avatar gets its player's input as soon as both have come. False: that user has no avatar yet.
bool BindInput(Frame& frame, PlayerSlot player, int32_t userId);
void BindAllInput(Frame& frame);

// What avatars made: thrown props, bullets, missiles and turrets.
void ResetAdditive(Frame& frame, EntityHandle entity);
void ResetAllAdditive(Frame& frame);
void ResetAllAvatars(Frame& frame); // each is made anew where it stands

// Whether a team sees the target: it isn't hidden, or one of them is near enough.
bool InView(ThreadFrameView frame, const std::vector<EntityHandle>& team, EntityHandle target);
void ChangeCanBeingScout(ThreadFrameView frame, EntityHandle entity, bool canBeingScout);

} // namespace AvatarUtils
} // namespace sim
