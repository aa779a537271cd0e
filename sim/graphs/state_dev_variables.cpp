#include "sim/graphs/sd_var_filter_config.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/frame.h"
#include "sim/model/state_dev.h"

// Variables of state graphs. A missing variable reads as zero; one that was set lasts as long as its instance or
// entity.
namespace sim::StateDevSystem {
namespace {

template <class T>
using Store = FrameDictionary<int32_t, T>;

FixedNum Filtered(Frame& frame, EntityHandle entity, int32_t key, SdVarType type, FixedNum value) {
    return SdVarFilterConfig::GetSdVar(frame, entity, key, type, value);
}
StateDevContainer& ContainerOf(Frame& frame, EntityHandle entity) { return frame.Get<StateDevContainer>(entity); }
StateDevInst* InstOf(Frame& frame, EntityHandle entity, int32_t instId) {
    return frame.Resolve(ContainerOf(frame, entity).StateDevDict).TryGet(instId);
}
template <class T>
T ValueOf(const Store<T>& store, int32_t key) {
    const T* value = store.TryGet(key);
    return value ? *value : T{};
}
FixedNum Change(Store<FixedNum> store, int32_t key, FixedNum value, bool isAdd) {
    return store.Set(key, isAdd ? ValueOf(store, key) + value : value);
}

} // namespace

FixedNum GetTempVar(Frame& frame, EntityHandle entity, int32_t key, int32_t instId) {
    ProfilerScope scope("StateDevSystem GetTempVar");
    const StateDevInst* inst = InstOf(frame, entity, instId);
    FixedNum value = inst ? ValueOf(frame.Resolve(inst->VarDict), key) : FixedNum{};
    return Filtered(frame, entity, key, SdVarType::Get, value);
}

FixedNum SetTempVar(Frame& frame, EntityHandle entity, int32_t key, int32_t instId, FixedNum value, bool isAdd) {
    ProfilerScope scope("StateDevSystem SetTempVar");
    FixedNum stored = Filtered(frame, entity, key, SdVarType::Set, value);
    if (const StateDevInst* inst = InstOf(frame, entity, instId))
        stored = Change(frame.Resolve(inst->VarDict), key, stored, isAdd);
    return Filtered(frame, entity, key, SdVarType::Get, stored);
}

FixedNum GetKeepVar(Frame& frame, EntityHandle entity, int32_t key) {
    ProfilerScope scope("StateDevSystem GetKeepVar");
    FixedNum value = ValueOf(frame.Resolve(ContainerOf(frame, entity).VarDict), key);
    return Filtered(frame, entity, key, SdVarType::Get, value);
}

FixedNum SetKeepVar(Frame& frame, EntityHandle entity, int32_t key, FixedNum value, bool isAdd) {
    ProfilerScope scope("StateDevSystem SetKeepVar");
    FixedNum stored = Filtered(frame, entity, key, SdVarType::Set, value);
    stored = Change(frame.Resolve(ContainerOf(frame, entity).VarDict), key, stored, isAdd);
    return Filtered(frame, entity, key, SdVarType::Get, stored);
}

FixedVector3 GetTempV3(Frame& frame, EntityHandle entity, int32_t key, int32_t instId) {
    ProfilerScope scope("StateDevSystem GetTempV3");
    const StateDevInst* inst = InstOf(frame, entity, instId);
    return inst ? ValueOf(frame.Resolve(inst->V3Dict), key) : FixedVector3{};
}

FixedVector3 SetTempV3(Frame& frame, EntityHandle entity, int32_t key, int32_t instId, FixedVector3 value) {
    ProfilerScope scope("StateDevSystem SetTempV3");
    if (const StateDevInst* inst = InstOf(frame, entity, instId)) frame.Resolve(inst->V3Dict).Set(key, value);
    return value;
}

FixedVector3 GetKeepV3(Frame& frame, EntityHandle entity, int32_t key) {
    ProfilerScope scope("StateDevSystem GetKeepV3");
    return ValueOf(frame.Resolve(ContainerOf(frame, entity).V3Dict), key);
}

FixedVector3 SetKeepV3(Frame& frame, EntityHandle entity, int32_t key, FixedVector3 value) {
    ProfilerScope scope("StateDevSystem SetKeepV3");
    frame.Resolve(ContainerOf(frame, entity).V3Dict).Set(key, value);
    return value;
}

} // namespace sim::StateDevSystem
