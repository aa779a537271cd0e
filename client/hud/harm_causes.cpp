#include "client/hud/harm_causes.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "client/bridge/entity_view_pool.h"
#include "client/framework/res_manager.h"
#include "client/tables/ability_asset_config.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/prop_asset_config.h"
#include "engine/scene/time.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/weapon_config.h"

namespace client {

using glm::vec3, lockstep::EntityHandle, sim::HarmSource;

void HarmCauses::Remember(EntityHandle entity, EntityHandle initiator, int32_t propId) {
    constexpr float Kept = 0.5f;
    const EntityViewBase* view = initiator ? EntityViewUpdaterPool::ViewOf(entity) : nullptr;
    if (!view) return;
    auto thing = std::ranges::find(m_things, entity, &Thing::Entity);
    if (thing == m_things.end()) thing = m_things.insert(thing, {entity, initiator, propId, {}, 0});
    thing->Place = view->Owner().WorldPosition();
    thing->Left = Kept;
}

void HarmCauses::Remember(sim::Frame& frame) {
    for (Thing& thing : m_things) thing.Left -= engine::Time::Delta();
    std::erase_if(m_things, [](const Thing& thing) { return thing.Left <= 0; });
    for (auto [entity, prop] : frame.All<sim::TacticalProp>()) Remember(entity, prop->Initiator, prop->Id);
    for (auto [entity, turret] : frame.All<sim::Turret>()) Remember(entity, turret->Initiator, 0);
    for (auto [entity, made] : frame.All<sim::CreateContainer>()) Remember(entity, made->Initiator, 0);
}

const HarmCauses::Thing* HarmCauses::Nearest(EntityHandle initiator, bool isThrown, vec3 place) const {
    constexpr float Reach = 10; // of all that somebody throws or sets up
    const Thing* nearest = nullptr;
    float least = Reach;
    for (const Thing& thing : m_things) {
        const float distance = glm::distance(thing.Place, place);
        if (thing.Initiator != initiator || (thing.PropId != 0) != isThrown || distance >= least) continue;
        nearest = &thing;
        least = distance;
    }
    return nearest;
}

// The gun that shot; he may hold another by now.
static int32_t WeaponOf(sim::Frame& frame, EntityHandle source, EntityHandle victim) {
    const auto* weapons = frame.TryGet<sim::WeaponContainer>(source);
    if (!weapons) return 0;
    const int32_t inHand = sim::WeaponUtils::Weapon(*weapons).WeaponId;
    const auto* record = frame.TryGet<sim::KdaRecord>(victim);
    if (!record || record->Killer != source || record->KillHarm.Source != HarmSource::Weapon) return inHand;
    for (int32_t id : {inHand, weapons->First.WeaponId, weapons->Second.WeaponId, weapons->Default.WeaponId})
        if (const auto* data = sim::WeaponConfig::HasWeaponData(id);
            data && data->WeaponHarmType == record->KillHarm.WeaponHarmType)
            return id;
    return inHand;
}

HarmCause HarmCauses::Find(sim::Frame& frame, const sim::EventAvatarPropertyChange& harm, vec3 victim) const {
    constexpr float Under = 2.4f; // he stands in it
    const bool isThrown = harm.HarmSource == HarmSource::TacticalProp, isSetUp = harm.HarmSource == HarmSource::Ability;
    const Thing* thing = isThrown || isSetUp ? Nearest(harm.Source, isThrown, victim) : nullptr;
    HarmCause cause;
    cause.Source = harm.Source;
    if (thing) {
        cause.Place = thing->Place;
        cause.HasSide = glm::distance(thing->Place, victim) > Under;
    }
    auto named = [](const std::string& key) { return BattleAssetConfig::Instance().GetSprite(key); };
    auto load = [](const SpriteAsset& sprite) { return ResManager::Instance().LoadAssetSync(sprite); };
    const auto* npc = frame.TryGet<sim::Npc>(harm.Source);
    const auto* knapsack = frame.TryGet<sim::Knapsack>(harm.Source);
    const auto* ability = frame.TryGet<sim::AbilityContainer>(harm.Source);
    if (npc) {
        cause.Picture = named("Npc_" + std::to_string(npc->Id));
    } else if (harm.HarmSource == HarmSource::Poison || harm.HarmSource == HarmSource::Buff) {
        cause.Picture = named(harm.HarmSource == HarmSource::Buff ? "Harm_Fire" : "Harm_Poison");
        cause.HasSide = false;
    } else if (const int32_t thrown = thing ? thing->PropId : knapsack ? knapsack->lastTacId : 0; isThrown && thrown) {
        cause.Picture = load(PropAssetConfig::GetAssetPropData(thrown).sprite);
    } else if (isSetUp && ability && ability->Id != 0) {
        cause.Picture = load(AbilityAssetConfig::GetData(ability->Id).sprite);
    } else if (const int32_t weapon = isThrown ? 0 : WeaponOf(frame, harm.Source, harm.Target); weapon != 0) {
        cause.Picture = load(PropAssetConfig::GetAssetPropData(weapon).sprite);
    }
    if (!cause.Picture) cause.Picture = named("Harm_Other");
    return cause;
}

} // namespace client
