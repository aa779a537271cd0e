#include "engine/script/state.h"

namespace engine {

namespace {
// Restores the height of the Lua stack.
struct Balance {
    lua_State* Lua;
    int Top;
    explicit Balance(lua_State* lua) : Lua(lua), Top(lua_gettop(lua)) {}
    ~Balance() { lua_settop(Lua, Top); }
};
} // namespace

ScriptValue::ScriptValue(lua_State* lua, int index) {
    if (lua_isnoneornil(lua, index)) return;
    lua_pushvalue(lua, index);
    std::weak_ptr<Script::State> script = Script::StateOf(lua);
    m_script = script;
    m_ref = std::shared_ptr<int>(new int(luaL_ref(lua, LUA_REGISTRYINDEX)), [script](int* ref) {
        if (auto open = script.lock()) luaL_unref(open->Lua, LUA_REGISTRYINDEX, *ref);
        delete ref;
    });
}

lua_State* ScriptValue::Enter() const {
    auto open = m_script.lock();
    if (!open) throw ScriptError(m_ref ? "the script has been closed" : "expected a value of a script, not nil");
    if (!lua_checkstack(open->Lua, LUA_MINSTACK)) throw ScriptError("scripts and C++ call each other too deeply");
    return open->Lua;
}

void ScriptValue::Push(lua_State* lua) const {
    if (m_ref && !m_script.expired())
        lua_rawgeti(lua, LUA_REGISTRYINDEX, *m_ref);
    else
        lua_pushnil(lua);
}

int ScriptValue::Type() const {
    if (!m_ref || m_script.expired()) return LUA_TNIL;
    lua_State* lua = Enter();
    Balance balance(lua);
    Push(lua);
    return lua_type(lua, -1);
}
bool ScriptValue::IsNil() const { return Type() == LUA_TNIL; }
bool ScriptValue::IsNumber() const { return Type() == LUA_TNUMBER; }
bool ScriptValue::IsText() const { return Type() == LUA_TSTRING; }
bool ScriptValue::IsTable() const { return Type() == LUA_TTABLE; }
bool ScriptValue::IsFunction() const { return Type() == LUA_TFUNCTION; }

bool ScriptValue::operator==(const ScriptValue& other) const {
    if (IsNil() || other.IsNil()) return IsNil() && other.IsNil();
    lua_State* lua = Enter();
    if (lua != other.Enter()) return false;
    Balance balance(lua);
    Push(lua);
    other.Push(lua);
    return lua_rawequal(lua, -2, -1);
}

// Access members in protected mode, since metatables may run code that fails.
static int GetField(lua_State* lua) {
    lua_gettable(lua, 1);
    return 1;
}
static int SetField(lua_State* lua) {
    lua_settable(lua, 1);
    return 0;
}

ScriptValue ScriptValue::operator[](std::string_view name) const {
    if (Type() != LUA_TTABLE && Type() != LUA_TUSERDATA) return {};
    lua_State* lua = Enter();
    Balance balance(lua);
    lua_pushcfunction(lua, &GetField);
    Push(lua);
    lua_pushlstring(lua, name.data(), name.size());
    CallTop(lua, 2, 1);
    return ScriptValue(lua, -1);
}

ScriptValue ScriptValue::operator[](int index) const {
    if (!IsTable()) return {};
    lua_State* lua = Enter();
    Balance balance(lua);
    Push(lua);
    lua_rawgeti(lua, -1, index);
    return ScriptValue(lua, -1);
}

void ScriptValue::Set(std::string_view name, const ScriptValue& value) const {
    lua_State* lua = Enter();
    Balance balance(lua);
    lua_pushcfunction(lua, &SetField);
    Push(lua);
    lua_pushlstring(lua, name.data(), name.size());
    value.Push(lua);
    CallTop(lua, 3, 0);
}

int ScriptValue::Count() const {
    if (!IsTable()) return 0;
    lua_State* lua = Enter();
    Balance balance(lua);
    Push(lua);
    return int(lua_rawlen(lua, -1));
}

common::Value ScriptValue::ToValue() const {
    if (IsNil()) return {};
    lua_State* lua = Enter();
    Balance balance(lua);
    Push(lua);
    return PullValue(lua, lua_gettop(lua));
}

void ScriptValue::Read(const Kind& kind, void* value) const {
    if (IsNil()) throw common::InvalidCastError("there is no value");
    lua_State* lua = Enter();
    Balance balance(lua);
    Push(lua);
    Pull(lua, lua_gettop(lua), kind, value);
}

ScriptValue ScriptValue::Make(const Kind& kind, const void* value) const {
    lua_State* lua = Enter();
    Balance balance(lua);
    engine::Push(lua, kind, value);
    return ScriptValue(lua, -1);
}

ScriptValue ScriptValue::Make(const common::Value& value) const {
    lua_State* lua = Enter();
    Balance balance(lua);
    engine::Push(lua, value);
    return ScriptValue(lua, -1);
}

std::vector<ScriptValue> ScriptValue::Call(std::span<const ScriptValue> args) const {
    lua_State* lua = Enter();
    Balance balance(lua);
    Push(lua);
    for (const ScriptValue& arg : args) arg.Push(lua);
    CallTop(lua, int(args.size()), LUA_MULTRET);
    std::vector<ScriptValue> results;
    for (int i = balance.Top + 1; i <= lua_gettop(lua); ++i) results.emplace_back(lua, i);
    return results;
}

void ScriptValue::CallWith(std::span<const Kind* const> kinds, void** args, const Kind& resultKind,
                           void* result) const {
    lua_State* lua = Enter();
    Balance balance(lua);
    Push(lua);
    for (size_t i = 0; i < kinds.size(); ++i) engine::Push(lua, *kinds[i], args[i]);
    bool hasResult = resultKind.Form != Form::None;
    CallTop(lua, int(kinds.size()), hasResult);
    if (hasResult) Pull(lua, lua_gettop(lua), resultKind, result);
}

lua_State* Enter(const ScriptValue& function) {
    lua_State* lua = function.Enter();
    function.Push(lua);
    return lua;
}

} // namespace engine
