#pragma once
#include <optional>
#include <string>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "common/lasting.h"
#include "common/record.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

namespace sim {
enum class CombatState : int32_t;
}
namespace client {

class AudioSourceInfo;

struct GMTestData { // a tester's button
    std::string gmText, gmCommandText;
    RECORD(GMTestData, 0, gmText, gmCommandText)
};

// The root of a battle, one in its scene: starts the session, decides when loading is over, sends the results, and
// shows and hides the display's panels as the player lives, dies and wins.
class UICombatControl : public SimViewCallbacks {
  public:
    static inline engine::Ref<UICombatControl> Instance;
    static inline auto& NeedLoadFinish = common::PerBattle<bool>(); // the own character has just become known
    static void Remove();                                           // the battle's scene is over

    // Stored.
    int32_t delayHideLoadTick = 15; // after the ban phase has begun
    std::vector<GMTestData> otherGmList;
    float otherGmScale = 1;
    glm::vec2 gmRect{80, 30}; // of a tester's button, on a screen of 1280 x 720

    int32_t StartTick = 0; // of the last resync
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
    static void HidePanels(); // all that a battle may have shown
    void ShowStartSet();
    void ShowAliveSet();
    void ShowDeadView();
    void OnBegin();
    void OnAvatarKill(lockstep::EntityHandle victim);
    void OnGameEnd();
    void OnMatchEnd();
    void CheckEnd(sim::Frame& frame); // which a wrong state may have told of

    bool m_isSelfEnd = false, m_isEnd = false, m_challengeChecked = false, m_isLoadEnd = false, m_isInit = false;
    bool m_isSendLogData = false;
    std::optional<sim::CombatState> m_state; // the own character's, as last seen; none: he counts as fallen
    int64_t m_initTime = 0;                  // as PassedTime
    float m_checkRoomTime = 0, m_checkVoiceTime = 0;
    std::string m_lastTeamName;
    engine::Ref<AudioSourceInfo> m_bgmAudioSourceInfo;
};

} // namespace client
