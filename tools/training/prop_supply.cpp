#include "lockstep/assets/map.h"
#include "lockstep/nav/navigation.h"
#include "sim/actors/prop_box_utils.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/tables/prop_config.h"
#include "tools/training/duv_agent.h"
#include "tools/training/training_utils.h"

// Replenishes the props on the map in the GetProp mode.
namespace training {

using namespace sim;
using lockstep::FromFloat;

static constexpr FixedVector3 CenterPos{-3, 0, -1};
static constexpr int MaxProps = 31;
static constexpr int32_t BoxId[] = {1, 2, 3};

void DUVAgent::RemoveEmptyBox(sim::Frame& frame) {
    auto boxes = FrameExtensions::GetAllPropBox(frame);
    std::vector<int32_t> empty;
    for (auto [id, box] : boxes)
        if (!FrameExtensions::GetPropNode(frame, box.PropNodeId)) empty.push_back(id);
    for (int32_t id : empty) boxes.Remove(id);
}
void DUVAgent::RemoveDeathBox() {
    if (!m_body.Frame()) return;
    sim::Frame& frame = *m_body.Frame();
    for (auto [id, box] : FrameExtensions::GetAllPropBox(frame))
        if (PropNode* node = box.Id == DeathBox ? FrameExtensions::GetPropNode(frame, box.PropNodeId) : nullptr)
            FrameExtensions::RemovePropNode(frame, *node);
}

FixedVector3 DUVAgent::GetRandomPos(sim::Frame& frame, FixedVector3 position, float minRange, float maxRange) {
    const float half = std::abs(maxRange - minRange) / 2;
    const NavigationMesh* mesh = frame.Map() ? frame.Map()->FindNavMesh("NavMesh") : nullptr;
    if (half <= 0 || !mesh) return position;
    const Vec2 offset = TrainingUtils::PolarToCartesian2D((minRange + maxRange) / 2, m_body.Random() * 360);
    const FixedVector3 centre = position + FromXZ(ToSim(offset));
    FixedVector3 point;
    return mesh->FindRandomPoint(centre, FromFloat(half), frame.Rng(), NavRegionMask::Default(), &point) ? point
                                                                                                         : position;
}

void DUVAgent::GenerateProp(sim::Frame& frame) {
    int count = 0;
    for (const auto& nodes : FrameExtensions::AllPropNode(frame)) count += nodes.Count();
    if (count > MaxProps || m_settings.PropId.empty()) return;
    FixedVector3 point = GetRandomPos(frame, CenterPos, 5, 15);
    if (point == CenterPos) return;
    point.Y = 0;
    auto pick = [&](const auto& ids) {
        return ids[std::min(size_t(m_body.Random() * float(std::size(ids))), std::size(ids) - 1)];
    };
    if (m_body.Random() < 0.05f) {
        PropBoxUtils::GeneratePropBox(frame, point, pick(BoxId), {}, 0);
        return;
    }
    PropInst prop;
    prop.PropId = pick(m_settings.PropId);
    const PropData* data = PropConfig::TryGet(prop.PropId);
    if (!data) return; // not defined in this content
    prop.Value = data->PropType == PropType::BloodBottleVolume ? (m_body.Random() < 0.5f ? 100 : 200) : 1;
    PropNodeUtils::CreateProp(frame, prop, point.XZ());
}

} // namespace training
