// The signs around the player's hero: the nearest enemy, the move direction, and the teammate who can revive them.
#include "client/bridge/aim_assist.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/effects/link_initiator.h"
#include "client/framework/engine_object_extend.h"
#include "client/input/battle_indicator.h"
#include "sim/graphs/param_utils.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/squad_ex.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"

namespace client {

using glm::vec2, glm::vec3, lockstep::EntityHandle;

void BattleIndicator::ShowEnemy(sim::Frame& frame) {
    // For a watched player, PlayerIndicator shows the nearest enemy.
    const vec2 direction = CameraFollow::IsFollowSelf() ? AimAssist::GetNearEnemyDirection(frame) : vec2(0);
    SetShown(enemy, glm::length(direction) > 0);
    if (!enemy || !enemy->IsActive()) return;
    enemy->SetWorldPosition(EntityView()->Owner().WorldPosition());
    enemy->SetForward(Flat(direction));
}

void BattleIndicator::ShowSelf(sim::Frame& frame) {
    const auto* pose = frame.TryGet<lockstep::Pose3D>(EntityView()->EntityHandle);
    const int slot = CameraFollow::GetEntityInput(true);
    if (!self || !pose || slot < 0) return;
    const bool isEarly = sim::FrameExtensions::InBanInteracting(frame) &&
                         frame.Number() - frame.Global()->GameBanInteractTick < sim::BirthConfig::BanWaitTime1;
    const auto* fsm = frame.TryGet<sim::CombatFsm>(Entity());
    const bool isShown = !isEarly && !(fsm && fsm->State == sim::CombatState::Death) && CameraFollow::IsFollowSelf() &&
                         sim::ParamUtils::GetIsModelShow(frame, Entity());
    SetShown(self, isShown);
    if (!isShown) return;
    self->SetWorldPosition(EntityView()->Owner().WorldPosition());
    vec2 direction = LocalInput::GetMoveAxis(slot);
    if (glm::dot(direction, direction) < 1e-10f) direction = ToScene(pose->Forward().XZ());
    SetShown(selfArrow, glm::length(direction) > 0);
    if (glm::length(direction) > 0) self->SetForward(Flat(direction));
}

void BattleIndicator::ShowTeammate(sim::Frame& frame) {
    const auto* fsm = frame.TryGet<sim::CombatFsm>(Entity());
    if (!teammate || !fsm) return;
    const EntityHandle mate =
        fsm->State == sim::CombatState::Fall
            ? sim::SquadEx::GetNearestTeammate(frame, Entity(), 100, sim::TeammateSearchType::Nearest, false)
            : EntityHandle();
    SetShown(teammate, bool(mate));
    if (!mate) return;
    engine::Object& own = EntityView()->Owner();
    teammate->SetWorldPosition(own.WorldPosition());
    if (!teammateArrow) return;
    teammateArrow->Source = &own;
    if (EntityViewBase* view = EntityViewUpdaterPool::ViewOf(mate)) teammateArrow->Target = &view->Owner();
}

} // namespace client
