#include "client/views/building_view.h"

#include <algorithm>
#include <glm/gtc/quaternion.hpp>
#include <utility>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/sight.h"
#include "client/framework/engine_object_extend.h"
#include "common/lifetimes.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/renderer.h"
#include "engine/scene/time.h"
#include "sim/combat/combat_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_state.h"
#include "sim/model/frame.h"

namespace client {

using namespace engine;
using lockstep::EntityHandle, lockstep::FixedNum, lockstep::FixedVector2, lockstep::FixedVector3;
using sim::InteractionConfig;

COMPONENT(FadingBuilding, Component, buildingTops, buildingBottoms, animationTime, targetAlpha, useGradual)
COMPONENT(BuildingView, FadingBuilding, id, inData, outData, inPoints, outPoints)
COMPONENT(RoundBuildingView, FadingBuilding, inRadius, outRadius)
COMPONENT(ConstraintView, Component, id, points)

static constexpr int Turns = 10; // ticks between two checks of the same building

// Whether a building is due for its check. On slow devices, several ticks pass between two view updates.
static bool HasTurn(size_t building, int tick) {
    static auto& before = common::PerBattle<int>();
    static auto& now = common::PerBattle<int>();
    if (tick != now) before = std::exchange(now, tick);
    const int passed = now > before ? now - before : Turns;
    return (tick - int(building) % Turns + Turns) % Turns < passed;
}

static void Show(const std::vector<Ref<Object>>& parts, bool isShown) {
    for (const Ref<Object>& part : parts) SetShown(part, isShown);
}

void FadingBuilding::OnAwake() {
    for (const Ref<Object>& top : buildingTops)
        if (auto* renderer = top ? top->Get<Renderer>() : nullptr)
            (top->Tag == BuildingView::DoorTag ? m_doorMaterials : m_topMaterials).push_back(&renderer->OwnMaterial());
}

void FadingBuilding::UpdateDing(bool hide) {
    Show(buildingBottoms, hide);
    if (hide == m_hide && m_isInit) return;
    m_hide = hide;
    m_isInit = true;
    m_curTime = 0;
    if (!useGradual) Show(buildingTops, !hide);
}

void FadingBuilding::SetAlpha(std::vector<Material*>& materials, float alpha, int queue, float solidFrom) {
    static const PropertyId baseColor = Property("_BaseColor");
    for (Material* material : materials) {
        glm::vec4 color = material->Values.Vector(baseColor, glm::vec4(1));
        color.a = alpha;
        material->Values.Set(baseColor, color);
        material->RenderQueue = queue + (alpha < solidFrom ? 1000 : 0);
    }
}

void FadingBuilding::OnFrame() { Fade(Time::Delta()); }
void FadingBuilding::Fade(float seconds) {
    if (!useGradual || m_curTime >= animationTime) return; // the fade has ended
    m_curTime = std::min(m_curTime + seconds, animationTime);
    const float t = m_curTime / animationTime;
    const float alpha = m_hide ? std::max(targetAlpha, (1 - t) * (1 - targetAlpha)) : t;
    SetAlpha(m_topMaterials, alpha, 2002, 1);
    SetAlpha(m_doorMaterials, alpha * 0.5f, 2003, 0.5f);
    Show(buildingTops, alpha > 0);
}

void BuildingView::OnAwake() {
    FadingBuilding::OnAwake();
    m_in = FootprintOf(inPoints);
    m_out = FootprintOf(outPoints);
}

BuildingView::Footprint BuildingView::FootprintOf(const std::vector<glm::vec2>& points) const {
    std::vector<FixedVector2> corners;
    glm::vec2 low(1e9f), high(-1e9f);
    for (glm::vec2 point : points) {
        const glm::vec3 world = Owner().ToWorld({point.x, 0, point.y});
        const glm::vec2 at(world.x, world.z);
        low = glm::min(low, at);
        high = glm::max(high, at);
        corners.push_back(ToSim(at));
    }
    Footprint print;
    if (corners.empty()) return print;
    print.Center = ToSim((low + high) / 2.f);
    for (size_t i = 0; i < corners.size(); ++i) {
        print.Lines.push_back({corners[i], corners[(i + 1) % corners.size()]});
        print.Radius = Max(print.Radius, Distance(print.Center, corners[i]));
    }
    return print;
}

bool BuildingView::Footprint::Contains(FixedVector2 point) const {
    return Distance(Center, point) <= Radius && InteractionConfig::IntersectionIsSingular(Lines, point);
}

FixedVector3 BuildingView::March(FixedVector3 from, FixedVector3 to, FixedNum distance) {
    const FixedVector3 offset = to - from;
    return offset.Length() < distance ? to : from + offset.Normalized() * distance;
}

bool BuildingView::CheckBuilding(FixedVector3 target, FixedVector3 point, FixedVector3 angles,
                                 const BuildingColliderData& collider) {
    const FixedVector3 local = sim::CombatUtils::InverseTransformPoint(point, target, angles);
    const FixedVector2 off = (local - ToSim(collider.Center)).XZ();
    const FixedVector3 extents = ToSim(collider.Extents);
    if (collider.Type == ColliderType::Circular) return extents.X * extents.X >= off.SqrLength();
    return Abs(off.X) <= extents.X / 2 && Abs(off.Y) <= extents.Z / 2;
}

void BuildingView::UpdateBuildings(sim::Frame& frame, FixedVector3 target, std::vector<Ref<BuildingView>>& list,
                                   FixedNum extra, bool isAll) {
    const FixedVector3 seen = target + ToSim(CameraFollow::RangeOffset);
    for (size_t i = 0; i < BuildingViews.size(); ++i) {
        if (!isAll && !HasTurn(i, frame.Number())) continue;
        BuildingView* view = BuildingViews[i];
        const auto place = std::find(list.begin(), list.end(), view);
        const bool wasIn = place != list.end();
        const FixedVector3 at = ToSim(view->Owner().WorldPosition());
        const bool isPolygon = !view->inPoints.empty();
        const Footprint& print = wasIn ? view->m_out : view->m_in;
        const FixedVector3 angles = isPolygon ? FixedVector3() : ToSim(view->Owner().Angles());
        auto isIn = [&](FixedVector3 point) {
            if (isPolygon) return print.Contains(March(point, lockstep::FromXZ(view->m_out.Center), extra).XZ());
            return CheckBuilding(March(point, at, extra), at, angles, wasIn ? view->outData : view->inData);
        };
        const bool isNowIn = isIn(target) || isIn(seen);
        if (wasIn && !isNowIn) list.erase(place);
        if (!wasIn && isNowIn) list.push_back(view);
    }
}

static bool IsUnderRoundRoof(glm::vec3 point) {
    return std::ranges::any_of(RoundBuildingView::BuildingViews, [point](const RoundBuildingView* view) {
        const glm::vec3 off = view->Owner().WorldPosition() - point;
        return !view->IsHidden() && off.x * off.x + off.z * off.z <= view->inRadius * view->inRadius;
    });
}

bool BuildingView::IsCovered(glm::vec3 point) {
    return IsUnderRoundRoof(point) ||
           std::any_of(BuildingViews.begin(), BuildingViews.end(), [point](const BuildingView* view) {
               if (view->IsHidden() || !view->inPoints.empty()) return false;
               const BuildingColliderData& shape = view->inData;
               const glm::vec3 off =
                   glm::abs(glm::inverse(view->Owner().Rotation) * (point - view->Owner().Position) - shape.Center);
               if (shape.Type == ColliderType::Circular)
                   return off.x * off.x + off.z * off.z <= shape.Extents.x * shape.Extents.x;
               return off.x <= shape.Extents.x / 2 && off.z <= shape.Extents.z / 2;
           });
}

void RoundBuildingView::UpdateBuildings(sim::Frame& frame, FixedVector3 target,
                                        std::vector<Ref<RoundBuildingView>>& list, FixedNum extra, bool isAll) {
    const FixedVector2 point = target.XZ(), seen = point + ToSim(CameraFollow::RangeOffset).XZ();
    for (size_t i = 0; i < BuildingViews.size(); ++i) {
        if (!isAll && !HasTurn(i, frame.Number())) continue;
        RoundBuildingView* view = BuildingViews[i];
        const auto place = std::find(list.begin(), list.end(), view);
        const bool wasIn = place != list.end();
        const FixedVector2 at = ToSim(view->Owner().WorldPosition()).XZ();
        const FixedNum radius = FromFloat(wasIn ? view->outRadius : view->inRadius) + extra;
        const bool isNowIn = InteractionConfig::CheckCircularIn(at, point, radius) ||
                             InteractionConfig::CheckCircularIn(at, seen, radius);
        if (wasIn && !isNowIn) list.erase(place);
        if (!wasIn && isNowIn) list.push_back(view);
    }
}

// Dead teammates open no buildings, except for the followed one.
template <class View>
static void UpdateAll(const std::vector<EntityHandle>& teamList, std::vector<Ref<View>> RoomData::* list) {
    for (View* view : View::BuildingViews) {
        const bool isInside = std::any_of(teamList.begin(), teamList.end(), [&](EntityHandle entity) {
            const RoomData* data = RoomData::GetData(entity);
            if (!data || (data->State == sim::CombatState::Death && entity != CameraFollow::Followed())) return false;
            return std::find((data->*list).begin(), (data->*list).end(), view) != (data->*list).end();
        });
        view->UpdateDing(isInside);
    }
}
void BuildingView::UpdateState(const std::vector<EntityHandle>& teamList) { UpdateAll(teamList, &RoomData::Buildings); }
void RoundBuildingView::UpdateState(const std::vector<EntityHandle>& teamList) {
    UpdateAll(teamList, &RoomData::RoundBuildings);
}

static void FindRooms(sim::Frame& frame, const std::vector<EntityHandle>& teams, bool isAll) {
    const auto* avatar = frame.TryGet<sim::Avatar>(CameraFollow::Followed());
    const FixedNum extra = avatar ? avatar->extraBuildingRange : FixedNum();
    for (EntityHandle member : teams) {
        RoomData* data = frame.Exists(member) ? RoomData::GetData(member) : nullptr;
        if (!data) continue;
        BuildingView::UpdateBuildings(frame, data->Point, data->Buildings, extra, isAll);
        RoundBuildingView::UpdateBuildings(frame, data->Point, data->RoundBuildings, extra, isAll);
    }
}

[[maybe_unused]] static const common::Connection s_teamMoved = Sight::OnTeamMoved.Add(
    [](sim::Frame& frame, const std::vector<EntityHandle>& teams) { FindRooms(frame, teams, false); });
[[maybe_unused]] static const common::Connection s_teamSeen =
    Sight::OnTeamSeen.Add([](sim::Frame& frame, const std::vector<EntityHandle>& teams) {
        static auto& seen = common::PerBattle<EntityHandle>();
        const bool isAnother = std::exchange(seen, CameraFollow::Followed()) != CameraFollow::Followed();
        if (isAnother) FindRooms(frame, teams, true);
        BuildingView::UpdateState(teams);
        RoundBuildingView::UpdateState(teams);
        if (!isAnother) return;
        // The camera jumps to the newly followed player: a roof that is still fading would hide them.
        for (BuildingView* view : BuildingView::BuildingViews) view->Fade(view->animationTime);
        for (RoundBuildingView* view : RoundBuildingView::BuildingViews) view->Fade(view->animationTime);
    });

} // namespace client
