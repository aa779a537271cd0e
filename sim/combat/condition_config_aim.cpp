#include <optional>

#include "lockstep/physics/physics.h"
#include "sim/match/squad_utils.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/frame.h"
#include "sim/model/log_utils.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/condition_config.h"
#include "sim/tables/interaction_config.h"
#include "sim/tables/static_collider_config.h"

// Determines where abilities and thrown props can land, and corrects the aim.
namespace sim {
namespace {

// The first two are about 0.001, the third is about 0.05.
constexpr FixedNum TinySquare = FixedNum::FromRaw(64); // squared length up to which an aim means the caster's place
constexpr FixedNum Tiny = FixedNum::FromRaw(66);       // lengths and squared lengths below this count as 0
constexpr FixedNum NearStartSquare = FixedNum::FromRaw(3275); // squared distance to a ray's start where its search ends

template <class Exclude>
bool IsExcluded(ThreadFrameView f, EntityHandle entity, int32_t flag) {
    const Exclude* exclude = f->TryGet<Exclude>(entity);
    return exclude && exclude->Enabled && (exclude->Flag == flag || exclude->Flag == 0);
}

bool Blocks(ThreadFrameView f, const HitRecord3D& hit, int32_t flag) {
    if (hit.StaticIndex >= 0) return StaticColliderConfig::IsResist(hit.StaticIndex);
    return !IsExcluded<FactorExcludeCollision>(f, hit.Entity, flag) &&
           !IsExcluded<AvatarExcludeCollision>(f, hit.Entity, flag);
}

// All hits between two points, sorted by distance to a reference point.
const HitList3D& CastLine(ThreadFrameView f, FixedVector3 start, FixedVector3 end, FixedVector3 reference) {
    static thread_local HitList3D hits;
    hits.Reset();
    f->Context().Physics().LineCast(*f, start, end, hits);
    hits.SortByDistanceTo(reference);
    return hits;
}

// Searches around a target that has no room for the footprint, by four raycasts: from the caster to behind the target,
// and across the target from three sides. The first point where the footprint fits on each ray is a candidate.
class EndCorrection {
  public:
    EndCorrection(ThreadFrameView f, const ConditionData& data, FixedVector3 forward, int32_t flag)
        : m_f(f), m_data(data), m_forward(forward), m_flag(flag) {}

    // The candidate nearest to the target.
    std::optional<FixedVector2> Find(FixedVector2 caster, FixedVector2 target, FixedVector2 direction) {
        FixedNum e = m_data.EndCorrectDistance, a = m_data.Extents.X + e;
        FixedVector2 n = direction.Normalized(), p = {-n.Y, n.X};
        const struct {
            FixedVector2 From, To;
        } rays[] = {{caster, target + n * a},
                    {target - p * e, target + p * a},
                    {target + n * e, target - n * a},
                    {target + p * e, target - p * a}};
        std::optional<FixedVector2> best;
        FixedNum bestDistance;
        for (int i = 0; i < 4; ++i) {
            std::optional<FixedVector2> found = Along(rays[i].From, rays[i].To, target, i == 0);
            if (!found) continue;
            FixedNum distance = (*found - target).SqrLength();
            if (best && distance >= bestDistance) continue;
            best = found;
            bestDistance = distance;
        }
        return best;
    }

  private:
    std::optional<FixedVector2> Along(FixedVector2 from, FixedVector2 to, FixedVector2 target, bool fromCaster) {
        FixedNum h = ConditionConfig::GetCorrectRayHeight();
        const HitList3D& hits = CastLine(m_f, FromXZ(from, h), FromXZ(to, h), FromXZ(target, h));
        int count = fromCaster ? hits.Count() : std::min(hits.Count(), m_data.EndCorrectNum);
        for (int i = 0; i < count; ++i) {
            const HitRecord3D& hit = hits[i];
            if (hit.StaticIndex < 0 && IsExcluded<FactorExcludeCollision>(m_f, hit.Entity, m_flag)) continue;
            FixedVector2 point =
                ConditionConfig::CorrectPoint(hit.Point.XZ(), from, m_data.CorrectDistance, fromCaster);
            if (Fits(point)) return point;
            if (!fromCaster) continue;
            FixedNum step = FixedNum::FromRaw(m_data.CorrectDistance.Raw / 3);
            while (step.Raw > 0 && (point - from).SqrLength() > NearStartSquare) {
                point = ConditionConfig::CorrectPoint(point, from, step, true);
                if (Fits(point)) return point;
            }
        }
        return std::nullopt;
    }
    bool Fits(FixedVector2 point) { return ConditionConfig::PointCanUse(m_f, point, m_data, m_forward, m_flag); }

