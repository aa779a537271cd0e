#include "sim/actors/prop_box_utils.h"

#include "sim/actors/prop_node_utils.h"
#include "sim/combat/combat_utils.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/tables/prop_box_config.h"
#include "sim/tables/prop_dot_config.h"
#include "sim/tables/quality_config.h"

namespace sim::PropBoxUtils {
namespace {

// Draws the props of one item of a box. The count is drawn even if the box is full, to keep the random sequence the
// same.
void DrawItem(Frame& frame, const BoxResItemData& item, int32_t limit, std::vector<PropInfo>& props) {
    int32_t count = std::min(PropDotConfig::GetCount(frame, item._Nums), limit - int32_t(props.size()));
    if (count <= 0) return;
    int32_t quality = QualityConfig::GetQualityId(frame, item._Qualitites);
    QualityConfig::GetTempResourceByQualityId(frame, props, count, quality, limit);
}

} // namespace

void InitPropBox(Frame& frame) {
    for (const PropBoxDotData& dot : PropDotConfig::GetPropBoxDots())
        if (PropNodeUtils::IsPlacedNow(frame, dot.CreateType)) InitPropBoxDot(frame, dot);
}

void ResetPropBox(Frame& frame) { FrameExtensions::GetAllPropBox(frame).Clear(); }

void InitPropBoxDot(Frame& frame, const PropBoxDotData& dot) {
    const PropBoxResourceData& data = PropBoxConfig::GetPropBoxResourceData(dot.Id);
    int32_t count = PropDotConfig::GetCount(frame, data._weights);
    if (count <= 0 || int32_t(data.Points.size()) < count) return;

    PooledList<PropBoxRData> entries;
    PropBoxConfig::GetPropBoxRList(data._boxs, entries);
    PooledList<int32_t> ids;
    for (const PropBoxRData& entry : entries)
        for (int32_t n = 0; n < entry.Min && int32_t(ids.size()) < count; ++n) ids.push_back(entry.Id);
    if (int32_t(ids.size()) < count) PropBoxConfig::GetPropBoxIdList(frame, count, ids, entries);

    PooledList<FixedVector3> points;
    points.assign(data.Points.begin(), data.Points.end());
    for (int32_t id : ids) {
        if (points.empty()) return;
        auto drawn = points.begin() + frame.RNGNext(0, int32_t(points.size()));
        GeneratePropBox(frame, CombatUtils::TransformPoint(dot.Point, *drawn, dot.Angles), id, {}, 0);
        points.erase(drawn);
    }
}

int32_t GeneratePropBox(Frame& frame, FixedVector3 point, int32_t id, std::span<const PropInst> otherProps,
                        int32_t skinId) {
    const PropBoxData& data = PropBoxConfig::GetPropBoxData(id);
    if (otherProps.empty() && data.Items.empty()) return 0;
    if (FrameExtensions::GetAllPropBox(frame).Count() >= FrameExtensions::MaxPropBoxes) return 0;
    int32_t instId = frame.PropBoxId();
    PooledList<PropInst> props;
    GetProps(frame, id, props);
    props.insert(props.end(), otherProps.begin(), otherProps.end());
    int32_t nodeId = FrameExtensions::AddPropNode(frame, point.XZ(), props, instId);
    FrameExtensions::AddPropBox(frame, id, instId, point.XZ(), nodeId, skinId);
    return instId;
}

void GetProps(Frame& frame, int32_t boxId, std::vector<PropInst>& props) {
    const PropBoxData& data = PropBoxConfig::GetPropBoxData(boxId);
    PooledList<PropInfo> drawn;
    int32_t total = PropDotConfig::GetCount(frame, data._MaxCounts);
    for (const BoxResItemData& item : data.Items) DrawItem(frame, item, total, drawn);
    int32_t minimum = PropDotConfig::GetCount(frame, data._MinCounts);
    if (int32_t(drawn.size()) < minimum)
        for (auto item = data.Items.rbegin(); item != data.Items.rend(); ++item) DrawItem(frame, *item, minimum, drawn);
    for (const PropInfo& info : drawn) {
        PropDistributeData prop = PropNodeUtils::DistributeData(info.Id, info.Val, {});
        props.push_back({0, 0, prop.PropId, prop.SkinId, prop.Value});
    }
}

int32_t CheckPropBoxState(ThreadFrameView frame, int32_t instId) {
    const PropBox* box = FrameExtensions::GetPropBox(frame, instId);
    return box ? box->Type : -1;
}

} // namespace sim::PropBoxUtils
