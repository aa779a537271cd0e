#include "client/widgets/tile_helper.h"

#include "engine/reflect/register.h"
#include "engine/ui/sprite.h"

namespace client {

using engine::Property, glm::vec4;

COMPONENT(TileHelper, engine::Component)

void TileHelper::OnEnable() {
    m_image = Owner().Get<engine::Image>();
    if (!m_image) return;
    if (!m_image->Material) { // a separate copy, since its values depend on the rectangle's size
        m_own.Copy(MaterialPath, *this);
        m_own.Show();
    }
    m_material = m_image->Material;
    m_imageSize = vec4(0);
    SetMaterial();
}
void TileHelper::OnDestroy() { m_own.Release(); }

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

} // namespace client
