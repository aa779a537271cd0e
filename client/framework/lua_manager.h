#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "client/framework/singleton.h"
#include "common/value.h"
#include "engine/script/script.h"

namespace client {

// Hosts the scripts of login, lobby and the screens outside battle, and carries all events to them.
//     LuaManager::Instance().DispatchLuaEvent("OnModeChange", modeId, true);
class LuaManager : public UGlobalSingleton<LuaManager> {
  public:
    engine::Script* LuaEnv() const { return m_luaEnv.get(); } // null: none yet
    void InitLuaEnv();                                        // once
    void Reset();                                             // forgets sources and functions, not the dispatcher
    void RestartLua(bool force, std::function<void(float)> progress = {});
    void ReloadMain();
    void LoadMain(); // throws what the scripts throw

    std::optional<std::string> CustomLoader(const std::string& module); // its source
    void SafeDoString(std::string_view code);                           // logs its error
    void UnloadModule(const std::string& module);
    void ReloadModule(const std::string& module);

    // The one function of the scripts that gets every event. An error in it reaches whoever raised the event.
    void SetDispatchLuaEventFunc(engine::ScriptValue function) { m_dispatcher = std::move(function); }
    std::vector<engine::ScriptValue> DispatchLuaEvent(const std::vector<common::Value>& nameAndArguments);
    template <class... Args>
    std::vector<engine::ScriptValue> DispatchLuaEvent(std::string_view name, const Args&... args) {
        return DispatchLuaEvent(std::vector<common::Value>{name, common::Value(args)...});
    }

    void Dispose();

    void Init() override;
    void OnFrame() override;
    void OnPause(bool isPaused) override;
    void OnQuit() override;
    void OnDisable() override;
    void OnDestroy() override;

  private:
    std::unique_ptr<engine::Script> m_luaEnv;
    std::map<std::string, std::string> m_luaCache; // sources by module, for ReloadModule
    engine::ScriptValue m_init, m_update, m_quit, m_destroy, m_pause, m_dispatcher;
    bool m_isInitCompleted = false, m_isInitCalled = false;
};

} // namespace client
