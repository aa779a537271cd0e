#include "client/screens/ui_log_control.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_tools.h"
#include "client/net/battle_log_data.h"
#include "client/net/battle_match_data.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/kda.h"
#include "sim/model/weapon.h"

namespace client {

using lockstep::EntityHandle, lockstep::SimEventDispatcher::Subscribe;
using sim::FixedVector3, sim::HarmSource;

COMPONENT(UILogControl, SimViewCallbacks, movePointInterval, movePointType)

// The record of the local player's character, if the frame has one; null: none.
static const RoomData* SelfIn(const sim::Frame* frame) {
    const EntityHandle self = CameraFollow::Self();
    return frame && frame->Exists(self) ? RoomData::GetData(self) : nullptr;
}
static const RoomData* SelfIf(EntityHandle entity) {
    return entity == CameraFollow::Self() ? SelfIn(VorlanTools::GetFrameVerified()) : nullptr;
}
static FixedVector3 Flat(const RoomData& data) { return {data.Point.X, data.Point.Y, {}}; }
static int32_t WeaponInHand(sim::Frame& frame) {
    return sim::WeaponUtils::Weapon(frame, CameraFollow::Self()).WeaponId;
}

void UILogControl::OnAwake() {
    Instance = this;
    if (!BattleMatchData::IsLocal()) return Destroy();
    Subscribe<sim::EventGameStart>(this, [](auto&) {
        if (sim::Frame* frame = VorlanTools::GetFrameVerified()) BattleLogData::SendPropLog(*frame);
    });
    Subscribe<sim::EventOnPropGet>(this, [](auto& event) {
        if (auto* self = SelfIf(event.Entity)) BattleLogData::SendPickPropLog(event.PropId, event.Val, self->Point);
    });
    Subscribe<sim::EventOnUseTac>(this, [](auto& event) {
        if (auto* self = SelfIf(event.Entity)) BattleLogData::SendUseTacLog(event.TacId, self->Point);
    });
    Subscribe<sim::EventOnAbility>(this, [](auto& event) {
        if (auto* self = SelfIf(event.Entity)) BattleLogData::SendSpellSkillLog(event.AbilityId, self->Point);
    });
    Subscribe<sim::EventOnKillNpc>(this, [](auto& event) {
        const sim::Frame* frame = VorlanTools::GetFrameVerified();
        if (frame && frame->Exists(event.Entity) && event.Entity == CameraFollow::Self())
            BattleLogData::SendKillNpcLog(event.IsBoss);
    });
    Subscribe<sim::EventKdaBillboard>(this, [this](auto& event) {
        if (!event.IsFall) OnKill(event.Victim, event.Killer, event.HarmSource);
    });
    Subscribe<sim::EventOnHarmLog>(
        this, [this](auto& event) { OnHarm(event.Source, event.Target, event.HarmSource, event.Val); });
    Subscribe<sim::EventOnRecoverLog>(this, [](auto& event) {
        if (auto* self = SelfIf(event.Entity)) BattleLogData::SendRecoverLog(event.Val, Flat(*self));
    });
}
void UILogControl::OnDestroy() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    if (Instance == this) Instance = nullptr;
}

void UILogControl::OnKill(EntityHandle victim, EntityHandle killer, HarmSource by) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const EntityHandle own = CameraFollow::Self();
    if (!frame || !frame->Exists(own)) return;
    if (killer == own) {
        const RoomData *self = RoomData::GetData(own), *target = RoomData::GetData(victim);
        const int32_t weapon = by == HarmSource::Weapon ? WeaponInHand(*frame) : 0;
        if (self && target)
            BattleLogData::SendKillTargetLog(int32_t(by), weapon, self->Point, {target->Point.X, target->Point.Y});
    } else if (victim == own) {
        if (const auto* kda = frame->TryGet<sim::KdaRecord>(own)) BattleLogData::Dead(kda->CurrData.SurvivalTime);
    }
}

void UILogControl::OnHarm(EntityHandle source, EntityHandle target, HarmSource by, int32_t val) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const RoomData* self = SelfIn(frame);
    if (!self || source == target) return;
    const FixedVector3 place = Flat(*self);
    if (source == self->Entity) BattleLogData::SendCauseHarmLog(by, val, WeaponInHand(*frame), place);
    if (target == self->Entity) BattleLogData::SendSufferHarmLog(by, val, place);
}

void UILogControl::OnFrame() {
    constexpr float PingInterval = 10;
    if (movePointType != 0) LogMovePoint();
    if (m_pingTime >= PingInterval) {
        BattleLogData::BattleLatency(VorlanConstants::Ping());
        m_pingTime -= PingInterval;
    }
    m_pingTime += engine::Time::Delta();
}
void UILogControl::LogMovePoint() {
    const RoomData* self = SelfIn(VorlanTools::GetFrameVerified());
    if (!self || self->State == sim::CombatState::Death) return;
    if (m_movePointInterval <= 0) {
        m_movePointInterval = movePointInterval;
        BattleLogData::SendMovePointLog(self->Point, false);
        movePointType = 1;
    }
    m_movePointInterval -= engine::Time::Delta();
}

} // namespace client
