#include "sim/model/random_weight_util.h"

#include "sim/model/frame.h"
#include "sim/model/qrandom.h"

namespace sim::RandomWeightUtil {

int Draw(ThreadFrameView frame, EntityHandle entity, int32_t total) {
    if (!entity) return frame->RNGNext(0, total);
    QRandom* random = nullptr;
    QRandom::Check(frame, entity, random);
    return random ? random->Next(0, total) : 0;
}

} // namespace sim::RandomWeightUtil
