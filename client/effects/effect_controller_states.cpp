#include <cfloat>
#include <utility>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/room_data.h"
#include "client/bridge/sight.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/effect_controller.h"
#include "client/effects/effect_follow.h"
#include "client/effects/electric_link.h"
#include "client/tables/effect_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "common/lifetimes.h"
#include "engine/assets/assets.h"
#include "engine/render/pipeline.h"
#include "engine/render/renderer.h"
#include "engine/scene/maths.h"
#include "engine/scene/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/group.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/frame.h"
#include "sim/model/tactical_prop.h"

// Effects on the whole model: transparency, blinking, dissolving and glow. Each renderer has materials of its own; all
// share one property block.
namespace client {

using namespace engine;
using lockstep::EntityHandle;

static constexpr const char *GlowKeyword = "ENABLE_GLOW", *BlinkKeyword = "ENABLE_BLINK",
                            *DissolveKeyword = "ENABLE_DISLOVE", *OutlineKeyword = "ENABLE_OUTLINE",
                            *OcclusionKeyword = "ENABLE_OCCLUSION_RIM", *OcclusionPass = "ToonOcclusion";
static constexpr int OpaqueQueue = 2001, FoundQueue = 2005, TransparentQueue = 3001, EffectQueue = 3410;

static bool IsEffect(const Renderer& renderer) { return renderer.Owner().Tag == "Effect"; }

void EffectController::CheckRendersAndMaterials() {
    if (!IsDirty && !m_renderers.empty()) return;
    m_renderers.clear();
    for (Renderer* each : (PlayerModel ? *PlayerModel : Owner()).AllBelow<Renderer>(Which::All))
        m_renderers.push_back(each);
    if (m_Properties.IsEmpty() && !m_renderers.empty()) m_Properties = m_renderers[0]->GetPropertyBlock();
    for (const auto& each : m_renderers) each->SetPropertyBlock(m_Properties);
    IsDirty = m_renderers.empty();
}

template <class Fn>
void EffectController::EachMaterial(const Fn& call) {
    CheckRendersAndMaterials();
    for (const auto& each : m_renderers) {
        if (!each) continue;
        const size_t count = std::max<size_t>(1, each->materials.size());
        for (size_t i = 0; i < count; ++i) call(*each, each->OwnMaterial(i));
    }
}

// --- Transparency and visibility

void EffectController::SetTransparent(float alpha) {
    m_RealAlpha = alpha;
    const bool isWhole = alpha >= 1;
    EachMaterial([&](Renderer& renderer, Material& material) {
        if (!material.HasProperty(engine::BaseColor)) return;
        if (IsEffect(renderer)) {
            renderer.Owner().SetActive(alpha > 0.5f);
        } else {
            const auto* model = dynamic_cast<const ModelRenderer*>(&renderer);
            glm::vec4 color =
                material.Values.Vector(engine::BaseColor, model ? engine::ToVector(model->color) : glm::vec4(1));
            color.a = alpha;
            material.Values.Set(engine::BaseColor, color);
        }
        material.RenderQueue = IsEffect(renderer)    ? EffectQueue
                               : !isWhole            ? TransparentQueue
                               : m_showsThroughRoofs ? FoundQueue
                                                     : OpaqueQueue;
        isWhole ? material.EnableKeyword(OcclusionKeyword) : material.DisableKeyword(OcclusionKeyword);
        material.SetPassEnabled(OcclusionPass, isWhole);
    });
}

void EffectController::ShowThroughRoofs(bool isOn) {
    if (std::exchange(m_showsThroughRoofs, isOn) != isOn) SetTransparent(m_RealAlpha);
}

void EffectController::SetMountPointVisible(bool visible) {
    auto set = [visible](const Ref<Object>& point) {
        if (point && point->IsActive() != visible) point->SetActive(visible);
    };
    for (const auto& point : {m_TopMountPoint, m_MiddleMountPoint, m_BottomMountPoint}) set(point);
    for (const auto& point : m_VisibleMountPoints) set(point);
}
void EffectController::ShowPlayerModel(float alpha) {
    if (PlayerModel) PlayerModel->Scale = glm::vec3(1);
    if (m_playerCanvasGroup) m_playerCanvasGroup->alpha = alpha;
    SetTransparent(alpha);
    SetMountPointVisible(true);
}
void EffectController::HidePlayerModel() {
    if (PlayerModel) PlayerModel->Scale = glm::vec3(0);
    if (m_playerCanvasGroup) m_playerCanvasGroup->alpha = 0;
    SetTransparent(0);
    SetMountPointVisible(false);
}

// Sets the transparency by how the followed player's team sees the entity.
void EffectController::CheckStealth() {
    if (!m_entityView) return;
    const EntityHandle own = m_entityView->EntityHandle;
    InvisibleType seen = InvisibleType::None;
    if (const RoomData* data = RoomData::GetData(own)) {
        if (data->IsInTheDark()) return SetStealthAlpha(0, false);
        seen = data->InvisibleType;
    } else {
        sim::Frame* frame = VorlanTools::GetFrameVerified();
        const auto* prop = frame ? frame->TryGet<sim::TacticalProp>(own) : nullptr;
        if (!prop || !frame->Has<sim::AvatarInvisible>(own)) return;
        const bool isTeam =
            sim::SquadUtils::Flag(*frame, CameraFollow::Followed()) == sim::SquadUtils::Flag(*frame, prop->Initiator);
        seen = isTeam ? Sight::UpdateTeamInvisibleType(*frame, own, false)
                      : Sight::UpdateOtherInvisibleType(*frame, CameraFollow::TeamList, own, false);
    }
    switch (seen) {
    case InvisibleType::None:
        return SetStealthAlpha(1, true);
    case InvisibleType::TeamVisible:
    case InvisibleType::RangeVisible:
        return SetStealthAlpha(m_StealthAlpha, false);
    case InvisibleType::Absolutely:
        return SetStealthAlpha(0, false);
    }
}
void EffectController::SetStealthAlpha(float alpha, bool immediate) {
    if (IsSame(alpha, m_ExpectAlpha)) return;
    if (!immediate && m_SmoothTotalTime > 0) {
        m_SmoothLeftTime = m_SmoothTotalTime;
        m_ExpectAlpha = alpha;
        return;
    }
    alpha <= 0 ? HidePlayerModel() : ShowPlayerModel(alpha);
    m_ExpectAlpha = m_RealAlpha = alpha;
    m_SmoothLeftTime = 0;
}
void EffectController::UpdateAlpha() {
    if (m_SmoothLeftTime <= 0) return;
    m_SmoothLeftTime -= Time::Delta();
    float alpha = m_ExpectAlpha + (m_RealAlpha - m_ExpectAlpha) * Clamp01(m_SmoothLeftTime / m_SmoothTotalTime);
    if (m_SmoothLeftTime <= 0 || std::abs(alpha - m_ExpectAlpha) < 0.004f) { // the remaining difference isn't visible
        alpha = m_ExpectAlpha;
        m_SmoothLeftTime = 0;
    }
    if (alpha <= 0) return HidePlayerModel(); // with the effects on it
    m_RealAlpha <= 0 ? ShowPlayerModel(alpha) : SetTransparent(alpha);
    // Bright effects would otherwise be visible longer than the model.
    SetMountPointVisible(m_ExpectAlpha > 0 || alpha > 0.5f);
}

// --- Blinking

static constexpr float NoBlink = 0.01f;

void EffectController::OnEnterBlink(Color color, float intensity, float seconds, uint8_t priority) {
    if (BlinkPriority > priority) return;
    m_CurBlinkColor = color;
    m_CurBlinkIntensity = intensity;
    m_CurBlinkTotalTime = seconds;
    BlinkPriority = priority;
    ShowBlink();
}
void EffectController::ShowBlink() {
    const bool isOn = m_CurBlinkIntensity >= NoBlink;
    m_Properties.Set(engine::BlinkColor, m_CurBlinkColor);
    m_Properties.Set(engine::BlinkIntensity, m_CurBlinkIntensity);
    EachMaterial([&](Renderer& renderer, Material& material) {
        if (IsEffect(renderer)) return;
        isOn ? material.EnableKeyword(BlinkKeyword) : material.DisableKeyword(BlinkKeyword);
        renderer.SetPropertyBlock(m_Properties);
    });
}
void EffectController::CheckBlink() {
    if (m_CurBlinkIntensity < NoBlink) return;
    m_CurBlinkIntensity =
        std::max(0.f, SmoothDamp(m_CurBlinkIntensity, 0, m_CurBlinkIntensitySpeed, m_CurBlinkTotalTime, Time::Delta()));
    if (m_CurBlinkIntensity < 0.1f) BlinkPriority = 0;
    ShowBlink();
}
void EffectController::OnLeaveBlink() { // CheckBlink fades the rest out
    m_CurBlinkIntensity = NoBlink;
    m_CurBlinkTotalTime = 0.1f;
}

// --- Dissolving

// enable: 1 starts, -1 ends, 0 only changes the clip value.
void EffectController::SetDissolve(int enable, float clip) {
    EachMaterial([&](Renderer& renderer, Material& material) {
        if (enable) renderer.castShadows = enable < 0;
        if (!material.HasProperty(engine::DissolveClip)) return;
        if (enable > 0) {
            material.EnableKeyword(DissolveKeyword);
            material.DisableKeyword(OutlineKeyword);
            material.DisableKeyword(OcclusionKeyword);
        } else if (enable < 0) {
            material.DisableKeyword(DissolveKeyword);
            material.EnableKeyword(OutlineKeyword);
            material.EnableKeyword(OcclusionKeyword);
        }
        if (enable) material.SetPassEnabled(OcclusionPass, enable < 0);
        material.Values.Set(engine::DissolveClip, clip);
    });
}
void EffectController::OnEnterDissolve() {
    m_DissolveEndTime = Time::Now() + DissolveTime;
    SetDissolve(1, DissolveClipStart); // still complete in the first frame
}
void EffectController::CheckDissolve() {
    const double now = Time::Now();
    if (m_DissolveEndTime < 0) return;
    const float part = DissolveTime > 0 ? Clamp01(1 - float(m_DissolveEndTime - now) / DissolveTime) : 1;
    SetDissolve(0, glm::mix(DissolveClipStart, DissolveClipEnd, part * part * (3 - 2 * part)));
    if (now >= m_DissolveEndTime) m_DissolveEndTime = -1; // stays as it is until OnLeaveDissolve
}
void EffectController::OnLeaveDissolve() {
    SetDissolve(-1, DissolveClipEnd);
    m_DissolveEndTime = -1;
}

// --- Glow

void EffectController::SetGlow(bool enable, const Color* color) {
    static const engine::PropertyId enableGlow = engine::Property("_EnableGlow");
    const auto isZero = [](glm::vec4 value) { return glm::dot(value, value) < 1e-10f; };
    const glm::vec4 wanted = color ? engine::ToVector(*color) : glm::vec4(0);
    CheckRendersAndMaterials();
    for (const auto& each : m_renderers) {
        if (!each) continue;
        Material& material = each->OwnMaterial();
        if (!material.HasProperty(enableGlow) || !material.HasProperty(engine::GlowColor)) continue;
        if (!enable || each->Owner().Tag == "Weapon") {
            material.DisableKeyword(GlowKeyword);
            continue;
        }
        if (isZero(m_originGlowColor)) m_originGlowColor = material.Values.Vector(engine::GlowColor);
        material.Values.Set(engine::GlowColor, isZero(wanted) ? m_originGlowColor : wanted);
        material.EnableKeyword(GlowKeyword);
    }
}

// --- Special types in the effect table

void EffectController::EnterSpecialEffect(const EffectAssetData& record, EntityHandle entity, EntityHandle target,
                                          Object* effect) {
    switch (record.SpecialType) {
    case EffectSpecialType::NONE:
        return;
    case EffectSpecialType::STEALTH: // must not make a hidden character more visible
        if (m_ExpectAlpha > m_StealthAlpha) ShowPlayerModel(m_StealthAlpha);
        return;
    case EffectSpecialType::BLINK:
        return OnEnterBlink(BlinkColor, BlinkIntensity, BlinkTime, 3);
    case EffectSpecialType::DISSOLVE:
        return OnEnterDissolve();
    case EffectSpecialType::LINK:
        return OnEnterLink(record, target, effect);
    case EffectSpecialType::GLOW:
        return SetGlow(true);
    case EffectSpecialType::DEATH:
        return OnEnterDeath(entity, effect);
    case EffectSpecialType::UIFOLLOW:
        return OnEnterUIFollow(record, effect);
    }
}
void EffectController::LeaveSpecialEffect(const EffectAssetData& record, EntityHandle, EntityHandle, Object* effect) {
    switch (record.SpecialType) {
    case EffectSpecialType::STEALTH:
        return m_ExpectAlpha > 0 ? ShowPlayerModel(m_ExpectAlpha) : HidePlayerModel();
    case EffectSpecialType::DISSOLVE:
        return OnLeaveDissolve();
    case EffectSpecialType::LINK:
        return OnLeaveLink(effect);
    case EffectSpecialType::GLOW:
        return SetGlow(false);
    default: // the others end by themselves or with their object
        return;
    }
}

void EffectController::OnEnterLink(const EffectAssetData& record, EntityHandle target, Object* effect) {
    if (!effect) return;
    Object* self = GetMountPoint(record);
    EntityViewBase* view = EntityViewUpdaterPool::ViewOf(target);
    if (!view) return;
    const auto* other = view->Owner().GetBelow<EffectController>();
    Object* end = other ? other->GetMountPoint(record) : &view->Owner();
    if (!self || !end) return;
    auto& link = effect->GetOrAdd<ElectricLink>();
    link.m_Self = self;
    link.m_Target = end;
}
void EffectController::OnLeaveLink(Object* effect) {
    if (auto* link = effect ? effect->Get<ElectricLink>() : nullptr) link->m_Self = link->m_Target = nullptr;
}

// The skin's portrait, else a rendering of the model's head.
engine::TexturePtr EffectController::FaceOf(EntityHandle entity) const {
    struct Face {
        engine::TexturePtr Picture;
        int Version = 0; // MeshVersion of the models that it was rendered from
    };
    static auto& faces = common::PerGame<std::unordered_map<std::string, Face>>();
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (const auto* avatar = frame ? frame->TryGet<sim::Avatar>(entity) : nullptr) {
        const TextureAsset& icon = SkinAssetConfig::GetSkinData(SkinAssetConfig::SkinOf(*avatar)).deadIconReference;
        if (icon.IsSet())
            return {engine::TexturePtr(), const_cast<engine::Texture*>(&engine::Load<engine::Texture>(icon))};
    }
    const auto* body = (PlayerModel ? *PlayerModel : Owner()).GetBelow<CharacterModel>(Which::All);
    engine::Pipeline* pipeline = engine::Pipeline::Main;
    if (!body || !pipeline) return nullptr;
    Face& face = faces[body->model];
    if (face.Version != pipeline->MeshVersion())
        face = {pipeline->DrawModel(body->model, engine::Pipeline::Portrait::Head, 128, 128), pipeline->MeshVersion()};
    return face.Picture;
}

// Shows the dead character's face on the object that it leaves behind.
void EffectController::OnEnterDeath(EntityHandle entity, Object* effect) {
    static const engine::PropertyId baseMap = engine::Property("_BaseMap");
    if (!effect) return;
    for (Renderer* each : effect->AllBelow<Renderer>())
        if (each->Owner().Name == "player" && each->OwnMaterial().HasProperty(baseMap))
            if (const engine::TexturePtr face = FaceOf(entity)) each->OwnMaterial().Values.Set(baseMap, face);
}

void EffectController::OnEnterUIFollow(const EffectAssetData& record, Object* effect) {
    if (!effect) return;
    auto& follow = effect->GetOrAdd<EffectFollow>();
    follow.View = GetMountPoint(record);
    if (Object* layer = follow.Layer()) effect->SetParent(layer);
    follow.OnFrame();
}

} // namespace client
