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

// Hosts the Lua scripts of login, lobby and the screens outside battles, and forwards all events to them.
//     LuaManager::Instance().DispatchLuaEvent("OnModeChange", modeId, true);
class LuaManager : public UGlobalSingleton<LuaManager> {
  public:
    engine::Script* LuaEnv() const { return m_luaEnv.get(); } // null: not started
    void InitLuaEnv();                                        // does nothing if it is started already
    void Reset(); // clears cached sources and functions, but keeps the event dispatcher
    void RestartLua(bool force, std::function<void(float)> progress = {});
    void ReloadMain();
    void LoadMain(); // rethrows script errors

    std::optional<std::string> CustomLoader(const std::string& module); // returns its source
    void SafeDoString(std::string_view code);                           // logs errors
    void UnloadModule(const std::string& module);
    void ReloadModule(const std::string& module);

    // The script function that receives every event. Its errors reach the code that raised the event.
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
    std::map<std::string, std::string> m_luaCache; // sources by module, for ReloadModule; never filled yet
    engine::ScriptValue m_init, m_update, m_quit, m_destroy, m_pause, m_dispatcher;
    bool m_isInitCompleted = false, m_isInitCalled = false;
};

} // namespace client
