#include "client/framework/lua_behaviour.h"

#include <algorithm>

#include "engine/reflect/register.h"
#include "engine/script/bind.h"

namespace client {

COMPONENT(LuaBehaviour, engine::Component, tableName)

using engine::Object;
using engine::ScriptValue;

// --- Finding and binding

ScriptValue LuaBehaviour::Add(Object* object, ScriptValue table, const std::string& className) {
    if (!object) return {};
    auto& made = object->Add<LuaBehaviour>();
    made.InitLuaFunction(std::move(table), className);
    return made.LuaTable;
}

ScriptValue LuaBehaviour::Set(Object* object, ScriptValue table, const std::string& tableName) {
    if (!object) return {};
    auto* found = object->Get<LuaBehaviour>();
    if (!found) throw engine::ScriptError(object->Path() + " has no LuaBehaviour");
    found->InitLuaFunction(std::move(table), tableName);
    return found->LuaTable;
}

LuaBehaviour* LuaBehaviour::GetLuaMonoComponent(Object* object, const std::string& tableName) {
    if (object)
        for (LuaBehaviour* each : object->GetAll<LuaBehaviour>())
            if (each->tableName == tableName) return each;
    return nullptr;
}

ScriptValue LuaBehaviour::Get(Object* object, const std::string& tableName) {
    LuaBehaviour* found = GetLuaMonoComponent(object, tableName);
    return found ? found->LuaTable : ScriptValue();
}

std::vector<ScriptValue> LuaBehaviour::ExecutionMethod(Object* object, const std::string& tableName,
                                                       const std::string& name, ScriptValue arguments) {
    engine::Ref<LuaBehaviour> found = GetLuaMonoComponent(object, tableName);
    if (!found || !found->LuaTable.Has(name)) return {};
    std::vector<ScriptValue> results = found->LuaTable[name](found->LuaTable, arguments);
    if (found && (name == "OnDestroy" || name == "OnApplicationQuit")) found->ClearCall();
    return results;
}

void LuaBehaviour::InitLuaFunction(ScriptValue table, const std::string& name) {
    m_isInit = false; // callbacks are dropped until the table is initialized
    LuaTable = std::move(table);
    tableName = name;
    constexpr const char* names[] = {"Update",    "FixedUpdate", "LateUpdate",       "OnEnable",
                                     "OnDisable", "OnDestroy",   "OnApplicationQuit"};
    std::ranges::transform(names, m_functions.begin(), [this](const char* each) { return LuaTable[each]; });
    ScriptValue awake = LuaTable["Awake"], start = LuaTable["Start"], enable = m_functions[Enabled];
    engine::Ref<LuaBehaviour> self = this; // the script may destroy this component
    if (awake) awake(LuaTable, engine::Ref<Object>(&Owner()));
    if (self && enable) enable(LuaTable);
    if (self && start) start(LuaTable, engine::Ref<Object>(&Owner()));
    if (self) m_isInit = true;
}

void LuaBehaviour::ClearCall() {
    m_isInit = false;
    m_functions.fill({});
}

// --- Callbacks

void LuaBehaviour::Forward(Function function) {
    if (!m_isInit || !m_functions[function]) return;
    ScriptValue call = m_functions[function]; // copied: it may be replaced while it runs
    call(LuaTable);
}
void LuaBehaviour::ForwardLast(Function function) {
    struct AtEnd { // even if the script throws
        LuaBehaviour& Self;
        ~AtEnd() {
            if (Self.m_isInit) Self.ClearCall();
        }
    } atEnd{*this};
    Forward(function);
}
void LuaBehaviour::OnDestroy() { ForwardLast(Destroyed); }
void LuaBehaviour::OnQuit() { ForwardLast(ApplicationQuit); }

SCRIPT_TYPE(LuaBehaviour)
    .Properties(SCRIPT_MEMBERS(LuaBehaviour, LuaTable))
    .Functions(SCRIPT_MEMBERS(LuaBehaviour, Add, Set, Get, GetLuaMonoComponent, ExecutionMethod, ClearCall));

} // namespace client
