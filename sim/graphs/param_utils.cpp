#include "sim/graphs/param_utils.h"

#include "sim/graphs/sd_events.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/model/frame_events.h"
#include "sim/model/param_container.h"
#include "sim/model/systems.h"

namespace sim {
namespace ParamUtils {
namespace {

int32_t Get(ThreadFrameView frame, EntityHandle entity, int32_t ParamContainer::* field) {
    const ParamContainer* params = frame->TryGet<ParamContainer>(entity);
    return params ? params->*field : 0;
}
int32_t Change(ThreadFrameView frame, EntityHandle entity, int32_t ParamContainer::* field, int32_t val, bool isAdd,
               int32_t least) {
    ParamContainer* params = frame->TryGet<ParamContainer>(entity);
    if (!params) return 0;
    return params->*field = std::max(least, isAdd ? params->*field + val : val);
}

} // namespace

bool SetTime(ThreadFrameView frame, EntityHandle entity, int32_t total, bool isTimeGrow) {
    if (ParamContainer* params = frame->TryGet<ParamContainer>(entity)) {
        params->TimeTotal = total;
        params->TimeGrow = isTimeGrow;
        params->TimeEnd = frame->Number() + total;
    }
    return false;
}

int32_t AddTime(ThreadFrameView frame, EntityHandle entity, int32_t val) {
    ParamContainer* params = frame->TryGet<ParamContainer>(entity);
    if (!params || params->TimeTotal == 0) return 0;
    int32_t left = params->TimeEnd - frame->Number();
    int32_t added = left + val > params->TimeTotal ? params->TimeTotal - left : val;
    params->TimeEnd += added;
    return added;
}

bool GetTime(ThreadFrameView frame, EntityHandle entity, int32_t& total, int32_t& val) {
    total = val = 0;
    const ParamContainer* params = frame->TryGet<ParamContainer>(entity);
    if (!params) return false;
    total = params->TimeTotal;
    val = params->TimeEnd - frame->Number();
    if (val < 1) return false;
    if (params->TimeGrow) val = total - val;
    return true;
}

int32_t GetWallPenetrateBullet(ThreadFrameView f, EntityHandle e) {
    return Get(f, e, &ParamContainer::WallPenetrateBullet);
}
int32_t ChangeWallPenetrateBullet(ThreadFrameView f, EntityHandle e, int32_t val, bool isAdd) {
    return Change(f, e, &ParamContainer::WallPenetrateBullet, val, isAdd, 0);
}
int32_t GetPlayerPenetrateBullet(ThreadFrameView f, EntityHandle e) {
    return Get(f, e, &ParamContainer::PlayerPenetrateBullet);
}
int32_t ChangePlayerPenetrateBullet(ThreadFrameView f, EntityHandle e, int32_t val, bool isAdd) {
    return Change(f, e, &ParamContainer::PlayerPenetrateBullet, val, isAdd, 0);
}
int32_t GetAcState(ThreadFrameView f, EntityHandle e) { return Get(f, e, &ParamContainer::AcState); }
int32_t ChangeAcState(ThreadFrameView f, EntityHandle e, int32_t val) {
    return Change(f, e, &ParamContainer::AcState, val, false, INT32_MIN);
}
int32_t GetShapeState(ThreadFrameView f, EntityHandle e) { return Get(f, e, &ParamContainer::ShapeState); }
int32_t ChangeShapeState(ThreadFrameView f, EntityHandle e, int32_t val, bool isAdd) {
    return Change(f, e, &ParamContainer::ShapeState, val, isAdd, -9);
}

bool GetPeculiarState(ThreadFrameView frame, EntityHandle entity) {
    const ParamContainer* params = frame->TryGet<ParamContainer>(entity);
    return params && params->InPeculiarStateOld;
}

bool ChangePeculiarState(Frame& frame, EntityHandle entity, bool isIn, std::string_view eventKey) {
    ParamContainer* params = frame.TryGet<ParamContainer>(entity);
    if (!params || params->InPeculiarState == isIn) return false;
    params->PeculiarEventKey = eventKey.empty() ? -1 : SdGraphConfig::GetVarKey(eventKey);
    if (isIn)
        SdInPeculiarStateEvent::OnInPeculiarState(frame, entity);
    else
        SdOutPeculiarStateEvent::OnOutPeculiarState(frame, entity);
    if (ParamContainer* after = frame.TryGet<ParamContainer>(entity)) after->InPeculiarState = isIn;
    return isIn;
}

bool GetIsModelShow(ThreadFrameView frame, EntityHandle entity) {
    const ParamContainer* params = frame->TryGet<ParamContainer>(entity);
    return !params || params->IsModelShow;
}
bool ChangeIsModelShow(ThreadFrameView frame, EntityHandle entity, bool isShow) {
    ParamContainer* params = frame->TryGet<ParamContainer>(entity);
    if (!params || params->IsModelShow == isShow) return false;
    params->IsModelShow = isShow;
    return isShow;
}
bool GetCanStillness(ThreadFrameView frame, EntityHandle entity) {
    const ParamContainer* params = frame->TryGet<ParamContainer>(entity);
    return !params || params->CanStillness;
}
bool ChangeCanStillness(ThreadFrameView frame, EntityHandle entity, bool isCan) {
    ParamContainer* params = frame->TryGet<ParamContainer>(entity);
    if (!params) return true;
    params->CanStillness = isCan;
    return isCan;
}

FixedNum ChangeNodeValue(Frame& frame, EntityHandle entity, int32_t key, FixedNum val, bool isAdd) {
    NodeContainer* nodes = frame.TryGet<NodeContainer>(entity);
    if (!nodes || key < 1 || frame.GameStatus() == GameStatus::UnInit) return 0;
    auto values = frame.Resolve(nodes->Dict);
    const FixedNum* old = values.TryGet(key);
    FixedNum value = old && isAdd ? *old + val : val;
    values.Set(key, value);
    frame.Events.NodeValueChanged(entity, key, value, isAdd);
    return value;
}
FixedNum GetNodeValue(Frame& frame, EntityHandle entity, int32_t key) {
    const NodeContainer* nodes = frame.TryGet<NodeContainer>(entity);
    const FixedNum* value = nodes && key >= 1 ? frame.Resolve(nodes->Dict).TryGet(key) : nullptr;
    return value ? *value : FixedNum();
}

FixedNum ChangeNodeValue(Frame* frame, EntityHandle entity, std::string_view keyName, FixedNum val, bool isAdd) {
    if (!frame || frame->GameStatus() == GameStatus::UnInit || !frame->Exists(entity)) return 0;
    return ChangeNodeValue(*frame, entity, SdGraphConfig::GetVarKey(keyName), val, isAdd);
}
FixedNum GetNodeValue(Frame* frame, EntityHandle entity, std::string_view keyName) {
    if (!frame || frame->GameStatus() == GameStatus::UnInit || !frame->Exists(entity)) return 0;
    return GetNodeValue(*frame, entity, SdGraphConfig::GetVarKey(keyName));
}

} // namespace ParamUtils

namespace ParamSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    ParamContainer* Params;
};

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("ParamSystem") {
        HandleAdded<ParamContainer>([](Frame&, EntityHandle, ParamContainer& params) {
            params.IsModelShow = true;
            params.CanStillness = true;
        });
        // A dictionary that the entity's prototype brought is kept.
        HandleAdded<NodeContainer>([](Frame& frame, EntityHandle, NodeContainer& nodes) {
            if (!nodes.Dict) frame.Allocate(nodes.Dict);
        });
        HandleRemoved<NodeContainer>([](Frame& frame, EntityHandle, NodeContainer& nodes) { frame.Free(nodes.Dict); });
    }

    void Update(Frame& frame, Filter& filter) override {
        if (filter.Params->TimeTotal != 0 && filter.Params->TimeEnd == frame.Number()) {
            SdOnParamTimeEnd::OnParamTimeEnd(frame, filter.Entity);
            ParamUtils::SetTime(frame, filter.Entity, 0, false);
        }
        filter.Params->InPeculiarStateOld = filter.Params->InPeculiarState;
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace ParamSystem
} // namespace sim
