#include "lockstep/math/vector.h"

#include "lockstep/math/root.h"

namespace lockstep {

namespace {

// Works on the raw values brought to 31 bits, so that short and long vectors get the same precision as others.
template <int N>
void Normalize(std::array<FixedNum, N>& v) {
    std::array<uint64_t, N> size;
    uint64_t all = 0;
    for (int i = 0; i < N; ++i) all |= size[i] = detail::Magnitude(v[i].Raw);
    if (all == 0) return;
    int spare = std::countl_zero(all) - 33;
    uint64_t sum = 0;
    for (int i = 0; i < N; ++i) {
        size[i] = spare >= 0 ? size[i] << spare : size[i] >> -spare;
        sum += size[i] * size[i];
    }
    int shift = std::countl_zero(sum) & ~1;
    uint64_t inverse = detail::InverseRoot(sum << shift) >> 9;
    int point = 47 - shift / 2;
    uint64_t half = uint64_t(1) << (point - 1); // rounds to the nearest: (3, 4) gives (0.6, 0.8)
    for (int i = 0; i < N; ++i) {
        auto unit = int64_t((size[i] * inverse + half) >> point);
        v[i].Raw = v[i].Raw < 0 ? -unit : unit;
    }
}

std::string Join(std::initializer_list<FixedNum> parts) {
    std::string text = "(";
    for (FixedNum part : parts) text += (text.size() > 1 ? ", " : "") + ToText(part);
    return text + ")";
}

} // namespace

FixedNum FixedVector2::Length() const { return FixedNum::FromRaw(detail::FixedRoot(SqrLength().Raw)); }
FixedNum FixedVector3::Length() const { return FixedNum::FromRaw(detail::FixedRoot(SqrLength().Raw)); }

FixedVector2 FixedVector2::Normalized() const {
    std::array<FixedNum, 2> v{X, Y};
    Normalize<2>(v);
    return {v[0], v[1]};
}
FixedVector3 FixedVector3::Normalized() const {
    std::array<FixedNum, 3> v{X, Y, Z};
    Normalize<3>(v);
    return {v[0], v[1], v[2]};
}

std::string ToText(FixedVector2 value) { return Join({value.X, value.Y}); }
std::string ToText(FixedVector3 value) { return Join({value.X, value.Y, value.Z}); }

int32_t HashValue(FixedVector2 value) {
    return int32_t(uint32_t(HashValue(value.X)) * 31 + uint32_t(HashValue(value.Y)));
}
int32_t HashValue(FixedVector3 value) {
    return int32_t(uint32_t(HashValue(FixedVector2{value.X, value.Y})) * 31 + uint32_t(HashValue(value.Z)));
}

} // namespace lockstep
