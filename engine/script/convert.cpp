#include "engine/script/convert.h"

#include <array>
#include <cmath>

#include "common/format.h"
#include "engine/script/state.h"

namespace engine {

using common::Format;

namespace {

constexpr const char* VectorNames[] = {"x", "y", "z", "w"};
constexpr const char* ColorNames[] = {"r", "g", "b", "a"};

void CheckStack(lua_State* lua) {
    if (!lua_checkstack(lua, 10)) throw ScriptError("values are nested too deeply");
}

bool IsSigned(const Kind& kind) { return kind.IsSigned || kind.Form == Form::Enum; }

int64_t ReadInt(const Kind& kind, const void* value) {
    int64_t number = 0;
    std::memcpy(&number, value, kind.Size);
    int unused = 64 - int(kind.Size) * 8;
    return IsSigned(kind) ? int64_t(uint64_t(number) << unused) >> unused : number;
}

void PullInt(lua_State* lua, int index, const Kind& kind, void* value) {
    int isWhole = 0;
    int64_t number = lua_type(lua, index) == LUA_TNUMBER ? lua_tointegerx(lua, index, &isWhole) : 0;
    if (!isWhole) ThrowCast(lua, index, "whole number");
    int64_t kept = 0;
    std::memcpy(value, &number, kind.Size);
    kept = ReadInt(kind, value);
    if (kept != number) throw common::InvalidCastError(Format("{0} is out of range", number));
}

double PullNumber(lua_State* lua, int index) {
    if (lua_type(lua, index) != LUA_TNUMBER) ThrowCast(lua, index, "number");
    return lua_tonumber(lua, index);
}

std::string PullText(lua_State* lua, int index) {
    int type = lua_type(lua, index);
    if (type != LUA_TSTRING && type != LUA_TNUMBER) ThrowCast(lua, index, "text");
    lua_pushvalue(lua, index); // copied, since lua_tolstring converts numbers in place
    size_t size = 0;
    const char* text = lua_tolstring(lua, -1, &size);
    std::string copy(text, size);
    lua_pop(lua, 1);
    return copy;
}

void CheckTable(lua_State* lua, int index, std::string_view wanted) {
    if (lua_type(lua, index) != LUA_TTABLE) ThrowCast(lua, index, wanted);
}

// Reads one component from {x = 1, y = 2} or {1, 2}.
float PullPart(lua_State* lua, int index, const char* name, int place, float otherwise) {
    lua_pushstring(lua, name);
    if (lua_rawget(lua, index) == LUA_TNIL) {
        lua_pop(lua, 1);
        lua_rawgeti(lua, index, place);
    }
    float part = lua_isnil(lua, -1) ? otherwise : float(PullNumber(lua, lua_gettop(lua)));
    lua_pop(lua, 1);
    return part;
}

void PushParts(lua_State* lua, const float* parts, int count, const char* const* names) {
    lua_createtable(lua, 0, count);
    for (int i = 0; i < count; ++i) {
        lua_pushnumber(lua, parts[i]);
        lua_setfield(lua, -2, names[i]);
    }
}

void PushColor(lua_State* lua, Color color) {
    float parts[] = {float(color.R) / 255, float(color.G) / 255, float(color.B) / 255, float(color.A) / 255};
    PushParts(lua, parts, 4, ColorNames);
}

Color PullColor(lua_State* lua, int index) {
    if (lua_type(lua, index) == LUA_TSTRING) return Color::Parse(lua_tostring(lua, index));
    CheckTable(lua, index, "colour");
    uint8_t parts[4];
    for (int i = 0; i < 4; ++i) {
        float part = PullPart(lua, index, ColorNames[i], i + 1, i == 3 ? 1.f : 0.f);
        parts[i] = uint8_t(std::lround(std::min(std::max(part, 0.f), 1.f) * 255));
    }
    return {parts[0], parts[1], parts[2], parts[3]};
}

void PushList(lua_State* lua, const Kind& kind, const void* value) {
    std::span<std::byte> items = kind.Items(const_cast<void*>(value));
    size_t size = kind.Element->Size;
    lua_createtable(lua, int(items.size() / size), 0);
    for (size_t i = 0; i * size < items.size(); ++i) {
        Push(lua, *kind.Element, &items[i * size]);
        lua_rawseti(lua, -2, int(i) + 1);
    }
}

void PullList(lua_State* lua, int index, const Kind& kind, void* value) {
    CheckTable(lua, index, "list");
    size_t count = lua_rawlen(lua, index);
    if (kind.Resize) kind.Resize(value, count);
    std::span<std::byte> items = kind.Items(value);
    if (items.size() != count * kind.Element->Size) throw common::InvalidCastError("a list of another length");
    for (size_t i = 0; i < count; ++i) {
        lua_rawgeti(lua, index, int(i) + 1);
        Pull(lua, lua_gettop(lua), *kind.Element, &items[i * kind.Element->Size]);
        lua_pop(lua, 1);
    }
}

void PushRecord(lua_State* lua, const Kind& kind, const void* value) {
    auto members = kind.Members();
    lua_createtable(lua, 0, int(members.size()));
    for (const Member& member : members) {
        lua_pushlstring(lua, member.Name.data(), member.Name.size());
        Push(lua, *member.Type, static_cast<const std::byte*>(value) + member.Offset);
        lua_rawset(lua, -3);
    }
}

void PullRecord(lua_State* lua, int index, const Kind& kind, void* value) {
    CheckTable(lua, index, "table");
    for (const Member& member : kind.Members()) {
        lua_pushlstring(lua, member.Name.data(), member.Name.size());
        if (lua_rawget(lua, index) != LUA_TNIL)
            Pull(lua, lua_gettop(lua), *member.Type, static_cast<std::byte*>(value) + member.Offset);
        lua_pop(lua, 1);
    }
}

void PullRef(lua_State* lua, int index, const Kind& kind, AnyRef& ref) {
    const AnyRef* given = FindRef(lua, index);
    if (!given) ThrowCast(lua, index, kind.Class->Name);
    Referable* target = given->Target();
    if (target && !target->Class().IsA(*kind.Class))
        throw common::InvalidCastError(Format("expected a {0}, not a {1}", kind.Class->Name, target->Class().Name));
    ref = AnyRef(target);
}

void PullFunction(lua_State* lua, int index, const Kind& kind, void* value) {
    if (lua_type(lua, index) != LUA_TFUNCTION) ThrowCast(lua, index, "function");
    ScriptValue function(lua, index);
    kind.SetCall(value, [function](auto kinds, void** args, const Kind& resultKind, void* result) {
        function.CallWith(kinds, args, resultKind, result);
    });
}

} // namespace

void ThrowCast(lua_State* lua, int index, std::string_view wanted) {
    throw common::InvalidCastError(Format("expected a {0}, not a {1}", wanted, luaL_typename(lua, index)));
}

void Push(lua_State* lua, const Kind& kind, const void* value) {
    CheckStack(lua);
    switch (kind.Form) {
    case Form::Bool:
        return lua_pushboolean(lua, *static_cast<const bool*>(value));
    case Form::Int:
    case Form::Enum:
        return lua_pushinteger(lua, ReadInt(kind, value));
    case Form::Float:
        return lua_pushnumber(lua,
                              kind.Size == 4 ? *static_cast<const float*>(value) : *static_cast<const double*>(value));
    case Form::Text: {
        const auto& text = *static_cast<const std::string*>(value);
        lua_pushlstring(lua, text.data(), text.size());
        return;
    }
    case Form::Asset: {
        const std::string& path = static_cast<const AssetPath*>(value)->Path;
        lua_pushlstring(lua, path.data(), path.size());
        return;
    }
    case Form::Floats:
        return PushParts(lua, static_cast<const float*>(value), int(kind.Size / sizeof(float)), VectorNames);
    case Form::Color:
        return PushColor(lua, *static_cast<const Color*>(value));
    case Form::Ref:
        return PushRef(lua, *static_cast<const AnyRef*>(value));
    case Form::List:
        return PushList(lua, kind, value);
    case Form::Record:
        return PushRecord(lua, kind, value);
    case Form::None:
        return lua_pushnil(lua);
    case Form::Event:
    case Form::Function:
        throw ScriptError("can't be read by a script");
    }
}

void Pull(lua_State* lua, int index, const Kind& kind, void* value) {
    CheckStack(lua);
    if (lua_isnoneornil(lua, index)) { // missing arguments have their default value
        kind.Destroy(value);
        kind.Construct(value);
        return;
    }
    switch (kind.Form) {
    case Form::Bool:
        *static_cast<bool*>(value) = lua_toboolean(lua, index);
        break;
    case Form::Int:
    case Form::Enum:
        PullInt(lua, index, kind, value);
        break;
    case Form::Float:
        if (kind.Size == 4)
            *static_cast<float*>(value) = float(PullNumber(lua, index));
        else
            *static_cast<double*>(value) = PullNumber(lua, index);
        break;
    case Form::Text:
        *static_cast<std::string*>(value) = PullText(lua, index);
        break;
    case Form::Asset:
        static_cast<AssetPath*>(value)->Path = PullText(lua, index);
        break;
    case Form::Floats:
        CheckTable(lua, index, "vector");
        for (int i = 0; i < int(kind.Size / sizeof(float)); ++i)
            static_cast<float*>(value)[i] = PullPart(lua, index, VectorNames[i], i + 1, 0);
        break;
    case Form::Color:
        *static_cast<Color*>(value) = PullColor(lua, index);
        break;
    case Form::Ref:
        PullRef(lua, index, kind, *static_cast<AnyRef*>(value));
        break;
    case Form::List:
        PullList(lua, index, kind, value);
        break;
    case Form::Record:
        PullRecord(lua, index, kind, value);
        break;
    case Form::Function:
        PullFunction(lua, index, kind, value);
        break;
    case Form::Event:
    case Form::None:
        throw ScriptError("can't be set by a script");
    }
}

// --- Boxed values

void Push(lua_State* lua, const common::Value& value) {
    CheckStack(lua);
    if (value.IsEmpty()) return lua_pushnil(lua);
    if (value.Is<bool>()) return lua_pushboolean(lua, value.As<bool>());
    if (value.Is<int64_t>()) return lua_pushinteger(lua, value.As<int64_t>());
    if (value.Is<double>()) return lua_pushnumber(lua, value.As<double>());
    if (value.Is<std::string>()) {
        std::string text = value.As<std::string>();
        lua_pushlstring(lua, text.data(), text.size());
        return;
    }
    if (value.Is<common::Value::Vector>()) {
        auto vector = value.As<common::Value::Vector>();
        return PushParts(lua, &vector.X, 3, VectorNames);
    }
    if (value.Is<common::Value::Handle>()) return lua_pushinteger(lua, int64_t(value.As<common::Value::Handle>().Raw));
    if (!value.IsList()) return PushObject(lua, value);
    const common::Value::List& list = value.AsList(); // lists may contain nil, so the length is stored as `n`
    lua_createtable(lua, int(list.size()), 1);
    for (size_t i = 0; i < list.size(); ++i) {
        Push(lua, list[i]);
        lua_rawseti(lua, -2, int(i) + 1);
    }
    lua_pushinteger(lua, int64_t(list.size()));
    lua_setfield(lua, -2, "n");
}

static bool IsEmptyTable(lua_State* lua, int index) {
    lua_pushnil(lua);
    if (lua_next(lua, index) == 0) return true;
    lua_pop(lua, 2);
    return false;
}

// depth: number of tables around the value.
static common::Value PullNested(lua_State* lua, int index, int depth) {
    CheckStack(lua);
    if (depth > 100) throw ScriptError("a table is nested too deeply, or contains itself");
    switch (lua_type(lua, index)) {
    case LUA_TNONE:
    case LUA_TNIL:
        return {};
    case LUA_TBOOLEAN:
        return bool(lua_toboolean(lua, index));
    case LUA_TNUMBER:
        if (lua_isinteger(lua, index)) return int64_t(lua_tointeger(lua, index));
        return lua_tonumber(lua, index);
    case LUA_TSTRING:
        return PullText(lua, index);
    case LUA_TTABLE:
        break;
    default:
        return std::make_shared<ScriptValue>(lua, index);
    }
    index = lua_absindex(lua, index);
    lua_getfield(lua, index, "n");
    int64_t count = lua_isinteger(lua, -1) ? lua_tointeger(lua, -1) : int64_t(lua_rawlen(lua, index));
    lua_pop(lua, 1);
    // A table with string keys isn't converted.
    if (count <= 0 && !IsEmptyTable(lua, index)) return std::make_shared<ScriptValue>(lua, index);
    common::Value::List list;
    for (int64_t i = 1; i <= std::min<int64_t>(count, 100000); ++i) {
        lua_rawgeti(lua, index, i);
        list.push_back(PullNested(lua, lua_gettop(lua), depth + 1));
        lua_pop(lua, 1);
    }
    return list;
}
common::Value PullValue(lua_State* lua, int index) { return PullNested(lua, index, 0); }

} // namespace engine
