#include "sim/match/challenge_utils.h"

#include "sim/graphs/sd_events.h"
#include "sim/model/avatar.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"

namespace sim {

void ChallengeUtils::Start(Frame& frame) {
    if (BirthConfig::GameModel1 != GameModel::Challenge) return;
    frame.SetChallengeState(1);
    for (auto [entity, avatar] : frame.All<Avatar>()) OnChallengeStartEvent::ExecuteEvent(frame, entity);
}

void ChallengeUtils::ChangeState(Frame& frame, int32_t state) {
    if (BirthConfig::GameModel1 != GameModel::Challenge || state == frame.ChallengeState()) return;
    frame.SetChallengeState(state);
    PooledList<EntityHandle> entities; // copied first: the graphs may create entities
    frame.ForEachEntity([&](EntityHandle entity) { entities.push_back(entity); });
    for (EntityHandle entity : entities) OnChallengeStateChangeEvent::ExecuteEvent(frame, entity, state);
}

} // namespace sim
