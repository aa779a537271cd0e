#pragma once
#include <string>

#include "client/framework/singleton.h"
#include "common/lasting.h"

// For testers: version, frame rate and delays on the screen, with the switches of how the game draws. The settings of a
// server (openGuiData) ask for it.
namespace client {

class GUIInfo : public Framework::UGlobalSingleton<GUIInfo> {
  public:
    void InitInfo(); // takes over how things are now

    bool isShow = false; // the rows; the button that shows them is always there
    bool ShowCamera() const { return m_ShowCamera; }
    void SetShowCamera(bool shows); // the whole interface but this
    bool ShowOverdraw() const { return m_ShowOverdraw; }
    void SetShowOverdraw(bool shows);
    int Quality() const { return m_QualityLevel; } // 0 to 4; beyond the last comes the first, as with all of these
    void SetQuality(int level);
    void NextQuality(); // as its button does: automatic lies between the best and the plainest
    int Detail() const { return m_DetailLevel; }
    void SetDetail(int level);
    int MSAA() const { return m_MSAALevel; }
    void SetMSAA(int level);
    bool FovBlindSpot() const { return m_FovBlindSpot; }
    void SetFovBlindSpot(bool enable);

    static float Fps() { return m_Fps; }
    static float Lag() { return m_Lag; } // from an input to what it shows, in milliseconds
    static std::string FpsStr();
    static std::string PingStr();
    static std::string LagStr();

    void Measure(float seconds, float lag); // a frame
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
