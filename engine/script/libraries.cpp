// The part of Lua's standard libraries that scripts may use. Scripts can be downloaded, so they have no access to
// files, programs, native or compiled code, and no way to keep running after they were stopped.
#include <lua5.4/lualib.h>

#include "engine/script/state.h"

namespace engine {

namespace {

// Returns the results of pcall or xpcall, even after a yield. A script can't catch the error that stops it: it is
// raised again. below: number of stack values below the results.
int AfterCall(lua_State* lua, int status, lua_KContext below) {
    if (status == LUA_OK || status == LUA_YIELD) return lua_gettop(lua) - int(below);
    if (Script::IsTimedOut(lua)) return lua_error(lua);
    lua_pushboolean(lua, false);
    lua_pushvalue(lua, -2);
    return 2;
}
int ProtectedCall(lua_State* lua) { // pcall(function, ...)
    luaL_checkany(lua, 1);
    lua_pushboolean(lua, true); // first result: success
    lua_insert(lua, 1);
    return AfterCall(lua, lua_pcallk(lua, lua_gettop(lua) - 2, LUA_MULTRET, 0, 0, &AfterCall), 0);
}
int HandledCall(lua_State* lua) { // xpcall(function, handler, ...)
    int count = lua_gettop(lua);
    luaL_checktype(lua, 2, LUA_TFUNCTION);
    lua_pushboolean(lua, true);
    lua_pushvalue(lua, 1);
    lua_rotate(lua, 3, 2); // moves both below the arguments
    return AfterCall(lua, lua_pcallk(lua, count - 2, LUA_MULTRET, 2, 2, &AfterCall), 2);
}

int Resume(lua_State* lua) { // coroutine.resume
    lua_pushvalue(lua, lua_upvalueindex(1));
    lua_insert(lua, 1);
    lua_call(lua, lua_gettop(lua) - 1, LUA_MULTRET);
    if (!lua_toboolean(lua, 1) && Script::IsTimedOut(lua)) {
        lua_settop(lua, 2);
        return lua_error(lua);
    }
    return lua_gettop(lua);
}

int SetMetatable(lua_State* lua) { // forbids __gc, since finalizers can't be stopped
    if (lua_istable(lua, 2)) {
        lua_pushliteral(lua, "__gc");
        if (lua_rawget(lua, 2) != LUA_TNIL) return luaL_error(lua, "__gc is not supported");
        lua_pop(lua, 1);
    }
    lua_pushvalue(lua, lua_upvalueindex(1));
    lua_insert(lua, 1);
    lua_call(lua, lua_gettop(lua) - 1, 1);
    return 1;
}

int LoadText(lua_State* lua) { // load(text or function, name, mode, environment) without support for binary code
    lua_settop(lua, lua_gettop(lua) < 4 ? 3 : 4);
    lua_pushliteral(lua, "t");
    lua_replace(lua, 3);
    lua_pushvalue(lua, lua_upvalueindex(1));
    lua_insert(lua, 1);
    lua_call(lua, lua_gettop(lua) - 1, LUA_MULTRET);
    return lua_gettop(lua);
}

// Library functions that loop in C aren't interrupted by the time limit. So the limit is checked before each call, and
// the length of the loop is restricted. Upvalues: the function, and the range of arguments that determine its length.
int Loop(lua_State* lua) {
    constexpr lua_Number MaxLength = 1 << 24;
    CheckTimeLimit(lua);
    const int last = int(lua_tointeger(lua, lua_upvalueindex(3)));
    for (int i = int(lua_tointeger(lua, lua_upvalueindex(2))); i <= last; ++i)
        luaL_argcheck(lua, std::abs(lua_tonumber(lua, i)) <= MaxLength, i, "too far");
    if (lua_istable(lua, 1)) luaL_argcheck(lua, luaL_len(lua, 1) <= lua_Integer(MaxLength), 1, "too long");
    return lua_tocfunction(lua, lua_upvalueindex(1))(lua);
}
// Replaces a library function by Loop. first, last: the arguments that determine its length. The library table is on
// top of the stack.
void WrapLoop(lua_State* lua, const char* name, int first = 1, int last = 0) {
    lua_getfield(lua, -1, name);
    lua_pushinteger(lua, first);
    lua_pushinteger(lua, last);
    lua_pushcclosure(lua, &Loop, 3);
    lua_setfield(lua, -2, name);
}

// Replaces a library function by a wrapper that has the original as its upvalue. The library table is on top of the
// stack.
void Wrap(lua_State* lua, const char* name, lua_CFunction function) {
    lua_getfield(lua, -1, name);
    lua_pushcclosure(lua, function, 1);
    lua_setfield(lua, -2, name);
}

void Drop(lua_State* lua, std::initializer_list<const char*> names) {
    for (const char* name : names) {
        lua_pushnil(lua);
        lua_setfield(lua, -2, name);
    }
}

void KeepOnly(lua_State* lua, std::initializer_list<const char*> names) {
    lua_newtable(lua);
    for (const char* name : names) {
        lua_getfield(lua, -2, name);
        lua_setfield(lua, -2, name);
    }
}

// Searcher for require "Module": tries the script's loaders in order.
int Search(lua_State* lua) {
    std::string module = luaL_checkstring(lua, 1);
    for (const Script::Loader& load : std::vector(Script::StateOf(lua)->Loaders)) {
        std::optional<std::string> code = load(module);
        if (!code) continue;
        if (luaL_loadbufferx(lua, code->data(), code->size(), ("=" + module).c_str(), "t") != LUA_OK)
            throw ScriptError(lua_tostring(lua, -1));
        lua_pushlstring(lua, module.data(), module.size());
        return 2;
    }
    lua_pushfstring(lua, "no module '%s'", module.c_str());
    return 1;
}

void OpenPackage(lua_State* lua) {
    luaL_requiref(lua, LUA_LOADLIBNAME, &luaopen_package, 1);
    Drop(lua, {"loadlib", "searchpath", "path", "cpath", "config"});
    lua_getfield(lua, -1, "searchers");
    lua_pushcfunction(lua, &Guarded<Search>); // second, after the searcher for package.preload
    lua_rawseti(lua, -2, 2);
    for (int i = 3; i <= 4; ++i) {
        lua_pushnil(lua);
        lua_rawseti(lua, -2, i);
    }
    lua_pop(lua, 2);
}

// Opens a library but keeps only the given safe functions.
void OpenPart(lua_State* lua, const char* name, lua_CFunction open, std::initializer_list<const char*> functions) {
    luaL_requiref(lua, name, open, 0);
    KeepOnly(lua, functions);
    lua_pushvalue(lua, -1);
    lua_setglobal(lua, name);
    luaL_getsubtable(lua, LUA_REGISTRYINDEX, LUA_LOADED_TABLE);
    lua_pushvalue(lua, -2);
    lua_setfield(lua, -2, name);
    lua_pop(lua, 3);
}

} // namespace

void OpenLibraries(lua_State* lua) {
    OpenPackage(lua);
    luaL_requiref(lua, LUA_GNAME, &luaopen_base, 1);
    Drop(lua, {"dofile", "loadfile", "collectgarbage"});
    Wrap(lua, "setmetatable", &SetMetatable);
    Wrap(lua, "load", &LoadText);
    lua_pushcfunction(lua, &ProtectedCall);
    lua_setfield(lua, -2, "pcall");
    lua_pushcfunction(lua, &HandledCall);
    lua_setfield(lua, -2, "xpcall");
    lua_pop(lua, 1);

    luaL_requiref(lua, LUA_COLIBNAME, &luaopen_coroutine, 1);
    Wrap(lua, "resume", &Resume);
    lua_pop(lua, 1);
    luaL_requiref(lua, LUA_STRLIBNAME, &luaopen_string, 1);
    Drop(lua, {"dump"});
    WrapLoop(lua, "rep", 2, 2);
    lua_pop(lua, 1);
    luaL_requiref(lua, LUA_TABLIBNAME, &luaopen_table, 1);
    WrapLoop(lua, "move", 2, 4);
    WrapLoop(lua, "concat", 3, 4);
    for (const char* name : {"insert", "remove", "sort"}) WrapLoop(lua, name);
    lua_pop(lua, 1);
    for (auto [name, open] : {std::pair{LUA_MATHLIBNAME, &luaopen_math}, std::pair{LUA_UTF8LIBNAME, &luaopen_utf8}}) {
        luaL_requiref(lua, name, open, 1);
        lua_pop(lua, 1);
    }
    OpenPart(lua, LUA_OSLIBNAME, &luaopen_os, {"clock", "date", "difftime", "time"});
    OpenPart(lua, LUA_DBLIBNAME, &luaopen_debug, {"traceback"});
}

} // namespace engine
