#pragma once
#include <glm/vec3.hpp>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

// Tall grass, which hides characters from their enemies. It is transparent around the followed team.
namespace engine {
struct InstanceData;
}
namespace sim {
struct SmokeGrass;
}
namespace client {

struct Viewer { // member of the followed team, around whom grass is transparent
    glm::vec3 Place{0};
    float ViewRadius = 0;
};

struct Grassland {               // one tuft
    engine::InstanceData* Drawn; // owned by the MapScene
    glm::vec3 Place{0};
    bool IsShow = true; // opaque
    float CurrAlpha = 1, TargetAlpha = 1, StartAlpha = 1;
    float TempTime = 1.1f, TotalTime = 1; // s since the fade began; its length in s

    static bool CheckShowState(glm::vec3 place, const std::vector<Viewer>& list);
    void UpdateState(const std::vector<Viewer>& list);
    void Fade(float seconds);
};

// An area of tall grass. A temporary one is visible only while it exists in the simulation.
class GrasslandArea : public engine::Component {
  public:
    int32_t id = 0;
    bool isTemp = false, needChangeAlpha = true;
    std::vector<Grassland> Grasslands;

    static void UpdateGrasslands(const std::vector<lockstep::EntityHandle>& team); // called in each view update
    void SetTufts(std::vector<engine::InstanceData*> tufts);
    void OnEnable() override;
    void OnDisable() override;
    void OnLateFrame() override;

  private:
    glm::vec3 m_center{0};
    float m_radius = 0;
    bool m_isShown = true, m_isFading = false;
};

// Makes the grass around its object transparent for some time.
class EyeView : public engine::Component {
  public:
    static std::vector<engine::Ref<EyeView>> Views;
    float radius = 14, showTime = 10; // showTime in s
    void OnEnable() override;
    void OnDisable() override;
    void OnFrame() override;

  private:
    float m_showTime = 0;
};

// A thrown smoke cloud, which hides characters as tall grass does.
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
    engine::Ref<SmokeGrassView> view; // template for all clouds

    void OnAwake() override;
    void OnEnable() override;
    void OnUpdateView(sim::Frame& frame) override;
};

} // namespace client
