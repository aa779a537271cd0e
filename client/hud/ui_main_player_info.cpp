#include "client/hud/ui_main_player_info.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/panels.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/object_tools.h"
#include "client/hud/ui_health_view.h"
#include "client/hud/ui_status_widgets.h"
#include "client/input/ui_attack_control.h"
#include "client/net/battle_newbie_data.h"
#include "client/widgets/marks.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/time.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {

using lockstep::EntityHandle;
using sim::CombatState;

COMPONENT(UIMainPlayerInfo, UIPlayerInfo, armorTipShowTime, fruitMaxDuration, fruitMaxInterval, reloadAn, battleNode,
          armorTipNode, bulletAmountRadio, bulletRangeRatio, showReloadTipRatioWithBattle,
          showReloadTipRatioWithOutBattle, bulletPosRadio, bulletPosY, bulletBasePos, bulletBeside, bulletExtraOffset,
          bulletUseRay, bulletNode, bulletValNode, bulletTipNode, bulletValText, bulletValImg)

[[maybe_unused]] static const bool s_isPlayerInfoKnown =
    Panels::Add(Panels::MainPlayer, &UIMainPlayerInfo::Show, &UIMainPlayerInfo::Hide);

// --- The panel

void UIMainPlayerInfo::Init(EntityViewBase& view) {
    if (!Instance) Show();
    if (Instance) Instance->InitView(view);
}
void UIMainPlayerInfo::InitView(EntityViewBase& view) {
    if (m_view == &view) return ShowNumbers();
    m_view = &view;
    m_hideTick = 0;
    SetShown(&Owner(), true);
    ShowNumbers();
}

void UIMainPlayerInfo::OnAwake() {
    Instance = this;
    UIPlayerInfo::OnAwake();
}
void UIMainPlayerInfo::OnDestroy() {
    if (Instance != this) return;
    Instance = nullptr;
    UIAttackControl::IsShortOfBullets = false;
}
void UIMainPlayerInfo::OnEnable() {
    UIPlayerInfo::OnEnable();
    Listen();
}

// --- Simulation events

void UIMainPlayerInfo::Listen() {
    using lockstep::SimEventDispatcher::Subscribe;
    auto isOver = [] {
        const sim::Frame* frame = VorlanTools::GetFrameVerified();
        return !frame || frame->GameStatus() == sim::GameStatus::End;
    };
    Subscribe<sim::EventTransfer>(this, [this, isOver](sim::EventTransfer& e) {
        if (isOver() || e.Entity != m_entity) return;
        if (e.Entity == CameraFollow::Followed()) {
            CameraFollow::NeedUpdateCameraPosition = true;
            CameraFollow::OutCorrect();
        }
        if (m_view) UpdatePos(m_view->Owner().WorldPosition(), m_height);
    });
    Subscribe<sim::EventRebirth>(this, [this, isOver](sim::EventRebirth& e) {
        if (isOver() || e.Entity != m_entity) return;
        if (m_view) UpdatePos(m_view->Owner().WorldPosition(), m_height);
        healthView->InitEntity(m_entity, true);
    });
    Subscribe<sim::EventAvatarPropertyChange>(this, [this](sim::EventAvatarPropertyChange& e) {
        using sim::RecoverType;
        if (e.Target != m_entity || e.Target != CameraFollow::Followed() || e.Val >= 0) return;
        if (e.Type == RecoverType::Health || e.Type == RecoverType::Armor || e.Type == RecoverType::BaseArmor)
            PlayInjured();
    });
    Subscribe<sim::EventReloadBullet>(this, [this](sim::EventReloadBullet& e) {
        if (e.Entity == m_entity && reloadAn) reloadAn->Play();
    });
    Subscribe<sim::EventOnMsg>(this, [this](sim::EventOnMsg& e) {
        if (e.Type == 0 && e.Entity == m_entity) ShowEmote(e.Value);
    });
    Subscribe<sim::EventAddFruit>(this, [this](sim::EventAddFruit& e) {
        if (e.Entity == CameraFollow::Self() && !e.result) FlashFruit();
    });
}

