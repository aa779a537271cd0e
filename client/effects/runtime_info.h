#pragma once
#include <array>
#include <memory>

#include "client/framework/singleton.h"
#include "client/framework/view.h"
#include "common/event.h"

// Measures the frame rate and adapts the rendering quality to it: by the level that the player chose, or automatically.
namespace engine {
struct Text;
}
namespace client {

struct DynamicOptimizeRange { // a quality level
    int Min, Max;             // average frame rates: below Min, quality is reduced; above Max, it may be raised
    int FPS;                  // target frame rate
    float LobbySC, GameSC;    // render scales of lobby and battle
    bool EnableOutline, EnableSketch, EnablePostProcessing;
};
enum class DynamicOptimizeType : uint8_t { TargetFPS, RenderScale };
ENUM_NAMES(DynamicOptimizeType, TargetFPS, RenderScale)

class RuntimeInfoView;

class RuntimeInfo : public UGlobalSingleton<RuntimeInfo> {
  public:
    static constexpr int OptimizeLevelMax = 4, FullDetailFrom = 2; // levels below FullDetailFrom use simpler shaders
    // In frames: how long the average must be below Min, or above Max, before a change, and the pause after a change.
    static constexpr int DynamicReduceThreshold = 10, DynamicIncreaseThreshold = 20, DynamicIgnoreThreshold = 1000;
    static constexpr std::array<DynamicOptimizeRange, OptimizeLevelMax + 1> DynamicOptimizeRanges{
        {{29, 30, 30, 0.6f, 0.5f, false, false, false},
         {30, 44, 45, 0.65f, 0.6f, false, true, false},
         {55, 59, 60, 0.7f, 0.7f, true, true, true},
         {55, 59, 60, 0.85f, 0.75f, true, true, true},
         {55, 59, 60, 1.0f, 0.8f, true, true, true}}};

    static void Start(); // runs until the game ends
    static void SetIsInGame(bool isInGame);
    static bool ShowsFrameRate();
    static void SetShowsFrameRate(bool isShown);

    int OptimizeLevel = 4, OptimizeType = 1; // OptimizeType: a step within the level, 0 render scale, 1 frame rate
    int OptimizeLevelLast = 4, OptimizeTypeLast = 1;
    bool IsShowFPS = true;
    common::Event<float> OnAverageChanged, OnRenderScaleChanged;

    float FPS() const { return m_Fps; }
    float Average() const { return m_Average; }
    bool IsInGame() const { return _isInGame; }
    void Measure(float seconds);        // adds a frame's duration
    void Optimize();                    // changes the quality by one step
    void DynamicRenderScale(int level); // applies a level; below 0: the last one again
    void DynamicTargetFPS(int level);
    void OnTestToggleChanged(bool isShown);

    void Init() override;
    void OnFrame() override;

  private:
    int CalcDynamicOptimizeLevel(); // 1: raise the quality, -1: reduce it
    void DynamicOptimize();
    void CheckCameras();

    int m_DynamicReduceCount = DynamicReduceThreshold, m_DynamicIncreaseCount = DynamicIncreaseThreshold,
        m_DynamicIgnoreCount = DynamicIgnoreThreshold;
    std::array<float, 10> m_FPSCache{};
    size_t m_FPSCacheIndex = 0;
    int m_FrameCount = 0;
    float m_targetFraction = 1; // target frame rate as a fraction of 60 fps
    float m_FrameTime = 0.00001f, m_Fps = 0, m_Average = 0;
    bool _isInGame = false;
    std::shared_ptr<RuntimeInfoView> m_RuntimeInfoView;
};

// Shows frame rate and render scale at the edge of the screen.
class RuntimeInfoView : public UICsView {
  public:
    std::string AssetPath() const override { return "Prefabs/UI/RuntimeInfo"; }
    client::Priority Priority() const override { return client::Priority::RUNTIMEINFO; }
    client::ViewStyle ViewStyle() const override { return client::ViewStyle::NORMAL; }
    void OnEnter(engine::Object& uiObj) override;
    void OnUpdate() override;
    void OnExit() override;
    void SetVisible(bool isVisible);

  private:
    struct Figures {
        engine::Ref<engine::Object> Node;
        engine::Ref<engine::Text> FPS, SC, Fov;
    };
    std::array<Figures, 2> m_figures; // battle, lobby
};

} // namespace client
