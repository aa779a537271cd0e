#include "client/effects/effect_instances.h"

#include "client/effects/effect_ctrl.h"
#include "client/framework/logger_manager.h"
#include "client/tables/effect_asset_config.h"
#include "common/lifetimes.h"
#include "engine/assets/assets.h"

namespace client {

using common::ObjectPoolItemType, common::Task;
using engine::AssetHandle, engine::Object, engine::Ref;
using sim::EffectInst;

void EffectInstRefArray::Resize() {
    const int length = Length();
    const int larger = std::max(length + 1, std::min(length + 4, 2 * length));
    m_Refs.resize(size_t(larger));
    LoggerManager::UInfo(common::Format("EffectInstRefArray Resize! length: {0}->{1}", length, larger));
}
EffectInstRef& EffectInstRefArray::Add(EffectInstRef ref) {
    if (IsFull()) Resize();
    return m_Refs[size_t(m_Index++)] = std::move(ref);
}
int EffectInstRefArray::IndexOf(const EffectInst& inst) const {
    for (int i = 0; i < m_Index; ++i)
        if (m_Refs[size_t(i)].Inst.SrcInstId == inst.SrcInstId) return i;
    return -1;
}
int EffectInstRefArray::IndexOf(int number) const {
    for (int i = 0; i < m_Index; ++i)
        if (m_Refs[size_t(i)].Number == number) return i;
    return -1;
}
bool EffectInstRefArray::RemoveAt(int index) {
    if (index < 0 || index >= m_Index) return false;
    if (--m_Index != index) m_Refs[size_t(index)] = m_Refs[size_t(m_Index)];
    m_Refs[size_t(m_Index)] = {};
    return true;
}
void EffectInstRefArray::Clear() {
    std::fill(m_Refs.begin(), m_Refs.end(), EffectInstRef());
    m_Index = 0;
}

namespace EffectInstPools {

Object& GetEffectCacheObj() {
    static Ref<Object> cache;
    if (!cache) cache = &PoolRoot("ObjEffetCaches");
    return *cache;
}
static Object& Idle() { // inactive, so that effects created below it don't start to play
    static Ref<Object> idle;
    if (!idle) {
        idle = &engine::NewObject("Idle", &GetEffectCacheObj());
        idle->SetActive(false);
    }
    return *idle;
}
void SetEffectCache(Object& object) {
    object.SetActive(false);
    object.SetParent(&Idle());
    if (auto* ctrl = object.Get<EffectCtrl>()) ctrl->OnEffectEnd.Clear(); // listeners of the effect that has ended
}

EffectInstPool& GetEffectInstPool(int effectId, int count) {
    static auto& pools = common::PerGame<std::map<int, std::unique_ptr<EffectInstPool>>>();
    std::unique_ptr<EffectInstPool>& pool = pools[effectId];
    if (!pool) {
        pool = std::make_unique<EffectInstPool>(-1, 2);
        pool->SetMaxCount(count).SetCtor(&CreateEffectInstSync).SetDispose([](const Ref<Object>& object, auto&) {
            if (object) object->Destroy();
        });
    }
    return *pool;
}

// Prefabs are never released: effects are used again and again.
static AssetHandle& PrefabOf(const EffectAssetData& record) {
    static auto& prefabs = common::PerGame<std::map<std::string, AssetHandle>>();
    AssetHandle& prefab = prefabs[record.Model.Path];
    if (!prefab.IsValid()) prefab = engine::StartLoad<Object>(record.Model.Path);
    return prefab;
}
const Object* GetEffectPrefabSync(const EffectAssetData& record) {
    if (record.NoModel()) return nullptr;
    const AssetHandle prefab = PrefabOf(record);
    prefab.Wait();
    return prefab.Get<Object>();
}
Task<const Object*> GetEffectPrefabAsync(const EffectAssetData& record) {
    if (record.NoModel()) co_return nullptr;
    const AssetHandle prefab = PrefabOf(record);
    if (!prefab.IsDone()) co_await prefab.GetTask();
    co_return prefab.Get<Object>();
}

Ref<Object> CreateEffectInstSync(const EffectInst& inst) {
    const Object* prefab = GetEffectPrefabSync(EffectAssetConfig::GetEffect(inst.EffectId, inst.SkinId));
    if (!prefab) return {};
    Object& made = engine::Instantiate(*prefab, &Idle());
    made.SetActive(false);
    return &made;
}

EffectInstPool::ItemRef GetEffectPoolItemRefSync(const EffectAssetData& record, const EffectInst& inst) {
    EffectInstPool& pool = GetEffectInstPool(record.Id);
    if (!GetEffectPrefabSync(record)) return nullptr;
    return pool.GetItemRef(inst, ObjectPoolItemType::Persistent, EffectInstPool::ValidTick);
}
Task<EffectInstPool::ItemRef> GetEffectPoolItemRefAsync(const EffectAssetData& record, EffectInst inst) {
    const Object* prefab = co_await GetEffectPrefabAsync(record);
    co_return prefab ? GetEffectPoolItemRefSync(record, inst) : nullptr;
}

void RecycleEffectInstRef(const EffectAssetData& record, EffectInstRef& ref) {
    if (ref.Obj) SetEffectCache(*ref.Obj);
    if (ref.Ref)
        GetEffectInstPool(record.Id).RecycleItem(ref.Ref, ref.Inst, ObjectPoolItemType::Persistent,
                                                 EffectInstPool::REF_IDLE);
    ref.Obj = nullptr;
    ref.Ref = nullptr;
}

} // namespace EffectInstPools
} // namespace client
