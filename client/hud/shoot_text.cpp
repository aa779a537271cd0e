#include "client/hud/shoot_text.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <glm/geometric.hpp>
#include <optional>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/room_data.h"
#include "client/bridge/view_tools.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/object_tools.h"
#include "client/widgets/marks.h"
#include "common/pools/object_pool.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/random.h"
#include "engine/scene/scene.h"
#include "engine/ui/group.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"

namespace client {

using engine::Color, glm::vec2, glm::vec3, sim::RecoverType;

COMPONENT(ShootText, engine::Component, m_Extra)
COMPONENT(ShootTextController, SimViewCallbacks, m_ShootInterval, m_LifeTime, m_ExtraLifeTime, m_Offset, m_CureOffset,
          m_ExtraOffset, m_PositionRandom, m_ExtraPositionRandom, m_InitialVelocity, m_VelocityRandom, m_PosCurve,
          m_ScaleCurve, m_AlphaCurve, m_ExtraPosCurve, m_ExtraScaleCurve, m_ExtraAlphaCurve, m_CacheDamageInterval,
          m_DelayTime)

// --- A number

void ShootText::OnAwake() {
    m_Text = Owner().GetBelow<engine::Text>(engine::Which::All);
    m_CanvasGroup = Owner().Get<engine::Group>();
}
void ShootText::SetInfo(const ShootTextInfo& info) {
    m_Text->text = info.Content;
    m_Text->color = info.Color;
    SetShown(m_Extra, info.IsExtra);
}
void ShootText::SetAlpha(float alpha) {
    if (m_CanvasGroup) m_CanvasGroup->alpha = alpha;
}

// --- Pools shared by all controllers

static constexpr int MaxParkedTexts = 64;

static Object& Caches() { // parent of the pooled numbers
    static Ref<Object> root;
    if (!root) {
        root = &engine::NewObject("ShootTextCaches");
        root->SetActive(false);
        engine::KeepOverLoads(*root);
    }
    return *root;
}
static Ref<ShootText> MakeNumber() {
    Object* made = ObjectTools::AddGameObject(ShootTextController::Path, &Caches());
    return made ? made->Get<ShootText>() : nullptr;
}
static common::ObjectPool<Ref<ShootText>>& Numbers() {
    static common::ObjectPool<Ref<ShootText>> pool(MaxParkedTexts, &MakeNumber, [](Ref<ShootText> number) {
        if (number) number->Owner().Destroy();
    });
    return pool;
}
static common::ObjectPool<std::unique_ptr<ShootTextInfo>>& Infos() {
    static common::ObjectPool<std::unique_ptr<ShootTextInfo>> pool(MaxParkedTexts,
                                                                   [] { return std::make_unique<ShootTextInfo>(); });
    return pool;
}
static void Return(std::unique_ptr<ShootTextInfo> info) {
    if (const Ref<ShootText> number = std::exchange(info->ShootText, nullptr)) {
        number->Owner().SetParent(&Caches());
        Numbers().Recycle(number);
    }
    info->Transform = nullptr;
    info->ShootTime = info->LifeTime = 0;
    Infos().Recycle(std::move(info));
}

static const char* ColorOf(RecoverType type, bool isDecrease, bool isExtra) { // null: the change shows no number
    if (type == RecoverType::Armor || type == RecoverType::BaseArmor) return "#00BAFF";
    if (!isDecrease) return type == RecoverType::Health || type == RecoverType::ReplyHealth ? "#00FF18" : nullptr;
    if (type == RecoverType::Health) return isExtra ? "#FFC000" : "#FFFFFF";
    return type == RecoverType::FallHealth ? "#FFFFFF" : nullptr;
}

// --- The watched entity

EntityViewBase* ShootTextController::EntityView() const { return m_EntityView.Get(); }
void ShootTextController::SetEntityView(EntityViewBase* view) {
    HideAllText();
    m_EntityView = view;
}
void ShootTextController::HideAllText() {
    for (auto* infos : {&m_WaitShootTextInfos, &m_HandleShootTextInfos})
        while (!infos->empty()) {
            Info info = std::move(infos->front());
            infos->pop_front();
            Return(std::move(info));
        }
    m_DictDamage.clear();
}

void ShootTextController::OnAwake() {
    lockstep::SimEventDispatcher::Subscribe<sim::EventAvatarPropertyChange>(
        this, [this](sim::EventAvatarPropertyChange& e) { OnAvatarPropertyChange(e); });
}
void ShootTextController::OnDestroy() { lockstep::SimEventDispatcher::UnsubscribeAll(this); }
void ShootTextController::OnEnable() {
    SimViewCallbacks::OnEnable();
    HideAllText();
}
void ShootTextController::OnDisable() {
    SetEntityView(nullptr);
    SimViewCallbacks::OnDisable();
}

// --- Creating numbers from health and armour changes

// Numbers must not reveal where a hidden character is.
static bool IsUnseen(lockstep::EntityHandle entity) {
    const RoomData* data = RoomData::GetData(entity);
    return data && ((data->IsDisguise && CameraFollow::IsFollow(entity)) || data->State == sim::CombatState::Death ||
                    data->IsHidden());
}

void ShootTextController::OnAvatarPropertyChange(const sim::EventAvatarPropertyChange& e) {
    if (!m_EntityView || e.Target != m_EntityView->EntityHandle || e.Val == 0) return;
    if (!CameraFollow::IsFollow(e.Target) && !CameraFollow::IsFollow(e.Source)) return;
    if (e.HarmSource == sim::HarmSource::Base || e.RecoverSource == sim::RecoverSource::Base) return;
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || (frame->Has<sim::Avatar>(e.Target) && IsUnseen(e.Target))) return;
    const bool isExtra = bool(e.IsExtra);
    const auto sum = std::ranges::find_if(
        m_DictDamage, [&](const Sum& each) { return each.Source == e.Source && each.IsExtra == isExtra; });
    if (sum == m_DictDamage.end()) return m_DictDamage.push_back({e.Source, isExtra, e.Val, e.Type});
    sum->Val += e.Val;
    sum->Type = e.Type;
}

