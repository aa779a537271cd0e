#include <algorithm>

#include "common/format.h"
#include "lockstep/physics/physics.h"

namespace lockstep {
namespace {

// Sorts by distance; ties: static colliders first, then by index, then by position in the list. So the order is the
// same on every peer.
template <class F>
void SortBy(std::vector<HitRecord3D>& hits, F&& distance) {
    struct Key {
        uint64_t Distance;
        uint32_t Collider, Position;
        auto operator<=>(const Key&) const = default;
    };
    if (hits.size() < 2) return;
    static thread_local std::vector<Key> t_keys;
    static thread_local std::vector<HitRecord3D> t_hits;
    t_keys.clear();
    for (const HitRecord3D& hit : hits) {
        uint32_t collider = hit.StaticIndex >= 0 ? uint32_t(hit.StaticIndex) : uint32_t(hit.Entity.Index) | 0x80000000u;
        t_keys.push_back({distance(hit), collider, uint32_t(t_keys.size())});
    }
    if (std::is_sorted(t_keys.begin(), t_keys.end())) return;
    std::sort(t_keys.begin(), t_keys.end());
    t_hits.assign(hits.begin(), hits.end());
    for (size_t i = 0; i < hits.size(); ++i) hits[i] = t_hits[t_keys[i].Position];
}

} // namespace

void HitList3D::SortByCastDistance() {
    SortBy(m_hits, [](const HitRecord3D& hit) { return uint64_t(hit.CastDistance.Raw) ^ uint64_t(1) << 63; });
}

void HitList3D::SortByDistanceTo(FixedVector3 point) {
    SortBy(m_hits, [&](const HitRecord3D& hit) {
        FixedVector3 offset = hit.Point - point;
        return uint64_t(offset.X.Raw) * uint64_t(offset.X.Raw) + uint64_t(offset.Y.Raw) * uint64_t(offset.Y.Raw) +
               uint64_t(offset.Z.Raw) * uint64_t(offset.Z.Raw);
    });
}

std::string ToText(const HitList3D& hits) {
    std::string text = common::Format("{0} hits", hits.Count());
    for (const HitRecord3D& hit : hits)
        text += hit.StaticIndex >= 0 ? common::Format(", static {0} at {1}", hit.StaticIndex, hit.Point)
                                     : common::Format(", {0} at {1}", hit.Entity, hit.Point);
    return text;
}

int32_t HashValue(const HitList3D& hits) {
    uint32_t hash = uint32_t(hits.Count());
    for (const HitRecord3D& hit : hits)
        for (int32_t part : {HashValue(hit.Entity), hit.StaticIndex, HashValue(hit.Point), HashValue(hit.CastDistance)})
            hash = hash * 31 + uint32_t(part);
    return int32_t(hash);
}

} // namespace lockstep
