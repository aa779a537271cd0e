#pragma once
#include "engine/render/texture.h"
#include "engine/scene/component.h"

namespace engine {
struct Camera;
struct RawImage;
} // namespace engine
namespace client {

// Shows a camera's image in the UI while its object is enabled.
class RenderTextureInst : public engine::Component {
  public:
    int32_t m_Width = 512, m_Height = 512;
    engine::Ref<engine::Camera> m_RenderCamera;
    engine::Ref<engine::RawImage> m_RawImage; // none: the one beside it

    const engine::TexturePtr& Texture() const { return m_Texture; }
    void SetRenderCamera(engine::Camera* camera);
    void ReleaseRenderTexture() { m_Texture = nullptr; }

    void OnAwake() override;
    void OnEnable() override { SetRenderTexture(); }
    void OnDisable() override { Clear(); }
    void OnPause(bool isPaused) override;
    void OnQuit() override { Clear(); }
    void OnDestroy() override;

  private:
    void SetRenderTexture();
    void Clear();
    engine::TexturePtr m_Texture;
};

} // namespace client
