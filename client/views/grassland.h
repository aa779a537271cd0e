#pragma once
#include <glm/vec3.hpp>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

// Tall grass, which hides whoever stands in it from his enemies. Around the followed team it is seen through.
namespace engine {
struct InstanceData;
}
namespace sim {
struct SmokeGrass;
}
namespace client {

struct Looker { // somebody of the followed team
    glm::vec3 Place{0};
    float ViewRadius = 0;
};

struct Grassland {               // one tuft
    engine::InstanceData* Drawn; // the map's
    glm::vec3 Place{0};
    bool IsShow = true; // whole, not seen through
    float CurrAlpha = 1, TargetAlpha = 1, StartAlpha = 1;
    float TempTime = 1.1f, TotalTime = 1; // seconds into the fade, and its length

    static bool CheckShowState(glm::vec3 place, const std::vector<Looker>& list);
    void UpdateState(const std::vector<Looker>& list);
    void Fade(float seconds);
};

// One area of it. A temporary one shows while the simulation says so.
class GrasslandArea : public engine::Component {
  public:
    int32_t id = 0;
    bool isTemp = false, needChangeAlpha = true;
    std::vector<Grassland> Grasslands;

    static void UpdateGrasslands(const std::vector<lockstep::EntityHandle>& team); // once a view update
    void SetTufts(std::vector<engine::InstanceData*> tufts);
    void OnEnable() override;
    void OnDisable() override;
    void OnLateFrame() override;

  private:
    glm::vec3 m_center{0};
    float m_radius = 0;
    bool m_isShown = true, m_isFading = false;
};

// Looks into the grass for a while, wherever it was put.
class EyeView : public engine::Component {
  public:
    static std::vector<engine::Ref<EyeView>> Views;
    float radius = 14, showTime = 10; // seconds
    void OnEnable() override;
    void OnDisable() override;
    void OnFrame() override;

  private:
    float m_showTime = 0;
};

// A cloud that somebody has thrown: works as grass does.
class SmokeGrassView : public engine::Component {
  public:
    void InitView(const sim::SmokeGrass& smoke);
    void Recycle();
    void OnFrame() override;

  private:
    int32_t m_grassId = 0, m_smokeId = 0;
};
class SmokeGrassControl : public SimViewCallbacks {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/Node/SmokeGrassControl.prefab";
    static void Show();
    static void Hide();
    engine::Ref<SmokeGrassView> view; // to be copied

    void OnAwake() override;
    void OnEnable() override;
    void OnUpdateView(sim::Frame& frame) override;
};

} // namespace client
