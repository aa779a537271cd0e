#pragma once
#include <lua5.4/lua.hpp>

#include "engine/reflect/kind.h"
#include "engine/script/script.h"

// How values cross between C++ and scripts. For the sources of this folder and the templates of bind.h.
namespace engine {

void Push(lua_State* lua, const Kind& kind, const void* value);
void Pull(lua_State* lua, int index, const Kind& kind, void* value); // InvalidCastError: it is something else
void Push(lua_State* lua, const common::Value& value);
common::Value PullValue(lua_State* lua, int index);

// Scene objects and components.
void PushRef(lua_State* lua, const AnyRef& ref);
const AnyRef* FindRef(lua_State* lua, int index); // null: it is none
Referable& TargetAt(lua_State* lua, int index);   // ScriptError: it is destroyed or none
void PushMetatable(lua_State* lua, const ClassInfo& type);

// Calls the function on top with its arguments, protected and within the limits.
void CallTop(lua_State* lua, int args, int results);
[[noreturn]] void ThrowCast(lua_State* lua, int index, std::string_view wanted);

// For functions that scripts call: a C++ error becomes an error of the script. Lua's own errors are no std::exception
// and pass.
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

// What a script's handle of something is. Its first member tells which.
enum class HandleSort : uint8_t { None, Ref, Bound, Event, Type };
struct RefHandle {
    HandleSort Sort = HandleSort::Ref;
    AnyRef Ref;
};
HandleSort SortAt(lua_State* lua, int index); // None: it is no handle

} // namespace engine
