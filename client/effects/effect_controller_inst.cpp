#include <algorithm>

#include "client/bridge/camera_shake.h"
#include "client/bridge/numbers.h"
#include "client/effects/effect_controller.h"
#include "client/tables/effect_asset_config.h"
#include "common/log.h"
#include "engine/scene/maths.h"
#include "engine/scene/routines.h"

// Effects of one entity: adds them, shows them for their duration and removes them, even while their objects are being
// loaded.
namespace client {

using common::Task;
using lockstep::EntityHandle;
using sim::EffectInst;

static constexpr float DefaultAutoRemoveTime = 1; // s

static const EffectAssetData& RecordOf(const EffectInst& inst) {
    return EffectAssetConfig::GetEffect(inst.EffectId, inst.SkinId);
}
static int NextNumber() {
    static int number = 0;
    return ++number;
}

// --- Current effects

EffectInstRef& EffectController::PushEffectInstRef(EffectInstRef ref, const EffectAssetData& record) {
    return m_DictEffectInstRefs.GetOrAdd(record.Id ? record.Id : RecordOf(ref.Inst).Id).Add(std::move(ref));
}
static void LogMissing(const char* text, const EffectAssetData& record, const EffectInst& inst) {
    common::SimLog::Error(text, record.Id, inst.SrcInstId);
}
bool EffectController::SetEffectInstRef(const EffectAssetData& record, const EffectInstRef& ref) {
    EffectInstRefArray* all = m_DictEffectInstRefs.TryGet(record.Id);
    if (!all) {
        LogMissing("EffectController Set Not Exist Instance! EffectId->{0}, InstId->{1}", record, ref.Inst);
        return false;
    }
    const int index = all->IndexOf(ref.Inst);
    if (index >= 0) (*all)[index] = ref;
    return index >= 0;
}
EffectInstRef EffectController::GetEffectInstRef(const EffectAssetData& record, const EffectInst& inst) const {
    const EffectInstRefArray* all = m_DictEffectInstRefs.TryGet(record.Id);
    if (!all) LogMissing("EffectController TryGet Not Exist Instance! EffectId->{0}, InstId->{1}", record, inst);
    const int index = all ? all->IndexOf(inst) : -1;
    return index < 0 ? EffectInstRef() : (*all)[index];
}
int EffectController::PopEffectInstRef(const EffectAssetData& record, const EffectInst& inst, EffectInstRef& out) {
    out = {};
    EffectInstRefArray* all = m_DictEffectInstRefs.TryGet(record.Id);
    if (!all)
        common::SimLog::Warn("EffectController Pop Not Exist Instance! EffectId->{0}, InstId->{1}", record.Id,
                             inst.SrcInstId);
    const int index = all ? all->IndexOf(inst) : -1;
    if (index < 0) return -1;
    if ((*all)[index].State == EffectInstState::Loaded) {
        out = (*all)[index];
        all->RemoveAt(index);
        EffectInstPools::RecycleEffectInstRef(record, out);
    } else {
        (*all)[index].State = EffectInstState::Invalid; // released once it is loaded
        out = (*all)[index];
    }
    return index;
}
EffectInstRef* EffectController::Find(const EffectAssetData& record, int number) {
    EffectInstRefArray* all = m_DictEffectInstRefs.TryGet(record.Id);
    const int index = all ? all->IndexOf(number) : -1;
    return index < 0 ? nullptr : &(*all)[index];
}
Object* EffectController::GetEffectObj(const EffectInst& inst) const {
    return GetEffectInstRef(RecordOf(inst), inst).Obj.Get();
}

void EffectController::ResetEffects() {
    m_fading.Clear();
    for (auto [id, all] : m_DictEffectInstRefs) {
        std::vector<EffectInstRef> ended;
        for (int i = 0; i < all.Count(); ++i) ended.push_back(all[i]);
        all.Clear();
        for (EffectInstRef& ref : ended) {
            const EffectAssetData& record = RecordOf(ref.Inst);
            LeaveSpecialEffect(record, m_entityView ? m_entityView->EntityHandle : EntityHandle(), {}, ref.Obj.Get());
            EffectInstPools::RecycleEffectInstRef(record, ref);
        }
    }
}

// --- Playing an effect

void EffectController::SetEffectPosition(Object& object, const EffectAssetData& record, const Showing& showing) {
    object.Scale = glm::vec3(1);
    if (showing.FollowType == 1) {
        object.SetParent(GetMountPoint(record));
        object.Position = glm::vec3(0);
        object.Rotation = glm::quat(1, 0, 0, 0);
        return;
    }
    object.SetParent(&ObjCache());
    object.SetWorldPosition(ToScene(showing.Inst.Position));
    object.SetWorldRotation(engine::LookAlong(ToScene(showing.Inst.Direction)));
}

Task<EffectInstRef> EffectController::LoadEffectPoolItemRefAsync(Showing showing) {
    const Ref<EffectController> self(this);
    const EffectAssetData& record = RecordOf(showing.Inst);
    PushEffectInstRef({EffectInstState::Loading, showing.Inst, nullptr, nullptr, showing.Number}, record);
    EffectInstRef loaded{EffectInstState::Loaded, showing.Inst, nullptr, nullptr, showing.Number};
    loaded.Ref = co_await EffectInstPools::GetEffectPoolItemRefAsync(record, showing.Inst);
    if (loaded.Ref) loaded.Obj = loaded.Ref->Item;
    EffectInstRef* stored = self ? Find(record, showing.Number) : nullptr;
    if (!stored || stored->State == EffectInstState::Invalid) { // removed while loading
        EffectInstPools::RecycleEffectInstRef(record, loaded);
        if (stored) m_DictEffectInstRefs[record.Id].RemoveAt(m_DictEffectInstRefs[record.Id].IndexOf(showing.Number));
        co_return EffectInstRef();
    }
    *stored = loaded;
    if (loaded.Obj) {
        if (record.SpecialType != EffectSpecialType::UIFOLLOW) SetEffectPosition(*loaded.Obj, record, showing);
        loaded.Obj->SetActive(true);
    }
    co_return loaded;
}

EffectInstRef EffectController::LoadEffectInstRefSync(Showing& showing) {
    const EffectAssetData& record = RecordOf(showing.Inst);
    EffectInstRef loaded{EffectInstState::Loaded, showing.Inst, nullptr, nullptr, showing.Number};
    loaded.Ref = EffectInstPools::GetEffectPoolItemRefSync(record, showing.Inst);
    if (loaded.Ref) loaded.Obj = loaded.Ref->Item;
    showing.FollowType = 0;
    if (loaded.Obj) {
        if (record.SpecialType != EffectSpecialType::UIFOLLOW) SetEffectPosition(*loaded.Obj, record, showing);
        loaded.Obj->SetActive(true);
    }
    return PushEffectInstRef(loaded, record);
}

// An effect without an object isn't stored; its change of the model lasts until it is removed.
EffectPlayResult EffectController::Begin(const Showing& showing, const EffectInstRef& ref, bool endsItself) {
    const EffectAssetData& record = RecordOf(showing.Inst);
    std::function<void()> onEnd;
    if (endsItself)
        onEnd = [self = Ref<EffectController>(this), showing] {
            if (self) self->End(showing);
        };
    const EffectPlayResult result = PlayEffect(ref.Obj.Get(), std::move(onEnd));
    EnterSpecialEffect(record, showing.Entity, showing.Target, ref.Obj.Get());
    PlayEffectAudio(ref.Obj.Get());
    if (result == EffectPlayResult::PLAY_INVALID)
        if (EffectInstRefArray* all = m_DictEffectInstRefs.TryGet(record.Id)) all->RemoveAt(all->IndexOf(ref.Number));
    return result;
}

// Called by the effect's timer and by its object: the first call counts. The number ensures that no other effect ends.
void EffectController::End(const Showing& showing) {
    const EffectAssetData& record = RecordOf(showing.Inst);
    EffectInstRef* stored = Find(record, showing.Number);
    if (!stored) return;
    EffectInstRef ended = *stored;
    EffectInstRefArray& all = m_DictEffectInstRefs[record.Id];
    all.RemoveAt(all.IndexOf(showing.Number));
    LeaveSpecialEffect(record, showing.Entity, showing.Target, ended.Obj.Get());
    m_fading.Add(record, ended);
}

void EffectController::AddEffectAsync(EntityHandle entity, const EffectInst& inst, int followType,
                                      EntityHandle target) {
    AddEffectObjAsync(entity, inst, followType, target);
}
Task<EffectInstRef> EffectController::AddEffectObjAsync(EntityHandle entity, EffectInst inst, int followType,
                                                        EntityHandle target) {
    const Ref<EffectController> self(this);
    const Showing showing{inst, followType, entity, target, NextNumber()};
    EffectInstRef ref = co_await LoadEffectPoolItemRefAsync(showing);
    if (self && ref.State != EffectInstState::Invalid) Begin(showing, ref, false);
    co_return ref;
}

void EffectController::AutoEffectAsync(EntityHandle entity, const EffectInst& inst, int followType,
                                       EntityHandle target) {
    AutoEffectObjAsync({inst, followType, entity, target, NextNumber()});
}
Task<> EffectController::AutoEffectObjAsync(Showing showing) {
    const Ref<EffectController> self(this);
    const EffectInstRef ref = co_await LoadEffectPoolItemRefAsync(showing);
    if (!self || ref.State == EffectInstState::Invalid) co_return;
    if (Begin(showing, ref, true) == EffectPlayResult::PLAY_INVALID) co_return;
    const float given = RecordOf(showing.Inst).VaildTime, seconds = given > 0 ? given : DefaultAutoRemoveTime;
    CallLater(*this, std::max(seconds - FadingEffects::TimeFor(ref.Obj.Get()), 0.f), [this, showing] { End(showing); });
}

Object* EffectController::AddEffectSync(EntityHandle entity, const EffectInst& inst, int followType,
                                        EntityHandle target) {
    Showing showing{inst, followType, entity, target, NextNumber()};
    const EffectInstRef ref = LoadEffectInstRefSync(showing);
    return Begin(showing, ref, false) == EffectPlayResult::PLAY_INVALID ? nullptr : ref.Obj.Get();
}
Object* EffectController::AutoEffectSync(EntityHandle entity, const EffectInst& inst, int followType,
                                         EntityHandle target) {
    Showing showing{inst, followType, entity, target, NextNumber()};
    const EffectInstRef ref = LoadEffectInstRefSync(showing);
    const bool isShown = Begin(showing, ref, true) != EffectPlayResult::PLAY_INVALID;
    if (RecordOf(inst).CameraShake) CameraShake::MainCameraShake();
    return isShown ? ref.Obj.Get() : nullptr;
}

// Reverts the change of the model even if no object is stored: effects without one never are.
void EffectController::RemoveEffect(EntityHandle entity, const EffectInst& inst, int, EntityHandle target) {
    const EffectAssetData& record = RecordOf(inst);
    const EffectInstRefArray* all = m_DictEffectInstRefs.TryGet(record.Id);
    const int index = all ? all->IndexOf(inst) : -1;
    const Ref<Object> object = index < 0 ? nullptr : (*all)[index].Obj;
    EffectInstRef ended;
    PopEffectInstRef(record, inst, ended);
    LeaveSpecialEffect(record, entity, target, object.Get());
}

// --- Preloading

Task<> EffectController::PreloadEffectInstAsync(int effectId, int skinId, int count) {
    const EffectAssetData& record = EffectAssetConfig::GetEffect(effectId, skinId);
    EffectInstPool& pool = EffectInstPools::GetEffectInstPool(record.Id, count);
    EffectInst inst;
    inst.EffectId = effectId;
    inst.SkinId = skinId;
    if (!co_await EffectInstPools::GetEffectPrefabAsync(record)) co_return;
    while (pool.GetCount(common::ObjectPoolItemType::Persistent) < count) {
        const Ref<Object> made = EffectInstPools::CreateEffectInstSync(inst);
        auto handle = std::make_shared<EffectInstPool::ObjectPoolItemRef>(-1, EffectInstPool::REF_IDLE, made);
        if (pool.TryRecycleOutRangeItem(handle)) continue;
        if (made) made->Destroy(); // the pool is full
        break;
    }
}
Object& EffectController::ObjCache() { return EffectInstPools::GetEffectCacheObj(); }

} // namespace client
