/*
 * Loads scenes by name and turns the engine's scene signals into global game events. LoadScene
 * stores the options and asks the engine to load; the engine's Loaded and Unloaded signals then
 * reach OnLoaded and OnUnloaded, which pass them on, remember the scene that was left and switch
 * the cameras between battle and the rest. Scene names decide the case, by parts such as "Load"
 * and "Game".
 */
#include "client/framework/duv_scene_manager.h"

#include <algorithm>
#include <cctype>

#include "client/framework/game_event.h"
#include "client/framework/screen_host.h"
#include "common/format.h"
#include "engine/scene/scene.h"
#include "engine/script/bind.h"
#include "engine/script/script.h"

namespace client {

DuvSceneManager::DuvSceneManager() {
    // Both handlers capture this, so they are registered with it as owner; the destructor removes
    // them by that owner.
    engine::Scene::Loaded.Add([this](const std::string& name) { OnLoaded(name); }, this);
    engine::Scene::Unloaded.Add([this](const std::string& name) { OnUnloaded(name); }, this);
}
DuvSceneManager::~DuvSceneManager() {
    engine::Scene::Loaded.RemoveOwner(this);
    engine::Scene::Unloaded.RemoveOwner(this);
}

const std::string& DuvSceneManager::CurrentSceneName() const { return engine::Scene::ActiveName(); }
bool DuvSceneManager::InGameScene() { return engine::Scene::ActiveName().find("Game") != std::string::npos; }
bool DuvSceneManager::IsStartUpScene() { return engine::Scene::ActiveName() == StartUpSceneName; }

// The lobby page that the options of the client's code or of scripts request, in lower case; empty: none.
static std::string ViewOf(const common::Value& options) {
    const common::Value::Object* object = options.AsObject();
    if (!object) return "";
    std::string view;
    // The type must match before the cast, since the data pointer alone doesn't tell what it
    // points to.
    if (object->Type == common::Value::TypeOf<LobbyOptions>())
        view = static_cast<const LobbyOptions*>(object->Data.get())->view;
    if (object->Type == common::Value::TypeOf<engine::ScriptValue>())
        view = common::Format("{0}", (*static_cast<const engine::ScriptValue*>(object->Data.get()))["view"].ToValue());
    std::ranges::transform(view, view.begin(), [](unsigned char letter) { return char(std::tolower(letter)); });
    return view;
}

void DuvSceneManager::LoadScene(const std::string& sceneName, common::Value options) {
    Options = std::move(options);
    // Reads Options because options has been moved from. Storing comes first, so handlers of
    // BattleLeft already find the new options.
    if (sceneName == "Lobby" && ViewOf(Options) == "result") BattleLeft.Raise();
    engine::Scene::Load(sceneName);
}

void DuvSceneManager::OnUnloaded(const std::string& name) {
    PreviousSceneName = name;
    GameEvent::DispatchEvent(name + "_Unloaded_Event", {name});
}

void DuvSceneManager::OnLoaded(const std::string& name) {
    GameEvent::DispatchEvent(name + "_Loaded_Event");
    // Tested before "Game", so a name with both parts counts as a loading scene and leaves the
    // cameras and combat screens as they are.
    if (name.find("Load") != name.npos) return;
    if (name.find("Game") != name.npos) {
        Screens().CamerasToGame();
        return;
    }
    Screens().CamerasToOther();
    Screens().DestroyCombat();
}

static void LoadScene(DuvSceneManager& scenes, const std::string& name, common::Value options) {
    scenes.LoadScene(name, std::move(options));
}
SCRIPT_TYPE(DuvSceneManager)
    .Properties(SCRIPT_MEMBERS(DuvSceneManager, Options, CurrentSceneName, PreviousSceneName))
    .Function("LoadScene", &LoadScene);

} // namespace client
