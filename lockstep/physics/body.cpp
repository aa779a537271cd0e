#include "lockstep/physics/body.h"

#include <cstdlib>
#include <cstring>

#include "lockstep/math/root.h"

namespace lockstep::physics {
namespace {

using detail::Root;

constexpr int64_t One30 = int64_t(1) << 30;
constexpr int64_t Sum(const int64_t a[3], const int64_t b[3]) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
constexpr int64_t Sum(const int32_t a[3], const int64_t b[3]) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
constexpr uint64_t Squares(const int64_t a[3]) {
    return uint64_t(a[0] * a[0]) + uint64_t(a[1] * a[1]) + uint64_t(a[2] * a[2]);
}

// The unit vector (Q30) of a vector of any scale; zero for zero.
void Direction(const int64_t v[3], int64_t unit[3]) {
    uint64_t bits = 0;
    for (int i = 0; i < 3; ++i) bits |= uint64_t(v[i] < 0 ? -v[i] : v[i]);
    int shift = 30 - int(std::bit_width(bits));
    int64_t scaled[3];
    for (int i = 0; i < 3; ++i) scaled[i] = shift >= 0 ? v[i] << shift : v[i] >> -shift;
    uint64_t square = Squares(scaled);
    int up = std::countl_zero(square | 1) & ~1;
    int64_t inverse = bits ? int64_t(detail::InverseRoot(square << up) >> 10) : 0;
    for (int i = 0; i < 3; ++i) unit[i] = (scaled[i] * inverse) >> (32 - up / 2);
}

FixedVector3 FromUnit(const int64_t unit[3]) {
    auto part = [&](int i) { return FixedNum::FromRaw((unit[i] + (1 << 13)) >> 14); };
    return {part(0), part(1), part(2)};
}
FixedVector3 AxisOf(const Body& b, int axis, bool back) {
    int64_t unit[3];
    for (int i = 0; i < 3; ++i) unit[i] = back ? -int64_t(b.Axes[axis][i]) : b.Axes[axis][i];
    return FromUnit(unit);
}

// Removes the part along a capsule's axis from a vector (Q20) relative to its centre.
void OffAxis(const Body& b, int64_t v[3]) {
    if (b.Shape != uint8_t(ColliderShape::Capsule)) return;
    int64_t half = int64_t(b.Half[1]) << 4;
    int64_t height = std::clamp(Sum(b.Axes[1], v) >> 30, -half, half);
    for (int i = 0; i < 3; ++i) v[i] -= (b.Axes[1][i] * height) >> 30;
}

// The axes of a rotation (Q30). The stored quaternion is only precise to 16 bits, so it is normalized by dividing by
// its square.
void AxesOf(const FixedQuaternion& rotation, int32_t axes[3][3]) {
    int64_t q[4] = {rotation.X.Raw, rotation.Y.Raw, rotation.Z.Raw, rotation.W.Raw};
    uint64_t bits = 0;
    for (int64_t part : q) bits |= uint64_t(part < 0 ? -part : part);
    if (bits == 0) q[3] = 1 << 16; // not set: no rotation
    int over = std::max(int(std::bit_width(bits)) - 17, 0);
    for (int64_t& part : q) part >>= over;
    while ((q[0] * q[0] + q[1] * q[1] + q[2] * q[2] + q[3] * q[3]) >> 33)
        for (int64_t& part : q) part >>= 1;
    auto [x, y, z, w] = q;
    int64_t square = x * x + y * y + z * z + w * w;
    auto part = [&](int64_t product) { return int32_t((product << 30) / square); };
    if (x == 0 && z == 0) { // shortcut for rotations around the vertical axis, as nearly all are
        int32_t c = part(w * w - y * y), sine = part(2 * w * y);
        int32_t rows[3][3] = {{c, 0, -sine}, {0, One30, 0}, {sine, 0, c}};
        std::memcpy(axes, rows, sizeof rows);
        return;
    }
    int32_t rows[3][3] = {{part(w * w + x * x - y * y - z * z), part(2 * (x * y + w * z)), part(2 * (x * z - w * y))},
                          {part(2 * (x * y - w * z)), part(w * w - x * x + y * y - z * z), part(2 * (y * z + w * x))},
                          {part(2 * (x * z + w * y)), part(2 * (y * z - w * x)), part(w * w - x * x - y * y + z * z)}};
    std::memcpy(axes, rows, sizeof rows);
}

// Where a line enters and leaves a sphere around the origin, as distances along it (Q20). False: it misses.
bool CutSphere(const Line& line, const int64_t start[3] /* Q20 */, int64_t radius, int64_t& in, int64_t& out) {
    int64_t along = -(Sum(line.Unit, start) >> 30), off[3];
    for (int i = 0; i < 3; ++i) {
        off[i] = start[i] + ((line.Unit[i] * along) >> 30);
        if (off[i] > radius || off[i] < -radius) return false;
    }
    int64_t rest = radius * radius - Sum(off, off);
    if (rest < 0) return false;
    int64_t half = int64_t(Root(uint64_t(rest)));
    in = along - half;
    out = along + half;
    return true;
}

// Where a line, extended in both directions, enters a capsule around the origin (Q20). False: it misses.
bool EnterCapsule(const Body& b, const Line& line, const int64_t start[3], int64_t radius, int64_t& in) {
    int64_t half = int64_t(b.Half[1]) << 4;
    int64_t height = Sum(b.Axes[1], start) >> 30, climb = Sum(b.Axes[1], line.Unit) >> 30;
    int64_t off[3], direction[3]; // perpendicular to the axis
    for (int i = 0; i < 3; ++i) {
        off[i] = start[i] - ((b.Axes[1][i] * height) >> 30);
        direction[i] = line.Unit[i] - ((b.Axes[1][i] * climb) >> 30);
    }
    int64_t speed = int64_t(Root(Squares(direction)));
    int64_t end = climb < 0 ? half : -half; // for lines along the axis: the end at which they enter
    if (speed >> 14) {
        int64_t unit[3];
        for (int i = 0; i < 3; ++i) unit[i] = (direction[i] << 30) / speed;
        int64_t along = -(Sum(unit, off) >> 30), rest = radius * radius;
        for (int i = 0; i < 3; ++i) {
            int64_t side = off[i] + ((unit[i] * along) >> 30);
            if (side > radius || side < -radius) return false;
            rest -= side * side;
        }
        if (rest < 0) return false;
        constexpr int64_t Far = int64_t(1) << 33;
        in = std::clamp(((along - int64_t(Root(uint64_t(rest)))) << 30) / speed, -Far, Far);
        int64_t at = height + ((climb * in) >> 30);
        if (at >= -half && at <= half) return true;
        end = at > 0 ? half : -half;
    }
    int64_t from[3], out;
    for (int i = 0; i < 3; ++i) from[i] = start[i] - ((b.Axes[1][i] * end) >> 30);
    return CutSphere(line, from, radius, in, out);
}

} // namespace

bool Body::IsWithinLimits() const {
    bool sound = Shape >= uint8_t(ColliderShape::Sphere) && Shape <= uint8_t(ColliderShape::Box) && Layer < 32;
    for (int i = 0; i < 3; ++i) {
        sound = sound && std::abs(int64_t(Center[i])) <= WorldReach && Half[i] >= 0 && Half[i] <= WorldReach;
        for (int32_t part : Axes[i]) sound = sound && std::abs(int64_t(part)) <= One30;
    }
    return sound;
}

bool Place(Body& body, ColliderShape shape, int layer, FixedVector3 position, const FixedQuaternion& rotation,
           FixedVector3 center, FixedVector3 halfExtents, FixedNum radius, FixedNum height) {
    body = {};
    auto fits = [](int64_t raw) { return raw >= -WorldReach && raw <= WorldReach; };
    auto length = [&](int64_t raw) { return raw >= 0 && raw <= WorldReach; };
    int64_t at[3] = {position.X.Raw, position.Y.Raw, position.Z.Raw},
            off[3] = {center.X.Raw, center.Y.Raw, center.Z.Raw};
    for (int i = 0; i < 3; ++i)
        if (!fits(at[i]) || !fits(off[i])) return false;
    switch (shape) {
    case ColliderShape::Sphere:
        if (!length(radius.Raw)) return false;
        body.Half[0] = int32_t(radius.Raw);
        break;
    case ColliderShape::Capsule:
        if (!length(radius.Raw) || !length(height.Raw)) return false;
        body.Half[0] = int32_t(radius.Raw);
        body.Half[1] = int32_t(std::max<int64_t>(height.Raw / 2 - radius.Raw, 0));
        break;
    case ColliderShape::Box: {
        int64_t half[3] = {halfExtents.X.Raw, halfExtents.Y.Raw, halfExtents.Z.Raw};
        for (int i = 0; i < 3; ++i) {
            if (!length(half[i])) return false;
            body.Half[i] = int32_t(half[i]);
        }
        break;
    }
    default:
        return false;
    }
    body.Shape = uint8_t(shape);
    body.Layer = uint8_t(layer & 31);
    if (shape != ColliderShape::Sphere || center != FixedVector3::Zero()) AxesOf(rotation, body.Axes);
    for (int i = 0; i < 3; ++i) {
        at[i] += (body.Axes[0][i] * off[0] + body.Axes[1][i] * off[1] + body.Axes[2][i] * off[2] + One30 / 2) >> 30;
        if (!fits(at[i])) return false;
        body.Center[i] = int32_t(at[i]);
    }
    return true;
}

void Extent(const Body& b, int64_t extent[3]) {
    for (int i = 0; i < 3; ++i) {
        auto part = [&](int axis) { return std::abs(int64_t(b.Axes[axis][i]) * b.Half[axis]); };
        switch (ColliderShape(b.Shape)) {
        case ColliderShape::Sphere:
            extent[i] = b.Half[0];
            break;
        case ColliderShape::Capsule:
            extent[i] = b.Half[0] + ((part(1) + One30 - 1) >> 30);
            break;
        default:
            extent[i] = (part(0) + part(1) + part(2) + One30 - 1) >> 30;
        }
    }
}

void Line::Measure() {
    if (Length >= 0) return;
    Direction(Delta, Unit);
    Length = int64_t(Root(Squares(Delta) << 8));
}

bool HitRound(const Body& b, Line& line, LineHit& hit) {
    line.Measure();
    int64_t radius = int64_t(b.Half[0]) << 4, start[3], in = 0, out = 0;
    for (int i = 0; i < 3; ++i) start[i] = (line.Start[i] - b.Center[i]) << 4;
    if (b.Shape == uint8_t(ColliderShape::Sphere)) {
        if (!CutSphere(line, start, radius, in, out) || out < 0) return false;
    } else {
        if (!EnterCapsule(b, line, start, radius, in)) return false;
        if (in < 0) {
            OffAxis(b, start);
            if (Squares(start) > uint64_t(radius * radius)) return false; // the capsule is behind the start
        }
    }
    if (in > line.Length) return false;
    hit = in < 0 || line.Length == 0 ? LineHit{0, Inside} : LineHit{(in << 31) / line.Length, Round};
    return true;
}

void Describe(const Body& b, Line& line, LineHit hit, HitRecord3D& record) {
    auto part = [&](int i) {
        return FixedNum::FromRaw(line.Start[i] + ((line.Delta[i] * hit.Fraction + One30) >> 31));
    };
    record.Point = {part(0), part(1), part(2)};
    record.CastDistance = FixedNum::FromRaw((hit.Fraction + (1 << 14)) >> 15);
    int64_t unit[3];
    if (hit.Entry == Inside) {
        line.Measure();
        for (int i = 0; i < 3; ++i) unit[i] = -line.Unit[i];
    } else if (hit.Entry == Round) {
        for (int i = 0; i < 3; ++i)
            unit[i] = ((line.Start[i] - b.Center[i]) << 4) + ((line.Delta[i] * hit.Fraction + (1 << 26)) >> 27);
        OffAxis(b, unit);
        Direction(unit, unit);
    } else {
        record.Normal = AxisOf(b, hit.Entry / 2, !(hit.Entry & 1));
        return;
    }
    record.Normal = FromUnit(unit);
}

bool Near(const Body& b, const int64_t point[3], uint64_t reach, HitRecord3D* record) {
    int64_t r[3], unit[3], back[3]; // back: from the body's nearest point to the point (Q20)
    if (b.Shape == uint8_t(ColliderShape::Box)) {
        int64_t out[3], depth[3], p[3];
        for (int i = 0; i < 3; ++i) r[i] = point[i] - b.Center[i];
        for (int i = 0; i < 3; ++i) {
            p[i] = Sum(b.Axes[i], r) >> 26;
            depth[i] = std::abs(p[i]) - (int64_t(b.Half[i]) << 4);
            if (depth[i] > int64_t(reach)) return false;
            out[i] = std::max<int64_t>(depth[i], 0);
        }
        if (Squares(out) > reach * reach) return false;
        if (!record) return true;
        int outside = (out[0] > 0) + (out[1] > 0) + (out[2] > 0);
        if (outside <= 1) { // nearest to a face, or inside
            int face = depth[0] >= depth[1] ? 0 : 1;
            if (depth[2] > depth[face]) face = 2;
            int64_t signedDepth = p[face] < 0 ? -depth[face] : depth[face];
            for (int i = 0; i < 3; ++i) back[i] = (b.Axes[face][i] * signedDepth + One30 / 2) >> 30;
            record->Normal = AxisOf(b, face, p[face] < 0);
        } else {
            for (int i = 0; i < 3; ++i)
                if (p[i] < 0) out[i] = -out[i];
            int64_t fine[3]; // Q50
            for (int i = 0; i < 3; ++i) fine[i] = b.Axes[0][i] * out[0] + b.Axes[1][i] * out[1] + b.Axes[2][i] * out[2];
            for (int i = 0; i < 3; ++i) back[i] = (fine[i] + One30 / 2) >> 30;
            Direction(fine, unit);
            record->Normal = FromUnit(unit);
        }
    } else {
        int64_t radius = int64_t(b.Half[0]) << 4;
        for (int i = 0; i < 3; ++i) r[i] = (point[i] - b.Center[i]) << 4;
        OffAxis(b, r);
        uint64_t square = Squares(r), maxDistance = std::min(reach + uint64_t(radius), AnyDistance);
        if (square > maxDistance * maxDistance) return false;
        if (!record) return true;
        if (square == 0) r[0] = 1; // at the centre all directions are equal: any will do
        Direction(r, unit);
        for (int i = 0; i < 3; ++i) back[i] = (square ? r[i] : 0) - ((unit[i] * radius + One30 / 2) >> 30);
        record->Normal = FromUnit(unit);
    }
    auto part = [&](int i) { return FixedNum::FromRaw(point[i] - ((back[i] + 8) >> 4)); };
    record->Point = {part(0), part(1), part(2)};
    return true;
}

namespace {

// Bisects for the point on the capsule's axis that is nearest to the box. The distance to a convex shape has a single
// minimum.
bool BoxTouchesCapsule(const Body& box, const Body& b) {
    int64_t r[3], at[3], axis[3], half[3], out[3];
    for (int i = 0; i < 3; ++i) r[i] = b.Center[i] - box.Center[i];
    for (int i = 0; i < 3; ++i) {
        at[i] = Sum(box.Axes[i], r) >> 26;
        axis[i] = (int64_t(box.Axes[i][0]) * b.Axes[1][0] + int64_t(box.Axes[i][1]) * b.Axes[1][1] +
                   int64_t(box.Axes[i][2]) * b.Axes[1][2]) >>
                  30;
        half[i] = int64_t(box.Half[i]) << 4;
    }
    auto apart = [&](int64_t s) {
        for (int i = 0; i < 3; ++i) {
            int64_t p = at[i] + ((axis[i] * s) >> 30);
            out[i] = p - std::clamp(p, -half[i], half[i]);
        }
        return Squares(out);
    };
    int64_t low = -(int64_t(b.Half[1]) << 4), high = -low;
    while (high - low > 1) {
        int64_t middle = low + (high - low) / 2;
        apart(middle);
        int64_t slope = (axis[0] >> 4) * out[0] + (axis[1] >> 4) * out[1] + (axis[2] >> 4) * out[2];
        (slope > 0 ? high : low) = middle;
    }
    uint64_t radius = uint64_t(b.Half[0]) << 4;
    return std::min(apart(low), apart(high)) <= radius * radius;
}

// Separating axis test: the boxes don't touch if a face normal of one, or the cross product of an edge of each,
// separates them.
bool BoxTouchesBox(const Body& a, const Body& b) {
    int64_t r[3], at[3], ha[3], hb[3], turn[3][3], size[3][3];
    for (int i = 0; i < 3; ++i) {
        r[i] = b.Center[i] - a.Center[i];
        ha[i] = int64_t(a.Half[i]) << 4;
        hb[i] = int64_t(b.Half[i]) << 4;
    }
    for (int i = 0; i < 3; ++i) {
        at[i] = Sum(a.Axes[i], r) >> 26;
        for (int j = 0; j < 3; ++j) {
            turn[i][j] = (int64_t(a.Axes[i][0]) * b.Axes[j][0] + int64_t(a.Axes[i][1]) * b.Axes[j][1] +
                          int64_t(a.Axes[i][2]) * b.Axes[j][2]) >>
                         30;
            size[i][j] = std::abs(turn[i][j]) + 64; // margin: nearly parallel edges have no reliable cross product
        }
        if (std::abs(at[i]) > ha[i] + ((hb[0] * size[i][0] + hb[1] * size[i][1] + hb[2] * size[i][2]) >> 30))
            return false;
    }
    for (int j = 0; j < 3; ++j) {
        int64_t distance = (at[0] * turn[0][j] + at[1] * turn[1][j] + at[2] * turn[2][j]) >> 30;
        if (std::abs(distance) > hb[j] + ((ha[0] * size[0][j] + ha[1] * size[1][j] + ha[2] * size[2][j]) >> 30))
            return false;
    }
    for (int i = 0; i < 3; ++i) {
        int k = (i + 1) % 3, l = (i + 2) % 3;
        for (int j = 0; j < 3; ++j) {
            int m = (j + 1) % 3, n = (j + 2) % 3;
            int64_t distance = at[l] * turn[k][j] - at[k] * turn[l][j];
            int64_t sizes = ha[k] * size[l][j] + ha[l] * size[k][j] + hb[m] * size[i][n] + hb[n] * size[i][m];
            if (std::abs(distance) > sizes) return false;
        }
    }
    return true;
}

} // namespace

bool Touches(const Body& box, const Body& b) {
    if (b.Shape == uint8_t(ColliderShape::Box)) return BoxTouchesBox(box, b);
    if (b.Shape == uint8_t(ColliderShape::Capsule)) return BoxTouchesCapsule(box, b);
    int64_t center[3] = {b.Center[0], b.Center[1], b.Center[2]};
    return Near(box, center, uint64_t(b.Half[0]) << 4, nullptr);
}

} // namespace lockstep::physics
