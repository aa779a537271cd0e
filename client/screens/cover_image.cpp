#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"

namespace client {

// A picture that fills its rectangle and keeps its aspect ratio; the excess is cropped on both sides.
struct CoverImage : engine::RawImage {
    std::string file; // "Prefabs/UI/Welcome.png"

    void OnAwake() override {
        m_loaded = engine::StartLoad<engine::Texture>(file);
        m_loaded.Wait();
        const engine::Texture* picture = m_loaded.Get<engine::Texture>();
        // No deleter: m_loaded keeps the texture alive.
        Texture = engine::TexturePtr(const_cast<engine::Texture*>(picture), [](engine::Texture*) {});
    }
    void OnDestroy() override {
        Texture = nullptr;
        m_loaded.Release();
    }
    void Draw(engine::DrawState& state) override {
        if (!Texture || Area().Size.x <= 0 || Area().Size.y <= 0) return;
        float wide = Area().Size.x / Area().Size.y * float(Texture->Height()) / float(Texture->Width());
        glm::vec2 part = wide > 1 ? glm::vec2(1, 1 / wide) : glm::vec2(wide, 1); // the visible part of the picture
        uv = {(1 - part.x) / 2, (1 - part.y) / 2, (1 + part.x) / 2, (1 + part.y) / 2};
        RawImage::Draw(state);
    }

  private:
    engine::AssetHandle m_loaded;
};
COMPONENT(CoverImage, engine::RawImage, file)

} // namespace client
