#include "client/framework/res_manager.h"
#include "client/widgets/parallelogram.h"
#include "client/widgets/tile_helper.h"
#include "client/widgets/ui_alpha_blend.h"
#include "client/widgets/ui_health_point.h"
#include "client/widgets/ui_mask.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/material.h"
#include "engine/scene/maths.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"
#include "engine/ui/sprite.h"

namespace client {

using engine::Property, engine::PropertyId, glm::vec4;

COMPONENT(UIAlphaBlend, engine::Component, m_maskSprite, m_blendSprite, m_scaleAmount, SetScaleAmount)
COMPONENT(UIMask, engine::Mask, m_maskSprite, m_alphaClip)
COMPONENT(UIScan, engine::Mask, m_UseAdd, m_MaskTex, m_Offset)
COMPONENT(Parallelogram, engine::Image, m_SkewAmount)
COMPONENT(TileHelper, engine::Component)
COMPONENT(UIHealthPoint, engine::Component, m_SkewAmount, m_ScaleAmount, UpdateScaleAmountValue)

static const engine::Material* Original(const char* path, const engine::Component& owner) {
    return ResManager::Instance().LoadAssetSync<engine::Material>(path, &owner);
}
static engine::MaterialPtr CopyOf(const engine::Material* original) {
    return original ? std::make_shared<engine::Material>(*original) : nullptr;
}
static void Release(const engine::Component& owner) { ResManager::Instance().ReleaseAsset(&owner); }

// Writes what the material reads, and gives it to the image beside it.
struct Writer {
    const engine::MaterialPtr& Material;
    engine::Image* Image;
    template <class T>
    void Set(const char* name, const T& value) const {
        if (const PropertyId id = Property(name); Material->HasProperty(id)) Material->Values.Set(id, value);
    }
    void Show() const {
        if (!Image) return;
        Set("_UVRect", Image->ActiveSprite().Uv);
        Image->Material = Material;
    }
};

// --- Blending

void UIAlphaBlend::OnAwake() { m_template = Original(MaterialPath, *this); }
void UIAlphaBlend::OnEnable() {
    m_material = CopyOf(m_template);
    SyncScaleOffset();
}
void UIAlphaBlend::OnDestroy() { Release(*this); }

void UIAlphaBlend::SetScaleAmount(float amount) {
    m_scaleAmount = amount;
    SyncScaleOffset();
}
void UIAlphaBlend::SyncScaleOffset() {
    if (!m_material) return;
    auto* image = Owner().Get<engine::Image>();
    const bool isUpright = image && (image->fillMethod == engine::Fill::Up || image->fillMethod == engine::Fill::Down);
    const Writer writer{m_material, image};
    writer.Set("_MaskTex", PictureOf(m_maskSprite, engine::WhiteTexture()));
    writer.Set("_BlendTex", PictureOf(m_blendSprite, engine::BlackTexture()));
    writer.Set("_MaskTex_ST", isUpright ? vec4(1, m_scaleAmount, 0, 0) : vec4(m_scaleAmount, 1, 0, 0));
    writer.Show();
}

// --- Masks

void UIMask::OnAwake() { m_template = Original(MaterialPath, *this); }
void UIMask::OnEnable() {
    m_material = CopyOf(m_template);
    SyncAlphaClip();
}
void UIMask::OnDestroy() { Release(*this); }
void UIMask::SyncAlphaClip() {
    picture = m_maskSprite;
    threshold = m_alphaClip;
    if (!m_material) return;
    const Writer writer{m_material, Owner().Get<engine::Image>()};
    writer.Set("_MaskTex", PictureOf(m_maskSprite, engine::WhiteTexture()));
    writer.Set("_AlphaClip", m_alphaClip);
    writer.Show();
}

void UIScan::OnAwake() {
    m_template = Original(MaterialPath, *this);
    m_templateAdd = Original(MaterialAddPath, *this);
}
void UIScan::OnEnable() { SyncAlphaClip(); }
void UIScan::OnDestroy() {
    if (auto* image = Owner().Get<engine::Image>()) image->Material = nullptr;
    Release(*this);
}
void UIScan::SyncAlphaClip() {
    picture = m_MaskTex;
    PictureOffset = m_Offset;
    m_material = CopyOf(m_UseAdd && m_templateAdd ? m_templateAdd : m_template);
    if (!m_material) return;
    const Writer writer{m_material, Owner().Get<engine::Image>()};
    writer.Set("_MaskTex", PictureOf(m_MaskTex, engine::WhiteTexture()));
    writer.Set("_Offset", vec4(m_Offset, 0, 0));
    writer.Show();
    m_lastOffset = m_Offset;
}
void UIScan::OnFrame() { OnUpdate(engine::Time::Delta()); }
void UIScan::OnUpdate(float) {
    if (engine::IsSame(m_Offset, m_lastOffset)) return;
    m_lastOffset = PictureOffset = m_Offset;
    if (m_material) Writer{m_material, nullptr}.Set("_Offset", vec4(m_Offset, 0, 0));
}

// --- Shapes

void Parallelogram::Draw(engine::DrawState& state) {
    skew = m_SkewAmount;
    Image::Draw(state);
}

void TileHelper::OnEnable() {
    m_image = Owner().Get<engine::Image>();
    if (!m_image) return;
    // Each image has a copy: the numbers are those of its rectangle.
    if (!m_image->Material) m_image->Material = CopyOf(Original(MaterialPath, *this));
    m_material = m_image->Material;
    m_imageSize = vec4(0);
    SetMaterial();
}
void TileHelper::OnDestroy() { Release(*this); }
void TileHelper::SetMaterial() {
    if (!m_image || !m_material) return;
    const engine::Rect& rect = m_image->Area();
    const vec4 area(-rect.Pivot * rect.Size, rect.Size);
    if (area == m_imageSize) return;
    m_imageSize = area;
    const engine::Sprite& sprite = m_image->ActiveSprite();
    const glm::vec2 tile =
        sprite.Size - glm::vec2(sprite.Border.x + sprite.Border.z, sprite.Border.y + sprite.Border.w);
    const vec4& uv = sprite.Uv;
    engine::PropertyBlock& values = m_material->Values;
    values.Set(Property("_UVRange"), vec4(uv.x, uv.y, uv.z - uv.x, uv.w - uv.y));
    values.Set(Property("_NumTilesX"), tile.x > 0 ? rect.Size.x / tile.x : 1.f);
    values.Set(Property("_NumTilesY"), tile.y > 0 ? rect.Size.y / tile.y : 1.f);
}

// --- The health bar

void UIHealthPoint::OnEnable() {
    if (m_Parallelograms.empty())
        for (Parallelogram* each : Owner().AllBelow<Parallelogram>(engine::Which::All))
            m_Parallelograms.push_back(each);
    if (m_AlphaBlends.empty())
        for (UIAlphaBlend* each : Owner().AllBelow<UIAlphaBlend>(engine::Which::All)) m_AlphaBlends.push_back(each);
    UpdateScaleAmount(true);
}
void UIHealthPoint::OnDisable() {
    m_Parallelograms.clear();
    m_AlphaBlends.clear();
}
void UIHealthPoint::OnFrame() {
    UpdateScaleAmount(false);
    UpdateSkewAmount();
}
void UIHealthPoint::UpdateScaleAmountValue(float scaleAmount, bool force) {
    m_ScaleAmount = scaleAmount;
    UpdateScaleAmount(force);
}
void UIHealthPoint::UpdateScaleAmount(bool force) {
    if (!force && engine::IsSame(m_ScaleAmount, m_CurScaleAmount)) return;
    m_CurScaleAmount = m_ScaleAmount;
    for (const auto& each : m_AlphaBlends)
        if (each) each->SetScaleAmount(m_ScaleAmount);
}
void UIHealthPoint::UpdateSkewAmount() {
    if (engine::IsSame(m_SkewAmount, m_CurSkewAmount)) return;
    m_CurSkewAmount = m_SkewAmount;
    SetSkewAmount(m_SkewAmount);
}
void UIHealthPoint::SetSkewAmount(float skewAmount) {
    for (const auto& each : m_Parallelograms)
        if (each) each->SetSkewAmount(skewAmount);
}

} // namespace client
