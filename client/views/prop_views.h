#pragma once
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/effects/audio_source_info.h"
#include "client/views/info_widgets.h"
#include "sim/model/prop.h"

// Views of the props on the ground and of loot boxes.
namespace engine {
class Animation;
struct Renderer;
} // namespace engine
namespace client {

class ParticleController;

// Shows the progress of a pick-up on the ground.
class ISetFactor : public engine::Component {
  public:
    void SetFactor(float factor, engine::Object* parent); // 0 to 1; -1: hides it

  protected:
    engine::Ref<engine::Object> CountDownGo;
};

struct PropNodeTempData { // the first prop of a node, which selects its model
    int32_t nodeId = 0, propId = 0, val = -2, skinId = 0, level = 0;
    bool isBottleVolume = false;
    int32_t tempId() const { return skinId * 100 + level; }
};

// View of a prop node. It shows the node's first prop, smaller and without a light if the followed player already has
// an equal or better one.
class PropNodeView : public ISetFactor {
  public:
    int32_t nodeId = -1, propId = -1, val = -1, skinId = 0, level = 0;
    float pbScale = 0.6f;

    static PropNodeTempData GetTemp(lockstep::FrameList<sim::PropInst> props);
    void InitView(sim::Frame& frame, const sim::PropNode& node);
    void OnEnable() override;
    void OnDisable() override;
    void OnFrame() override;

  private:
    void RemoveModels();
    enum class Held : uint8_t { Unknown, AsGood, Better } m_held = Held::Unknown;
    int32_t m_showModelType = -1;
    engine::Ref<engine::Object> m_model, m_light;
};

class PropNodeControl : public SimViewCallbacks {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/Node/PropNodeControl.prefab";
    static inline engine::Ref<PropNodeControl> Instance;
    static void Show();
    static void Hide();
    static PropNodeView* GetView(int32_t nodeId); // null: it isn't visible

    bool onlyShowInCameraPropModel = true; // hides nodes off the screen or in the fog of war
    engine::Ref<PropNodeView> viewItem;    // template for all views

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnUpdateView(sim::Frame& frame) override;
};

// Animations, effects and sounds of a loot box for each of its states.
class PropBoxEffect : public engine::Component {
  public:
    engine::Ref<engine::Animation> Animation;
    std::string CreatClipName, IdleClipName, OpenClipName, ActiveClipName;
    engine::Ref<ParticleController> CreateEffect, OpenEffect, ActiveOnceEffect, ActiveEffect;
    engine::Ref<AudioSourceInfo> CreateAudio, OpenAudio, ActiveAudio;
    engine::Ref<engine::Object> tipArrowNode;

    void PlayCreateAction(float time); // s since the box was created
    void PlayCloseAction();
    void PlayOpenAction();
    void PlayActiveOnceAction();
    void PlayActiveAction(bool alreadyActive);
    void PlayEmptyAction(int32_t count);
    void SetInstId(int32_t instId) { m_instId = instId; }
    void OnStart() override;
    void OnDisable() override;
    void OnFrame() override;

  private:
    float LengthOf(const std::string& clip) const; // s; below 0: there is no such clip
    void Hold(const std::string& clip, float time);
    void Run(const std::string& clip, float time);
    int32_t m_instId = 0;
};

// Part of a loot box's model whose material shows the progress of opening. Views in a battle hide it, since they have a
// UIPropBoxInfo.
class PropBoxProgress : public engine::Component {
  public:
    engine::Ref<engine::Renderer> Render;
    void SetRatio(float ratio); // 0 to 1; ignored if the material has no such property
};

class PropBoxView : public ISetFactor {
  public:
    int32_t SkinId = 0, instId = 0, propNodeId = 0;
    glm::vec3 offset{0}; // of the progress ring above the box

    void InitView(const sim::PropBox& box);
    void UpdateView(sim::Frame& frame);
    void OnEnable() override;
    void OnDisable() override;

  private:
    engine::Ref<engine::Object> m_model;
    engine::Ref<PropBoxEffect> m_boxEffect;
    engine::Ref<PropBoxProgress> m_progress;
    UIPropBoxInfo::Item m_uiInfo;
    int32_t m_state = -2, m_count = -1; // last seen state and number of props; initially unknown
};

class PropBoxControl : public SimViewCallbacks {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/Node/PropBoxControl.prefab";
    static inline engine::Ref<PropBoxControl> Instance;
    static void Show();
    static void Hide();
    static PropBoxView* GetView(int32_t instId);
    static PropBoxView* GetViewByPropNodeId(int32_t nodeId);

    bool onlyShowInCameraPropModel = true; // hides boxes off the screen or in the fog of war
    engine::Ref<PropBoxView> viewItem;

    void OnAwake() override { Instance = this; }
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnGameResync(SimGame& game) override;
    void OnLateFrame() override;

  private:
    void Refresh(sim::Frame& frame);
    float m_tempTime = 1; // seconds since the last refresh
};

} // namespace client
