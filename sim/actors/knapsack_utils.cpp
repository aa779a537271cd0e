#include "sim/actors/knapsack_utils.h"

#include "sim/actors/avatar_utils.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/combat/combat_filter_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/model/avatar_state.h"
#include "sim/model/damageable.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/prop.h"
#include "sim/model/weapon.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/avatar_filter_config.h"
#include "sim/tables/damageable_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/tac_filter_config.h"
#include "sim/tables/tactical_prop_config.h"

namespace sim::KnapsackUtils {
namespace {

using EntityCommandBufferSystem::PushEvent;

void OnChange(Frame& frame, EntityHandle entity, PropType type, int32_t val, int32_t propId) {
    PushEvent<EventPropChange>(frame, entity, type, val, propId);
}

// skinId 0: the prop's default skin.
void Drop(Frame& frame, EntityHandle entity, int32_t propId, int32_t skinId, int32_t val) {
    PropNodeUtils::AvatarCreateProp(frame, entity, {0, 0, propId, skinId, val});
}

int32_t PerMille(int32_t part, int32_t whole) { return int32_t(int64_t(part) * 1000 / std::max(whole, 1)); }

bool TakeOff(Frame& frame, EntityHandle entity, std::string_view key) {
    if (std::exchange(frame.Get<Knapsack>(entity).PersonalizeModelIndex, 0) == 0) return false;
    OnSdModelResetEvent::ExecuteEvent(frame, entity, key);
    return true;
}
bool PutOn(Frame& frame, EntityHandle entity, std::string_view key, int32_t index) {
    int32_t old = std::exchange(frame.Get<Knapsack>(entity).PersonalizeModelIndex, index);
    if (old != 0) OnSdModelResetEvent::ExecuteEvent(frame, entity, key);
    OnSdModelChangeEvent::ExecuteEvent(frame, entity, key);
    return true;
}

} // namespace

bool AddProp(Frame& frame, EntityHandle entity, int32_t propId, int32_t val, int32_t skinId, bool sceneCreate) {
    const PropData& data = PropConfig::GetPropDataById(propId);
    if (val < 0 && data.PropType != PropType::Weapon) return false;
    skinId = AvatarUtils::GetPropSkinId(frame, entity, data, skinId);
    switch (data.PropType) {
    case PropType::Weapon:
        WeaponUtils::AddWeapon(frame, entity, propId, skinId, val, true);
        OnPickGet(frame, entity, propId, 1);
        break;
    case PropType::Tactical:
        AddTac(frame, entity, propId, skinId, sceneCreate);
        break;
    case PropType::BulletBag:
        AddBulletBag(frame, entity, val);
        break;
    case PropType::BloodBottleVolume:
        AddBloodBottleVolume(frame, entity, val);
        break;
    case PropType::TacVolume:
        AddTacVolume(frame, entity, propId, val, skinId);
        break;
    case PropType::Any:
        break;
    }
    return true;
}

int32_t AddTac(Frame& frame, EntityHandle entity, int32_t id, int32_t skinId, bool sceneCreate) {
    Knapsack* knapsack = frame.TryGet<Knapsack>(entity);
    if (!knapsack || knapsack->TacId == id) return 0;
    const TacticalPropData& data = TacticalPropConfig::GetData(id);
    if (skinId == 0) skinId = AvatarUtils::GetPropSkinId(frame, entity, id, 0);
    RemoveTac(frame, entity, sceneCreate);
    knapsack->TacId = knapsack->lastTacId = id;
    knapsack->TacSkinId = knapsack->lastTacSkinId = skinId;
    TacFilterConfig::UpdateAllFilter(frame, entity);
    if (AvatarTacticalProp* use = frame.TryGet<AvatarTacticalProp>(entity)) {
        use->RangeThreshold = data.RangeThreshold;
        use->RangeCorrectV2 = data.RangeCorrectV2;
        use->LastUseTick = 0;
    }
    OnChange(frame, entity, PropType::Tactical, 1, id);
    OnPickGet(frame, entity, id, 1);
    return 1;
}

int32_t AddTacVolume(Frame& frame, EntityHandle entity, int32_t id, int32_t val, int32_t skinId) {
    Knapsack* knapsack = frame.TryGet<Knapsack>(entity);
    if (!knapsack) return 0;
    int32_t amount = std::min(val, knapsack->TacMaxVal - knapsack->TacVal);
    knapsack->TacVal += amount;
    knapsack->TacValSkinId = skinId;
    OnPickGet(frame, entity, id, amount);
    OnChange(frame, entity, PropType::TacVolume, amount, PropConfig::GetTacVolumeId());
    return amount;
}

int32_t AddBulletBag(Frame& frame, EntityHandle entity, int32_t val) {
    Knapsack* knapsack = frame.TryGet<Knapsack>(entity);
    if (!knapsack) return 0;
    int32_t propId = PropConfig::GetBulletBagId();
    int32_t amount = std::min(val, PropConfig::GetPropDataById(propId).TopLimit - knapsack->BulletBagVal);
    if (amount == 0) return 0;
    knapsack->BulletBagVal += amount;
    OnChange(frame, entity, PropType::BulletBag, amount, propId);
    OnPickGet(frame, entity, propId, amount);
    return amount;
}

int32_t AddBloodBottleVolume(Frame& frame, EntityHandle entity, int32_t val) {
    ReplenishBlood* bottle = frame.TryGet<ReplenishBlood>(entity);
    if (!bottle) return 0;
    int32_t room = std::clamp(1000 - PerMille(bottle->BloodVolume, bottle->BloodMaxVal), 0, 1000);
    int32_t accepted = std::min(val, room);
    int32_t added = int32_t(int64_t(accepted) * bottle->BloodMaxVal / 1000);
    bottle->BloodVolume = std::min(bottle->BloodVolume + added, bottle->BloodMaxVal);
    int32_t propId = PropConfig::GetBloodBottleVolumeId();
    OnChange(frame, entity, PropType::BloodBottleVolume, added, propId);
    OnPickGet(frame, entity, propId, 1);
    return accepted;
}

void RemoveProp(Frame& frame, EntityHandle entity, int32_t propId, int32_t val) {
    PropType type = PropConfig::GetPropDataById(propId).PropType;
    if (type == PropType::Weapon) {
        WeaponUtils::RemoveWeapon(frame, entity, val, true);
    } else if (val > 0) { // val comes from other peers: a negative amount would add props
        if (type == PropType::Tactical) RemoveTac(frame, entity, true);
        if (type == PropType::BulletBag) RemoveBulletBag(frame, entity, val, true);
        if (type == PropType::BloodBottleVolume) RemoveBloodBottleVolume(frame, entity, val, true);
        if (type == PropType::TacVolume) RemoveTacVolume(frame, entity, val, true);
    }
}

bool RemoveTac(Frame& frame, EntityHandle entity, bool sceneCreate) {
    Knapsack* knapsack = frame.TryGet<Knapsack>(entity);
    AvatarTacticalProp* use = frame.TryGet<AvatarTacticalProp>(entity);
    if (!knapsack || !use || knapsack->TacId == 0) return false;
    if (sceneCreate) Drop(frame, entity, knapsack->TacId, knapsack->TacSkinId, 1);
    OnChange(frame, entity, PropType::Tactical, -1, knapsack->TacId);
    use->RangeThreshold = 0;
    use->RangeCorrectV2 = {};
    use->LastUseTick = 0;
    knapsack->TacId = 0;
    return true;
}

bool RemoveTacVolume(Frame& frame, EntityHandle entity, int32_t val, bool sceneCreate) {
    Knapsack* knapsack = frame.TryGet<Knapsack>(entity);
    if (!knapsack || knapsack->TacVal == 0) return false;
    int32_t amount = std::min(val, knapsack->TacVal), propId = PropConfig::GetTacVolumeId();
    knapsack->TacVal -= amount;
    if (sceneCreate) Drop(frame, entity, propId, knapsack->TacValSkinId, amount);
    OnChange(frame, entity, PropType::TacVolume, -amount, propId);
    return true;
}

bool RemoveBulletBag(Frame& frame, EntityHandle entity, int32_t val, bool sceneCreate) {
    Knapsack* knapsack = frame.TryGet<Knapsack>(entity);
    if (!knapsack || knapsack->BulletBagVal < val) return false;
    int32_t propId = PropConfig::GetBulletBagId();
    knapsack->BulletBagVal -= val;
    if (sceneCreate) Drop(frame, entity, propId, 0, val);
    OnChange(frame, entity, PropType::BulletBag, -val, propId);
    return true;
}

bool RemoveBloodBottleVolume(Frame& frame, EntityHandle entity, int32_t val, bool sceneCreate) {
    ReplenishBlood* bottle = frame.TryGet<ReplenishBlood>(entity);
    if (!bottle) return false;
    int32_t amount = std::min(val, bottle->BloodVolume), propId = PropConfig::GetBloodBottleVolumeId();
    bottle->BloodVolume -= amount;
    // On the map, contents are counted in per mille of a full bottle; a rest below 1 per mille is lost.
    int32_t dropped = PerMille(amount, bottle->BloodMaxVal);
    if (sceneCreate && dropped > 0) Drop(frame, entity, propId, 0, dropped);
    OnChange(frame, entity, PropType::BloodBottleVolume, -amount, propId);
    return true;
}

void Clear(Frame& frame, EntityHandle entity) {
    WeaponUtils::RemoveWeapon(frame, entity, 1, false);
    WeaponUtils::RemoveWeapon(frame, entity, 2, false);
    RemoveTac(frame, entity, false);
    RemoveTacVolume(frame, entity, 10, false);
    RemoveBloodBottleVolume(frame, entity, 5000, false);
}

bool HasProp(ThreadFrameView frame, EntityHandle entity, int32_t propId) {
    switch (PropConfig::GetPropDataById(propId).PropType) {
    case PropType::Weapon:
        return WeaponUtils::HasWeapon(frame, entity, propId);
    case PropType::Tactical:
        return HasTac(frame, entity, propId);
    case PropType::BulletBag:
        return HasBulletBag(frame, entity);
    case PropType::BloodBottleVolume:
        return HasBloodBottleVolume(frame, entity);
    case PropType::TacVolume:
        return HasTacVolume(frame, entity);
    case PropType::Any:
        break;
    }
    return true;
}
bool HasTac(ThreadFrameView frame, EntityHandle entity, int32_t id) {
    const Knapsack* knapsack = frame->TryGet<Knapsack>(entity);
    return knapsack && knapsack->TacId == id;
}
bool HasTacVolume(ThreadFrameView frame, EntityHandle entity) {
    const Knapsack* knapsack = frame->TryGet<Knapsack>(entity);
    return knapsack && knapsack->TacVal > 0;
}
bool HasBulletBag(ThreadFrameView frame, EntityHandle entity) {
    const Knapsack* knapsack = frame->TryGet<Knapsack>(entity);
    return knapsack && knapsack->BulletBagVal > 0;
}
bool HasBloodBottleVolume(ThreadFrameView frame, EntityHandle entity) {
    const ReplenishBlood* bottle = frame->TryGet<ReplenishBlood>(entity);
    return bottle && bottle->BloodVolume > 0;
}

int32_t CanPickVal(ThreadFrameView frame, EntityHandle entity, int32_t id) {
    const Knapsack* knapsack = frame->TryGet<Knapsack>(entity);
    if (!knapsack) return 0;
    const PropData& data = PropConfig::GetPropDataById(id);
    switch (data.PropType) {
    case PropType::Any:
        return 0;
    case PropType::Weapon:
        return 1;
    case PropType::Tactical:
        return knapsack->TacId == id ? 0 : std::max(0, data.TopLimit);
    case PropType::BulletBag:
        return std::max(0, data.TopLimit - knapsack->BulletBagVal);
    case PropType::BloodBottleVolume: {
        const ReplenishBlood* bottle = frame->TryGet<ReplenishBlood>(entity);
        return bottle ? std::max(0, bottle->BloodMaxVal - bottle->BloodVolume) : 0;
    }
    case PropType::TacVolume:
        return std::max(0, knapsack->TacMaxVal - knapsack->TacVal);
    }
    throw common::ArgumentOutOfRangeError("PropType");
}

int32_t GetRecoveryTick(ThreadFrameView frame, EntityHandle entity) {
    const Damageable* health = frame->TryGet<Damageable>(entity);
    const ReplenishBlood* bottle = frame->TryGet<ReplenishBlood>(entity);
    if (!health || !bottle) return 0;
    int32_t full = health->MaxHealth + health->MaxReplyHealth, missing = full - health->Health - health->ReplyHealth;
    if (missing <= 0) return 0;
    int32_t unit = AvatarFilterConfig::GetVal(frame, entity, DamageableConfig::GetData(health->Id).BloodHealthSingleVal,
                                              AvatarPropertyType::BloodUnitValue);
    if (unit <= 0) return 0;
    int32_t step = CombatFilterUtils::GetValueByFormula(full, 0, unit - 1000, 0);
    if (step <= 0) return 0;
    int32_t need = std::min(missing, bottle->BloodVolume);
    return (need + step - 1) / step * DamageableConfig::BloodHealthTime1;
}

bool ChangePersonalizeModelIndex(Frame& frame, EntityHandle entity, std::string_view key, std::string_view modelName) {
    if (!frame.Has<Knapsack>(entity)) return false;
    if (modelName.empty()) return TakeOff(frame, entity, key);
    return PutOn(frame, entity, key, TacticalPropConfig::GetModelIndexByName(modelName));
}
bool ChangePersonalizeModelIndex(Frame& frame, EntityHandle entity, std::string_view key, bool isReset) {
    if (!frame.Has<Knapsack>(entity)) return false;
    if (isReset) return TakeOff(frame, entity, key);
    return PutOn(frame, entity, key, TacticalPropConfig::GetRandomModelIndex(frame, entity));
}

const std::string* IsDisguise(ThreadFrameView frame, EntityHandle entity) {
    const Knapsack* knapsack = frame->TryGet<Knapsack>(entity);
    if (!knapsack || knapsack->PersonalizeModelIndex == 0) return nullptr;
    return &TacticalPropConfig::GetModelKeyName(knapsack->PersonalizeModelIndex);
}

void OnPickGet(ThreadFrameView frame, EntityHandle entity, int32_t propId, int32_t val) {
    PushEvent<EventOnPropGet>(frame, entity, propId, val);
}

} // namespace sim::KnapsackUtils
