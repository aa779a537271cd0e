#include "client/hud/ui_damageable_info.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/view_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/object_tools.h"
#include "client/framework/res_manager.h"
#include "client/hud/shoot_text.h"
#include "client/hud/ui_status_widgets.h"
#include "client/tables/avatar_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"
#include "engine/ui/interface_shader.h"
#include "engine/ui/text.h"
#include "sim/match/squad_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client {

COMPONENT(UIDamageableInfo, engine::Component, healthNode, healthFillImage, healthText, armorNode, armorFillImage,
          armorText, timeProgressItem)

static const engine::PropertyId TotalHPID = engine::Property("_TotalHP");
// Draws the marks of the health bar: one per 100 health, or one per 500 if the total is above 2000.
[[maybe_unused]] static const bool s_hasShader = engine::AddInterfaceShader("UI/HealthPoint", {TotalHPID}, R"(
uniform float _TotalHP;
vec4 Look(vec4 color, vec2 at) {
    float marks = _TotalHP / (_TotalHP > 2000.0 ? 500.0 : 100.0);
    float off = abs(fract(at.x * marks + 0.5) - 0.5) / max(fwidth(at.x * marks), 1e-5);
    bool isEnd = at.x * marks < 0.5 || at.x * marks > marks - 0.5;
    return isEnd ? color : vec4(color.rgb * mix(0.45, 1.0, clamp(off - 0.25, 0.0, 1.0)), color.a);
}
)");

// --- The pool

common::ObjectPool<UIDamageableInfo::Item>& UIDamageableInfo::InfoPool() {
    constexpr int MaxPooled = 50;
    static common::ObjectPool<Item> pool(MaxPooled, &CreateInfo, &DestroyInfo);
    return pool;
}
UIDamageableInfo::Item UIDamageableInfo::GetInfo() {
    Item info = InfoPool().Get();
    return info ? info : CreateInfo(); // the pooled one was destroyed with its scene
}
UIDamageableInfo::Item UIDamageableInfo::CreateInfo() {
    Object* made = ObjectTools::AddUIGameObject(Path, "UIGame/UIGameInfo50");
    return made ? made->Get<UIDamageableInfo>() : nullptr;
}
void UIDamageableInfo::DestroyInfo(Item info) {
    if (info) info->Owner().Destroy();
}
void UIDamageableInfo::RecycleInfo(Item& info) {
    const Item old = std::exchange(info, nullptr);
    if (!old) return;
    SetShown(old, false);
    old->m_view = nullptr;
    InfoPool().Recycle(old);
}

// --- The panel

EntityViewBase* UIDamageableInfo::View() const { return m_view.Get(); }
void UIDamageableInfo::OnAwake() { m_widgets.Collect(Owner()); }

void UIDamageableInfo::InitInfo(EntityViewBase& view, bool showHealth, bool showShootText) {
    SetShown(&Owner(), true);
    m_view = &view;
    _showHealth = showHealth;
    if (auto* numbers = Owner().GetBelow<ShootTextController>(engine::Which::All))
        numbers->SetEntityView(showShootText ? &view : nullptr);
    _healthVal = _healthTopVal = _armorVal = m_armorTopVal = -1; // forgets the values of the previous entity
}

void UIDamageableInfo::UpdateInfo(sim::Frame& frame, lockstep::EntityHandle entity) {
    if (!m_material)
        if (const auto* original = ResManager::Instance().LoadAssetSync<engine::Material>("Prefabs/Battle/HealthPoint"))
            healthFillImage->Material = m_material = std::make_shared<engine::Material>(*original);
    const auto* health = frame.TryGet<sim::Damageable>(entity);
    if (!health) return;
    constexpr int32_t Indestructible = 100'000; // what the content gives to things that nobody can destroy
    const bool showsHealth = _showHealth && health->MaxHealth < Indestructible;
    if (showsHealth) UpdateHealth(frame, entity);
    SetShown(healthNode, showsHealth);
    SetShown(armorNode, showsHealth && health->MaxArmor != 0);
    if (timeProgressItem) timeProgressItem->UpdateData(frame, entity);
    m_widgets.SetE(entity);
}

void UIDamageableInfo::UpdateHealth(sim::Frame& frame, lockstep::EntityHandle entity) {
    const sim::Damageable& health = frame.Get<sim::Damageable>(entity);
    auto part = [](int32_t value, int32_t maximum) { return float(value) / float(std::max(maximum, 1)); };
    if (health.MaxHealth != _healthTopVal && m_material) m_material->Values.Set(TotalHPID, float(health.MaxHealth));
    if (health.Health != _healthVal || health.MaxHealth != _healthTopVal) {
        _healthVal = health.Health;
        _healthTopVal = health.MaxHealth;
        healthText->text = std::to_string(_healthVal);
        healthFillImage->fillAmount = part(_healthVal, _healthTopVal);
    }
    if (health.Armor != _armorVal || health.MaxArmor != m_armorTopVal) {
        _armorVal = health.Armor;
        m_armorTopVal = health.MaxArmor;
        armorText->text = std::to_string(_armorVal);
        armorFillImage->fillAmount = part(_armorVal, m_armorTopVal);
    }
    const char* color = CameraFollow::IsFlag(sim::SquadUtils::Flag(frame, entity), false) ? "blue" : "red";
    if (color == m_colorName) return;
    m_colorName = color;
    SetSprite(*healthFillImage, AvatarAssetConfig::GetPlayerSprite(color));
}

void UIDamageableInfo::UpdatePos(glm::vec3 position, glm::vec3 offset, float correctLeft, float correctUp) {
    m_position = position;
    m_offset = offset;
    _correctLeft = correctLeft;
    _correctUp = correctUp;
    Place();
}
void UIDamageableInfo::Place() {
    if (const auto point = UIViewTools::WordToViewPoint(m_position + m_offset, _correctLeft, _correctUp))
        Owner().Rect->Position = *point;
}
void UIDamageableInfo::OnLateFrame() { Place(); }

} // namespace client
