#pragma once
#include <vector>

#include "client/framework/pool_base.h"
#include "common/task.h"
#include "sim/model/effect.h"

// The current effects of an entity, and the pools of their objects.
namespace client {

struct EffectAssetData;

enum class EffectInstState : uint8_t { Invalid, Loading, Loaded };
using EffectInstPool = common::ObjectPoolInst<engine::Ref<engine::Object>, sim::EffectInst>;

struct EffectInstRef {
    EffectInstState State = EffectInstState::Invalid;
    sim::EffectInst Inst;
    engine::Ref<engine::Object> Obj; // none while it loads, and for effects without an object
    EffectInstPool::ItemRef Ref;
    int Number = 0; // unique for each playing effect, while several may have the same id
};

// The instances of one effect on one entity, in no fixed order.
class EffectInstRefArray {
  public:
    explicit EffectInstRefArray(int length = 4) : m_Refs(size_t(length)) {}
    int Count() const { return m_Index; }
    int Length() const { return int(m_Refs.size()); }
    bool IsFull() const { return m_Index >= Length(); }
    EffectInstRef& Add(EffectInstRef ref);
    int IndexOf(const sim::EffectInst& inst) const; // by SrcInstId; -1: none
    int IndexOf(int number) const;
    bool Remove(const sim::EffectInst& inst) { return RemoveAt(IndexOf(inst)); }
    bool RemoveAt(int index);
    void Clear();
    EffectInstRef& operator[](int index) { return m_Refs[size_t(index)]; }
    const EffectInstRef& operator[](int index) const { return m_Refs[size_t(index)]; }

  private:
    void Resize();
    int m_Index = 0;
    std::vector<EffectInstRef> m_Refs;
};

// Pools of effect objects, by effect. They are kept until the program ends.
namespace EffectInstPools {

constexpr int DefaultPreloadEffectCount = 4;

// The first call for an effect sets the pool's size.
EffectInstPool& GetEffectInstPool(int effectId, int count = DefaultPreloadEffectCount);
const engine::Object* GetEffectPrefabSync(const EffectAssetData& record); // the prefab; null: it has none
common::Task<const engine::Object*> GetEffectPrefabAsync(const EffectAssetData& record);
engine::Ref<engine::Object> CreateEffectInstSync(const sim::EffectInst& inst);

EffectInstPool::ItemRef GetEffectPoolItemRefSync(const EffectAssetData& record, const sim::EffectInst& inst);
common::Task<EffectInstPool::ItemRef> GetEffectPoolItemRefAsync(const EffectAssetData& record, sim::EffectInst inst);
// Returns the object to its pool, and clears `ref`.
void RecycleEffectInstRef(const EffectAssetData& record, EffectInstRef& ref);

engine::Object& GetEffectCacheObj(); // parent of the effects in the world and of idle ones
void SetEffectCache(engine::Object& object);

} // namespace EffectInstPools
} // namespace client
