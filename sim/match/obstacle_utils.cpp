#include "sim/match/obstacle_utils.h"

#include "sim/model/frame.h"
#include "sim/model/obstacle.h"

namespace sim {

int32_t ObstacleUtils::Val(ThreadFrameView frame, EntityHandle entity) {
    const Obstacle* obstacle = frame->TryGet<Obstacle>(entity);
    return obstacle ? obstacle->Val : -100;
}

} // namespace sim
