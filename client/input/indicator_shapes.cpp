#include "client/input/indicator_shapes.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/input/battle_indicator.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/ground_mark.h"
#include "engine/render/line.h"
#include "sim/combat/flight_hits.h"
#include "sim/combat/weapon_shots.h"
#include "sim/graphs/param_utils.h"
#include "sim/match/squad_utils.h"
#include "sim/model/frame.h"
#include "sim/model/hit_list_pool.h"
#include "sim/model/obstacle.h"
#include "sim/model/sort_util.h"
#include "sim/model/weapon.h"
#include "sim/tables/static_collider_config.h"
#include "sim/tables/weapon_config.h"

namespace client {
using glm::vec3;
using lockstep::EntityHandle, lockstep::HitRecord3D;
using sim::ObstacleType;

COMPONENT(CircleIndicator, engine::Component, mark, Offset, Angle, body)
COMPONENT(RectIndicator, engine::Component, mark, Offset)
COMPONENT(LocusIndicator, engine::Component, line)
COMPONENT(AngleIndicator, engine::Component, mark, most, Distance)

namespace {

// What the followed character's shots pass through. Abilities and tactical props pass through nothing.
struct Penetration {
    bool Walls = false, Players = false;
    Penetration(sim::Frame& frame, EntityHandle shooter) {
        if (const BattleIndicator* aim = BattleIndicator::Find(); aim && !aim->IsWeapon()) return;
        const auto* hands = frame.TryGet<sim::WeaponContainer>(shooter);
        if (!hands || sim::WeaponUtils::Weapon(*hands).IsNull()) return;
        const sim::WeaponData& data = sim::WeaponConfig::GetData(sim::WeaponUtils::Weapon(*hands).WeaponId);
        Walls = data.IsPenetrateWall || sim::ParamUtils::GetWallPenetrateBullet(frame, shooter) > 0;
        Players = data.IsPenetrate || sim::ParamUtils::GetPlayerPenetrateBullet(frame, shooter) > 0;
    }
};

bool Stops(sim::Frame& frame, const HitRecord3D& hit, const Penetration& through, ObstacleType& type) {
    type = ObstacleType::Default;
    if (hit.StaticIndex >= 0 && !sim::StaticColliderConfig::IsResist(hit.StaticIndex))
        return false; // shots fly over it
    // Rays also hit zones and other triggers, which don't stop shots.
    const int flag = sim::SquadUtils::Flag(frame, CameraFollow::Followed());
    if (frame.Exists(hit.Entity) && sim::ObstructionOf(frame, hit.Entity, flag, type) == sim::Obstruction::None)
        return false;
    return IIndicator::IsObstacle(frame, hit.Entity, through.Walls, through.Players, type);
}

bool IsVisibleCharacter(sim::Frame& frame, EntityHandle entity) {
    const auto* obstacle = frame.TryGet<sim::Obstacle>(entity);
    if (!obstacle || (obstacle->type != ObstacleType::Role && obstacle->type != ObstacleType::Npc)) return false;
    const RoomData* data = RoomData::GetData(entity); // a mark would reveal a hidden player
    return !data || !data->IsHidden();
}

// Area effects don't harm teammates, so only enemies are marked.
bool IsMarked(sim::Frame& frame, EntityHandle entity) {
    return IsVisibleCharacter(frame, entity) && !CameraFollow::IsFlag(sim::SquadUtils::Flag(frame, entity), false);
}

constexpr float Behind = 0.4f;

// Shapes are drawn at the height of the aiming character's feet.
vec3 OnGround(const engine::Object& shape, vec3 point) {
    return {point.x, (shape.Parent() ? shape.Parent()->WorldPosition().y : 0) + 0.06f, point.z};
}

void DrawMark(engine::GroundMark& mark, vec3 middle, vec3 direction, glm::vec2 size, engine::Color tint, float body) {
    mark.Owner().SetWorldPosition(middle);
    mark.Owner().SetForward(direction);
    mark.size = size;
    mark.color = tint.Faded(body);
    mark.edgeColor = tint.Faded(std::min(1.f, body * 3 + .3f));
}

} // namespace

// --- Circle

void CircleIndicator::Cast(sim::Frame& frame) {
    m_reaches.assign(1, Scale.x / 2);
    if (RayCount > 0)
        CastRays(frame);
    else if (AimCount > 0)
        FindTargets(frame);
    Draw();
}

void CircleIndicator::CastRays(sim::Frame& frame) {
    const EntityHandle viewer = CameraFollow::Followed();
    if (!frame.Exists(viewer)) return;
    const Penetration through(frame, viewer);
    const size_t count = std::min(size_t(RayCount), MaxRays);
    const vec3 direction = Dir(), start = Pos() - vec3(0, Display.y, 0);
    const float yaw = glm::degrees(std::atan2(direction.x, direction.z)),
                step = Angle / float(std::max(RayCount - 1, 1));
    const float radius = Scale.x / 2;
    int left = AimCount;
    m_reaches.assign(count, radius);
    for (size_t i = 0; i < count; ++i) {
        const float turn = glm::radians(90 - (yaw - Angle / 2 + float(i) * step));
        const lockstep::FixedVector3 from = ToSim(start), to = ToSim(start + GetDir(turn) * radius);
        sim::HitListLease hits(frame);
        frame.Context().Physics().LineCast(frame, from, to, *hits);
        for (const HitRecord3D& hit : *hits) {
            ObstacleType type;
            if (!Stops(frame, hit, through, type)) continue;
            if (type != ObstacleType::Wall && left-- > 0) PushAimTarget(hit.Entity);
            m_reaches[i] = glm::distance(ToScene(hit.Point), start);
            break;
        }
    }
}

void CircleIndicator::FindTargets(sim::Frame& frame) {
    const vec3 middle = Pos() - vec3(0, Display.y, 0);
    sim::HitListLease hits(frame);
    frame.Context().Physics().Overlap(frame, lockstep::Shape3D::Sphere(FromFloat(Scale.x / 2)), ToSim(middle), {},
                                      *hits);
    sim::SortUtil::SortHitCollection3D(*hits, frame, ToSim(middle));
    const EntityViewBase* own = BattleIndicator::Instance() ? BattleIndicator::Instance()->EntityView() : nullptr;
    int left = AimCount;
    for (const HitRecord3D& hit : *hits) {
        const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(hit.Entity);
        if (!view || view == own) continue;
        const vec3 to = view->Owner().WorldPosition() - Pos();
        const float both = glm::length(to) * glm::length(Dir());
        const float off = both < 1e-15f ? 0 : std::acos(std::clamp(glm::dot(to, Dir()) / both, -1.f, 1.f));
        if (Angle < 360 && glm::degrees(off) > Angle / 2) continue;
        if (!IsMarked(frame, hit.Entity)) continue;
        if (left-- < 1) return;
        PushAimTarget(hit.Entity);
    }
}

// Draws one sector between each pair of neighbouring rays, as long as the shorter one.
void CircleIndicator::Draw() {
    if (!mark) return;
    const bool isWhole = Angle >= 360 && m_reaches.size() < 2; // no rays limit the circle
    const size_t rays = m_reaches.size();
    const size_t count = isWhole ? 1 : rays > 1 ? rays - 1 : size_t(std::ceil(Angle / 60));
    if (m_parts.empty()) m_parts.push_back(mark);
    while (m_parts.size() < count)
        m_parts.push_back(engine::Instantiate(mark->Owner(), &Owner()).Get<engine::GroundMark>());
    const vec3 middle = OnGround(Owner(), Pos()), direction = Dir();
    const float yaw = glm::degrees(std::atan2(direction.x, direction.z)), step = Angle / float(count);
    for (size_t i = 0; i < m_parts.size(); ++i) {
        engine::GroundMark& part = *m_parts[i];
        if (part.Owner().IsActive() != (i < count)) part.Owner().SetActive(i < count);
        if (i >= count) continue;
        if (isWhole) {
            part.shape = engine::MarkShape::Disc;
            DrawMark(part, middle, direction, glm::vec2(Scale.x), Tint, body);
            continue;
        }
        const float reach = rays > 1 ? std::min(m_reaches[i], m_reaches[i + 1]) : m_reaches[0];
        const vec3 ahead = GetDir(glm::radians(90 - (yaw - Angle / 2 + (float(i) + .5f) * step)));
        part.shape = engine::MarkShape::Sector;
        part.angle = step;
        part.edge = 0;
        DrawMark(part, middle + ahead * reach / 2.f, ahead,
                 {reach * 2 * std::sin(glm::radians(std::min(90.f, step / 2))) + .05f, reach}, Tint, body);
    }
}

// --- Strip

void RectIndicator::Cast(sim::Frame& frame) {
    if (!Owner().Parent()) return;
    Length = Scale.y;
    m_hits.clear();
    const vec3 direction = Dir();
    vec3 start = Pos() - direction * (Scale.y / 2);
    if (RayCount > 0) {
        CastRays(frame);
        start = OnGround(Owner(), Owner().Parent()->ToWorld(Offset));
    } else if (AimCount > 0)
        FindTargets(frame);
    Draw(start);
}

void RectIndicator::Draw(vec3 start) {
    if (!mark) return;
    if (m_ownShape < 0) m_ownShape = int(mark->shape);
    int64_t shape = m_ownShape;
    if (!BaseMap.empty()) common::EnumFromText(EnumNames(mark->shape), BaseMap, &shape);
    mark->shape = engine::MarkShape(shape);
    const vec3 direction = Dir();
    DrawMark(*mark, OnGround(Owner(), start + direction * (Length / 2)), direction, {Scale.x, Length}, Tint, .4f);
}

int RectIndicator::FindInsertIndex(const std::vector<HitInfo>& list, const HitInfo& hit) {
    for (size_t i = 0; i < list.size(); ++i) {
        if (list[i].Entity == hit.Entity) return -1;
        if (list[i].Distance > hit.Distance) return int(i);
    }
    return int(list.size());
}

vec3 RectIndicator::CalcEndPos(sim::Frame& frame, vec3 start, float length) {
    const EntityHandle viewer = CameraFollow::Followed();
    if (!frame.Exists(viewer)) return start;
    const Penetration through(frame, viewer);
    const int flag = sim::SquadUtils::Flag(frame, viewer);
    vec3 end = start + Dir() * length;
    sim::HitListLease hits(frame);
    // Like bullets, the ray starts a little behind the muzzle, to hit characters right in front of the shooter.
    frame.Context().Physics().LineCast(frame, ToSim(start - Dir() * Behind), ToSim(end), *hits);
    bool isStopped = false;
    for (const HitRecord3D& hit : *hits) {
        if (hit.Entity == viewer) continue; // the shooter doesn't stop their own shots
        ObstacleType type;
        const bool stops = Stops(frame, hit, through, type);
        if (stops && !isStopped) {
            end = ToScene(hit.Point);
            isStopped = true;
        }
        // Shots pass through teammates and dead characters.
        if (!stops && (!IsVisibleCharacter(frame, hit.Entity) || type == ObstacleType::Wall ||
                       sim::SquadUtils::Flag(frame, hit.Entity) == flag))
            continue;
        const vec3 to = ToScene(hit.Point) - start;
        const HitInfo info{type, hit.Entity, glm::dot(to, to)};
        if (const int at = FindInsertIndex(m_hits, info); at >= 0) m_hits.insert(m_hits.begin() + at, info);
        if (stops && type == ObstacleType::Wall) break;
    }
    return end;
}

// The shortest ray determines the length.
void RectIndicator::CastRays(sim::Frame& frame) {
    if (!frame.Exists(CameraFollow::Followed())) return;
    vec3 start = Owner().Parent()->ToWorld(Offset);
    if (!Penetration(frame, CameraFollow::Followed()).Walls)
        start = ToScene(sim::WeaponShots::GetStart(frame, ToSim(Owner().Parent()->WorldPosition()), ToSim(start)));
    Length = glm::distance(start, CalcEndPos(frame, start, Scale.y));
    if (RayCount > 1) {
        const vec3 side = Owner().Parent()->Right() * ((RayWidth > 0 ? RayWidth : Scale.x) / 2);
        for (const vec3 from : {start + side, start - side})
            if (const float distance = glm::distance(from, CalcEndPos(frame, from, Scale.y)); Length - distance > .001f)
                Length = distance;
    }
    int left = std::max(AimCount, 1);
    for (const HitInfo& hit : m_hits) {
        if (hit.Type == ObstacleType::Wall || left-- < 1) break;
        PushAimTarget(hit.Entity);
    }
}

void RectIndicator::FindTargets(sim::Frame& frame) {
    const engine::Object& parent = *Owner().Parent();
    const float width = RayWidth > 0 ? RayWidth : Scale.x;
    const auto box = lockstep::Shape3D::Box(ToSim(vec3(width / 2, 1, Scale.y / 2)));
    const vec3 from = parent.WorldPosition() + Offset;
    const lockstep::FixedQuaternion turn = lockstep::FixedQuaternion::LookRotation(ToSim(Dir()));
    sim::HitListLease hits(frame);
    frame.Context().Physics().Overlap(frame, box, ToSim(from + m_Dir), turn, *hits, -1,
                                      lockstep::QueryHitOptions::Kinematics);
    sim::SortUtil::SortHitCollection3D(*hits, frame, ToSim(from));
    const EntityViewBase* own = BattleIndicator::Instance() ? BattleIndicator::Instance()->EntityView() : nullptr;
    if (!own) return;
    int left = AimCount;
    for (const HitRecord3D& hit : *hits) {
        if (hit.Entity == own->EntityHandle || !IsMarked(frame, hit.Entity)) continue;
        if (left-- < 1) return;
        PushAimTarget(hit.Entity);
    }
}

// --- Arc and spread

void LocusIndicator::Cast(sim::Frame&) {
    if (!line) return;
    constexpr int Steps = 20;
    line->points.resize(Steps + 1);
    for (int i = 0; i <= Steps; ++i) {
        const float t = float(i) / Steps;
        line->points[size_t(i)] = glm::mix(From, To, t) + vec3(0, Height * 4 * t * (1 - t) + .1f, 0);
    }
    line->startColor = line->endColor = Tint;
}

void AngleIndicator::Cast(sim::Frame&) {
    const vec3 start = OnGround(Owner(), Pos()), direction = Dir();
    auto draw = [&](const engine::Ref<engine::GroundMark>& part, float angle, float body) {
        if (!part) return;
        part->angle = angle * 2;
        DrawMark(*part, start + direction * (Distance / 2), direction,
                 {Distance * 2 * std::sin(glm::radians(std::min(90.f, angle))) + .1f, Distance}, Tint, body);
    };
    draw(mark, Angle, .22f);
    draw(most, MaxAngle, .08f);
}

} // namespace client
