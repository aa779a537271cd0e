#include "client/input/ui_ability_control.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "client/bridge/aim_assist.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/bridge/own_hero.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/tables/ability_asset_config.h"
#include "client/widgets/image_effect.h"
#include "engine/reflect/register.h"
#include "engine/ui/group.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "sim/combat/ability_utils.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/condition_config.h"
#include "sim/tables/indicator_config.h"

namespace client {
using glm::vec2;
using sim::CombatState;

COMPONENT(UIAbilityControl, AimedStick, layerNode, layerBgImg, maxLayerBgImg, cdImg, cd2Img, layerImg, thumb1Img,
          thumb2Img, layerText, an1, an2, joystickDefaultRadius)

static void Run(const Ref<ImageEffect>& effect) {
    if (effect && !effect->IsEnabled()) effect->SetEnabled(true);
}
static void Enable(const Ref<engine::Image>& image, bool isOn) {
    if (image && image->IsEnabled() != isOn) image->SetEnabled(isOn);
}
static void Fill(const Ref<engine::Image>& image, float part) {
    if (image) image->fillAmount = part;
}

void UIAbilityControl::OnAwake() {
    Instance = this;
    AimedStick::OnAwake();
}
void UIAbilityControl::OnDestroy() {
    AimedStick::OnDestroy();
    if (Instance == this) Instance = nullptr;
}
void UIAbilityControl::OnEnable() {
    AimedStick::OnEnable();
    SetJoystickRadius(joystickDefaultRadius);
    using Event = sim::EventChangeAbilityJoystickRadius;
    lockstep::SimEventDispatcher::Subscribe<Event>(&joystickDefaultRadius, [this](Event& e) {
        if (e.Entity == CameraFollow::Self()) SetJoystickRadius(ToFloat(e.radius));
    });
}
void UIAbilityControl::OnDisable() {
    AimedStick::OnDisable();
    lockstep::SimEventDispatcher::UnsubscribeAll(&joystickDefaultRadius);
}

void UIAbilityControl::SetJoystickRadius(float radius) {
    joystick->movableRadius = radius;
    if (backTran) backTran->Rect->SizeDelta = vec2(radius * 2);
}

// --- The stick

void UIAbilityControl::FindAim(sim::Frame& frame, vec2 aim) {
    const lockstep::EntityHandle own = CameraFollow::Self();
    if (m_abilityId == 0 || !frame.Exists(own)) return;
    if (m_abilityData.IndicatorID <= 0) { // no aim is needed: the ability can always be cast
        m_canUse = true;
        m_axis = aim;
        return;
    }
    const sim::AimResult result =
        CheckAim(frame, own, m_abilityData.ConditionId, aim, m_indicatorData.GetCastRange(frame, own),
                 m_indicatorData.LocusCheckType == sim::LocusCheckType::Throw);
    m_canUse = result.CanUse;
    m_forward = result.Forward;
    m_coDir = ToScene(result.CoDir);
    m_axis = ToScene(result.Direction);
}

void UIAbilityControl::Use(vec2 axis, bool isTap) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    FindAim(*frame, isTap ? axis : Aimed(axis));
    if (m_canUse) Spell();
}
void UIAbilityControl::WriteHeld(int slot, bool isHeld) const { LocalInput::SetSkillIsDown(slot, isHeld); }

void UIAbilityControl::ShowThumbs(bool isShown) {
    for (const Ref<engine::Image>& thumb : {thumb1Img, thumb2Img})
        if (thumb && thumb->Owner().IsActive() != isShown) thumb->Owner().SetActive(isShown);
}
void UIAbilityControl::ShowCancel(bool isOn) {
    SetShown(downHideNode, !isOn);
    const bool isAiming = isOn && VorlanTools::GetFrameVerified() && CameraFollow::Self();
    const bool isByThumb = !joystick->IsHeldFromAfar();
    SetShown(cancelNode, isAiming && isByThumb);
    SetShown(backgroundImg, isAiming && isByThumb && !joystick->limitDrag);
}

float UIAbilityControl::Range() const {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    return frame && frame->Exists(Entity) ? ToFloat(sim::AbilityUtils::CurrRange(*frame, Entity)) : 0;
}
float UIAbilityControl::Reach() const { return m_abilityId == 0 || m_abilityData.Directional ? 0 : Range(); }
vec2 UIAbilityControl::Axis() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!IsDown || !frame || !IsAlive(*frame, true)) return vec2(0);
    if (glm::length(m_axis) >= DeadZone || m_abilityId == 0) return m_axis;
    if (m_abilityData.AuxiliarySpell || AimAssist::AutoAim()) return AimAssist::GetNearestInCamera(false, Range());
    return m_axis;
}

void UIAbilityControl::Spell() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(Entity)) return;
    const vec2 axis = Axis();
    if (IsTraining(*frame)) {
        LocalInput::SetInputType(Slot(*frame), sim::InputType::Ability);
        LocalInput::SetInputSingle(Slot(*frame), axis.x, axis.y);
    } else
        LocalCommand::SendSpellCommand(ToSim(axis));
}

