#pragma once
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/effects/audio_source_info.h"
#include "client/views/info_widgets.h"
#include "sim/model/prop.h"

// What lies about on the map: piles of props, and boxes.
namespace engine {
class Animation;
struct Renderer;
} // namespace engine
namespace client {

class ParticleController;

// Can show on the ground how far picking something up has come.
class ISetFactor : public engine::Component {
  public:
    void SetFactor(float factor, engine::Object* parent); // 0 to 1; -1: nobody picks

  protected:
    engine::Ref<engine::Object> CountDownGo;
};

struct PropNodeTempData { // what a pile looks like
    int32_t nodeId = 0, propId = 0, val = -2, skinId = 0, level = 0;
    bool isBottleVolume = false;
    int32_t tempId() const { return skinId * 100 + level; }
};

// A pile shows its first thing. What the followed player has at least as good already is small and without a light.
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
    static PropNodeView* GetView(int32_t nodeId); // null: none shows it

    bool onlyShowInCameraPropModel = true;
    engine::Ref<PropNodeView> viewItem; // to be copied

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnUpdateView(sim::Frame& frame) override;
};

// How a box looks in each of its states.
class PropBoxEffect : public engine::Component {
  public:
    engine::Ref<engine::Animation> Animation;
    std::string CreatClipName, IdleClipName, OpenClipName, ActiveClipName;
    engine::Ref<ParticleController> CreateEffect, OpenEffect, ActiveOnceEffect, ActiveEffect;
    engine::Ref<AudioSourceInfo> CreateAudio, OpenAudio, ActiveAudio;
    engine::Ref<engine::Object> tipArrowNode;

    void PlayCreateAction(float time); // seconds since it came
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
    float LengthOf(const std::string& clip) const; // below 0: there is none
    void Hold(const std::string& clip, float time);
    void Run(const std::string& clip, float time);
    int32_t m_instId = 0;
};

// On a box's model: a part whose material can be filled. The boxes of a battle keep it hidden: their sign tells more.
class PropBoxProgress : public engine::Component {
  public:
    engine::Ref<engine::Renderer> Render;
    void SetRatio(float ratio); // 0 to 1; nothing where the material has no such thing
};

class PropBoxView : public ISetFactor {
  public:
    int32_t SkinId = 0, instId = 0, propNodeId = 0;
    glm::vec3 offset{0}; // of the sign over it

    void InitView(const sim::PropBox& box);
    void UpdateView(sim::Frame& frame);
    void OnEnable() override;
    void OnDisable() override;

  private:
    engine::Ref<engine::Object> m_model;
    engine::Ref<PropBoxEffect> m_boxEffect;
    engine::Ref<PropBoxProgress> m_progress;
    UIPropBoxInfo::Item m_uiInfo;
    int32_t m_state = -2, m_count = -1; // none seen yet
};

class PropBoxControl : public SimViewCallbacks {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/Node/PropBoxControl.prefab";
    static inline engine::Ref<PropBoxControl> Instance;
    static void Show();
    static void Hide();
    static PropBoxView* GetView(int32_t instId);
    static PropBoxView* GetViewByPropNodeId(int32_t nodeId);

    bool onlyShowInCameraPropModel = true;
    engine::Ref<PropBoxView> viewItem;

    void OnAwake() override { Instance = this; }
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnLateFrame() override;

  private:
    void Refresh(sim::Frame& frame);
    float m_tempTime = 1; // seconds since the last refresh
};

} // namespace client
