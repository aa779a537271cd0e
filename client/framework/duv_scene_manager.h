#pragma once
#include <string>

#include "client/framework/singleton.h"
#include "common/event.h"
#include "common/lifetimes.h"
#include "common/record.h"
#include "common/value.h"

namespace client {

// The page that the lobby opens after a battle, and its hero.
struct LobbyOptions {
    std::string view;
    int32_t heroId = 0;
    int32_t skinId = 0;
    RECORD(LobbyOptions, 0, view, heroId, skinId)
};

// Loads the scenes of login, lobby and battle. Each scene that is loaded or unloaded raises a global event:
// "Lobby_Loaded_Event", "Lobby_Unloaded_Event".
class DuvSceneManager : public Framework::Singleton<DuvSceneManager> {
  public:
    DuvSceneManager();
    ~DuvSceneManager() override;

    // Replaces all open scenes after the current frame. The next scene's scripts read the options.
    void LoadScene(const std::string& sceneName, common::Value options = {});
    const std::string& CurrentSceneName() const;
    static bool InGameScene();    // whether a battle's scene is active
    static bool IsStartUpScene(); // whether the scene that the game started with is active
    static inline auto& StartUpSceneName = common::PerGame<std::string>("Load");
    static inline common::Event<> BattleLeft; // raised when the lobby opens with the result page
    std::string PreviousSceneName;            // empty: none yet
    common::Value Options;

  private:
    void OnLoaded(const std::string& name);
    void OnUnloaded(const std::string& name);
};

} // namespace client