void UIAbilityControl::OnFrame() {
    AimedStick::OnFrame();
    // While the character moves, the target of the same aim changes, so it is updated in every frame.
    const int own = IsDown ? CameraFollow::GetEntityInput(true) : -1;
    if (own >= 0) joystick->openUpdateDrag = glm::length(LocalInput::GetMoveAxis(own)) > 0;
}

// --- Display

void UIAbilityControl::TakeAbility(int id) {
    m_abilityId = id;
    m_abilityData = sim::AbilityConfig::GetAbilityDataById(id);
    const int indicator = m_abilityData.IndicatorID;
    m_indicatorData = indicator > 0 ? sim::IndicatorConfig::GetIndicatorDataById(indicator) : sim::IndicatorData();
    if (iconImg) iconImg->sprite = AbilityAssetConfig::GetData(id).sprite.Path;
    m_isDisabledIcon = false;
    joystick->limitDrag = m_indicatorData.RenderType == sim::RenderType::None;
    m_coDir = vec2(0);
    const bool hasLayers = m_abilityData.MaxLayer != 0;
    Enable(thumb1Img, hasLayers);
    Enable(thumb2Img, !hasLayers);
    Enable(cd2Img, !hasLayers);
}

void UIAbilityControl::UpdateCooldown(sim::Frame& frame, const sim::AbilityContainer& ability,
                                      lockstep::EntityHandle entity) {
    const int now = frame.Number();
    float cover = 1;
    m_cdLimit = m_layerLimit = false;
    const bool hasLayers = m_abilityData.MaxLayer != 0;
    SetShown(layerNode, hasLayers);
    if (hasLayers) {
        if (m_lastLayer != ability.CurLayer) {
            if (m_lastLayer < ability.CurLayer) Run(an2);
            m_lastLayer = ability.CurLayer;
        }
        const bool isFull = m_lastLayer == ability.MaxLayer;
        SetShown(layerBgImg, !isFull);
        SetShown(maxLayerBgImg, isFull);
        Fill(layerImg, isFull || ability.IsCloseModifyLayer
                           ? 1
                           : float(now - ability.LastModifyLayerTick) / float(std::max(1, ability.Cooldown)));
        if (m_curLayer != ability.CurLayer) {
            m_curLayer = ability.CurLayer;
            if (layerText) layerText->text = std::to_string(m_curLayer);
        }
        m_layerLimit = m_curLayer < 1;
        if (ability.InCoolDown) cover = ability.CurLayer < 1 ? 1 : 0;
    } else {
        m_lastLayer = -1;
        const int wait = std::max(1, sim::AbilityUtils::GetAbilityCd(frame, entity));
        if (ability.InCoolDown) cover = std::max(0.f, 1 - float(now - ability.StartCoolDownTick) / float(wait));
        m_cdLimit = cover > 0;
    }
    Fill(cdImg, cover);
    Fill(cd2Img, 1 - cover);
    if (std::abs(m_lastJd - cover) <= 0.001f) return;
    if (cover < 0.001f && cd2Img && cd2Img->IsEnabled()) Run(an1);
    m_lastJd = cover;
}

void UIAbilityControl::OnUpdateView(sim::Frame&) {
    sim::Frame* frame = OwnHero::FrameOfButtons();
    const lockstep::EntityHandle entity = CameraFollow::Followed();
    const auto* ability = frame ? frame->TryGet<sim::AbilityContainer>(entity) : nullptr;
    // From the verified frame: a wrongly predicted death would hide the stick while it is held.
    const auto* fsm = ability ? VorlanTools::GetFrameVerified()->TryGet<sim::CombatFsm>(entity) : nullptr;
    const bool isShown = fsm && ability->Id != 0 && fsm->State != CombatState::Death;
    if (joystick->Owner().IsActive() != isShown) joystick->Owner().SetActive(isShown);
    if (!isShown) return;
    if (ability->Id != m_abilityId) TakeAbility(ability->Id);
    UpdateCooldown(*frame, *ability, entity);
    const bool isLocked = m_cdLimit || m_layerLimit;
    if (const bool isUsable = !isLocked && CameraFollow::IsFollowSelf(); joystick->IsEnabled() != isUsable)
        joystick->SetEnabled(isUsable);
    if (isLocked != m_isDisabledIcon) {
        m_isDisabledIcon = isLocked;
        const AssetAbilityData& look = AbilityAssetConfig::GetData(m_abilityId);
        if (iconImg) iconImg->sprite = (isLocked ? look.disableSprite : look.sprite).Path;
    }
    const RoomData* data = RoomData::GetData(entity);
    const bool isBusy = data && IsFighting(data->State);
    SetAlpha(canvasGroup, isBusy ? canvasAlpha : 1);
}

} // namespace client
