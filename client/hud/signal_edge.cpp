#include <algorithm>
#include <cmath>

#include "client/bridge/camera_follow.h"
#include "client/bridge/view_tools.h"
#include "client/hud/ui_signal_control.h"
#include "engine/ui/rectangle.h"

// Where signs of what is out of sight stand.
namespace client {

using glm::vec2;

// The way around the edge of a box, from its upper left corner to the right.
struct Edge {
    vec2 Half;
    float Length() const { return 4 * (Half.x + Half.y); }
    float WayTo(vec2 at) const { // which lies on it
        const vec2 off = Half - glm::abs(at);
        if (off.y < off.x) return at.y > 0 ? at.x + Half.x : 3 * Half.x + 2 * Half.y - at.x;
        return at.x > 0 ? 2 * Half.x + Half.y - at.y : 4 * Half.x + 3 * Half.y + at.y;
    }
    vec2 At(float way) const {
        way -= Length() * std::floor(way / Length());
        if (way < 2 * Half.x) return {way - Half.x, Half.y};
        if ((way -= 2 * Half.x) < 2 * Half.y) return {Half.x, Half.y - way};
        if ((way -= 2 * Half.y) < 2 * Half.x) return {Half.x - way, -Half.y};
        return {-Half.x, way - 2 * Half.x - Half.y};
    }
};

// The nearest place at the edge that nothing covers and no other sign has. While its own is taken, a sign stays where
// it is: those that crowd would change places all the time.
vec2 UISignalControl::TakeEdge(vec2 point, float inset, vec2 before) {
    constexpr float Step = 18, Apart = 64;
    constexpr vec2 Narrow(1, 0.85f); // below some stands how far it is
    const vec2 size = engine::SizeOf(Owner()), middle = CameraFollow::Moffset;
    const vec2 plain = UIViewTools::LimitV2(size, point, inset).Point;
    const Edge edge{size / 2.f - inset};
    const float from = edge.WayTo(plain - middle), last = edge.WayTo(before - middle) - from;
    const auto isFree = [&](float way) {
        const vec2 place = middle + edge.At(from + way);
        return std::ranges::none_of(m_taken,
                                    [&](vec2 other) { return glm::length((other - place) * Narrow) < Apart; }) &&
               glm::distance(Limit(place, inset), place) < 1;
    };
    float way = 0;
    for (int i = 1; !isFree(way) && std::abs(way) < edge.Length() / 2; ++i)
        way = Step * float((i + 1) / 2) * (i % 2 ? 1.f : -1.f);
    const auto pointsThere = [&](vec2 place) {
        constexpr float Cos45 = 0.7071f;
        return glm::dot(place, plain - middle) > Cos45 * glm::length(place) * glm::length(plain - middle);
    };
    if (way != 0 && isFree(last) && pointsThere(edge.At(from + last))) way = last;
    const vec2 found = isFree(way) ? middle + edge.At(from + way) : Limit(plain, inset);
    m_taken.push_back(found);
    return found;
}
vec2 UISignalControl::PlaceFor(vec2 point, float inset, vec2 before) {
    const bool isOutside = UIViewTools::LimitV2(engine::SizeOf(Owner()), point, inset).IsCorrected;
    return isOutside ? TakeEdge(point, inset, before) : Limit(point, inset);
}

} // namespace client
