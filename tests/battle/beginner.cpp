#include "tests/battle/beginner.h"

#include "lockstep/assets/map.h"
#include "lockstep/math/conversions.h"
#include "lockstep/nav/navigation.h"
#include "lockstep/physics/physics.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/poison_circle_ex.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/poison_circle.h"
#include "sim/model/weapon.h"
#include "sim/tables/weapon_config.h"

namespace tests {

using namespace sim;

static bool IsUp(Frame& frame, EntityHandle entity) {
    const CombatFsm* fsm = frame.TryGet<CombatFsm>(entity);
    return fsm && fsm->State != CombatState::Death && fsm->State != CombatState::Fall;
}
static FixedNum Apart(FixedVector3 a, FixedVector3 b) { return (a - b).XZ().Length(); }

Beginner::Beginner(tools::LocalBattle& battle, uint32_t seed)
    : m_battle(battle), m_frame(battle.Frame()), m_seed(seed) {
    battle.Steer = [this](TickInputs& inputs) { Act(inputs); };
}

void Beginner::Act(TickInputs& inputs) {
    if (m_frame.GameStatus() != GameStatus::Gaming) return;
    m_self = m_battle.AvatarOf(0);
    if (!m_self || !IsUp(m_frame, m_self)) return;
    const EntityHandle seen = NearestInSight();
    if (seen && seen != m_foe) {
        m_foe = seen;
        m_hands.emplace(m_seed + uint32_t(m_frame.Number()), SimulatedPerson::Skill{.Reaction = 5, .Error = 8});
    }
    if (seen) m_seenAt = m_frame.Number();
    const bool fights = m_foe && m_frame.Exists(m_foe) && IsUp(m_frame, m_foe) && m_frame.Number() - m_seenAt < 30;
    fights ? m_hands->Fight(m_battle, inputs, 0, m_foe, bool(seen)) : Walk(inputs);
}

void Beginner::Walk(TickInputs& inputs) {
    const FixedVector3 here = m_frame.Get<Pose3D>(m_self).Position, goal = Goal();
    std::vector<FixedVector3> corners;
    if (const auto* mesh = m_frame.Map()->FindNavMesh("NavMesh"))
        mesh->FindPath(here, goal, lockstep::NavRegionMask::Default(), corners, 8);
    Input input;
    const auto next =
        std::ranges::find_if(corners, [&](FixedVector3 corner) { return Apart(here, corner) > FixedNum(2) / 5; });
    if (next != corners.end() && Apart(here, goal) > FixedNum(4) / 5)
        input.MDirection = (*next - here).XZ().Normalized();
    m_battle.SetInput(inputs, 0, input);
}

// The nearest enemy on the screen who isn't behind a wall.
EntityHandle Beginner::NearestInSight() const {
    const FixedVector3 here = m_frame.Get<Pose3D>(m_self).Position, up{0, 1, 0};
    const int walls = m_frame.Map()->LayerMask("Fov") | m_frame.Map()->LayerMask("Obstacle");
    EntityHandle found;
    FixedNum nearest = 13;
    for (auto [entity, avatar] : m_frame.All<Avatar>()) {
        if (SquadUtils::Flag(m_frame, entity) == SquadUtils::Flag(m_frame, m_self) || !IsUp(m_frame, entity)) continue;
        const FixedVector3 there = m_frame.Get<Pose3D>(entity).Position;
        HitRecord3D hit;
        if (Apart(here, there) >= nearest || m_battle.Context().Physics().LineCastFirst(
                                                 m_frame, here + up, there + up, hit, walls, QueryHitOptions::Statics))
            continue;
        nearest = Apart(here, there);
        found = entity;
    }
    return found;
}

// Where to go: into the circle while it shrinks, else to the nearest gun, or else box.
FixedVector3 Beginner::Goal() const {
    const FixedVector3 here = m_frame.Get<Pose3D>(m_self).Position, middle = PoisonCircleEx::GetSafeAreaCenter(m_frame);
    const FixedNum radius = PoisonCircleEx::GetSafeAreaRadius(m_frame);
    const PoisonCircle* circle = PoisonCircleEx::GetPoisonCircle(m_frame);
    if (circle && circle->InShrink && Apart(here, middle) > radius - 3) return middle;
    FixedVector3 goal = here;
    FixedNum nearest = 35;
    auto consider = [&](FixedVector2 place) {
        const FixedVector3 there = lockstep::FromXZ(place);
        if (Apart(here, there) < nearest && Apart(there, middle) < radius) {
            nearest = Apart(here, there);
            goal = there;
        }
    };
    if (m_frame.Get<WeaponContainer>(m_self).Second.IsNull())
        for (const auto& nodes : FrameExtensions::AllPropNode(m_frame))
            for (auto [id, node] : nodes) {
                const PropBox* box =
                    node.PropBoxInstId ? FrameExtensions::GetPropBox(m_frame, node.PropBoxInstId) : nullptr;
                if (box && box->Type != 2) continue;
                for (const PropInst& prop : FrameExtensions::GetAllPropInst(m_frame, node))
                    if (WeaponConfig::HasWeaponData(prop.PropId)) consider(node.Vector2);
            }
    if (nearest == 35)
        for (auto [id, box] : FrameExtensions::GetAllPropBox(m_frame))
            if (box.Type == 0 || box.Type == 1) consider(box.Vector2);
    return goal;
}

} // namespace tests