// Flashes the fruit counts, as there is no room for another fruit.
void UIMainPlayerInfo::FlashFruit() {
    if (m_fruitTween.IsAlive() || !versusStock) return;
    const std::vector<engine::Text*> texts = versusStock->AllBelow<engine::Text>();
    if (texts.empty()) return;
    engine::Sequence flash;
    flash.Wait(fruitMaxInterval);
    for (size_t i = 0; i < texts.size(); ++i) {
        engine::Tween red = engine::TweenColor(texts[i]->Owner(), {255, 0, 0, 255}, fruitMaxDuration);
        i ? flash.Join(red) : flash.Append(red);
    }
    flash.Loops(2, true);
    m_fruitTween = flash;
}

// --- At each view update

void UIMainPlayerInfo::OnUpdateView(sim::Frame& frame) {
    SetShown(showNode, !IsWaiting(frame) && BattleNewbieData::IsShowHealth());
    const EntityHandle followed = CameraFollow::Followed();
    if (followed != m_entity) m_armor = 0;
    m_entity = followed;
    if (!frame.Exists(m_entity)) return;
    const bool isShown = IsBodyShown(frame);
    SetShown(node, isShown);
    const auto* avatar = frame.TryGet<sim::Avatar>(m_entity);
    const auto* fsm = frame.TryGet<sim::CombatFsm>(m_entity);
    const RoomData* data = RoomData::GetData(m_entity);
    if (!isShown || !avatar || !fsm) return;
    UpdateHero(*avatar);
    if (data) UpdateName(data->Name);
    UpdateHealth(frame, *fsm);
    UpdateArmor(frame);
    UpdateBullet(frame);
    UpdateStatus(frame, *fsm);
    if (timeProgressItem) timeProgressItem->UpdateData(frame, m_entity);
    OnShown.Raise(frame, m_entity);
    UpdateFind1002();
    m_widgets.SetE(m_entity);
}

void UIMainPlayerInfo::UpdateArmor(const sim::Frame& frame) {
    const auto* health = frame.TryGet<sim::Damageable>(m_entity);
    const int32_t before = std::exchange(m_armor, health ? health->Armor : 0);
    if (before == 0 || m_armor != 0) return;
    m_armorTipTime = armorTipShowTime;
    SetShown(armorTipNode, true);
}

void UIMainPlayerInfo::UpdateStatus(sim::Frame& frame, const sim::CombatFsm& fsm) {
    SetShown(battleNode, fsm.InBattle);
    if (!frame.Has<sim::WeaponContainer>(m_entity)) return;
    if (const RoomData* data = RoomData::GetData(m_entity)) {
        const bool hides = data->InvisibleType == InvisibleType::TeamVisible;
        ShowEyes(hides && !data->BeFound, data->ViewBlockBeFound || (hides && data->BeFound));
    }
    UpdateScores(frame);
    const bool isSwitching = fsm.State == CombatState::Switch;
    SetShown(switchNode, isSwitching);
    if (isSwitching) SetShown(bulletNode, false);
}

// --- In each frame

void UIMainPlayerInfo::OnLateFrame() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(m_entity)) return;
    const auto* kda = frame->TryGet<sim::KdaRecord>(m_entity);
    m_hideTick = kda && kda->DeadTic ? kda->DeadTic : frame->Global()->GameEndTick;
    if (!node->IsActive()) return HideEmote();
    UpdatePos(m_at, m_height);
    UpdateBullet();
    CountEmote();
    if (m_armorTipTime > 0)
        m_armorTipTime -= engine::Time::Delta();
    else
        SetShown(armorTipNode, false);
    UpdateBulletNum();
}

// Moves smoothly over short distances and jumps over long ones.
void UIMainPlayerInfo::UpdatePos(glm::vec3 position, float height) {
    constexpr float Near = 40, Rate = 4;
    m_at = position;
    m_height = height;
    glm::vec2 point;
    if (!PointOf(point)) return;
    glm::vec2& at = Owner().Rect->Position;
    const glm::vec2 offset = point - at;
    at = glm::length(offset) < Near ? at + offset * std::clamp(engine::Time::Delta() * Rate, 0.f, 1.f) : point;
}

} // namespace client