void ShootTextController::CheckCreateAllShootTextInfos() {
    const double now = engine::Time::Now();
    if (m_CacheDamageInterval > 0 && now < m_CreateAllShootInfoTime) return;
    m_CreateAllShootInfoTime = now + m_CacheDamageInterval;
    for (const Sum& sum : m_DictDamage) {
        const bool isDecrease = sum.Val < 0;
        const char* name = ColorOf(sum.Type, isDecrease, sum.IsExtra);
        if (!name || !m_EntityView) continue;
        const Color color = Color::Parse(name);
        CreateShootText(GenerateBattleNum(sum.Val, color), &Owner(), &color, m_EntityView->Owner().WorldPosition(),
                        !isDecrease, sum.IsExtra);
    }
    m_DictDamage.clear();
}

std::string ShootTextController::GenerateBattleNum(int32_t value, Color color) {
    char ink[24];
    std::snprintf(ink, sizeof ink, " color=#%02X%02X%02X>", color.R, color.G, color.B);
    std::string text;
    for (const char digit : std::to_string(std::abs(int64_t(value)))) {
        text += "<sprite=";
        text += digit;
        text += ink;
    }
    return text;
}

void ShootTextController::CreateShootText(std::string content, Object* targetTransform, const Color* color,
                                          vec3 worldPos, bool isIncr, bool isExtra) {
    Info info = Infos().Get();
    info->Content = std::move(content);
    info->Transform = targetTransform;
    info->Color = color ? *color : Color{255, 255, 255};
    info->Delay = m_DelayTime;
    info->Dir = engine::Random::InCircle();
    info->type = ShootTextType::Damage;
    info->WorldPos = worldPos;
    info->IsExtra = isExtra;
    const vec2 offset = isExtra ? m_ExtraOffset : isIncr ? m_Offset + m_CureOffset : m_Offset;
    info->Offset = (isExtra ? m_ExtraPositionRandom : m_PositionRandom) * info->Dir + offset;
    m_WaitShootTextInfos.push_back(std::move(info));
}

// --- Animation

void ShootTextController::OnLateFrame() {
    UpdateShootText();
    CreateShootText();
    CheckCreateAllShootTextInfos();
}

void ShootTextController::CreateShootText() {
    const double now = engine::Time::Now();
    do {
        if (m_NextShootTime > 0 && now < m_NextShootTime) return;
        m_NextShootTime = now + m_ShootInterval;
        if (m_WaitShootTextInfos.empty()) return;
        Info info = std::move(m_WaitShootTextInfos.front());
        m_WaitShootTextInfos.pop_front();
        Show(std::move(info));
    } while (m_ShootInterval <= 0);
}

void ShootTextController::Show(Info info) {
    const Ref<ShootText> number = Numbers().Get();
    if (!number || !info->Transform) return Return(std::move(info));
    Object& object = number->Owner();
    object.SetActive(true);
    object.SetParent(info->Transform.Get());
    object.Rect->Position = info->Offset;
    object.Rotation = glm::quat(1, 0, 0, 0);
    object.Scale = vec3(0);
    number->SetInfo(*info);
    number->SetAlpha(1);
    info->ShootText = number;
    info->ShootTime = engine::Time::Now();
    info->LifeTime = info->IsExtra ? m_ExtraLifeTime : m_LifeTime;
    m_HandleShootTextInfos.push_back(std::move(info));
}

void ShootTextController::UpdateShootText() {
    const double now = engine::Time::Now();
    while (!m_HandleShootTextInfos.empty()) {
        const ShootTextInfo& oldest = *m_HandleShootTextInfos.front();
        if (oldest.ShootTime + oldest.LifeTime > now) break;
        Info info = std::move(m_HandleShootTextInfos.front());
        m_HandleShootTextInfos.pop_front();
        Return(std::move(info));
    }
    for (const Info& info : m_HandleShootTextInfos) Place(*info, now);
}

void ShootTextController::Place(const ShootTextInfo& info, double now) const {
    if (!info.ShootText || !info.Transform) return;
    constexpr float Nowhere = 1e-10f;
    const float t = float(now - info.ShootTime) / info.LifeTime;
    vec2 at = info.Offset;
    if (glm::dot(info.WorldPos, info.WorldPos) >= Nowhere)
        at += UIViewTools::GetViewPoint(*info.Transform, info.WorldPos);
    at.y +=
        (info.IsExtra ? m_ExtraPosCurve : m_PosCurve).At(t) * (m_InitialVelocity.y + info.Dir.y * m_VelocityRandom.y);
    Object& object = info.ShootText->Owner();
    object.Rect->Position = at;
    object.Scale = vec3((info.IsExtra ? m_ExtraScaleCurve : m_ScaleCurve).At(t));
    info.ShootText->SetAlpha((info.IsExtra ? m_ExtraAlphaCurve : m_AlphaCurve).At(t));
}

} // namespace client
