#include "sim/actors/transfer_utils.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/interaction_utils.h"
#include "sim/match/interactions.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/interaction_config.h"
#include "sim/tables/prototype_config.h"

// Teleporters count down while a character that can use them is near, then teleport all characters that are near at
// that time.
namespace sim {
namespace {

void Transfer(Frame& frame, EntityHandle entity, const TeleportData& data, FixedVector3 exit, int32_t type) {
    AvatarInteraction& interaction = frame.Get<AvatarInteraction>(entity);
    interaction.IsMove = false;
    interaction.LastTeleportTick = frame.Number();
    FixedVector3 offset = frame.Get<Pose3D>(entity).Position - data.Point;
    FixedVector3 target = {exit.X + offset.X, PrototypeConfig::GetModelLimitY(), exit.Z + offset.Z};
    TransferUtils::TransferTarget(frame, entity, target, type, 0);
}

// Returns false if the scene has too few exits.
bool Fire(Frame& frame, const TeleportData& data, std::vector<EntityHandle>& users) {
    auto count = int32_t(users.size()), chosen = data.Count <= 0 ? count : std::min(data.Count, count);
    PooledList<TeleportPointData> work;
    PooledList<FixedVector3> exits, others;
    const char* failed = nullptr;
    if (!InteractionConfig::GetTeleportOutPoints(frame, data.OutPoints, work, exits, chosen))
        failed = "111";
    else if (work.clear(); count > chosen && !InteractionConfig::GetTeleportOutPoints(frame, data.OtherPoints, work,
                                                                                      others, count - chosen))
        failed = "222";
    if (failed) {
        SimLog::Error("InteractionMainSystem__UpdateTeleporters__error__InteractionConfig.GetTeleportOutPoints__{0}",
                      failed);
        return false;
    }
    PooledList<EntityHandle> first;
    for (int32_t i = 0; i < chosen; ++i) {
        auto pick = users.begin() + frame.RNGNext(0, int32_t(users.size()));
        first.push_back(*pick);
        users.erase(pick);
    }
    for (size_t i = 0; i < first.size(); ++i) Transfer(frame, first[i], data, exits[i], 1);
    for (size_t i = 0; i < users.size(); ++i) Transfer(frame, users[i], data, others[i], 0);
    EntityCommandBufferSystem::PushEvent<EventOnTeleportTrigger>(frame, {}, data.Id);
    return true;
}

} // namespace

void InteractionUtils::InitTeleport(Frame& frame) {
    auto teleports = frame.Resolve(frame.Global()->TeleportDict);
    teleports.Clear();
    for (const TeleportData& data : InteractionConfig::GetTeleporters()) teleports.Set(data.Id, 0);
}

void InteractionUtils::UpdateTeleports(Frame& frame) {
    if (FrameExtensions::InBanInteracting(frame)) return;
    auto teleports = frame.Resolve(frame.Global()->TeleportDict);
    PooledList<EntityHandle> users;
    for (auto [id, tick] : teleports) {
        const TeleportData& data = InteractionConfig::GetTeleportData(id);
        const bool isDue = tick != 0 && frame.Number() >= tick;
        bool canTrigger = false;
        users.clear();
        ForEachInRange(frame, data.Point, data.Distance, [&](EntityHandle entity, const AvatarInteraction& user) {
            if (isDue)
                users.push_back(entity);
            else
                canTrigger = InteractionConfig::CanTriggerTeleporter(frame, user.LastTeleportTick, user.IsMove);
            return !canTrigger;
        });
        if (!isDue) {
            if (!canTrigger)
                tick = 0;
            else if (tick == 0)
                tick = frame.Number() + data.Time;
            continue;
        }
        tick = 0;
        if (Fire(frame, data, users) && !data.IsEternal) teleports.Remove(data.Id);
    }
}

} // namespace sim
