#pragma once
#include <lua5.4/lauxlib.h> // not lua.hpp, which declares functions of a Lua compiled as C
#include <lua5.4/lua.h>

#include "engine/reflect/kind.h"
#include "engine/script/script.h"

// Conversion of values between C++ and Lua. For this folder and the templates of bind.h.
namespace engine {

void Push(lua_State* lua, const Kind& kind, const void* value);
// Throws InvalidCastError for a value of another type.
void Pull(lua_State* lua, int index, const Kind& kind, void* value);
void Push(lua_State* lua, const common::Value& value);
common::Value PullValue(lua_State* lua, int index);

// Scene objects and components.
void PushRef(lua_State* lua, const AnyRef& ref);
const AnyRef* FindRef(lua_State* lua, int index); // null: another value
Referable& TargetAt(lua_State* lua, int index);   // throws ScriptError if it is destroyed or another value
void PushMetatable(lua_State* lua, const ClassInfo& type);

// Calls the function below its arguments on top of the stack, in protected mode and within the script's limits.
void CallTop(lua_State* lua, int args, int results);
[[noreturn]] void ThrowCast(lua_State* lua, int index, std::string_view wanted);

// Entry point of functions called by scripts: converts C++ exceptions to Lua errors. Lua's own errors aren't derived
// from std::exception and pass through.
template <int (*Function)(lua_State*)>
int Guarded(lua_State* lua) {
    try {
        return Function(lua);
    } catch (const std::exception& error) {
        luaL_where(lua, 1);
        lua_pushstring(lua, error.what());
    }
    lua_concat(lua, 2);
    return lua_error(lua);
}

// Kind of a handle (Lua user data); the first member of each handle struct.
enum class HandleSort : uint8_t { None, Ref, Bound, Event, Type };
struct RefHandle {
    HandleSort Sort = HandleSort::Ref;
    AnyRef Ref;
};
HandleSort SortAt(lua_State* lua, int index); // None: not a handle

} // namespace engine
