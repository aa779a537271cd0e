#pragma once
#include <string>

#include "client/framework/singleton.h"
#include "common/value.h"

namespace client {

// Login, lobby and the way back from battles. Every scene that comes or goes is a global event: "Lobby_Loaded_Event",
// "Lobby_Unloaded_Event".
class DuvSceneManager : public Framework::Singleton<DuvSceneManager> {
  public:
    DuvSceneManager();

    // Replaces all that is open, after this frame. The next scene's scripts read the options.
    void LoadScene(const std::string& sceneName, common::Value options = {});
    const std::string& CurrentSceneName() const;
    std::string PreviousSceneName; // empty: none yet
    common::Value Options;

  private:
    void OnLoaded(const std::string& name);
    void OnUnloaded(const std::string& name);
};

} // namespace client
