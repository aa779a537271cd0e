#include "sim/graphs/state_dev_system.h"
#include "sim/match/interaction_utils.h"
#include "sim/match/interactions.h"
#include "sim/model/frame.h"
#include "sim/tables/interaction_config.h"

// Boosters start a state graph on a character that steps on them. The cooldown is stored before the graph starts, so a
// failing graph can't trigger the booster again.
namespace sim {

void InteractionUtils::InitBoosters(Frame& frame) {
    auto boosters = frame.Resolve(frame.Global()->BoosterDict);
    boosters.Clear();
    for (const BoosterData& data : InteractionConfig::GetBoosterDict()) boosters.Add(data.id, frame.Number());
}

void InteractionUtils::UpdateBoosters(Frame& frame) {
    for (auto [id, ready] : frame.Resolve(frame.Global()->BoosterDict)) {
        if (ready > frame.Number()) continue;
        const BoosterData& data = InteractionConfig::GetBoosterData(id);
        EntityHandle user;
        ForEachInRange(frame, data.position, data.radius, [&](EntityHandle entity, AvatarInteraction&) {
            user = entity;
            return false; // one user at a time
        });
        if (!user) continue;
        ready = frame.Number() + data.interval;
        if (data.graphId != 0) StateDevSystem::AddStateDev(frame, user, data.graphId, data.time);
    }
}

} // namespace sim
