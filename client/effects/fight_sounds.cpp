#include "client/effects/fight_sounds.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/hearing.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/npc.h"

namespace client::FightSounds {

using namespace Hearing;
using glm::vec3, lockstep::EntityHandle, lockstep::SimEventDispatcher::Subscribe;

// It comes from the side on which the shooter stands.
static void PlayHitTaken(EntityHandle target, EntityHandle source) {
    const EntityViewBase *own = EntityViewUpdaterPool::ViewOf(target), *other = EntityViewUpdaterPool::ViewOf(source);
    if (!own || !other || own == other) return Play(Sounds().hitTaken);
    const vec3 ears = own->Owner().WorldPosition(), way = other->Owner().WorldPosition() - ears;
    const float length = glm::length(way);
    PlayAt(Sounds().hitTaken, ears + way * std::min(1.f, 4 / std::max(length, 0.01f)), {.IsOwn = true});
}

static void HearHarm(const sim::EventAvatarPropertyChange& event) {
    using enum sim::RecoverType;
    const bool isArmour = event.Type == Armor || event.Type == BaseArmor;
    const bool isHarm = isArmour || event.Type == Health || event.Type == ReplyHealth;
    if (event.Val >= 0 || !isHarm || (!IsListener(event.Target) && !IsListener(event.Source))) return;
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const auto* body = frame ? frame->TryGet<sim::Damageable>(event.Target) : nullptr;
    if (isArmour && body && body->Armor <= 0) PlayAt(Sounds().armourBreaks, event.Target);
    if (!IsListener(event.Target)) return Play(Sounds().hitGiven);
    if (event.HarmSource == sim::HarmSource::Poison) return Play(Sounds().poisonTaken);
    PlayHitTaken(event.Target, event.Source);
}

static const SoundAsset& BulletSound(EntityHandle target) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const auto* hit = frame ? frame->TryGet<sim::Damageable>(target) : nullptr;
    if (!hit) return Sounds().bulletMeetsWall;
    const auto* npc = frame->TryGet<sim::Npc>(target);
    if (!npc && !frame->Has<sim::Avatar>(target)) return Sounds().bulletMeetsWood;
    const bool isHard = hit->Armor > 0 || (npc && npc->IsElite);
    return isHard ? Sounds().bulletMeetsArmour : Sounds().bulletMeetsBody;
}
static void HearBullet(const sim::EventBulletEvent& event) {
    if (event.IsAdd || event.Bullet.RemoveType != sim::ProjectileRemoveType::Hit) return;
    PlayAt(BulletSound(event.Other), ToScene(event.Position), {.IsOwn = IsListener(event.Initiator)});
}

static bool IsMate(EntityHandle entity) { // of the own squad: a whole side loses somebody all the time
    const RoomData *data = RoomData::GetData(entity), *own = RoomData::GetData(CameraFollow::Self());
    return data && own && data->Flag == own->Flag;
}

static void HearKill(const sim::EventAvatarKill& event) {
    const EntityHandle own = CameraFollow::Self();
    if (event.Victim == own) return Play(Sounds().killed);
    PlayAt(Sounds().death, event.Victim);
    if (event.Killer == own) {
        const sim::Frame* frame = VorlanTools::GetFrameVerified();
        const auto* record = frame ? frame->TryGet<sim::KdaRecord>(own) : nullptr;
        return Play(Sounds().GetKill(record ? record->killNum : 1));
    }
    if (IsMate(event.Victim)) Play(Sounds().mateLost);
}

static void HearFall(const sim::EventKdaBillboard& event) {
    if (!event.IsFall) return;
    const EntityHandle own = CameraFollow::Self();
    if (event.Victim == own)
        Play(Sounds().knockedDown);
    else if (IsMate(event.Victim))
        Play(Sounds().mateDown);
    else if (event.Killer == own)
        Play(Sounds().foeDown);
}

void Listen(const void* owner) {
    Subscribe<sim::EventAvatarPropertyChange>(owner, [](auto& event) { HearHarm(event); });
    Subscribe<sim::EventBulletEvent>(owner, [](auto& event) { HearBullet(event); });
    Subscribe<sim::EventAvatarKill>(owner, [](auto& event) { HearKill(event); });
    Subscribe<sim::EventKdaBillboard>(owner, [](auto& event) { HearFall(event); });
    Subscribe<sim::EventCombatFsmChange>(owner, [](auto& event) {
        if (event.PreviousState == sim::CombatState::Fall && event.State != sim::CombatState::Death)
            PlayAt(Sounds().revived, event.Entity);
    });
    Subscribe<sim::EventRebirth>(owner, [](auto& event) { PlayAt(Sounds().rebirth, event.Entity); });
    Subscribe<sim::EventOnKillNpc>(
        owner, [](auto& event) { PlayAt(event.IsBoss ? Sounds().bossFalls : Sounds().monsterFalls, event.Entity); });
}

} // namespace client::FightSounds
