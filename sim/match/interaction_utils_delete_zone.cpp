#include "sim/match/interaction_utils.h"
#include "sim/model/delete_flyer.h"
#include "sim/model/frame.h"

namespace sim {

DeleteFlyerData InteractionUtils::InDeleteZone(ThreadFrameView frame, int32_t flag, FixedVector3 point) {
    for (auto [id, zone] : frame->Resolve(frame->Global()->DeleteFlyerDict))
        if (zone.IsTeam == (zone.Flag == flag) && Distance(zone.V3.XZ(), point.XZ()) <= zone.Radius) return zone;
    return {};
}

} // namespace sim
