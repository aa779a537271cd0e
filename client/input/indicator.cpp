#include "client/input/indicator.h"

#include <algorithm>
#include <cmath>

#include "client/bridge/camera_follow.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "sim/match/squad_utils.h"
#include "sim/model/bullet.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/frame.h"
#include "sim/model/obstacle.h"

namespace client {
using lockstep::EntityHandle;
using sim::ObstacleType;

void IIndicator::PushAimTarget(EntityHandle entity) {
    if (!IsAimTarget(entity)) s_TargetEntities.push_back(entity);
}
bool IIndicator::IsAimTarget(EntityHandle entity) {
    return std::find(s_TargetEntities.begin(), s_TargetEntities.end(), entity) != s_TargetEntities.end();
}
glm::vec3 IIndicator::GetDir(float radians) { return {std::cos(radians), 0, std::sin(radians)}; }

bool IIndicator::IsObstacle(sim::Frame& frame, EntityHandle entity, bool isPenetrateWall, bool isPenetrate,
                            ObstacleType& type) {
    type = ObstacleType::Wall;
    if (!frame.Exists(entity)) return true; // the map's geometry
    if (frame.Has<sim::Bullet>(entity)) return false;
    const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
    if (fsm && fsm->State == sim::CombatState::Death) return false;
    const auto* obstacle = frame.TryGet<sim::Obstacle>(entity);
    if (!obstacle) return true;
    type = obstacle->type;
    if (type == ObstacleType::Role || type == ObstacleType::Npc) return false;
    const EntityHandle viewer = CameraFollow::Followed();
    const int flag = frame.Exists(viewer) ? sim::SquadUtils::Flag(frame, viewer) : 0;
    if (type == ObstacleType::Damageable && (isPenetrate || sim::SquadUtils::Flag(frame, entity) == flag)) return false;
    const auto* exclude = frame.TryGet<sim::FactorExcludeCollision>(entity);
    if (exclude && exclude->Enabled && (exclude->Flag == 0 || exclude->Flag == flag)) return false;
    return !isPenetrateWall;
}

glm::vec3 IIndicator::Dir() const { return Owner().Parent() ? Owner().Parent()->Forward() : Owner().Forward(); }
void IIndicator::SetPos(vec3 pos) {
    const engine::Object& axes = Owner().Parent() ? *Owner().Parent() : Owner();
    const vec3 off = Offset + Display;
    Owner().SetWorldPosition(pos + axes.Right() * off.x + vec3(0, off.y, 0) + axes.Forward() * off.z);
}

} // namespace client
