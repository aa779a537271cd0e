#include "client/bridge/camera_follow.h"

#include "client/bridge/camera_shake.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/sight.h"
#include "client/bridge/vorlan_tools.h"
#include "client/net/battle_result_data.h"
#include "common/errors.h"
#include "engine/audio/audio_source.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/maths.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/avatar.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/input_link.h"
#include "sim/model/weapon.h"
#include "sim/tables/birth_config.h"

namespace client {

using namespace engine;
using lockstep::EntityHandle;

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
    Subscribe<sim::EventAvatarKill>(this, [this](sim::EventAvatarKill& event) {
        if (event.Victim == Followed() && event.Victim != Self() &&
            sim::BirthConfig::GameModel1 != sim::GameModel::Reward)
            s_delayFindNext = delayFindNextTime;
    });
}

void CameraFollow::OnDisable() {
    SimViewCallbacks::OnDisable();
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    if (Instance == this) Instance = nullptr;
}

glm::vec3 CameraFollow::CameraPosition() const { return m_camera->WorldPosition(); }
glm::vec3 CameraFollow::PlaceOverSelf() const {
    const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(Self());
    return view ? view->Owner().WorldPosition() + m_tempOffset : m_tempOffset;
}
void CameraFollow::SetCameraPosition(glm::vec3 position) { m_camera->SetWorldPosition(position); }

void CameraFollow::OnSelfEntityChange(EntityHandle entity) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    BecomeSelf(*frame, entity);
    NeedUpdateCameraPosition = true;
    RangeOffset = glm::vec3(0);
    s_inCorrect = false;
    s_outCorrectTime = 0;
    UpdateMainEntity(*frame, entity);
    OnSelfEntity.Raise(entity);
}

void CameraFollow::FindNextFollow(EntityHandle killer) {
    s_delayFindNext = 0;
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (Instance && frame && frame->Exists(Self()) && StartWatching(*frame, killer))
        Instance->UpdateView(*frame, true, killer);
}

void CameraFollow::OnUpdateView(sim::Frame& frame) { UpdateView(frame, false, {}); }

void CameraFollow::UpdateView(sim::Frame& frame, bool findNext, EntityHandle killer) {
    if (frame.Global()->GameInitTick == 0) return;
    RoomData::UpdatePlayerData();
    RoomData::UpdatePlayerPoints();
    if (!frame.Exists(Self())) return;
    const EntityHandle before = Followed();
    ChooseFollowed(frame, findNext, killer);
    if (!frame.Exists(Followed())) return;
    const RoomData* data = RoomData::GetData(Followed());
    if (!data) throw common::KeyNotFoundError("CameraFollow_________data is null");
    VorlanTools::GetVorlanGame()->SetPredictionArea(data->Point, 15);

    UpdateOffset(frame);
    if (before != Followed()) {
        CarryRangeOffset();
        UpdateMainEntity(frame, Followed());
    }
    UpdateFlag(frame);
    UpdateTarget(frame);
    Sight::UpdateVisibility(frame);
}

void CameraFollow::OnFrame() {
    if (s_delayFindNext > 0 && (s_delayFindNext -= Time::Delta()) <= 0) FindNextFollow();
    if (NeedUpdateCameraPosition && NeedUpdate) UpdateCamera();
    m_currExtraOffset = Lerp(m_currExtraOffset, extraOffset, Time::Delta() * jumpSpeed);
}

// The followed entity's view. Null: there is none.
static EntityViewBase* FollowedView() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const EntityHandle followed = CameraFollow::Followed();
    if (!frame || frame->Global()->GameInitTick == 0 || !frame->Exists(followed)) return nullptr;
    return EntityViewUpdaterPool::ViewOf(followed);
}

// Tall characters and far-reaching weapons are seen from higher up, at the same angle.
glm::vec3 CameraFollow::HeightOffset(sim::Frame& frame) const {
    const auto* avatar = frame.TryGet<sim::Avatar>(Followed());
    if (!avatar) return baseOffset;
    const sim::WeaponInst& weapon = sim::WeaponUtils::Weapon(frame, Followed());
    const float height = ToFloat(avatar->ViewHeight) + (weapon.IsNull() ? 0 : ToFloat(weapon.ViewHeight));
    return {baseOffset.x, height, baseOffset.z * height / (baseOffset.y == 0 ? 1 : baseOffset.y)};
}

void CameraFollow::UpdateCamera() {
    NeedUpdateCameraPosition = false;
    const EntityViewBase* view = FollowedView();
    if (!view) return;
    m_playerPosition = view->Owner().WorldPosition();
    const glm::vec3 base = HeightOffset(*VorlanTools::GetFrameVerified());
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
    if (frame.Has<sim::Avatar>(Followed())) m_targetFilterOffset = HeightOffset(frame) - baseOffset;
    UpdateCorrect(frame);
    m_tempTargetRangeOffset = ToScene(lockstep::FromXZ(m_targetRangeOffset));
}

void CameraFollow::UpdateTarget(sim::Frame&) {
    m_tempOffset = baseOffset + m_currExtraOffset + m_currFilterOffset + RangeOffset;
    if (BattleResultData::IsEnd) m_tempOffset += gameEndExtraOffset;
    const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(Followed());
    m_playerPosition = view ? view->Owner().WorldPosition() : ToScene(RoomData::GetData(Followed())->Point);
    m_targetPosition = m_playerPosition + m_tempOffset;
    Moffset = glm::vec2(m_tempOffset);
}

bool CameraFollow::IsWatching() const {
    if (sim::BirthConfig::GameModel1 != sim::GameModel::Reward) return BattleResultData::Rank != 0;
    const auto* link = VorlanTools::GetFrameVerified()->TryGet<sim::InputLink>(Followed());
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

} // namespace client
