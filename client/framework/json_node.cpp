#include "common/json.h"
#include "common/json_record.h"
#include "engine/script/bind.h"

// Converts between JSON and script tables: objects by member name, lists from index 1. Null members are left out. An
// empty list that was parsed is written as a list again.
//     local answer = JSONNode.Parse(text)      local text = JSONNode.ToText({ id = 3 })
namespace client {

using common::JsonValue;
using common::JsonWriter;

static constexpr const char* ListMark = "JSONNode.List"; // metatable of tables that were parsed from a list

static void Push(lua_State* lua, const JsonValue& json) {
    luaL_checkstack(lua, 4, "JSON is nested too deeply");
    switch (json.GetKind()) {
    case JsonValue::Kind::Bool:
        return lua_pushboolean(lua, json.AsBool());
    case JsonValue::Kind::Number:
        if (json.Text().find_first_of(".eE") == std::string_view::npos) return lua_pushinteger(lua, json.AsInt());
        return lua_pushnumber(lua, json.AsDouble());
    case JsonValue::Kind::Text:
        lua_pushlstring(lua, json.Text().data(), json.Text().size());
        return;
    case JsonValue::Kind::List:
    case JsonValue::Kind::Object:
        break;
    default:
        return lua_pushnil(lua);
    }
    bool isList = json.IsList();
    lua_createtable(lua, isList ? int(json.Count()) : 0, isList ? 0 : int(json.Count()));
    if (isList) {
        luaL_newmetatable(lua, ListMark);
        lua_setmetatable(lua, -2);
    }
    for (int i = 1; const JsonValue& each : json) {
        if (!isList) lua_pushlstring(lua, each.Name().data(), each.Name().size());
        Push(lua, each);
        isList ? lua_rawseti(lua, -2, i++) : lua_rawset(lua, -3);
    }
}

static int Parse(lua_State* lua) {
    common::JsonDocument document = common::JsonDocument::Parse(luaL_checkstring(lua, 1), "JSON");
    Push(lua, document.Root());
    return 1;
}

static void Write(lua_State* lua, JsonWriter& out, int depth) { // writes the value on top of the stack
    if (depth > 100) throw engine::ScriptError("the table is nested too deeply for JSON");
    luaL_checkstack(lua, 4, nullptr);
    switch (lua_type(lua, -1)) {
    case LUA_TNIL:
        out.Null();
        return;
    case LUA_TBOOLEAN:
        out.Value(bool(lua_toboolean(lua, -1)));
        return;
    case LUA_TNUMBER:
        lua_isinteger(lua, -1) ? out.Value(int64_t(lua_tointeger(lua, -1))) : out.Value(lua_tonumber(lua, -1));
        return;
    case LUA_TSTRING:
        out.Value(lua_tostring(lua, -1));
        return;
    case LUA_TTABLE:
        break;
    default:
        throw engine::ScriptError(std::string("JSON has no ") + luaL_typename(lua, -1));
    }
    int count = int(lua_rawlen(lua, -1));
    bool isList = count > 0;
    if (!isList && lua_getmetatable(lua, -1)) {
        luaL_getmetatable(lua, ListMark);
        isList = lua_rawequal(lua, -1, -2);
        lua_pop(lua, 2);
    }
    if (isList) {
        out.List();
        for (int i = 1; i <= count; ++i) {
            lua_rawgeti(lua, -1, i);
            Write(lua, out, depth + 1);
            lua_pop(lua, 1);
        }
    } else {
        out.Object();
        for (lua_pushnil(lua); lua_next(lua, -2) != 0; lua_pop(lua, 1)) {
            if (lua_type(lua, -2) != LUA_TSTRING)
                throw engine::ScriptError("the name of a JSON member must be a string");
            out.Name(lua_tostring(lua, -2));
            Write(lua, out, depth + 1);
        }
    }
    out.End();
}

static int TableToText(lua_State* lua) {
    lua_settop(lua, 1);
    JsonWriter out(true);
    Write(lua, out, 0);
    lua_pushlstring(lua, out.Text().data(), out.Text().size());
    return 1;
}

SCRIPT_NAMESPACE(JSONNode).Raw("Parse", &Parse).Raw("ToText", &TableToText);

} // namespace client