    ThreadFrameView m_f;
    const ConditionData& m_data;
    FixedVector3 m_forward;
    int32_t m_flag;
};

} // namespace

bool ConditionConfig::InConstraint(FixedVector2 point) {
    for (const ConstraintData& zone : InteractionConfig::GetConstraints())
        if (InteractionConfig::IntersectionIsSingular(zone.Lines, point)) return true;
    return false;
}

FixedVector2 ConditionConfig::CorrectPoint(FixedVector2 point, FixedVector2 startPoint, FixedNum distance,
                                           bool isLimit) {
    FixedVector2 offset = point - startPoint;
    if (isLimit && distance * distance >= offset.SqrLength()) return startPoint;
    return point - offset.Normalized() * distance;
}

bool ConditionConfig::PointCanUse(ThreadFrameView f, FixedVector2 point, const ConditionData& data,
                                  FixedVector3 forward, int32_t flag) {
    if (InConstraint(point)) return false;
    Shape3D shape;
    if (data.Type == ConditionOverlapType::Circular) shape = Shape3D::Sphere(data.Extents.X);
    if (data.Type == ConditionOverlapType::Rect) shape = Shape3D::Box({data.Extents.X, 2, data.Extents.Y});
    static thread_local HitList3D hits;
    hits.Reset();
    f->Context().Physics().Overlap(*f, shape, FromXZ(point, GetOverlapHeight()), FixedQuaternion::LookRotation(forward),
                                   hits);
    return std::none_of(hits.begin(), hits.end(), [&](const HitRecord3D& hit) { return Blocks(f, hit, flag); });
}

AimResult ConditionConfig::GetConditionV2(ThreadFrameView f, EntityHandle entity, int32_t conditionId,
                                          FixedVector2 direction, FixedNum distance, bool isThrow) {
    FixedVector2 dir = direction;
    FixedNum sq = dir.SqrLength();
    if (!f->Exists(entity) || sq < 0) return {false, dir, dir, FromXZ(dir)}; // negative: the square overflowed
    if (sq > 1) dir = dir.Normalized();
    AimResult result{false, dir, dir, FromXZ(dir)};

    static const ConditionData none;
    const ConditionData& data = conditionId == 0 ? none : GetData(conditionId);
    FixedNum height = conditionId == 0 ? GetRayHeight(isThrow) : isThrow ? data.ThrowRayHeight : data.RayHeight;
    FixedVector2 caster = f->Get<Pose3D>(entity).Position.XZ();
    FixedVector2 target = caster + dir * distance;
    if (InConstraint(target)) return result;
    if (conditionId == 0 || distance == 0 || sq <= TinySquare) {
        result.CanUse = conditionId == 0 || data.IsCanSituGenerate;
        return result;
    }

    int32_t flag = SquadUtils::Flag(f, entity);
    if (LogUtils::EnableInfo)
        LogUtils::Info("GetConditionV2", FromXZ(caster, height), FromXZ(target, height), dir, result.CoDir,
                       result.Forward, distance, flag);
    bool hasAim = sq >= Tiny;
    if (distance >= Tiny && hasAim && !data.IsPenetrate) {
        FixedVector3 origin = FromXZ(caster, height);
        for (const HitRecord3D& hit : CastLine(f, origin, FromXZ(target, height), origin)) {
            if (hit.Entity == entity || !Blocks(f, hit, flag)) continue; // the line begins inside the caster
            target = hit.Point.XZ();
            if (data.CorrectDistance.Raw >= 1) target = CorrectPoint(target, caster, data.CorrectDistance, true);
            break;
        }
    }
    FixedNum scale = Max(1, distance);
    result.Direction = result.CoDir = (target - caster) / scale;
    if (data.Type == ConditionOverlapType::None && !InConstraint(target)) {
        result.CanUse = true;
        return result;
    }

    result.Forward = data.IsFixedFace ? data.FaceDirection
                     : hasAim         ? FromXZ(dir)
                                      : FromXZ(TransformUtils::Forward(f, entity));
    result.CanUse = PointCanUse(f, target, data, result.Forward, flag);
    bool canCorrect =
        data.EndCorrectNum >= 1 && data.EndCorrectDistance.Raw >= 1 && result.Direction.SqrLength() >= Tiny;
    if (result.CanUse || !canCorrect) return result;

    std::optional<FixedVector2> found =
        EndCorrection(f, data, result.Forward, flag).Find(caster, target, result.Direction);
    if (!found) return result;
    result.CanUse = true;
    result.Direction = (*found - caster) / scale;
    if (data.CorrectIndicator) result.CoDir = result.Direction;
    return result;
}

} // namespace sim
