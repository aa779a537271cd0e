#pragma once
#include <span>
#include <vector>

#include "sim/model/bot_type.h"
#include "sim/model/core.h"

// Avatars, the characters of players and bots: created and removed by the player list while the match gathers players.
// Simulation thread only, except for functions that take a ThreadFrameView.
namespace sim {

struct AvatarLevelData;
struct IAIData;
struct PlayerData;
struct PropData;

namespace AvatarUtils {

// Throws if the list can't be applied as a whole: unknown avatars or bot strengths, incomplete pairs, start positions
// outside the world.
void CheckPlayers(const std::vector<PlayerData>& players);
// Creates avatars for new players, updates squads, and removes the avatars of players who are no longer listed,
// together with everything that these avatars created. Only while matching.
void UpdatePlayers(Frame& frame, const std::vector<PlayerData>& players);
EntityHandle CreateAvatar(Frame& frame, const PlayerData& player); // returns the user's avatar if there is one already
EntityHandle GenerateAvatarEntity(Frame& frame, BotType bot);
int32_t GetBotPlayer(Frame& frame); // a free player slot, from 20 down

// level: a bot's strength; ignored for people's characters.
void InitAI(Frame& frame, EntityHandle entity, const IAIData& data, int32_t level, BotType bot);
void InitAvatarLevelData(Frame& frame, EntityHandle entity);
void SetAvatarLevelItemData(Frame& frame, EntityHandle entity, const AvatarLevelData& data);
void InitEquipment(Frame& frame, EntityHandle entity, std::span<const int32_t> equipmentIds); // pairs of id and level
void SetEquipmentItemData(Frame& frame, EntityHandle entity, int32_t equipmentId, int32_t level);

// Stores the player's chosen skins.
void InitPersonalize(Frame& frame, EntityHandle entity, int32_t deathBoxSkinId, int32_t killEffectId,
                     std::span<const int32_t> propSkinIds);                            // pairs of prop kind and skin
int32_t GetSelfPropSkinId(ThreadFrameView frame, EntityHandle entity, int32_t kindId); // 0: none chosen
// Skin for a prop that the entity receives: skinId unless it is the prop's default, else the entity's choice, else the
// default.
int32_t GetPropSkinId(ThreadFrameView frame, EntityHandle entity, int32_t propId, int32_t skinId);
int32_t GetPropSkinId(ThreadFrameView frame, EntityHandle entity, const PropData& prop, int32_t skinId);

// Bind avatars to the slots of the players who control them. BindInput returns false if the user has no avatar yet.
bool BindInput(Frame& frame, PlayerSlot player, int32_t userId);
void BindAllInput(Frame& frame);

// Remove thrown props, bullets, missiles and turrets: those that one avatar created, or all.
void ResetAdditive(Frame& frame, EntityHandle entity);
void ResetAllAdditive(Frame& frame);
void ResetAllAvatars(Frame& frame); // recreates each at its position

// Whether a team sees the target: it isn't invisible, or a member of the team is within view radius.
bool InView(ThreadFrameView frame, const std::vector<EntityHandle>& team, EntityHandle target);
void ChangeCanBeingScout(ThreadFrameView frame, EntityHandle entity, bool canBeingScout);

} // namespace AvatarUtils
} // namespace sim
