/*
 * Runs boosters, prop spawners, machines and castings from dictionaries held in the frame. The
 * FrameExtensions functions allocate those dictionaries and have to run before anything resolves
 * them; the Init functions of InteractionUtils then fill the ones that come from tables. The
 * update steps compare stored ticks with the frame number instead of counting down, so a waiting
 * interactable needs no write per tick. Castings have no table: AddCasting stores them and
 * UpdateCasting removes them.
 */
#include "sim/match/interaction_utils.h"

#include "sim/combat/combat_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/interactions.h"
#include "sim/match/sd_get_near_avatar_fast.h"
#include "sim/match/squad_utils.h"
#include "sim/model/casting.h"
#include "sim/model/delete_flyer.h"
#include "sim/model/machine.h"
#include "sim/model/scout.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/interaction_config.h"

// Boosters, prop spawners, machines and castings. Teleports, scouts and the zones that delete projectiles have files of
// their own. What an interactable did is stored before its graphs start: one that fails doesn't try again every tick.
namespace sim {

using namespace FrameExtensions;

void FrameExtensions::InitTeleport(Frame& frame) { frame.Allocate(frame.Global()->TeleportDict); }
void FrameExtensions::InitBooster(Frame& frame) { frame.Allocate(frame.Global()->BoosterDict); }
// Needs two dictionaries with the same keys: the tick from which a spawner may act, and the node
// of the prop it placed.
void FrameExtensions::InitPropSpawner(Frame& frame) {
    frame.Allocate(frame.Global()->PropSpawnerDict);
    frame.Allocate(frame.Global()->PropSpawnerNodeDict);
}
void FrameExtensions::InitMachine(Frame& frame) { frame.Allocate(frame.Global()->MachineDict); }
void FrameExtensions::InitCasting(Frame& frame) { frame.Allocate(frame.Global()->CastingDict); }
void FrameExtensions::InitScout(Frame& frame) { frame.Allocate(frame.Global()->ScoutDict); }
void FrameExtensions::InitDeleteFlyer(Frame& frame) { frame.Allocate(frame.Global()->DeleteFlyerDict); }

// Null if the id has no entry; the getters below behave the same way.
const int32_t* FrameExtensions::TryGetTeleportTick(ThreadFrameView frame, int32_t id) {
    return frame->Resolve(frame->Global()->TeleportDict).TryGet(id);
}
// The booster can trigger once the frame number reaches this tick.
const int32_t* FrameExtensions::TryGetBoosterTick(ThreadFrameView frame, int32_t id) {
    return frame->Resolve(frame->Global()->BoosterDict).TryGet(id);
}
// The tick stays in the past while a prop lies at the spawner, so it doesn't tell on its own
// whether one is there.
const int32_t* FrameExtensions::TryGetPropSpawnerTick(ThreadFrameView frame, int32_t id) {
    return frame->Resolve(frame->Global()->PropSpawnerDict).TryGet(id);
}
// Also null once the machine is used up, because UpdateMachines removes it then.
const MachineC* FrameExtensions::TryGetMachine(ThreadFrameView frame, int32_t id) {
    return frame->Resolve(frame->Global()->MachineDict).TryGet(id);
}

// The current tick as the ready tick makes a booster usable at once.
void InteractionUtils::InitBoosters(Frame& frame) {
    auto boosters = frame.Resolve(frame.Global()->BoosterDict);
    boosters.Clear();
    for (const BoosterData& data : InteractionConfig::GetBoosterDict()) boosters.Add(data.id, frame.Number());
}

void InteractionUtils::InitPropSpawners(Frame& frame) {
    auto ready = frame.Resolve(frame.Global()->PropSpawnerDict);
    auto nodes = frame.Resolve(frame.Global()->PropSpawnerNodeDict);
    ready.Clear();
    nodes.Clear();
    for (const PropSpawnerData& data : InteractionConfig::GetPropSpawnerDict()) {
        ready.Add(data.id, frame.Number() + data.initCoolDown);
        // Node 0 means that no prop is out.
        nodes.Add(data.id, 0);
    }
}

void InteractionUtils::InitMachine(Frame& frame) {
    auto machines = frame.Resolve(frame.Global()->MachineDict);
    machines.Clear();
    // The values are CanUseTick, Tick and UseCount: usable at once, no countdown running, and
    // 10000 uses if the table gives 0.
    for (const MachineData& data : InteractionConfig::GetMachineDict())
        machines.Add(data.id, {0, 0, data.useCount == 0 ? 10000 : data.useCount});
}

void InteractionUtils::UpdateBoosters(Frame& frame) {
    for (auto [id, ready] : frame.Resolve(frame.Global()->BoosterDict)) {
        if (ready > frame.Number()) continue;
        const BoosterData& data = InteractionConfig::GetBoosterData(id);
        EntityHandle user;
        ForEachInRange(frame, data.position, data.radius, [&](EntityHandle entity, AvatarInteraction&) {
            user = entity;
            return false; // one at a time
        });
        // Without a user the ready tick stays in the past, so the booster looks again in the next
        // tick.
        if (!user) continue;
        // Writes through to the dictionary entry. Triggered at tick 200 with an interval of 150,
        // the booster is ready again at 350. This happens without a graph too.
        ready = frame.Number() + data.interval;
        if (data.graphId != 0) StateDevSystem::AddStateDev(frame, user, data.graphId, data.time);
    }
}

void InteractionUtils::UpdatePropSpawners(Frame& frame) {
    // Cooldowns are stored as ticks, so they keep running out while nothing is placed here.
    if (!InGaming(frame)) return;
    auto nodes = frame.Resolve(frame.Global()->PropSpawnerNodeDict);
    for (auto [id, ready] : frame.Resolve(frame.Global()->PropSpawnerDict)) {
        if (ready > frame.Number()) continue;
        int32_t& node = nodes[id];
        if (node != 0 && GetPropNode(frame, node)) continue;
        const PropSpawnerData& data = InteractionConfig::GetPropSpawnerData(id);
        // The prop placed earlier is gone, so the cooldown starts now. Noticed at tick 1000 with
        // an interval of 300, it ends at 1300, when the empty node leads to a new prop below.
        if (node != 0) {
            node = 0;
            ready = frame.Number() + data.interval;
            continue;
        }
        PropInst prop;
        prop.PropId = data.propId;
        prop.Value = data.val;
        node = AddPropNode(frame, data.position.XZ(), prop);
    }
}

// A machine passes through three states: on cooldown until CanUseTick, idle with Tick 0, and
// counting down to Tick while characters are near. The trigger puts it back on cooldown with one
// use less.
void InteractionUtils::UpdateMachines(Frame& frame) {
    if (InBanInteracting(frame)) return;
    auto machines = frame.Resolve(frame.Global()->MachineDict);
    PooledList<EntityHandle> users;
    for (auto [key, machine] : machines) {
        if (machine.CanUseTick > frame.Number()) continue;
        // Copied, as the id is still needed to remove the entry after the machine has been
        // overwritten.
        const int32_t id = key;
        const MachineData& data = InteractionConfig::GetMachineData(id);
        users.clear();
        for (auto [entity, interaction] : frame.All<AvatarInteraction>()) {
            const Pose3D* pose = LivingPose(frame, entity);
            // Compares squares to avoid a root, and ignores height. A character exactly at the
            // radius is outside.
            if (!pose || (pose->Position - data.point).XZ().SqrLength() >= data.radius * data.radius) continue;
            // The order of this list matters, since isSingle keeps its first entry.
            CombatUtils::PushToEntities(frame, users, entity, data.point);
        }
        // With a time of 90, a character arriving at tick 500 sets Tick to 590. If the area is
        // empty in a tick before that, Tick returns to 0 and the next arrival starts the full time
        // again.
        if (machine.Tick == 0 || frame.Number() < machine.Tick) {
            if (users.empty())
                machine.Tick = 0;
            else if (machine.Tick == 0)
                machine.Tick = frame.Number() + data.time;
            continue;
        }
        EntityCommandBufferSystem::PushEvent<EventOnMachineTrigger>(frame, {}, id);
        machine = {frame.Number() + data.cd, 0, machine.UseCount - 1};
        // The last use removes the machine for good, so neither the entry nor its reference may be
        // used below; the graphs rely on data and users alone.
        if (machine.UseCount < 1) machines.Remove(id);
        if (data.graphId == 0) continue;
        // The graph runs once on the poison circle entity, so the users and isSingle play no part.
        if (data.actPoison) {
            StateDevSystem::AddStateDev(frame, frame.Global()->PoisonCircleEntity, data.graphId, data.graphDuration);
            continue;
        }
        if (data.isSingle && users.size() > 1) users.resize(1);
        for (EntityHandle user : users) StateDevSystem::AddStateDev(frame, user, data.graphId, data.graphDuration);
    }
}

int32_t InteractionUtils::AddCasting(Frame& frame, Casting casting) {
    // Overwrites any id set by the caller. The counter only goes up here, so an id isn't handed
    // out twice.
    casting.Id = ++frame.Global()->CurCastingId;
    frame.Resolve(frame.Global()->CastingDict).Add(casting.Id, casting);
    return casting.Id;
}

void InteractionUtils::UpdateCasting(Frame& frame) {
    auto castings = frame.Resolve(frame.Global()->CastingDict);
    if (castings.Empty()) return;
    PooledList<EntityHandle> inside;
    PooledList<int32_t> ended;
    for (auto [id, entry] : castings) {
        const Casting casting = entry; // graphs may add others
        inside.clear();
        // Looks up the creator's team flag in each tick, so a change of team affects castings that
        // are already running.
        SdGetNearAvatarFast::GetNearAvatarFast(frame, casting.Creator, SquadUtils::Flag(frame, casting.Creator),
                                               casting.Pos, casting.Radius, 360, inside, casting.IncludeSelf,
                                               casting.IncludeTeam, casting.IncludeEnemy, casting.IncludeFall);
        // An area with nobody inside ends in this tick, however much of its time is left.
        bool isHeld = !inside.empty();
        if (isHeld && frame.Number() != casting.CreateTick + casting.Duration) continue;
        ended.push_back(casting.Id);
        SdOnCastingEnd::On(frame, casting.Creator, casting.Id, isHeld);
    }
    // Removed after the loop, so the entry is still in the dictionary while its end event is
    // handled.
    for (int32_t id : ended) castings.Remove(id);
}

} // namespace sim
