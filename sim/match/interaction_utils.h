#pragma once
#include <span>
#include <string_view>
#include <vector>

#include "sim/model/core.h"

// Zones and other things on the map that act on who or what comes near. Simulation thread only, but for the look-ups on
// a ThreadFrameView.
namespace sim {

struct Casting;
struct DeleteFlyerData;

namespace InteractionUtils {

// Put the scene's interactables back to their start.
void InitTeleport(Frame& frame);
void InitBoosters(Frame& frame);
void InitPropSpawners(Frame& frame);
void InitMachine(Frame& frame);
void InitScout(Frame& frame);
void InitDeleteFlyer(Frame& frame);

// One tick each.
void UpdateTeleports(Frame& frame);
void UpdateBoosters(Frame& frame);
void UpdatePropSpawners(Frame& frame);
void UpdateMachines(Frame& frame);
void UpdateCasting(Frame& frame);
void UpdateScout(Frame& frame);
void UpdateDeleteFlyer(Frame& frame);

int32_t AddCasting(Frame& frame, Casting casting); // its new id

// A zone that reports who is inside; flag: the squad it works for. Returns its instance id, 0 for an unknown key name.
// With an id the scene's table tells the rest. isTeam: reports that squad, else all others.
int32_t AddScout(Frame& frame, EntityHandle source, int32_t id, std::string_view keyName, bool isTeam, int32_t flag,
                 int32_t duration, int32_t interval, FixedNum radius, bool includeInvisible, int32_t count,
                 FixedVector3 point, bool isFollowSource);
// Adds who is inside any of the circles, the nearest to the centre first. False: nobody.
bool CheckScout(Frame& frame, FixedVector3 center, std::span<const FixedVector3> points, FixedNum radius, int32_t flag,
                bool isTeam, bool includeInvisible, std::vector<EntityHandle>& list);
void PushScoutEntities(ThreadFrameView frame, FixedNum centerX, FixedNum centerZ, std::vector<EntityHandle>& list,
                       EntityHandle entity);

// A zone that deletes projectiles: those of its team, or of all others. With a key above 0 it replaces the initiator's
// earlier zone of that key. Returns its instance id.
int32_t AddDeleteFlyer(Frame& frame, EntityHandle initiator, int32_t flag, int32_t duration, bool isTeam,
                       FixedNum radius, FixedVector3 center, int32_t keyInt, bool isFollow);
void RemoveDeleteFlyer(Frame& frame, int32_t instId, EntityHandle initiator, int32_t keyInt); // instId 0: by its key
DeleteFlyerData GetDeleteFlyer(ThreadFrameView frame, int32_t instId);                        // InstId 0: none
// The first zone that deletes the projectiles of that team at that point; InstId 0: none.
DeleteFlyerData InDeleteZone(ThreadFrameView frame, int32_t flag, FixedVector3 point);

} // namespace InteractionUtils
} // namespace sim
