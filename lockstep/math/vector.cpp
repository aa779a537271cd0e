#include "lockstep/math/vector.h"

#include "lockstep/math/root.h"

namespace lockstep {

namespace {

// Scales the raw values to 31 bits first, so that short and long vectors are equally precise.
template <class Vector, class... Raw>
Vector Normalize(Raw... v) {
    if ((v | ...) == 0) return {};
    detail::FitTo31Bits(v...);
    detail::ToUnit(FixedNum::Bits, v...);
    return {FixedNum::FromRaw(v)...};
}

std::string Join(std::initializer_list<FixedNum> parts) {
    std::string text = "(";
    for (FixedNum part : parts) text += (text.size() > 1 ? ", " : "") + ToText(part);
    return text + ")";
}

} // namespace

FixedNum FixedVector2::Length() const { return FixedNum::FromRaw(detail::FixedRoot(SqrLength().Raw)); }
FixedNum FixedVector3::Length() const { return FixedNum::FromRaw(detail::FixedRoot(SqrLength().Raw)); }

FixedVector2 FixedVector2::Normalized() const { return Normalize<FixedVector2>(X.Raw, Y.Raw); }
FixedVector3 FixedVector3::Normalized() const { return Normalize<FixedVector3>(X.Raw, Y.Raw, Z.Raw); }

std::string ToText(FixedVector2 value) { return Join({value.X, value.Y}); }
std::string ToText(FixedVector3 value) { return Join({value.X, value.Y, value.Z}); }

int32_t HashValue(FixedVector2 value) {
    return int32_t(uint32_t(HashValue(value.X)) * 31 + uint32_t(HashValue(value.Y)));
}
int32_t HashValue(FixedVector3 value) {
    return int32_t(uint32_t(HashValue(FixedVector2{value.X, value.Y})) * 31 + uint32_t(HashValue(value.Z)));
}

} // namespace lockstep
