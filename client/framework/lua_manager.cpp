#include "client/framework/lua_manager.h"

#include <algorithm>

#include "client/framework/game_event.h"
#include "client/framework/res_manager.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/script/bind.h"

namespace client {

COMPONENT(LuaManager, engine::Component)

using engine::ScriptValue;

static void LogError(const std::exception& error) {
    auto* script = dynamic_cast<const engine::ScriptError*>(&error);
    common::SimLog::Error("Zendra exception : {0}\n {1}", script ? script->Message : error.what(),
                          script ? script->Stack : "");
}

void LuaManager::Init() {
    GameEvent::ToScripts = [this](std::string_view name, const GameEvent::Args& args) {
        DispatchLuaEvent(std::vector<common::Value>{name, args});
    };
}

// --- The environment and its modules

void LuaManager::InitLuaEnv() {
    if (m_luaEnv) return;
    m_luaEnv = std::make_unique<engine::Script>();
    m_luaEnv->AddLoader([this](const std::string& module) { return CustomLoader(module); });
    m_luaCache.clear();
    m_isInitCompleted = false;
}

void LuaManager::Reset() {
    m_luaCache.clear();
    m_init = m_update = m_quit = m_destroy = m_pause = {};
}

void LuaManager::RestartLua(bool force, std::function<void(float)>) {
    if (!force && m_luaEnv) return;
    Reset();
    InitLuaEnv();
    ReloadMain();
}

void LuaManager::ReloadMain() {
    if (m_luaEnv) UnloadModule("Main");
    LoadMain();
}

void LuaManager::LoadMain() {
    if (!m_luaEnv) return;
    try {
        m_luaEnv->Run("require 'Main'");
        ScriptValue awake = m_luaEnv->Global("Awake");
        m_init = m_luaEnv->Global("Init");
        m_update = m_luaEnv->Global("Update");
        m_quit = m_luaEnv->Global("Quit");
        m_destroy = m_luaEnv->Global("Destroy");
        m_pause = m_luaEnv->Global("Pause");
        if (awake) awake();
        m_isInitCompleted = true;
    } catch (const std::exception& error) {
        LogError(error);
        throw;
    }
}

std::optional<std::string> LuaManager::CustomLoader(const std::string& module) {
    if (module == "debugger") return {}; // a development tool, found by other loaders
    std::string path = module;
    std::ranges::replace(path, '.', '/');
    std::string key = "Assets/LuaScripts/" + path + ".lua.txt";
    try {
        const auto* asset = ResManager::Instance().LoadAssetSync<engine::TextAsset>(key);
        if (!asset) throw common::ArgumentError("There is no script \"" + key + "\".");
        std::string source = asset->Text;
        ResManager::Instance().ReleaseAsset(key);
        return source;
    } catch (const std::exception& error) {
        LogError(error);
        throw;
    }
}

void LuaManager::SafeDoString(std::string_view code) {
    try {
        if (m_luaEnv) m_luaEnv->Run(code);
    } catch (const std::exception& error) {
        LogError(error);
    }
}

void LuaManager::UnloadModule(const std::string& module) { SafeDoString("package.loaded['" + module + "'] = nil"); }

void LuaManager::ReloadModule(const std::string& module) {
    auto found = m_luaCache.find(module);
    if (found == m_luaCache.end()) throw common::KeyNotFoundError();
    m_luaEnv->Run(found->second);
}

// --- Events and callbacks

std::vector<ScriptValue> LuaManager::DispatchLuaEvent(const std::vector<common::Value>& nameAndArguments) {
    if (!m_luaEnv || !m_dispatcher) return {};
    std::vector<ScriptValue> args;
    for (const common::Value& each : nameAndArguments) args.push_back(m_luaEnv->Make(each));
    ScriptValue dispatcher = m_dispatcher; // copied: it may be replaced while it runs
    return dispatcher.Call(args);
}

void LuaManager::OnFrame() {
    if (m_isInitCompleted && !m_isInitCalled) {
        m_isInitCalled = true;
        if (m_init) m_init();
    }
    if (m_update) m_update();
    if (m_luaEnv) m_luaEnv->Tick();
}
void LuaManager::OnPause(bool isPaused) {
    if (m_pause) m_pause(isPaused);
}
void LuaManager::OnQuit() {
    UGlobalSingleton::OnQuit();
    if (m_quit) m_quit();
}
void LuaManager::OnDisable() {
    if (m_destroy) m_destroy();
    if (m_luaEnv) m_luaEnv->Run("require 'Dispose'");
}
void LuaManager::OnDestroy() {
    GameEvent::ToScripts = {};
    Reset();
    m_luaEnv.reset();
}

void LuaManager::Dispose() {
    if (!m_luaEnv) return;
    try {
        m_luaEnv->Run("require 'Dispose'");
    } catch (const std::exception& error) {
        LogError(error);
    }
    m_luaEnv.reset();
}

SCRIPT_TYPE(LuaManager).Functions(SCRIPT_MEMBERS(LuaManager, SetDispatchLuaEventFunc, ReloadModule, UnloadModule));

} // namespace client
