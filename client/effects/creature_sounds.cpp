#include "client/effects/creature_sounds.h"

#include "client/bridge/entity_view_pool.h"
#include "client/bridge/room_data.h"
#include "client/effects/ground_kind.h"
#include "client/effects/hearing.h"
#include "client/tables/ability_asset_config.h"
#include "engine/scene/time.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/npc.h"

namespace client {

using namespace Hearing;
using glm::vec3, lockstep::EntityHandle;

CreatureSounds::Heard& CreatureSounds::HeardOf(EntityHandle entity) {
    if (m_heard.size() <= size_t(entity.Index)) m_heard.resize(size_t(entity.Index) + 1);
    Heard& heard = m_heard[size_t(entity.Index)];
    if (heard.Entity != entity) heard = {.Entity = entity};
    return heard;
}

bool CreatureSounds::HasStepped(Heard& heard, float length) {
    constexpr float Jump = 3; // nobody walks so far in a frame
    const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(heard.Entity);
    if (!view) return false;
    const vec3 before = std::exchange(heard.Place, view->Owner().WorldPosition()), way = heard.Place - before;
    const float gone = glm::length(glm::vec2(way.x, way.z));
    if (gone > Jump) return false;
    if (gone < 0.2f * engine::Time::Delta()) heard.Way = length * 0.6f; // the first step of a walk comes soon
    heard.Way += gone;
    if (heard.Way < length) return false;
    heard.Way -= length;
    return true;
}

void CreatureSounds::HearListener(sim::Frame& frame) {
    const RoomData* own = RoomData::GetData(Listener());
    const bool isInside = own && !own->Buildings.empty();
    if (std::exchange(m_isInside, isInside) != isInside) Play(Sounds().door);
    const auto* ability = frame.TryGet<sim::AbilityContainer>(Listener());
    const bool isReady = ability && ability->Id != 0 && !ability->InCoolDown;
    if (!std::exchange(m_isAbilityReady, isReady) && isReady) Play(Sounds().abilityReady);
}

static const SoundAsset& StepOn(GroundKind ground) {
    switch (ground) {
    case GroundKind::Grass:
        return Sounds().stepOnGrass;
    case GroundKind::Stone:
        return Sounds().stepOnStone;
    case GroundKind::Dirt:
        return Sounds().stepOnDirt;
    default:
        return Sounds().stepOnWood;
    }
}

void CreatureSounds::HearPlayers(sim::Frame& frame) {
    for (auto [entity, avatar] : frame.All<sim::Avatar>()) {
        Heard& heard = HeardOf(entity);
        const RoomData* data = RoomData::GetData(entity);
        const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
        const bool isUp = fsm && fsm->State != sim::CombatState::Fall && fsm->State != sim::CombatState::Death;
        if (HasStepped(heard, Sounds().stepLength) && isUp) {
            const bool isIndoors = data && !data->Buildings.empty();
            PlayAt(StepOn(isIndoors ? GroundKind::Wood : GroundAt(frame, heard.Place)), entity);
        }
        const auto* ability = frame.TryGet<sim::AbilityContainer>(entity);
        if (!ability) continue;
        const int32_t before = std::exchange(heard.CastTick, ability->StartTick);
        const bool isKnown = before != Heard::Unseen; // who comes into sight has cast before
        if (isKnown && ability->StartTick > before && ability->Id != 0)
            PlayAt(AbilityAssetConfig::GetData(ability->Id).audio, entity);
    }
}

void CreatureSounds::HearMonsters(sim::Frame& frame) {
    const EntityViewBase* own = EntityViewUpdaterPool::ViewOf(Listener());
    const float range = Sounds().monsterRange, length = Sounds().monsterStepLength;
    for (auto [entity, npc] : frame.All<sim::Npc>()) {
        Heard& heard = HeardOf(entity);
        const bool isNew = std::exchange(heard.IsNew, false);
        if (isNew && npc->IsElite && sim::FrameExtensions::InGaming(frame)) Play(Sounds().bossComes);
        if (HasStepped(heard, npc->IsElite ? 2 * length : length) && npc->IsElite)
            PlayAt(Sounds().bossSteps, heard.Place);
        const float distance = own ? glm::distance(own->Owner().WorldPosition(), heard.Place) : range * 2;
        const bool wasNear = heard.IsNear;
        heard.IsNear = distance < range * (wasNear ? 1.4f : 1);
        const SoundAsset* voice = !wasNear && heard.IsNear ? Sounds().FindVoice(npc->Id) : nullptr;
        if (voice) PlayAt(*voice, heard.Place);
    }
}

} // namespace client
