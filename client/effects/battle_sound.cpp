#include "client/effects/battle_sound.h"

#include <algorithm>

#include "client/bridge/battle.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/ground_kind.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/tables/ability_asset_config.h"
#include "client/tables/emote_asset_config.h"
#include "engine/audio/audio.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/squad_utils.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/npc.h"
#include "sim/model/poison_circle.h"
#include "sim/model/tactical_prop.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/reward_game_config.h"
#include "sim/tables/tactical_prop_config.h"
#include "sim/tables/versus_game_config.h"

namespace client {

using engine::NamedSound, glm::vec3, lockstep::EntityHandle, lockstep::SimEventDispatcher::Subscribe;

COMPONENT(BattleSound, engine::Component, stepLength, monsterStepLength, monsterRange)

namespace Sound {
const NamedSound HitGiven("HitGiven"), HitTaken("HitTaken"), HitWall("HitWall"), HitWood("HitWood"), HitBody("HitBody"),
    HitArmour("HitArmour"), ArmourBreaking("ArmourBreaking"), PoisonTaken("PoisonTaken"), Death("Death"),
    Killed("Killed"), MateLost("MateLost"), KnockedDown("KnockedDown"), MateDown("MateDown"), FoeDown("FoeDown"),
    Revived("Revived"), Rebirth("Rebirth"), MonsterFalls("MonsterFalls"), BossFalls("BossFalls"),
    BossComes("BossComes"), PickWeapon("PickWeapon"), PickThrown("PickThrown"), PickBullets("PickBullets"),
    PickBottle("PickBottle"), PickUp("PickUp"), Throw("Throw"), Flight("Flight"), PropFalls("PropFalls"),
    PropLands("PropLands"), ThrownLands("ThrownLands"), FewLeft("FewLeft"), Bounty("Bounty"), Fruit("Fruit"),
    FruitSettled("FruitSettled"), Tip("Tip"), Progress("Progress"), BattleStart("BattleStart"), Victory("Victory"),
    Defeat("Defeat"), CountdownTick("CountdownTick"), CountdownLast("CountdownLast"), CircleShrinks("CircleShrinks"),
    Door("Door"), AbilityReady("AbilityReady"), StepHeavy("StepHeavy");
// By kills since the last revival, by what one walks on, and by monster.
const NamedSound Kills[] = {NamedSound("Kill"), NamedSound("Kill2"), NamedSound("Kill3"), NamedSound("Kill4")};
const NamedSound Steps[] = {NamedSound("StepGrass"), NamedSound("StepStone"), NamedSound("StepDirt"),
                            NamedSound("StepWood")};
const struct {
    int32_t Id;
    NamedSound Voice;
} Monsters[] = {{4, NamedSound("Crab")}, {5, NamedSound("Hound")}, {8, NamedSound("Dredger")}};
} // namespace Sound

static constexpr float TicksPerSecond = 30;

static EntityHandle Followed() { return CameraFollow::GetEntity(false); }
static bool IsOwn(EntityHandle entity) { return entity && entity == Followed(); }

// From where somebody stands; the followed player's own sounds are everywhere and come first.
static void PlayAt(const NamedSound& sound, EntityHandle entity) {
    if (IsOwn(entity)) return sound.Play();
    if (EntityViewBase* view = EntityViewUpdaterPool::ViewOf(entity)) sound.PlayAt(view->Owner().WorldPosition());
}
static void PlayAt(const engine::Asset<engine::SoundClip>& sound, EntityHandle entity) {
    if (IsOwn(entity)) return engine::Audio::Play(sound.Path);
    if (EntityViewBase* view = EntityViewUpdaterPool::ViewOf(entity))
        engine::Audio::PlayAt(sound.Path, view->Owner().WorldPosition());
}

// --- Fights

static void HearHarm(const sim::EventAvatarPropertyChange& event) {
    using enum sim::RecoverType;
    const bool isArmour = event.Type == Armor || event.Type == BaseArmor;
    const bool isHarm = isArmour || event.Type == Health || event.Type == ReplyHealth;
    if (event.Val >= 0 || !isHarm || (!IsOwn(event.Target) && !IsOwn(event.Source))) return;
    sim::Frame* frame = VorlanTools::GetFrame();
    const auto* body = frame ? frame->TryGet<sim::Damageable>(event.Target) : nullptr;
    if (isArmour && body && body->Armor <= 0) PlayAt(Sound::ArmourBreaking, event.Target);
    if (!IsOwn(event.Target)) return Sound::HitGiven.Play();
    if (event.HarmSource == sim::HarmSource::Poison) return Sound::PoisonTaken.Play();
    // It comes from the side on which the shooter stands.
    const EntityViewBase *own = EntityViewUpdaterPool::ViewOf(event.Target),
                         *other = EntityViewUpdaterPool::ViewOf(event.Source);
    if (!own || !other || own == other) return Sound::HitTaken.Play();
    const vec3 ears = own->Owner().WorldPosition(), way = other->Owner().WorldPosition() - ears;
    const float length = glm::length(way);
    Sound::HitTaken.PlayAt(ears + way * std::min(1.f, 4 / std::max(length, 0.01f)), {.IsOwn = true});
}

static void HearBullet(const sim::EventBulletEvent& event) {
    if (event.IsAdd || event.Bullet.RemoveType != sim::ProjectileRemoveType::Hit) return;
    sim::Frame* frame = VorlanTools::GetFrame();
    const auto* hit = frame && frame->Exists(event.Other) ? frame->TryGet<sim::Damageable>(event.Other) : nullptr;
    const auto* npc = hit ? frame->TryGet<sim::Npc>(event.Other) : nullptr;
    const bool isAlive = npc || (hit && frame->Has<sim::Avatar>(event.Other));
    const bool isHard = hit && (hit->Armor > 0 || (npc && npc->IsElite));
    const NamedSound& sound = !hit       ? Sound::HitWall
                              : !isAlive ? Sound::HitWood
                              : isHard   ? Sound::HitArmour
                                         : Sound::HitBody;
    sound.PlayAt(ToScene(event.Position), {.IsOwn = IsOwn(event.Initiator)});
}

static bool IsMate(EntityHandle entity) { // of the own squad: a whole side loses somebody all the time
    const RoomData *data = RoomData::GetData(entity), *own = RoomData::GetData(CameraFollow::GetEntity(true));
    return data && own && data->Flag == own->Flag;
}

static void HearKill(const sim::EventAvatarKill& event) {
    const EntityHandle own = CameraFollow::GetEntity(true);
    if (event.Victim == own) return Sound::Killed.Play();
    PlayAt(Sound::Death, event.Victim);
    if (event.Killer == own) {
        const sim::Frame* frame = VorlanTools::GetFrame();
        const auto* record = frame ? frame->TryGet<sim::KdaRecord>(own) : nullptr;
        return Sound::Kills[std::clamp(record ? record->killNum : 1, 1, 4) - 1].Play();
    }
    if (IsMate(event.Victim)) Sound::MateLost.Play();
}

static void HearFall(const sim::EventKdaBillboard& event) {
    if (!event.IsFall) return;
    if (event.Victim == CameraFollow::GetEntity(true))
        Sound::KnockedDown.Play();
    else if (IsMate(event.Victim))
        Sound::MateDown.Play();
    else if (event.Killer == CameraFollow::GetEntity(true))
        Sound::FoeDown.Play();
}

void BattleSound::ListenToFights() {
    Subscribe<sim::EventAvatarPropertyChange>(this, [](auto& event) { HearHarm(event); });
    Subscribe<sim::EventBulletEvent>(this, [](auto& event) { HearBullet(event); });
    Subscribe<sim::EventAvatarKill>(this, [](auto& event) { HearKill(event); });
    Subscribe<sim::EventKdaBillboard>(this, [](auto& event) { HearFall(event); });
    Subscribe<sim::EventCombatFsmChange>(this, [](auto& event) {
        if (event.PreviousState == sim::CombatState::Fall && event.State != sim::CombatState::Death)
            PlayAt(Sound::Revived, event.Entity);
    });
    Subscribe<sim::EventRebirth>(this, [](auto& event) { PlayAt(Sound::Rebirth, event.Entity); });
    Subscribe<sim::EventOnKillNpc>(
        this, [](auto& event) { PlayAt(event.IsBoss ? Sound::BossFalls : Sound::MonsterFalls, event.Entity); });
}

// --- Things

static const NamedSound& PickSound(int32_t propId) {
    switch (sim::PropConfig::GetPropDataById(propId).PropType) {
    case sim::PropType::Weapon:
        return Sound::PickWeapon;
    case sim::PropType::Tactical:
        return Sound::PickThrown;
    case sim::PropType::BulletBag:
        return Sound::PickBullets;
    case sim::PropType::BloodBottleVolume:
        return Sound::PickBottle;
    default:
        return Sound::PickUp;
    }
}

void BattleSound::ListenToThings() {
    Subscribe<sim::EventSelectProp>(this, [](auto& event) {
        if (event.PropId > 0) PlayAt(PickSound(event.PropId), event.Entity);
    });
    Subscribe<sim::EventTriggerThrow>(this, [](auto& event) { PlayAt(Sound::Throw, event.Entity); });
    Subscribe<sim::EventTransfer>(this, [](auto& event) { PlayAt(Sound::Flight, event.Entity); });
    Subscribe<sim::EventFallingPropItem>(this, [this](auto& event) {
        const vec3 end = ToScene(event.EndPoint);
        Sound::PropFalls.PlayAt(end);
        m_landings.push_back({float(event.Time) / TicksPerSecond, end});
    });
    Subscribe<sim::EventOnMsg>(this, [](auto& event) {
        const auto& emotes = EmoteAssetConfig::Emotes();
        const auto emote = std::ranges::find_if(
            emotes, [&](const EmoteAssetData& each) { return each.type == event.Type && each.value == event.Value; });
        if (emote != emotes.end()) PlayAt(emote->audio, event.Entity);
    });
}

// --- What belongs to single modes

void BattleSound::ListenToModes() {
    Subscribe<sim::EventLastKill>(this, [](auto&) { Sound::FewLeft.Play(); });
    Subscribe<sim::EventInBounty>(this, [](auto&) { Sound::Bounty.Play(); });
    Subscribe<sim::EventAddFruit>(this, [](auto& event) {
        if (event.result) PlayAt(Sound::Fruit, event.Entity);
    });
    Subscribe<sim::EventSettleFruits>(this, [](auto& event) { PlayAt(Sound::FruitSettled, event.Entity); });
    Subscribe<sim::EventOnTip>(this, [](auto& event) {
        if (IsOwn(event.Entity)) Sound::Tip.Play();
    });
    Subscribe<sim::EventChallengeProgress>(this, [](auto&) { Sound::Progress.Play(); });
    Subscribe<sim::EventOnChallengeFinish>(this, [this](auto& event) {
        if (!std::exchange(m_isTold, true)) (event.Result ? Sound::Victory : Sound::Defeat).Play();
    });
}

// --- The course of the battle

void BattleSound::TellPlace() {
    if (BattleResultData::TeamRank == 0 || std::exchange(m_isTold, true)) return;
    const int32_t limit = std::max(BattleMatchData::LastModeData.victoryRank, 1);
    (BattleResultData::TeamRank <= limit ? Sound::Victory : Sound::Defeat).Play();
}

void BattleSound::OnAwake() {
    ListenToFights();
    ListenToThings();
    ListenToModes();
    Subscribe<sim::EventGameStart>(this, [this](auto&) {
        Sound::BattleStart.Play();
        m_isTold = false;
    });
    Subscribe<sim::EventGameEnd>(this, [this](auto&) { TellPlace(); });
}
void BattleSound::OnDestroy() { lockstep::SimEventDispatcher::UnsubscribeAll(this); }

// Until the fight begins, and until the clock ends it; 0: nothing runs out.
static int32_t SecondsLeft(sim::Frame& frame) {
    const sim::_globals_& globals = *frame.Global();
    int32_t end = 0;
    if (sim::FrameExtensions::InBanInteracting(frame))
        end = globals.GameBanInteractTick + sim::BirthConfig::BanInteractTime1;
    else if (sim::FrameExtensions::InGaming(frame) && sim::BirthConfig::GameModel1 == sim::GameModel::Reward)
        end = globals.GameStartTick + sim::RewardGameConfig::GameDuration;
    else if (sim::FrameExtensions::InGaming(frame) && sim::BirthConfig::GameModel1 == sim::GameModel::Versus)
        end = globals.GameStartTick + sim::VersusGameConfig::GameDuration;
    return end < frame.Number() ? 0 : (end - frame.Number()) / int32_t(TicksPerSecond) + 1;
}

void BattleSound::HearPhases(sim::Frame& frame) {
    const sim::_globals_& globals = *frame.Global();
    const int32_t second = SecondsLeft(frame), before = std::exchange(m_second, second);
    if (before == 1 && second != 1)
        Sound::CountdownLast.Play();
    else if (before != second && second > 0 && second <= 3)
        Sound::CountdownTick.Play();
    if (!sim::FrameExtensions::InGaming(frame)) return;
    const auto* circle = frame.TryGet<sim::PoisonCircle>(globals.PoisonCircleEntity);
    const bool isShrinking = circle && circle->InShrink;
    if (!std::exchange(m_isShrinking, isShrinking) && isShrinking) Sound::CircleShrinks.Play();
    const int32_t teams = globals.SurvivalTeamCount;
    if (teams < std::exchange(m_teams, teams) && teams == 3) Sound::FewLeft.Play();
    const RoomData* own = RoomData::GetData(Followed());
    const bool isInside = own && !own->Buildings.empty();
    if (std::exchange(m_isInside, isInside) != isInside) Sound::Door.Play();
    const auto* ability = frame.TryGet<sim::AbilityContainer>(Followed());
    const bool isReady = ability && ability->Id != 0 && !ability->InCoolDown;
    if (!std::exchange(m_isAbilityReady, isReady) && isReady) Sound::AbilityReady.Play();
    const auto* fsm = frame.TryGet<sim::CombatFsm>(CameraFollow::GetEntity(true));
    if (fsm && fsm->State == sim::CombatState::Death && sim::BirthConfig::GameModel1 == sim::GameModel::Battle)
        TellPlace();
}

BattleSound::Heard& BattleSound::HeardOf(EntityHandle entity) {
    if (m_heard.size() <= size_t(entity.Index)) m_heard.resize(size_t(entity.Index) + 1);
    Heard& heard = m_heard[size_t(entity.Index)];
    if (heard.Entity != entity) heard = {.Entity = entity};
    return heard;
}

bool BattleSound::HasStepped(Heard& heard, float length) {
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

void BattleSound::HearPlayers(sim::Frame& frame) {
    for (auto [entity, avatar] : frame.All<sim::Avatar>()) {
        Heard& heard = HeardOf(entity);
        const RoomData* data = RoomData::GetData(entity);
        const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
        const bool isUp = fsm && fsm->State != sim::CombatState::Fall && fsm->State != sim::CombatState::Death;
        if (HasStepped(heard, stepLength) && isUp) {
            const bool isIndoors = data && !data->Buildings.empty();
            const NamedSound& step = Sound::Steps[int(isIndoors ? GroundKind::Wood : GroundAt(frame, heard.Place))];
            IsOwn(entity) ? step.Play() : step.PlayAt(heard.Place);
        }
        const auto* ability = frame.TryGet<sim::AbilityContainer>(entity);
        if (!ability) continue;
        const int32_t before = std::exchange(heard.CastTick, ability->StartTick);
        const bool isKnown = before != Heard::Unseen; // who comes into sight has cast before
        if (isKnown && ability->StartTick > before && ability->Id != 0)
            PlayAt(AbilityAssetConfig::GetData(ability->Id).audio, entity);
    }
}

void BattleSound::HearThrown(sim::Frame& frame) {
    for (auto [entity, prop] : frame.All<sim::TacticalProp>()) {
        if (!sim::TacticalPropConfig::GetData(prop->Id).IsThrow) continue;
        Heard& heard = HeardOf(entity);
        const bool hasFlown = std::exchange(heard.IsFlying, frame.Number() <= prop->LandingTime2);
        const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(entity);
        if (hasFlown && !heard.IsFlying && view) Sound::ThrownLands.PlayAt(view->Owner().WorldPosition());
    }
}

void BattleSound::HearMonsters(sim::Frame& frame) {
    const EntityViewBase* own = EntityViewUpdaterPool::ViewOf(Followed());
    for (auto [entity, npc] : frame.All<sim::Npc>()) {
        const bool isNew = entity.Index >= int(m_heard.size()) || m_heard[size_t(entity.Index)].Entity != entity;
        Heard& heard = HeardOf(entity);
        if (isNew && npc->IsElite && sim::FrameExtensions::InGaming(frame)) Sound::BossComes.Play();
        if (HasStepped(heard, npc->IsElite ? 2 * monsterStepLength : monsterStepLength) && npc->IsElite)
            Sound::StepHeavy.PlayAt(heard.Place);
        const float distance = own ? glm::distance(own->Owner().WorldPosition(), heard.Place) : monsterRange * 2;
        const bool wasNear = heard.IsNear;
        heard.IsNear = distance < monsterRange * (wasNear ? 1.4f : 1);
        if (wasNear || !heard.IsNear) continue;
        for (const auto& voice : Sound::Monsters)
            if (voice.Id == npc->Id) voice.Voice.PlayAt(heard.Place);
    }
}

void BattleSound::OnFrame() {
    for (Landing& landing : m_landings)
        if ((landing.Left -= engine::Time::Delta()) <= 0) Sound::PropLands.PlayAt(landing.Place);
    std::erase_if(m_landings, [](const Landing& landing) { return landing.Left <= 0; });
    sim::Frame* frame = VorlanTools::GetFrame();
    if (!frame || sim::FrameExtensions::UnInit(*frame)) return;
    HearPhases(*frame);
    if (sim::FrameExtensions::InEnd(*frame)) return;
    HearPlayers(*frame);
    HearMonsters(*frame);
    HearThrown(*frame);
}

} // namespace client
