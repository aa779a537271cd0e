#pragma once
#include <span>
#include <string_view>
#include <vector>

#include "sim/model/core.h"

// Interactables: zones and devices on the map that affect characters or projectiles nearby. Simulation thread only,
// except for functions that take a ThreadFrameView.
namespace sim {

struct Casting;
struct DeleteFlyerData;

namespace InteractionUtils {

// Reset the interactables of the scene.
void InitTeleport(Frame& frame);
void InitBoosters(Frame& frame);
void InitPropSpawners(Frame& frame);
void InitMachine(Frame& frame);
void InitScout(Frame& frame);
void InitDeleteFlyer(Frame& frame);

// Update the interactables for one tick.
void UpdateTeleports(Frame& frame);
void UpdateBoosters(Frame& frame);
void UpdatePropSpawners(Frame& frame);
void UpdateMachines(Frame& frame);
void UpdateCasting(Frame& frame);
void UpdateScout(Frame& frame);
void UpdateDeleteFlyer(Frame& frame);

int32_t AddCasting(Frame& frame, Casting casting); // returns the new id

// Adds a zone that reports the characters inside it. flag: team of the zone; isTeam: reports that team, else all
// others. With an id, the scene's table provides the other values. Returns the instance id, or 0 for an unknown key
// name.
int32_t AddScout(Frame& frame, EntityHandle source, int32_t id, std::string_view keyName, bool isTeam, int32_t flag,
                 int32_t duration, int32_t interval, FixedNum radius, bool includeInvisible, int32_t count,
                 FixedVector3 point, bool isFollowSource);
// Adds the characters within the radius of any of the points, nearest to the centre first. Returns whether there are
// any.
bool CheckScout(Frame& frame, FixedVector3 center, std::span<const FixedVector3> points, FixedNum radius, int32_t flag,
                bool isTeam, bool includeInvisible, std::vector<EntityHandle>& list);
void PushScoutEntities(ThreadFrameView frame, FixedNum centerX, FixedNum centerZ, std::vector<EntityHandle>& list,
                       EntityHandle entity);

// Adds a zone that deletes projectiles: those of its team if isTeam, else those of all others. With a key above 0, it
// replaces the initiator's previous zone with that key. Returns the instance id.
int32_t AddDeleteFlyer(Frame& frame, EntityHandle initiator, int32_t flag, int32_t duration, bool isTeam,
                       FixedNum radius, FixedVector3 center, int32_t keyInt, bool isFollow);
// instId 0: finds the zone by initiator and key
void RemoveDeleteFlyer(Frame& frame, int32_t instId, EntityHandle initiator, int32_t keyInt);
DeleteFlyerData GetDeleteFlyer(ThreadFrameView frame, int32_t instId); // InstId 0: not found
// The first zone at the point that deletes projectiles of the team; InstId 0: none.
DeleteFlyerData InDeleteZone(ThreadFrameView frame, int32_t flag, FixedVector3 point);

} // namespace InteractionUtils
} // namespace sim
