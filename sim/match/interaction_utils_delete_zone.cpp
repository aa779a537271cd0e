/*
 * Keeps zones in DeleteFlyerDict, moves those that follow their initiator and drops them when
 * their time is up. Adding and removing both raise an event for the initiator's graphs, which may
 * change the zones in turn, so the dictionary is updated before the event in AddDeleteFlyer and
 * Remove.
 */
#include "sim/graphs/sd_events.h"
#include "sim/match/interaction_utils.h"
#include "sim/model/delete_flyer.h"
#include "sim/model/frame.h"

// Zones that delete projectiles.
namespace sim {
namespace {

FrameDictionary<int32_t, DeleteFlyerData> Zones(ThreadFrameView frame) {
    return frame->Resolve(frame->Global()->DeleteFlyerDict);
}

DeleteFlyerData* FindZone(Frame& frame, EntityHandle initiator, int32_t keyInt) {
    // Keys below 1 mean "no key" and match nothing, so an initiator can have several such zones at
    // once.
    if (keyInt < 1) return nullptr;
    for (auto [id, zone] : Zones(frame))
        if (zone.KeyInt == keyInt && zone.Initiator == initiator) return &zone;
    return nullptr;
}

// Takes the zone by value, because the event still needs it after its entry is gone.
void Remove(Frame& frame, DeleteFlyerData zone) {
    Zones(frame).Remove(zone.InstId); // removed first: a graph that handles the event may remove the zone again
    OnRemoveDeleteFlyerEvent::ExecuteEvent(frame, zone.Initiator, zone);
}

} // namespace

void InteractionUtils::InitDeleteFlyer(Frame& frame) {
    PooledList<DeleteFlyerData> zones; // copied: graphs may add zones during the events
    for (auto [id, zone] : Zones(frame)) zones.push_back(zone);
    for (const DeleteFlyerData& zone : zones) OnRemoveDeleteFlyerEvent::ExecuteEvent(frame, zone.Initiator, zone);
    // Cleared last, so zones that graphs add during the events go too, without an event of their
    // own.
    Zones(frame).Clear();
}

int32_t InteractionUtils::AddDeleteFlyer(Frame& frame, EntityHandle initiator, int32_t flag, int32_t duration,
                                         bool isTeam, FixedNum radius, FixedVector3 center, int32_t keyInt,
                                         bool isFollow) {
    DeleteFlyerData* old = FindZone(frame, initiator, keyInt);
    const bool isRefresh = old != nullptr;
    DeleteFlyerData zone;
    zone.Duration = std::clamp(duration, 2, 300);
    zone.Flag = flag;
    // A refreshed zone keeps its instance id, so Set overwrites the old entry and no remove event
    // is raised for it.
    zone.InstId = old ? old->InstId : frame.DeleteFlyerInstId();
    zone.KeyInt = keyInt;
    zone.Tick = frame.Number();
    zone.IsFollow = isFollow;
    zone.IsTeam = isTeam;
    zone.Initiator = initiator;
    zone.Radius = radius;
    zone.V3 = center;
    Zones(frame).Set(zone.InstId, zone);
    OnAddDeleteFlyerEvent::ExecuteEvent(frame, initiator, zone, isRefresh);
    return zone.InstId;
}

void InteractionUtils::RemoveDeleteFlyer(Frame& frame, int32_t instId, EntityHandle initiator, int32_t keyInt) {
    // A nonzero instance id takes precedence, and the initiator and key are then ignored.
    const DeleteFlyerData* zone = instId != 0 ? Zones(frame).TryGet(instId) : FindZone(frame, initiator, keyInt);
    if (zone) Remove(frame, *zone);
}

void InteractionUtils::UpdateDeleteFlyer(Frame& frame) {
    for (auto [id, zone] : Zones(frame)) {
        // A zone added at tick 100 with Duration 2 still exists at tick 102 and is removed at 103.
        if (frame.Number() - zone.Tick > zone.Duration) {
            Remove(frame, zone);
        } else if (zone.IsFollow) {
            // If the initiator has no pose, the zone stays at its last position.
            if (const Pose3D* pose = frame.TryGet<Pose3D>(zone.Initiator)) zone.V3 = pose->Position;
        }
    }
}

DeleteFlyerData InteractionUtils::GetDeleteFlyer(ThreadFrameView frame, int32_t instId) {
    const DeleteFlyerData* zone = Zones(frame).TryGet(instId);
    return zone ? *zone : DeleteFlyerData();
}

DeleteFlyerData InteractionUtils::InDeleteZone(ThreadFrameView frame, int32_t flag, FixedVector3 point) {
    for (auto [id, zone] : Zones(frame))
        if (zone.IsTeam == (zone.Flag == flag) && Distance(zone.V3.XZ(), point.XZ()) <= zone.Radius) return zone;
    return {};
}

} // namespace sim
