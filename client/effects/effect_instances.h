#pragma once
#include <vector>

#include "client/framework/pool_base.h"
#include "common/task.h"
#include "sim/model/effect.h"

// The effects that an entity shows now, and the pools that their objects come from.
namespace client {

struct EffectAssetData;

enum class EffectInstState : uint8_t { Invalid, Loading, Loaded };
using EffectInstPool = common::ObjectPoolInst<engine::Ref<engine::Object>, sim::EffectInst>;

struct EffectInstRef {
    EffectInstState State = EffectInstState::Invalid;
    sim::EffectInst Inst;
    engine::Ref<engine::Object> Obj; // none while it loads, and of an effect without one
    EffectInstPool::ItemRef Ref;
    int Number = 0; // of this showing: another one may have the same id
};

// Those of one effect on one entity. Their order isn't kept.
class EffectInstRefArray {
  public:
    explicit EffectInstRefArray(int length = 4) : m_Refs(size_t(length)) {}
    int Count() const { return m_Index; }
    int Length() const { return int(m_Refs.size()); }
    bool IsFull() const { return m_Index >= Length(); }
    EffectInstRef& Add(EffectInstRef ref);
    int IndexOf(const sim::EffectInst& inst) const; // by its id within the entity; -1: none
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

// Objects of effects, by effect. They are kept for as long as the program runs.
namespace EffectInstPools {

constexpr int DefaultPreloadEffectCount = 4;

EffectInstPool& GetEffectInstPool(int effectId, int count = DefaultPreloadEffectCount); // the first count holds
const engine::Object* GetEffectPrefabSync(const EffectAssetData& record); // the template; null: it has none
common::Task<const engine::Object*> GetEffectPrefabAsync(const EffectAssetData& record);
engine::Ref<engine::Object> CreateEffectInstSync(const sim::EffectInst& inst);

EffectInstPool::ItemRef GetEffectPoolItemRefSync(const EffectAssetData& record, const sim::EffectInst& inst);
common::Task<EffectInstPool::ItemRef> GetEffectPoolItemRefAsync(const EffectAssetData& record, sim::EffectInst inst);
void RecycleEffectInstRef(const EffectAssetData& record, EffectInstRef& ref); // empties both object and handle

engine::Object& GetEffectCacheObj(); // effects in the world stand below it, and those that wait to be used again
void SetEffectCache(engine::Object& object);

} // namespace EffectInstPools
} // namespace client
