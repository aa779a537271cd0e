#include "sim/match/common_ex.h"
#include "sim/model/frame.h"

// What bots ask and is not written yet: gives way to the real one.
namespace sim {

__attribute__((weak)) EntityHandle CommonEx::GetNearestTarget(ThreadFrameView, EntityHandle, EntityHandle, SearchType,
                                                              FixedNum, StealthType, PeculiarType, int32_t, bool) {
    return {};
}

} // namespace sim
