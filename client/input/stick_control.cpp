#include "client/input/stick_control.h"

#include <algorithm>
#include <array>
#include <glm/common.hpp>
#include <glm/geometric.hpp>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/widgets/marks.h"
#include "common/lifetimes.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/scene/time.h"
#include "engine/ui/group.h"
#include "engine/ui/rectangle.h"
#include "sim/model/ai_agent.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/frame.h"
#include "sim/model/input_link.h"
#include "sim/tables/condition_config.h"

namespace client {
using glm::vec2;

COMPONENT(StickControl, SimViewCallbacks, joystick, backTran, thumbTran, ratio)

void StickControl::Listen() {
    joystick->onUpdateDownPos.Add([this](vec2 middle) { m_targetPos = middle; }, this);
    if (backTran) backTran->Rect->SizeDelta = vec2(joystick->movableRadius * 2);
}

void StickControl::OnDestroy() {
    if (!joystick) return;
    joystick->onUpdateDownPos.RemoveOwner(this);
    joystick->onTouchBegin.RemoveOwner(this);
    joystick->onTouchMove.RemoveOwner(this);
    joystick->onTouchEnd.RemoveOwner(this);
    joystick->onClick.RemoveOwner(this);
    joystick->onReset.RemoveOwner(this);
}

void StickControl::BindDriven(sim::Frame& frame) {
    if (frame.Exists(Entity)) return;
    Entity = frame.Exists(BindEntity) ? BindEntity : CameraFollow::Followed();
}

void StickControl::Glide() {
    if (!backTran) return;
    const vec2 at = engine::LocalPosition(*backTran);
    const float part = std::clamp(std::max(ratio, 1.f) * engine::Time::Delta(), 0.f, 1.f);
    if (at != m_targetPos) engine::SetLocalPosition(*backTran, glm::mix(at, m_targetPos, part));
}

void StickControl::PlaceAt(vec2 at) {
    if (backTran) engine::SetLocalPosition(*backTran, at);
    PlaceThumb(at);
}
void StickControl::PlaceThumb(vec2 at) {
    // Share of the thumb's movement while a key or the mouse holds the stick, so that it stays on its button.
    constexpr float Leans = 0.2f;
    if (joystick && joystick->IsHeldFromAfar()) at = glm::mix(joystick->originPosition, at, Leans);
    if (thumbTran) engine::SetLocalPosition(*thumbTran, at);
}

bool StickControl::IsAlive(sim::Frame& frame, bool canBeDowned) const {
    if (!frame.Exists(Entity)) return false;
    const auto* fsm = frame.TryGet<sim::CombatFsm>(Entity);
    return !fsm || (fsm->State != sim::CombatState::Death && (canBeDowned || fsm->State != sim::CombatState::Fall));
}
bool StickControl::IsTraining(sim::Frame& frame) const {
    const auto* agent = frame.TryGet<sim::AIAgent>(Entity);
    return agent && agent->AIType == sim::AvatarAIType::Training;
}
int StickControl::Slot(sim::Frame& frame) const {
    const auto* link = frame.TryGet<sim::InputLink>(Entity);
    return link ? link->Player.Index() : -1;
}

sim::AimResult CheckAim(sim::Frame& frame, lockstep::EntityHandle entity, int conditionId, vec2 aim,
                        lockstep::FixedNum range, bool isThrow) {
    struct Query {
        const sim::Frame* Frame = nullptr;
        int AtFrame = 0, Tick = 0, Condition = 0;
        lockstep::EntityHandle Entity;
        vec2 Aim{0};
        lockstep::FixedNum Range;
        bool IsThrow = false;
        bool operator==(const Query&) const = default;
    };
    static auto& known = common::PerBattle<std::array<std::pair<Query, sim::AimResult>, 4>>();
    static auto& next = common::PerBattle<size_t>();
    const Query asked{&frame, engine::Time::Frame(), frame.Number(), conditionId, entity, aim, range, isThrow};
    for (const auto& [question, answer] : known)
        if (question == asked) return answer;
    auto& place = known[next++ % known.size()];
    place = {asked, sim::ConditionConfig::GetConditionV2(frame, entity, conditionId, ToSim(aim), range, isThrow)};
    return place.second;
}

void SetAlpha(const Ref<engine::Group>& group, float alpha) { Marks::FadeTo(group, alpha); }
vec2 Normalized(vec2 v) {
    const float length = glm::length(v);
    return length > 1e-5f ? v / length : vec2(0);
}

} // namespace client
