#include "client/bridge/camera_follow.h"

#include "client/bridge/camera_shake.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/net/battle_result_data.h"
#include "engine/audio/audio_source.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/maths.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "sim/combat/input_system.h"
#include "sim/match/squad_utils.h"
#include "sim/model/ability.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/input_link.h"
#include "sim/model/knapsack.h"
#include "sim/model/weapon.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/weapon_config.h"

namespace client {

using lockstep::EntityHandle, lockstep::FixedNum, lockstep::FixedVector2;
using sim::CombatState;

COMPONENT(CameraFollow, SimViewCallbacks, baseOffset, extraOffset, gameEndExtraOffset, jumpSpeed, delayInCorrect,
          delayOutCorrect, rangeSpeed, range2Speed, gameEndSpeed, filterSpeed, watchSpeed, generalSpeed, audioListener,
          angles, delayFindNextTime)

void CameraFollow::Init(Object& camera) {
    if (Instance) return;
    Instance = this;
    m_camera = &camera;
    camera.SetAngles(angles);
    Owner().SetActive(true);
    InitData();
}

void CameraFollow::InitData() {
    m_shake = Owner().Get<CameraShake>();
    m_isInit = false;
    m_tempTargetRangeOffset = m_targetFilterOffset = m_currFilterOffset = glm::vec3(0);
    m_targetRangeOffset = m_targetRangeOffset2 = {};
    m_currExtraOffset = extraOffset;
    m_tempOffset = baseOffset + extraOffset;
    m_camera->SetWorldPosition(m_tempOffset);

    using lockstep::SimEventDispatcher::Subscribe;
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    RoomData::InitSelf([](EntityHandle entity) {
        if (Instance) Instance->OnSelfEntityChange(entity);
    });
    Subscribe<sim::EventAvatarKill>(this, [this](sim::EventAvatarKill& event) { OnKill(event.Victim); });
    Subscribe<sim::EventGameEnd>(this, [this](sim::EventGameEnd& event) { OnGameEnd(event.Game()); });
}

void CameraFollow::OnDisable() {
    SimViewCallbacks::OnDisable();
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    if (Instance == this) Instance = nullptr;
    m_game = nullptr;
}

glm::vec3 CameraFollow::CameraPosition() const { return m_camera->WorldPosition(); }
glm::vec3 CameraFollow::PlaceOverSelf() const {
    const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(Self());
    return view ? view->Owner().WorldPosition() + m_tempOffset : m_tempOffset;
}
void CameraFollow::SetCameraPosition(glm::vec3 position) { m_camera->SetWorldPosition(position); }

void CameraFollow::OnFrame() {
    if (s_delayFindNext > 0 && (s_delayFindNext -= Time::Delta()) <= 0) FindNextFollow();
    if (NeedUpdateCameraPosition && NeedUpdate) UpdateCamera();
    m_currExtraOffset = Lerp(m_currExtraOffset, extraOffset, Time::Delta() * jumpSpeed);
}

// The view that the camera stands over. Null: there is none to follow.
static EntityViewBase* FollowedView() {
    sim::Frame* frame = VorlanTools::GetFrame();
    const EntityHandle followed = CameraFollow::Followed();
    if (!frame || frame->Global()->GameInitTick == 0 || !frame->Exists(followed)) return nullptr;
    return EntityViewUpdaterPool::ViewOf(followed);
}

// Tall characters and far-reaching weapons are seen from higher up, at the same angle.
glm::vec3 CameraFollow::HeightOffset(sim::Frame& frame) const {
    const auto* avatar = frame.TryGet<sim::Avatar>(s_entity);
    if (!avatar) return baseOffset;
    const sim::WeaponInst& weapon = sim::WeaponUtils::Weapon(frame, s_entity);
    const float height = ToFloat(avatar->ViewHeight) + (weapon.IsNull() ? 0 : ToFloat(weapon.ViewHeight));
    return {baseOffset.x, height, baseOffset.z * height / (baseOffset.y == 0 ? 1 : baseOffset.y)};
}

void CameraFollow::UpdateCamera() {
    NeedUpdateCameraPosition = false;
    const EntityViewBase* view = FollowedView();
    if (!view) return;
    m_playerPosition = view->Owner().WorldPosition();
    const glm::vec3 base = HeightOffset(*VorlanTools::GetFrame());
    m_targetFilterOffset = m_currFilterOffset = base - baseOffset;
    m_tempOffset = base + m_currExtraOffset;
    if (BattleResultData::IsEnd) m_tempOffset += gameEndExtraOffset;
    m_targetPosition = m_playerPosition + m_tempOffset;
    m_isInit = true;
    m_camera->SetWorldPosition(m_targetPosition);
    AddShake();
}

void CameraFollow::AddShake() {
    if (m_shake) m_camera->SetWorldPosition(m_camera->WorldPosition() + m_shake->ShakeOffset());
}

void CameraFollow::UpdateOffset(sim::Frame& frame) {
    if (frame.Has<sim::Avatar>(s_entity)) m_targetFilterOffset = HeightOffset(frame) - baseOffset;
    UpdateCorrect(frame);
    m_tempTargetRangeOffset = ToScene(lockstep::FromXZ(m_targetRangeOffset));
}

void CameraFollow::CarryRangeOffset() {
    m_targetRangeOffset = m_targetRangeOffset2;
    RangeOffset = m_tempTargetRangeOffset = ToScene(lockstep::FromXZ(m_targetRangeOffset));
}

void CameraFollow::UpdateTarget(sim::Frame&) {
    m_tempOffset = baseOffset + m_currExtraOffset + m_currFilterOffset + RangeOffset;
    if (BattleResultData::IsEnd) m_tempOffset += gameEndExtraOffset;
    const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(s_entity);
    m_playerPosition = view ? view->Owner().WorldPosition() : ToScene(RoomData::GetData(s_entity)->Point);
    m_targetPosition = m_playerPosition + m_tempOffset;
    Moffset = glm::vec2(m_tempOffset);
}

bool CameraFollow::IsFlag(int flag, bool isSelf) {
    return sim::SquadUtils::AreAllies(flag, isSelf ? s_selfFlag : s_flag);
}
bool CameraFollow::IsWatching() const {
    if (sim::BirthConfig::GameModel1 != sim::GameModel::Reward) return BattleResultData::Rank != 0;
    const auto* link = VorlanTools::GetFrame()->TryGet<sim::InputLink>(s_entity);
    return link && link->IsLeave;
}

void CameraFollow::OnLateFrame() {
    const EntityViewBase* view = NeedUpdate ? FollowedView() : nullptr;
    if (!view) return;
    const float dt = Time::Delta();
    m_playerPosition = view->Owner().WorldPosition();
    m_targetPosition = m_playerPosition + m_tempOffset;
    const float speed = BattleResultData::IsEnd ? gameEndSpeed : IsWatching() ? watchSpeed : generalSpeed;
    m_camera->SetWorldPosition(m_isInit ? Lerp(m_camera->WorldPosition(), m_targetPosition, speed * dt)
                                        : m_targetPosition);
    m_isInit = true;

    m_targetRangeOffset =
        lockstep::Lerp(m_targetRangeOffset, m_targetRangeOffset2, Clamp01(FromFloat(range2Speed * dt)));
    RangeOffset = Lerp(RangeOffset, m_tempTargetRangeOffset, rangeSpeed * dt);
    m_currFilterOffset = Lerp(m_currFilterOffset, m_targetFilterOffset, filterSpeed * dt);
    if (audioListener) audioListener->Owner().SetWorldPosition(m_playerPosition);
    AddShake();
}

// Who aims far sees more of where he aims.
bool CameraFollow::InRangeCorrect(sim::Frame& frame, EntityHandle entity, int delayInCorrect, bool isIn,
                                  FixedVector2& offset) {
    const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
    const auto* avatar = frame.TryGet<sim::Avatar>(entity);
    if (!fsm || !avatar) return false;
    const FixedVector2 facing = sim::TransformUtils::Forward(frame, entity).Normalized();
    auto scale = [&offset](FixedVector2 correct, FixedVector2 way, FixedNum length) {
        offset = {length * correct.X * way.X, length * correct.Y * way.Y};
        return true;
    };

    if (fsm->State == CombatState::Throwing) {
        const auto* prop = frame.TryGet<sim::AvatarTacticalProp>(entity);
        const auto* bag = frame.TryGet<sim::Knapsack>(entity);
        if (!prop || !bag) return false;
        const FixedNum length = prop->LastThrowingV2.Length();
        if (prop->RangeThreshold + avatar->RangeThreshold > bag->ThrowDistance * length) return false;
        return scale(prop->RangeCorrectV2, facing, length);
    }

    const auto* hands = frame.TryGet<sim::WeaponContainer>(entity);
    if (fsm->State == CombatState::Aim || fsm->State == CombatState::Attack || fsm->State == CombatState::Reload ||
        (hands && hands->AimTime != 0)) {
        const sim::WeaponInst& weapon = sim::WeaponUtils::Weapon(frame, entity);
        if (!hands || weapon.IsNull() ||
            weapon.RangeThreshold + avatar->RangeThreshold > sim::WeaponConfig::GetRange(frame, entity))
            return false;
        const sim::WeaponData& data = sim::WeaponConfig::GetData(weapon.WeaponId);
        if (fsm->State == CombatState::Reload)
            return avatar->Act.Length() != 0 && scale(data.RangeCorrectV2, facing, 1);
        if (fsm->State == CombatState::Aim && IsSelf(entity) && AimRests()) return false; // he looks around himself
        if ((fsm->LastState == CombatState::Idle || fsm->LastState == CombatState::Aim) && !isIn) {
            const bool isSingle = data.OptType == sim::WeaponOptType::Single;
            if ((isSingle ? hands->AimTime : hands->PreheatTime) < delayInCorrect) return false;
        }
        return scale(data.RangeCorrectV2, facing, 1);
    }

    const auto* ability = frame.TryGet<sim::AbilityContainer>(entity);
    if (fsm->State != CombatState::PreSpell || !ability) return false;
    const sim::AbilityData& data = sim::AbilityConfig::GetAbilityDataById(ability->Id);
    const FixedNum length = ability->LastSpellDirection.Length();
    FixedVector2 way = ability->LastSpellDirection;
    FixedNum reach = length * ability->LastSpellRange;
    if (data.Directional) {
        way = length < sim::InputSystem::PositiveThreshold ? facing : way.Normalized();
        reach = ability->LastSpellRange;
    }
    if (data.RangeThreshold + avatar->RangeThreshold > reach) return false;
    return scale(data.RangeCorrectV2, way, length);
}

void CameraFollow::UpdateCorrect(sim::Frame& frame) {
    FixedVector2 offset;
    bool isIn = InRangeCorrect(frame, s_entity, delayInCorrect, s_inCorrect, offset);
    if (std::exchange(s_outCorrect, false)) {
        offset = {};
        RangeOffset = glm::vec3(0);
        isIn = false;
        s_outCorrectTime = 1;
    }
    if (isIn) {
        s_outCorrectTime = 0;
        s_inCorrect = true;
        m_targetRangeOffset2 = offset;
        return;
    }
    if (!s_inCorrect) return;
    const auto now = int64_t(Time::Now() * 1000);
    if (s_outCorrectTime == 0) s_outCorrectTime = now;
    if (float(now - s_outCorrectTime) <= delayOutCorrect * 1000) return;
    s_outCorrectTime = 0;
    s_inCorrect = false;
    m_targetRangeOffset2 = {};
}

} // namespace client
