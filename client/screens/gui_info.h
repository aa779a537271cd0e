#pragma once
#include <string>

#include "client/framework/singleton.h"
#include "common/lifetimes.h"

// A debug overlay for testers: version, frame rate, latencies and rendering switches. openGuiData in a server's
// settings enables it.
namespace client {

class GUIInfo : public Framework::UGlobalSingleton<GUIInfo> {
  public:
    void InitInfo(); // reads the current settings

    bool isShow = false; // whether the rows are shown; their button always is
    bool ShowCamera() const { return m_ShowCamera; }
    void SetShowCamera(bool shows); // false hides the user interface except for this overlay
    bool ShowOverdraw() const { return m_ShowOverdraw; }
    void SetShowOverdraw(bool shows);
    int Quality() const { return m_QualityLevel; } // 0 to 4; like all levels here it wraps around
    void SetQuality(int level);
    void NextQuality(); // for the button: automatic comes between the best and the lowest level
    int Detail() const { return m_DetailLevel; }
    void SetDetail(int level);
    int MSAA() const { return m_MSAALevel; }
    void SetMSAA(int level);
    bool FovBlindSpot() const { return m_FovBlindSpot; }
    void SetFovBlindSpot(bool enable);

    static float Fps() { return m_Fps; }
    static float Lag() { return m_Lag; } // from an input until it is visible, in ms
    static std::string FpsStr();
    static std::string PingStr();
    static std::string LagStr();

    void Measure(float seconds, float lag); // called once a frame
    void OnFrame() override;

  private:
    void Draw();
    void DrawBase(float y);
    void DrawSettings(float y);
    void DrawPasses(float y);

    bool m_ShowCamera = true, m_ShowOverdraw = false, m_FovBlindSpot = true;
    int m_QualityLevel = 2, m_DetailLevel = 0, m_MSAALevel = 0;
    static inline auto& m_FrameCount = common::PerGame<int>();
    static inline auto& m_LagCount = common::PerGame<int>();
    static inline auto& m_FrameTime = common::PerGame<float>();
    static inline auto& m_Fps = common::PerGame<float>();
    static inline auto& m_LagTime = common::PerGame<float>();
    static inline auto& m_Lag = common::PerGame<float>();
};

} // namespace client
