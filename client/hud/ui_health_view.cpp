#include "client/hud/ui_health_view.h"

#include <algorithm>
#include <cmath>

#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/animation_extend.h"
#include "client/framework/engine_object_extend.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "client/widgets/ui_health_point.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"
#include "engine/ui/painter.h"
#include "engine/ui/rectangle.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/avatar_config.h"

namespace client {

using namespace engine;
using sim::CombatState;

COMPONENT(HealthMarks, Graphic, step, skew, color, notch, notchColor)
COMPONENT(UIHealthShowHarmView, Component, harmBarLength, showHarmBarMaxLength, showHarmBarMinLength, showHarmBarAn,
          showHarmBarImg)
COMPONENT(UIHealthView, Component, amountRadio, lowHealthEffectValue, healthBar, replyHealthBar, baseArmorBar, harmBar,
          lowHealthEffectNode, showHarmView)
COMPONENT(UIFallHealthView, Component, healthMaxWidth, amountRadio, healthBar)

constexpr float PointsHealth = 1600; // total health for which UIHealthPoint's scale is 1

static void Ease(float& value, float target, float rate) {
    value += (target - value) * std::clamp(Time::Delta() * rate, 0.f, 1.f);
}
static sim::Frame* FrameOf(lockstep::EntityHandle entity) { // null: the entity is gone
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    return frame && frame->Exists(entity) ? frame : nullptr;
}

// The number of marks depends on the UIHealthPoint of the bar. They are drawn here, as a material for each bar would
// cost a draw call for each bar.
void HealthMarks::Draw(DrawState& state) {
    const auto* points = Owner().GetAbove<UIHealthPoint>();
    const float total = points ? points->m_ScaleAmount * PointsHealth : 0;
    const vec2 size = Area().Size;
    const Sprite& white = Sprites::Get("White");
    state.Paint.Lean = skew * size.y;
    const auto mark = [&](float share, float width, Color paint) {
        Frame2 at = Area().World;
        at.Center = at.At({(share - 0.5f) * size.x, 0});
        state.Paint.Draw(white, at, {width, size.y}, paint, state.Alpha, state.Mask);
    };
    const float between = std::max(step, total / 100); // a template may have any step, also 0
    for (float health = between; health < total - 1; health += between) mark(health / total, 1.5f, color);
    // Marks the end of the health, as the regenerating health behind it has the same colour.
    if (const auto* bar = Owner().GetAbove<UIHealthView>())
        if (const float share = bar->healthBar->fillAmount; share > 0 && share < bar->replyHealthBar->fillAmount)
            mark(share, notch, notchColor);
    state.Paint.Lean = 0;
}

// --- Loss by a single hit

void UIHealthShowHarmView::ShowHarmBar(float targetValue, float value, float total) {
    if (total <= 0) return;
    SetShown(&Owner(), true);
    Owner().Rect->Position.x = harmBarLength * targetValue / total;
    const float width = std::clamp(harmBarLength * value / total, showHarmBarMinLength, showHarmBarMaxLength);
    engine::SetWidth(*showHarmBarImg, width);
    m_isShown = true;
    const std::string& clip = showHarmBarAn->clip.Path;
    AnimationExtend::GotoAndPlay(*showHarmBarAn, clip.substr(clip.find_last_of("/|") + 1), 0,
                                 [this] { HideHarmBar(); });
}
void UIHealthShowHarmView::HideHarmBar() {
    if (!std::exchange(m_isShown, false)) return;
    SetShown(&Owner(), false);
    if (m_callback) m_callback();
}

// --- The bar

UIHealthPoint* UIHealthView::Points() {
    if (!m_points) m_points = Owner().Get<UIHealthPoint>();
    return m_points.Get();
}

void UIHealthView::InitEntity(lockstep::EntityHandle entity, bool force) {
    if (!force && m_entity == entity) return;
    m_entity = entity;
    UpdateTargetValue();
    m_current = m_target;
    m_harmTarget = m_harm = m_target.Sum();
    HideAllHarmBar();
    Draw();
}
void UIHealthView::ChangeHealthImg(const Sprite* sprite) {
    if (!sprite || healthBar->sprite != sprite->Name) {
        SetSprite(*healthBar, sprite);
        SetSprite(*replyHealthBar, sprite);
    }
    if (UIHealthPoint* points = Points()) points->UpdateScaleAmountValue(m_total / PointsHealth, true);
}

bool UIHealthView::UpdateTargetValue() {
    sim::Frame* frame = FrameOf(m_entity);
    if (!frame) return false;
    const auto* health = frame->TryGet<sim::Damageable>(m_entity);
    if (!health) return true;
    m_target = {float(health->Health), float(health->ReplyHealth), float(health->Armor)};
    m_max = {float(health->MaxHealth), float(health->MaxReplyHealth), float(health->MaxArmor)};
    const float plain = m_max.Health + m_max.Reply;
    const float held = m_target.Sum(), total = frame->Has<sim::Npc>(m_entity) ? held : plain + m_max.Armor;
    m_total = held <= plain ? plain : total;
    return true;
}

void UIHealthView::OnFrame() {
    if (!UpdateTargetValue()) return;
    Follow();
    Draw();
}
void UIHealthView::Follow() {
    const float sum = m_target.Sum();
    if (m_harm < sum) {
        Ease(m_current.Health, m_target.Health, amountRadio);
        Ease(m_current.Reply, m_target.Reply, amountRadio);
        Ease(m_current.Armor, m_target.Armor, amountRadio);
        m_harmTarget = sum;
        m_harm = m_current.Sum();
    } else if (m_harm > sum) {
        const bool isNew = sum < m_harmTarget;
        const float before = m_current.Sum();
        m_current = m_target;
        m_harmTarget = sum;
        Ease(m_harm, sum, amountRadio);
        if (isNew) ShowHarmBar(before);
    }
}
void UIHealthView::Draw() {
    if (UIHealthPoint* points = Points()) points->UpdateScaleAmountValue(m_total / PointsHealth, false);
    const float total = std::max(m_total, 1.f);
    healthBar->fillAmount = m_current.Health / total;
    replyHealthBar->fillAmount = (m_current.Health + m_current.Reply) / total;
    baseArmorBar->fillAmount = m_current.Sum() / total;
    harmBar->fillAmount = m_harm / total;
    if (!lowHealthEffectNode) return;
    const RoomData* data = RoomData::GetData(m_entity);
    const bool isUp = data && data->State != CombatState::Fall && data->State != CombatState::Death &&
                      data->State != CombatState::Ghost;
    SetShown(lowHealthEffectNode, isUp && (m_current.Health + m_current.Reply) / total < lowHealthEffectValue);
}

void UIHealthView::ShowHarmBar(float before) {
    const float lost = before - m_harmTarget;
    if (lost == 0 || !showHarmView) return;
    Ref<UIHealthShowHarmView> piece;
    if (!_hideHarmViews.empty()) {
        piece = _hideHarmViews.front();
        _hideHarmViews.erase(_hideHarmViews.begin());
    } else {
        piece = Instantiate(showHarmView->Owner(), showHarmView->Owner().Parent()).Get<UIHealthShowHarmView>();
        piece->InitAc([this, piece] {
            std::erase(_showHarmViews, piece);
            _hideHarmViews.push_back(piece);
        });
    }
    _showHarmViews.push_back(piece);
    piece->ShowHarmBar(m_harmTarget, std::abs(lost), m_total);
}
void UIHealthView::HideAllHarmBar() {
    if (showHarmView) SetShown(&showHarmView->Owner(), false);
    for (size_t i = _showHarmViews.size(); i-- > 0;)
        if (_showHarmViews[i]) _showHarmViews[i]->HideHarmBar();
}

// --- Knocked down

void UIFallHealthView::InitEntity(lockstep::EntityHandle entity, bool force) {
    if (!force && m_entity == entity) return;
    m_entity = entity;
    UpdateTargetValue();
    m_current = m_target;
}
bool UIFallHealthView::UpdateTargetValue() {
    sim::Frame* frame = FrameOf(m_entity);
    if (!frame) return false;
    if (const auto* avatar = frame->TryGet<sim::Avatar>(m_entity)) {
        m_total = float(sim::AvatarConfig::GetAvatarData(avatar->AvatarId).FallHealth);
        m_target = float(avatar->FallHealth);
    }
    return true;
}
void UIFallHealthView::OnFrame() {
    if (!UpdateTargetValue()) return;
    Ease(m_current, m_target, amountRadio);
    engine::SetWidth(*healthBar, std::max(m_current, 0.f) / std::max(m_total, 1.f) * healthMaxWidth);
}

} // namespace client
