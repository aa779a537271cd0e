#pragma once
#include "client/framework/singleton.h"
#include "engine/render/camera.h"

namespace client {

enum class CameraRenderType : uint8_t { None = 0, Main = 1, UI = 2, All = 255 };

// The switches of how the game draws. Settings, the governor of quality and the developer's page write them.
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
    bool EnableFov() const; // dark where the followed player can't see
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
