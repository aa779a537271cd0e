#pragma once
#include <optional>
#include <string>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "common/lifetimes.h"
#include "common/record.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

namespace sim {
enum class CombatState : int32_t;
}
namespace client {

class AudioSourceInfo;

struct GMTestData { // a button for testers
    std::string gmText, gmCommandText;
    RECORD(GMTestData, 0, gmText, gmCommandText)
};

// The root of a battle's scene: starts the session, decides when loading is finished, sends the results, and shows and
// hides panels as the player lives, dies and wins.
class UICombatControl : public SimViewCallbacks {
  public:
    static inline engine::Ref<UICombatControl> Instance;
    // The local player's character is known, but loading isn't finished yet.
    static inline auto& NeedLoadFinish = common::PerBattle<bool>();
    static void Remove(); // called when the battle's scene ends

    // Stored fields.
    int32_t delayHideLoadTick = 15; // ticks in GameStatus::BanInteracting before the loading screen closes
    std::vector<GMTestData> otherGmList;
    float otherGmScale = 1;
    glm::vec2 gmRect{80, 30}; // size of a tester's button, on a screen of 1280 x 720

    int32_t StartTick = 0; // tick of the last resync
    bool isSelfEnd() const { return m_isSelfEnd; }
    bool IsLoadEnd() const { return m_isLoadEnd; }

    void OnAwake() override;
    void OnEnable() override;
    void OnStart() override;
    void OnLateFrame() override;
    void OnDestroy() override;
    void OnGameStart(SimGame& game) override;
    void OnGameResync(SimGame& game) override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    // ui_combat_control.cpp
    void OnUpdateResult(bool isEnd);
    void CheckRoom();
    void CheckLoadFinish();
    void CheckVoice();
    void CheckLoadingScreen();
    void ShowTests();
    // ui_combat_panels.cpp
    static void HidePanels(); // all panels that a battle may have shown
    void ShowStartSet();
    void ShowAliveSet();
    void ShowDeadView();
    void OnBegin();
    void OnAvatarKill(lockstep::EntityHandle victim);
    void OnGameEnd();
    void OnMatchEnd();
    void CheckEnd(sim::Frame& frame); // reverts the end of the battle if a resync has undone it

    bool m_isSelfEnd = false, m_isEnd = false, m_challengeChecked = false, m_isLoadEnd = false, m_isInit = false;
    bool m_isSendLogData = false;
    std::optional<sim::CombatState> m_state; // of the local player's character, as last seen; none: treated as dead
    int64_t m_initTime = 0;                  // when the scene was loaded, as TimeUtils::PassedTime()
    float m_checkRoomTime = 0, m_checkVoiceTime = 0;
    std::string m_lastTeamName;
    engine::Ref<AudioSourceInfo> m_bgmAudioSourceInfo;
};

} // namespace client
