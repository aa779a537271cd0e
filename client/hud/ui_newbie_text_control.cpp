#include "client/hud/ui_newbie_text_control.h"

#include "client/bridge/local_command.h"
#include "client/bridge/view_tools.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/input/desk_key.h"
#include "client/input/ui_move_control.h"
#include "client/net/battle_newbie_data.h"
#include "client/tables/newbie_asset_config.h"
#include "client/widgets/button_ex.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/scene/routines.h"
#include "engine/scene/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/group.h"
#include "engine/ui/rectangle.h"
#include "lockstep/session/runner.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client {

using engine::Keep, lockstep::SessionRunner, lockstep::UpdateTimeMode;

COMPONENT(UINewbieTextControl, engine::Component, title, text, bg, tipAni, tmp, highLightHand, highLight, continueTip,
          mask, delayTime, targetOverrideSorting, Close, OnMaskClick)

static void SetTimeMode(UpdateTimeMode mode) {
    if (SessionRunner* runner = SessionRunner::Default()) runner->SetUpdateTimeMode(mode);
}

// --- The text

void UINewbieTextControl::UpdateNewBieTxt(int32_t index, bool needPause) {
    m_showTime = 0;
    m_isPushed = false;
    m_moveAxis = UIMoveControl::TestMoveAxis();
    if (needPause) SetTimeMode(UpdateTimeMode::Paused);
    BattleNewbieData::DefaultTxtId = index;
    SetShown(&Owner(), index > 0);
    m_isContinueShown = false;
    SetShown(continueTip, false);
    if (index <= 0) return;
    const AssetNewbieData& target = NewbieAssetConfig::Instance().GetTargetData(index);
    title->SetTextKey(target.txt1Key);
    text->SetTextKey(target.txt2Key);
    engine::LayOut(*bg);
    if (tipAni && !tipAni->IsPlaying()) tipAni->Play();
}
void UINewbieTextControl::EnableMaskClick(bool isEnabled) {
    m_enableMaskClick = isEnabled;
    SetShown(continueTip, isEnabled);
}
void UINewbieTextControl::Close() {
    if (CanClose()) SetShown(&Owner(), false);
}
void UINewbieTextControl::OnMaskClick() {
    if (m_enableMaskClick) Close();
}

// --- Life cycle

void UINewbieTextControl::OnAwake() {
    Instance = this;
    m_canvas = Owner().Get<engine::Canvas>();
}
void UINewbieTextControl::OnEnable() {
    UpdateNewBieTxt(BattleNewbieData::DefaultTxtId, false);
    // The box covers the control whose key it names, so that key would have no effect.
    DeskKey::OnPress.Add([this] { mask->Click(); }, this);
}
void UINewbieTextControl::OnDisable() {
    DeskKey::OnPress.RemoveOwner(this);
    PutBack();
    SetTimeMode(UpdateTimeMode::EngineTime);
    LocalCommand::SendNewbieTipClick(BattleNewbieData::DefaultTxtId);
}
void UINewbieTextControl::OnDestroy() {
    if (Instance == this) Instance = nullptr;
}
void UINewbieTextControl::OnFrame() {
    if (m_canvas) m_canvas->overrideSorting = targetOverrideSorting;
    m_showTime += engine::Time::Delta();
    FollowPlace();
    // The box covers the controls, so a monster would attack players while they read.
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (frame && frame->CountOf<sim::Npc>() > 0) SetTimeMode(UpdateTimeMode::Paused);
    // Without mask clicks only a tap on the highlight closes the box.
    if (!CanClose() || !m_enableMaskClick) return;
    if (!m_isContinueShown) SetShown(continueTip, true);
    m_isContinueShown = true;
    // A push closes the box, too. It is handed on to the stick below, which the text may be about. Players who were
    // walking already only have to turn, once they have had the time to read.
    constexpr float ReadingTime = 3; // seconds
    const bool isTurned = UIMoveControl::IsPushed() && glm::dot(UIMoveControl::TestMoveAxis(), m_moveAxis) < 0.5f;
    if (m_isPushed || (isTurned && m_showTime > ReadingTime)) mask->Click();
}

// --- Highlights

