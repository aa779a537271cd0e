#include "sim/model/input.h"

#include "lockstep/frame/bit_packer.h"
#include "lockstep/frame/serializer.h"

namespace sim {

FixedVector2 Bounded(FixedVector2 direction) {
    constexpr int64_t MaxLength = int64_t(1024) << FixedNum::Bits;
    auto isLong = [](FixedNum part) { return part.Raw >= MaxLength || part.Raw <= -MaxLength; };
    while (isLong(direction.X) || isLong(direction.Y))
        direction = {FixedNum::FromRaw(direction.X.Raw / 2), FixedNum::FromRaw(direction.Y.Raw / 2)};
    return direction;
}

std::vector<std::byte> Input::ToByteArray() const {
    BitPacker stream;
    StateSerializer serializer(stream, nullptr);
    Input copy = *this;
    lockstep::Serialize(serializer, copy);
    return stream.Take();
}
Input Input::FromByteArray(std::span<const std::byte> data) {
    Input input;
    if (data.empty()) return input;
    BitPacker stream(data);
    StateSerializer serializer(stream, nullptr);
    lockstep::Serialize(serializer, input);
    return input;
}

} // namespace sim
