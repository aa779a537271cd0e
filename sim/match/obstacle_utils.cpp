#include "sim/match/obstacle_utils.h"

#include "sim/model/frame.h"
#include "sim/model/obstacle.h"

int32_t sim::ObstacleUtils::Val(ThreadFrameView frame, EntityHandle entity) {
    const Obstacle* obstacle = frame->TryGet<Obstacle>(entity);
    return obstacle ? obstacle->Val : -100;
}
