#include <algorithm>
#include <cmath>
#include <glm/trigonometric.hpp>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/framework/engine_object_extend.h"
#include "client/hud/ui_signal_control.h"
#include "engine/ui/pointer.h"
#include "engine/ui/rectangle.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"

// The indicators of players who are out of sight, updated in each frame.
namespace client {

using glm::vec2, glm::vec3, lockstep::EntityHandle;

// --- Players

void UISignalControl::UpdateAvatars(sim::Frame& frame) {
    const EntityHandle followed = CameraFollow::Followed();
    if (followed == EntityHandle()) return;
    Teams.clear();
    Others.clear();
    const bool followsSelf = CameraFollow::IsFollowSelf();
    if (followsSelf)
        for (auto [entity, avatar] : frame.All<sim::Avatar>())
            if (const auto* flag = frame.TryGet<sim::SquadFlag>(entity))
                (CameraFollow::IsFlag(flag->Flag, false) ? Teams : Others).push_back(entity);

    m_isEnemyInView = false;
    m_enemyCount = m_bountyCount = 0;
    m_taken.clear();
    for (const PlayerPointData& player : RoomData::Teams()) UpdateFoot(frame, player);
    for (const PlayerPointData& player : RoomData::Enemies()) UpdateFoot(frame, player);
    for (size_t i = m_feet.size(); i-- > 0;) {
        const Foot foot = m_feet[i];
        if (followsSelf && frame.TryGet<sim::SquadFlag>(foot.Entity) && frame.TryGet<sim::Avatar>(foot.Entity))
            continue;
        Recycle(foot);
        m_feet.erase(m_feet.begin() + long(i));
    }
}

void UISignalControl::UpdateFoot(sim::Frame& frame, const PlayerPointData& player) {
    const EntityHandle entity = player.Entity;
    if (!frame.Exists(entity)) return;
    const auto* kda = frame.TryGet<sim::KdaRecord>(entity);
    const bool hasBounty =
        sim::BirthConfig::GameModel1 == sim::GameModel::Reward && kda && kda->CurrData.IsBountyTarget;
    const RoomData* data = RoomData::GetData(entity);
    if (!data || data->State == sim::CombatState::Death ||
        (data->InvisibleType == InvisibleType::Absolutely && !hasBounty))
        return RemoveFoot(entity);

    const bool isTeam = CameraFollow::IsFlag(data->Flag, false);
    if (isTeam) {
        if (data->InCamera || CameraFollow::IsSelf(entity)) return RemoveFoot(entity);
    } else {
        if (player.InCamera && !data->IsInTheDark()) {
            m_isEnemyInView = true;
            return RemoveFoot(entity);
        }
        const bool isEnough = footMaxNum >= 1 && m_enemyCount > footMaxNum + m_bountyCount - 1;
        if (hasBounty)
            ++m_bountyCount;
        else if (m_isEnemyInView || !data->InSelfScoutRange || isEnough)
            return RemoveFoot(entity);
        ++m_enemyCount;
    }
    Foot* foot = FindFoot(entity);
    if (foot && foot->IsTeam != isTeam) { // the player changed teams, and each kind has its own pool
        RemoveFoot(entity);
        foot = nullptr;
    }
    const bool isNew = !foot;
    if (isNew) {
        Object& made = (isTeam ? m_teamFootPool : m_footPool)->Take();
        foot = &m_feet.emplace_back(entity, made.Get<UIFootItem>(), isTeam);
    }
    PlaceFoot(*foot, isNew);
}

// --- Positions of the indicators

// Whether an indicator at this position overlaps neither a control nor another teammate's indicator.
bool UISignalControl::IsClear(vec2 place) const {
    constexpr float MinDistance = 54, Reach = 18, Control = 220; // units; wider objects are touch areas, not buttons
    const auto isApart = [&](vec2 other) { return glm::distance(other, place) >= MinDistance; };
    if (!std::ranges::all_of(m_taken, isApart)) return false;
    for (const vec2 off : {vec2(-Reach, -Reach), vec2(-Reach, Reach), vec2(Reach, -Reach), vec2(Reach, Reach)}) {
        const Object* over = engine::Pointers::At(engine::LocalToScreen(Owner(), place + off));
        if (over && engine::SizeOf(*over).x < Control) return false;
    }
    return true;
}

// Returns the free position at the screen's edge that is nearest to the teammate's direction.
vec2 UISignalControl::PlaceMate(vec2 at, const SignalItem& item, bool isNew) {
    constexpr float Step = 2.5f, MaxTurn = 45, Far = 10000; // degrees, units
    const vec2 middle = CameraFollow::Moffset, plain = Limit(at, item.width);
    const float heading = Marks::Angle(plain - middle);
    const auto turned = [&](float degrees) {
        const float angle = glm::radians(heading + degrees);
        return Limit(middle + vec2(std::cos(angle), std::sin(angle)) * Far, item.width);
    };
    vec2 place = plain;
    if (!IsClear(place)) {
        const float before = std::remainder(Marks::Angle(item.Target() - middle) - heading, 360.f);
        place = turned(before); // keeps the last direction, or neighbouring indicators would keep swapping places
        if (isNew || std::abs(before) > MaxTurn || !IsClear(place)) {
            float degrees = Step;
            while (degrees < MaxTurn && !IsClear(place = turned(degrees)))
                degrees = degrees > 0 ? -degrees : Step - degrees;
        }
    }
    m_taken.push_back(place);
    return place;
}

void UISignalControl::PlaceFoot(Foot& foot, bool isNew) {
    const vec2 ground = GroundOf(*RoomData::GetData(foot.Entity));
    foot.Item->SetPoint(ground, foot.Entity);
    vec2 at = GetPos(ground), direction = at;
    foot.Item->Owner().SetActive(true);
    if (foot.IsTeam) return foot.Item->UpdateData(isNew, PlaceMate(at, *foot.Item, isNew), Marks::Angle(direction));
    if (footRadius > 0) {
        const RoomData* followed = RoomData::MainData();
        const vec2 own = followed ? GetPos(GroundOf(*followed)) : vec2(0);
        direction = at - own;
        if (glm::length(at) > footRadius) at = own + Marks::Unit(direction) * footRadius;
        at += footOffset;
    }
    foot.Item->UpdateData(isNew, Limit(at, foot.Item->width), Marks::Angle(direction));
}

UISignalControl::Foot* UISignalControl::FindFoot(EntityHandle entity) {
    for (Foot& foot : m_feet)
        if (foot.Entity == entity) return &foot;
    return nullptr;
}
void UISignalControl::RemoveFoot(EntityHandle entity) {
    Foot* foot = FindFoot(entity);
    if (!foot) return;
    Recycle(*foot);
    m_feet.erase(m_feet.begin() + (foot - m_feet.data()));
}
void UISignalControl::Recycle(const Foot& foot) {
    if (!foot.Item) return;
    foot.Item->ResetE();
    (foot.IsTeam ? m_teamFootPool : m_footPool)->Recycle(foot.Item->Owner());
}
void UISignalControl::ClearFeet() {
    while (!m_feet.empty()) {
        Recycle(m_feet.back());
        m_feet.pop_back();
    }
}

} // namespace client