void UINewbieTextControl::Begin(bool hasHighlight, bool hasHand, bool blocks) {
    PutBack();
    Owner().Rect->Position = glm::vec2(0);
    SetShown(highLight, hasHighlight);
    SetShown(highLightHand, hasHand);
    highLight->Owner().Get<engine::Group>()->blocksRaycasts = blocks;
}
void UINewbieTextControl::Lift(Object& target, Keep keep) {
    if (Owner().IsBelow(target)) return; // the box itself is part of the target
    m_target = &target;
    m_parent = target.Parent();
    m_index = target.SiblingIndex();
    target.SetParent(tmp.Get(), keep);
}
void UINewbieTextControl::FollowPlace() {
    // Units from the box to the lower edge of the screen, or to the upper one if it would cover the highlighted place.
    constexpr float Low = 150, High = 85;
    if (!m_place) return;
    const auto point = UIViewTools::WordToViewPoint(m_place());
    if (!point) return;
    Object& ring = highLight->Owner();
    const float inset = engine::SizeOf(ring).x / 2;
    engine::SetCanvasPosition(ring, UIViewTools::LimitV2(Owner(), *point, inset).Point);
    const float screen = engine::SizeOf(Owner()).y, height = engine::SizeOf(*bg).y;
    const bool isCovered = point->y - inset < Low + height - screen / 2;
    Raise(isCovered ? screen - height - Low - High : 0);
}
void UINewbieTextControl::Raise(float units) {
    bg->Rect->Position.y += units - m_raised;
    m_raised = units;
}
void UINewbieTextControl::PutBack() {
    m_place = {};
    Raise(0);
    mask->onClick.Handlers.RemoveOwner(this);
    highLight->onClick.Handlers.RemoveOwner(this);
    highLight->onPointerDownAction = {};
    if (m_target && m_parent) {
        m_target->SetParent(m_parent.Get(), Keep::World);
        m_target->SetSiblingIndex(m_index);
    }
    m_target = nullptr;
}

static glm::vec2 MiddleOf(const Object& target) {
    return engine::CanvasPosition(target) + (glm::vec2(0.5f) - target.Rect->Pivot) * engine::SizeOf(target);
}

void UINewbieTextControl::ShowAt(std::function<glm::vec3()> place, int32_t id) {
    if (!Instance) return;
    UINewbieTextControl& box = *Instance;
    box.Begin(true, false, false);
    box.EnableMaskClick(true);
    box.highLight->onClick.Handlers.Add(
        [&box] {
            box.Close();
            box.PutBack();
        },
        &box);
    box.m_place = std::move(place);
    box.UpdateNewBieTxt(id, false);
    box.FollowPlace(); // needs the text's height
}
void UINewbieTextControl::ShowAt(Object& target, int32_t id, std::function<void()> callback, bool highlight) {
    if (!Instance) return;
    UINewbieTextControl& box = *Instance;
    box.Begin(highlight, false, true);
    box.Lift(target, Keep::World);
    box.EnableMaskClick(true);
    box.highLight->onClick.Handlers.Add([&box] { box.mask->Click(); }, &box);
    if (highlight) engine::SetCanvasPosition(box.highLight->Owner(), MiddleOf(target));
    box.mask->onClick.Handlers.Add(
        [&box, callback = std::move(callback)] {
            if (!box.CanClose()) return;
            const std::function<void()> call = callback; // a copy, as PutBack removes this handler
            box.PutBack();
            if (call) call();
        },
        &box);
    box.UpdateNewBieTxt(id, false);
}
void UINewbieTextControl::ShowAt(engine::Button& target, int32_t id, bool maskClick) {
    if (!Instance) return;
    UINewbieTextControl& box = *Instance;
    box.Begin(true, true, true);
    const glm::vec2 place = MiddleOf(target.Owner());
    box.Lift(target.Owner(), Keep::World); // below the mask the button would look disabled
    box.EnableMaskClick(maskClick);
    engine::SetCanvasPosition(box.highLight->Owner(), place);
    box.highLight->onClick.Handlers.Add(
        [&box, button = Ref<engine::Button>(&target)] {
            if (!box.CanClose()) return;
            const Ref<engine::Button> pressed = button;
            box.Close();
            // Only after the button has been put back.
            if (pressed) engine::CallLater(*pressed, 0, [pressed] { pressed->Click(); });
        },
        &box);
    box.UpdateNewBieTxt(id, false);
}
void UINewbieTextControl::ShowAt(Object& target, int32_t id, std::function<void()> callback) {
    if (!Instance) return;
    UINewbieTextControl& box = *Instance;
    box.Begin(true, true, true);
    const glm::vec2 place = MiddleOf(target);
    box.Lift(target, Keep::Local);
    box.EnableMaskClick(false);
    engine::SetCanvasPosition(box.highLight->Owner(), place);
    box.highLight->onPointerDownAction = [&box, callback = std::move(callback)](engine::Pointer&) {
        if (!box.CanClose()) return;
        const std::function<void()> call = callback; // a copy, as PutBack removes this handler
        UINewbieTextControl& self = box;
        self.PutBack();
        if (call) call();
        self.Close();
    };
    box.UpdateNewBieTxt(id, true);
}

} // namespace client
