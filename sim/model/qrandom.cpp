#include "sim/model/qrandom.h"

#include "sim/model/frame.h"

namespace sim {

QRandom QRandom::Create(Frame& frame) { return CreateTemp(frame.RNGNext()); }
QRandom QRandom::Create(EntityHandle entity) { return {SessionRandom::FromSeed(entity.Index)}; }
QRandom QRandom::CreateTemp(int32_t seed) {
    QRandom random{SessionRandom::FromSeed(seed)};
    random.Next();
    return random;
}

FixedVector2 QRandom::NextVector2() {
    FixedNum x = Next(), y = Next();
    return {x, y};
}
FixedVector3 QRandom::NextVector3() {
    FixedNum x = Next(), y = Next(), z = Next();
    return {x, y, z};
}
FixedVector2 QRandom::InsideUnitCircleSkipNormalize() { return NextVector2() * FixedNum(2) - FixedVector2{1, 1}; }
FixedVector2 QRandom::InsideUnitCircle() { return InsideUnitCircleSkipNormalize().Normalized(); }
FixedVector3 QRandom::InsideUnitSphere() { return (NextVector3() * FixedNum(2) - FixedVector3::One()).Normalized(); }

// Frame::OnEntityCreated adds a generator to every entity, so worker slices never have to add one.
bool QRandom::Check(ThreadFrameView frame, EntityHandle entity, QRandom*& random) {
    random = frame->TryGet<QRandom>(entity);
    if (random) return true;
    if (frame->Exists(entity)) {
        if (frame.ThreadIndex != 0) throw common::InvalidOperationError("entity without QRandom in a worker slice");
        frame->Set(entity, SeedFor(*frame, entity));
        random = frame->TryGet<QRandom>(entity);
    }
    SimLog::Warn("Entity_{0} Create new 'QRandom' with lock because it does not have 'QRandom' component!",
                 entity.Index);
    return false;
}

QRandom QRandom::SeedFor(const Frame& frame, EntityHandle entity) {
    uint32_t seed = uint32_t(frame.Context().Config().Seed) * 0x9E3779B1u;
    seed = (seed ^ uint32_t(entity.Index)) * 0x85EBCA77u;
    return CreateTemp(int32_t((seed ^ uint32_t(frame.Number())) * 0xC2B2AE3Du));
}

} // namespace sim
