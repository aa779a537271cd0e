#pragma once
#include <string_view>

#include "sim/model/core.h"
#include "sim/model/physics_query.h"
#include "sim/model/state_dev.h"

// Pools for the collections in the records of state graphs and physics queries. They allocate and free on the heap of
// the given frame, so their items roll back with the frame; the pools themselves have no state.
namespace sim {

struct FramePool {
    std::string_view Name;
    int Priority;

    void Free(FrameCore&, bool) const {} // nothing to free: all items are on the frame's heap
};

template <class K, class V>
struct QDictPool : FramePool {
    static constexpr int Capacity = 8;

    FrameDictionaryRef<K, V> GetDictPtr(FrameCore& frame) const { return frame.AllocateDictionary<K, V>(Capacity); }
    void RecycleItem(FrameDictionaryRef<K, V>& item, FrameCore& frame) const { frame.Free(item); }
};

template <class T>
struct QListPool : FramePool {
    static constexpr int Capacity = 8;

    FrameListRef<T> GetListPtr(FrameCore& frame) const { return frame.AllocateList<T>(Capacity); }
    void RecycleItem(FrameListRef<T>& item, FrameCore& frame) const { frame.Free(item); }
};

namespace StateDev {
inline constexpr QDictPool<int32_t, StateDevInst> StateDevDictPool{{"StateDevDictPool", -1}};
inline constexpr QDictPool<int32_t, TimerParam> TimerParamDictPool{{"TimerParamDictPool", -1}};
inline constexpr QDictPool<int32_t, int32_t> TimeKeyDictPool{{"TimeKeyDictPool", -3}};
inline constexpr QDictPool<int32_t, FixedNum> VarDictPool{{"VarDictPool", -2}};
inline constexpr QDictPool<int32_t, FixedVector3> V3DictPool{{"V3DictPool", -2}};
inline constexpr QDictPool<uint64_t, Queue> QueueDictPool{{"QueueDictPool", -2}};
inline constexpr QDictPool<int32_t, StateEventInst> EventDictPool{{"EventDictPool", -1}};
inline constexpr QListPool<int32_t> NodeIndexesPool{{"NodeIndexesPool", -10}};
inline constexpr QDictPool<int32_t, EventNode> NodeDictPool{{"NodeDictPool", -9}};
inline constexpr QDictPool<int32_t, DelayParam> DelayDictPool{{"DelayDictPool", -1}};
inline constexpr QListPool<EventNodeRef> DelayParamPool{{"DelayParamPool", -3}};
} // namespace StateDev

namespace PhysicsQuerySystem {
inline constexpr QListPool<FixedNum> RayAnglesPool{{"RayAnglesPool", -102}};
inline constexpr QListPool<int32_t> RayInstsPool{{"RayInstsPool", -101}};
} // namespace PhysicsQuerySystem

inline constexpr const FramePool* PoolInsts[] = {
    &StateDev::StateDevDictPool,
    &StateDev::TimerParamDictPool,
    &StateDev::TimeKeyDictPool,
    &StateDev::VarDictPool,
    &StateDev::V3DictPool,
    &StateDev::QueueDictPool,
    &StateDev::EventDictPool,
    &StateDev::NodeIndexesPool,
    &StateDev::NodeDictPool,
    &StateDev::DelayDictPool,
    &StateDev::DelayParamPool,
    &PhysicsQuerySystem::RayAnglesPool,
    &PhysicsQuerySystem::RayInstsPool,
};

} // namespace sim
