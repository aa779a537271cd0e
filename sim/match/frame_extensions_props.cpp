#include "sim/match/frame_extensions_props.h"

#include "sim/model/log_utils.h"
#include "sim/tables/prop_config.h"

namespace sim::FrameExtensions {
namespace {

int32_t Store(Frame& frame, FixedVector2 point, std::span<const PropInst> props, int32_t propBoxInstId,
              std::string_view logText) {
    _globals_& g = *frame.Global();
    int32_t nodeId = frame.PropNodeId();
    PooledList<PropInst> stored;
    for (PropInst prop : props) {
        if (prop.PropId <= 10000) LogUtils::Error(logText, prop.PropId);
        if (prop.InstId == 0) prop.InstId = frame.ScenePropInstId();
        if (prop.SkinId == 0) prop.SkinId = PropConfig::GetPropDataById(prop.PropId).SkinId;
        stored.push_back(prop);
    }
    auto hasRoom = [&](auto& dictionary) { return frame.Resolve(dictionary).Count() < MaxPropNodes; };
    if (!hasRoom(g.PropNodeDict) && !hasRoom(g.PropNodeDict2)) return 0;
    auto nodes = frame.Resolve(hasRoom(g.PropNodeDict) ? g.PropNodeDict : g.PropNodeDict2);
    PropNode node{nodeId, propBoxInstId, frame.AllocateList<PropInst>(8), point};
    auto list = frame.Resolve(node.Props);
    for (const PropInst& prop : stored) list.Add(prop);
    nodes.Add(nodeId, node);
    return nodeId;
}

} // namespace

void InitProp(Frame& frame) {
    frame.Allocate(frame.Global()->PropNodeDict);
    frame.Allocate(frame.Global()->PropNodeDict2);
}

int32_t AddPropNode(Frame& frame, FixedVector2 point, const PropInst& prop, int32_t propBoxInstId) {
    return Store(frame, point, std::span(&prop, 1), propBoxInstId, "生成道具：");
}
int32_t AddPropNode(Frame& frame, FixedVector2 point, std::span<const PropInst> props, int32_t propBoxInstId) {
    return Store(frame, point, props, propBoxInstId, "生成道具22 ：");
}

void RemovePropNode(Frame& frame, PropNode& node) {
    int32_t nodeId = node.NodeId;
    frame.Free(node.Props);
    node.NodeId = 0;
    for (auto& nodes : AllPropNode(frame)) nodes.Remove(nodeId);
}

std::array<FrameDictionary<int32_t, PropNode>, 2> AllPropNode(ThreadFrameView frame) {
    return {frame->Resolve(frame->Global()->PropNodeDict), frame->Resolve(frame->Global()->PropNodeDict2)};
}

PropNode* GetPropNode(ThreadFrameView frame, int32_t nodeId) {
    if (nodeId == 0) return nullptr;
    PropNode* node = frame->Resolve(frame->Global()->PropNodeDict).TryGet(nodeId);
    return node ? node : frame->Resolve(frame->Global()->PropNodeDict2).TryGet(nodeId);
}

FrameList<PropInst> GetAllPropInst(ThreadFrameView frame, const PropNode& node) {
    return node.NodeId == 0 ? FrameList<PropInst>() : frame->Resolve(node.Props);
}

PropInst* GetPropInst(ThreadFrameView frame, int32_t nodeId, int32_t instId) {
    const PropNode* node = GetPropNode(frame, nodeId);
    if (!node) return nullptr;
    for (PropInst& prop : GetAllPropInst(frame, *node))
        if (prop.InstId == instId && prop.Value >= 0) return &prop;
    return nullptr;
}

PropInst GetPropInstByIndex(ThreadFrameView frame, int32_t nodeId, int32_t index) {
    const PropNode* node = GetPropNode(frame, nodeId);
    FrameList<PropInst> props = node ? GetAllPropInst(frame, *node) : FrameList<PropInst>();
    return uint32_t(index) < uint32_t(props.Count()) ? props[index] : PropInst();
}

void InitPropBox(Frame& frame) { frame.Allocate(frame.Global()->PropBoxDict); }

void AddPropBox(Frame& frame, int32_t id, int32_t instId, FixedVector2 point, int32_t propNodeId, int32_t skinId) {
    PropBox box;
    box.CreateTime = frame.Number();
    box.Id = id;
    box.InstId = instId;
    box.PropNodeId = propNodeId;
    box.SkinId = skinId == 0 ? id : skinId;
    box.Type = -1;
    box.Vector2 = point;
    GetAllPropBox(frame).Add(instId, box);
}

PropBox* GetPropBox(ThreadFrameView frame, int32_t instId) { return GetAllPropBox(frame).TryGet(instId); }
FrameDictionary<int32_t, PropBox> GetAllPropBox(ThreadFrameView frame) {
    return frame->Resolve(frame->Global()->PropBoxDict);
}

} // namespace sim::FrameExtensions
