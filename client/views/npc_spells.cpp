#include "client/views/npc_spells.h"

#include <algorithm>

#include "client/bridge/numbers.h"
#include "client/effects/effect_instances.h"
#include "client/framework/engine_object_extend.h"
#include "client/tables/effect_asset_config.h"
#include "common/errors.h"
#include "common/lifetimes.h"
#include "common/pools/object_pool.h"
#include "engine/scene/time.h"
#include "sim/tables/npc_config.h"

namespace client {

using sim::SpellStatus;

namespace {

struct SpellEffectParam {
    int32_t NpcId, SpellId;
};
using Effect = std::unique_ptr<SpellEffect>;
using Pool = common::ObjectPool<Effect, SpellEffectParam>;
constexpr int MaxParked = 10; // idle effects per spell

Ref<Object> Make(int32_t effectId) {
    if (effectId == 0) return nullptr;
    const Object* original =
        EffectInstPools::GetEffectPrefabSync(EffectAssetConfig::Instance().GetEffectData(effectId));
    if (!original) return nullptr;
    Object& made = Instantiate(*original, &EffectInstPools::GetEffectCacheObj());
    made.SetActive(false);
    return &made;
}
Effect Create(const SpellEffectParam& param) {
    const sim::NpcSpell& spell = sim::NpcConfig::GetSpellConfig(param.NpcId, param.SpellId);
    auto made = std::make_unique<SpellEffect>();
    made->NoticeObj = Make(spell.NoticeEffect);
    made->RunningObj = Make(spell.RunningEffect);
    made->EffectObj = Make(spell.EffectId);
    if (made->EffectObj) made->EffectCtrl = made->EffectObj->GetBelow<ParticleController>(engine::Which::All);
    return made;
}
Pool& PoolOf(int32_t lookupId) {
    static auto& pools = common::PerGame<std::map<int32_t, std::unique_ptr<Pool>>>();
    static Ref<Object> cache; // parent of all idle effects, destroyed with them when the game is closed
    if (!cache) {
        pools.clear();
        cache = &EffectInstPools::GetEffectCacheObj();
    }
    std::unique_ptr<Pool>& pool = pools[lookupId];
    if (!pool) pool = std::make_unique<Pool>(MaxParked, &Create);
    return *pool;
}

void Push(Effect effect) {
    for (const auto& part : {effect->NoticeObj, effect->RunningObj, effect->EffectObj}) SetShown(part, false);
    const int32_t id = effect->LookupId;
    PoolOf(id).Recycle(std::move(effect));
}

void ShowAt(const Ref<Object>& part, glm::vec3 place) {
    if (!part) return;
    part->SetWorldPosition(place);
    SetShown(part, true);
}
// Smooths the projectile's movement between ticks, and turns it to its direction of flight.
void Fly(const Ref<Object>& part, glm::vec3 place) {
    if (!part) return;
    if (!part->IsActive()) return ShowAt(part, place);
    const glm::vec3 from = part->WorldPosition(), offset = place - from;
    part->SetWorldPosition(from + offset * std::min(1.f, engine::Time::Delta() * 20));
    part->SetForward({offset.x, 0, offset.z});
}

void Show(SpellEffect& effect, const sim::SpellObj& spell) {
    switch (spell.Status) {
    case SpellStatus::Pause:
        break;
    case SpellStatus::Notice:
        ShowAt(effect.NoticeObj, ToScene(spell.Param.Position));
        break;
    case SpellStatus::Running:
        SetShown(effect.NoticeObj, false);
        Fly(effect.RunningObj, ToScene(spell.Position));
        break;
    case SpellStatus::Effect:
        SetShown(effect.RunningObj, false);
        ShowAt(effect.EffectObj, ToScene(spell.Param.TargetPos));
        if (effect.LastStatus == SpellStatus::Running && effect.EffectCtrl) effect.EffectCtrl->PlayOnce();
        break;
    case SpellStatus::Finish:
        SetShown(effect.EffectObj, false);
        break;
    default:
        throw common::ArgumentOutOfRangeError("Status");
    }
    effect.LastStatus = spell.Status;
}

} // namespace

void NpcSpells::Update(int32_t npcId, const sim::SpellInfo& spells) {
    const auto live = std::span(spells.SpellObjs).first(size_t(spells.Count));
    for (const sim::SpellObj& spell : live) {
        auto shown = m_live.find(spell.InstId);
        if (shown == m_live.end()) {
            const int32_t id = sim::NpcConfig::GenerateNpcSpellLookupId(npcId, spell.SpellId);
            Effect effect = PoolOf(id).Get({npcId, spell.SpellId}); // throws if the tables lack the spell
            effect->LookupId = id;
            effect->LastStatus = {};
            shown = m_live.emplace(spell.InstId, std::move(effect)).first;
        }
        Show(*shown->second, spell);
    }
    for (auto each = m_live.begin(); each != m_live.end();) {
        if (std::ranges::any_of(live, [&](const sim::SpellObj& spell) { return spell.InstId == each->first; })) {
            ++each;
            continue;
        }
        Push(std::move(each->second));
        each = m_live.erase(each);
    }
}

void NpcSpells::Clear() {
    for (auto& [id, effect] : m_live) Push(std::move(effect));
    m_live.clear();
}

} // namespace client
