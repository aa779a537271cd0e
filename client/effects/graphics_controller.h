#pragma once
#include "client/framework/singleton.h"
#include "engine/render/camera.h"

namespace client {

enum class CameraRenderType : uint8_t { None = 0, Main = 1, UI = 2, All = 255 };

// Rendering options, set by the settings screen, the automatic quality control and the developer page.
class GraphicsController : public Singleton<GraphicsController> {
  public:
    engine::Camera* MainCamera();
    engine::Camera* UICamera();
    CameraRenderType RenderType() const { return m_renderType; }
    void SetRenderType(CameraRenderType type); // which cameras draw
    float RenderScale() const { return m_renderScale; }
    void SetRenderScale(float scale);
    int MsaaSampleCount() const;
    void SetMsaaSampleCount(int count);
    int Detail() const { return m_detail; }
    void SetDetail(int detail);
    bool EnableFov() const; // the fog of war
    void SetEnableFov(bool enable);
    bool EnableShadows() const;
    void SetEnableShadows(bool enable);

    bool AutoOptimize = false;
    int OptimizeLevel = 2; // 0 to 4
    bool EnableToon = true, EnableOutline = true, EnableSketch = true, EnablePostProcessing = true,
         EnableToonShadowMap = true;

  private:
    CameraRenderType m_renderType = CameraRenderType::All;
    int m_detail = 1;
    float m_renderScale = 1;
};

} // namespace client
