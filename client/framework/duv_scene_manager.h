#pragma once
#include <string>

#include "client/framework/singleton.h"
#include "common/event.h"
#include "common/lasting.h"
#include "common/record.h"
#include "common/value.h"

namespace client {

// What the lobby opens with after a battle.
struct LobbyOptions {
    std::string view;
    int32_t heroId = 0;
    int32_t skinId = 0;
    RECORD(LobbyOptions, 0, view, heroId, skinId)
};

// Login, lobby and the way back from battles. Every scene that comes or goes is a global event: "Lobby_Loaded_Event",
// "Lobby_Unloaded_Event".
class DuvSceneManager : public Framework::Singleton<DuvSceneManager> {
  public:
    DuvSceneManager();
    ~DuvSceneManager() override;

    // Replaces all that is open, after this frame. The next scene's scripts read the options.
    void LoadScene(const std::string& sceneName, common::Value options = {});
    const std::string& CurrentSceneName() const;
    static bool InGameScene();    // a battle's
    static bool IsStartUpScene(); // the one that the game began with
    static inline auto& StartUpSceneName = common::PerGame<std::string>("Load");
    static inline common::Event<> BattleLeft; // for the result page
    std::string PreviousSceneName;            // empty: none yet
    common::Value Options;

  private:
    void OnLoaded(const std::string& name);
    void OnUnloaded(const std::string& name);
};

} // namespace client
