// Lua handles of scene objects, components, events, bound classes and types, and their metatables.
#include <array>
#include <optional>

#include "common/format.h"
#include "engine/scene/object.h"
#include "engine/script/state.h"

namespace engine {

using common::Format;

const BoundType* FindBoundType(std::string_view name);
const BoundType* FindBoundType(const ClassInfo& classInfo);

namespace {

struct BoundHandle {
    HandleSort Sort = HandleSort::Bound;
    const BoundType* Type;
    void* Object;
    std::shared_ptr<void> Owner; // null: not owned
};
struct EventHandle {
    HandleSort Sort = HandleSort::Event;
    AnyRef Owner;
    const Member* Field;
};
struct TypeHandle {
    HandleSort Sort = HandleSort::Type;
    const BoundType* Type;
    const ClassInfo* Class;
};
const char EventKey = 0; // its address is the registry key of the event metatable

template <class Handle>
Handle& HandleAt(lua_State* lua, int index) {
    return *static_cast<Handle*>(lua_touserdata(lua, index));
}

template <class Handle>
Handle& NewHandle(lua_State* lua, Handle handle) {
    return *new (lua_newuserdatauv(lua, sizeof(Handle), 0)) Handle(std::move(handle));
}

// Storage for a value of any kind, without allocation if it is small.
class Box {
  public:
    explicit Box(const Kind& kind)
        : m_kind(kind), m_at(kind.Size <= sizeof(m_small) ? m_small : new std::byte[kind.Size]) {
        if (kind.Construct) kind.Construct(m_at);
    }
    Box(const Box&) = delete;
    ~Box() {
        if (m_kind.Destroy) m_kind.Destroy(m_at);
        if (m_at != m_small) delete[] m_at;
    }
    void* At() { return m_at; }

  private:
    const Kind& m_kind;
    alignas(std::max_align_t) std::byte m_small[32];
    std::byte* m_at;
};

class Arguments { // converted from the Lua stack
  public:
    Arguments(lua_State* lua, int first, std::span<const Kind* const> kinds) {
        if (kinds.size() > m_boxes.size()) throw ScriptError("a method of more than 8 arguments");
        for (size_t i = 0; i < kinds.size(); ++i) {
            m_at[i] = m_boxes[i].emplace(*kinds[i]).At();
            Pull(lua, first + int(i), *kinds[i], m_at[i]);
        }
    }
    void** At() { return m_at.data(); }

  private:
    std::array<std::optional<Box>, 8> m_boxes;
    std::array<void*, 8> m_at{};
};

// --- Members

int CallMember(lua_State* lua) {
    const Member& method = *static_cast<const Member*>(lua_touserdata(lua, lua_upvalueindex(1)));
    bool isStatic = method.Offset;
    Referable* self = isStatic ? nullptr : &TargetAt(lua, 1);
    Arguments args(lua, isStatic ? 1 : 2, method.Args);
    Box result(*method.Result);
    method.Call(self, args.At(), result.At());
    if (method.Result->Form == Form::None) return 0;
    Push(lua, *method.Result, result.At());
    return 1;
}

int CallBound(lua_State* lua) {
    return static_cast<const BoundMember*>(lua_touserdata(lua, lua_upvalueindex(1)))->Call(lua);
}

void AddMember(lua_State* lua, std::string_view name, const Accessor& accessor, const void* callee,
               lua_CFunction call) {
    lua_pushlstring(lua, name.data(), name.size());
    lua_pushlightuserdata(lua, const_cast<void*>(callee));
    if (call) {
        lua_pushcclosure(lua, call, 1);
    } else {
        lua_pop(lua, 1);
        auto& accessors = Script::StateOf(lua)->Accessors;
        accessors.push_back(accessor);
        lua_pushlightuserdata(lua, &accessors.back());
    }
    lua_rawset(lua, -3);
}

void AddMembers(lua_State* lua, const BoundType* type) {
    if (!type) return;
    AddMembers(lua, type->Base);
    for (const auto& [name, member] : type->Members)
        AddMember(lua, name, {nullptr, &member}, &member, member.Call ? &Guarded<CallBound> : nullptr);
}

void AddMembers(lua_State* lua, const ClassInfo* type) {
    if (!type) return;
    AddMembers(lua, type->Base);
    for (const Member* member = type->Members; member && !member->Name.empty(); ++member)
        AddMember(lua, member->Name, {member, nullptr}, member, member->Call ? &Guarded<CallMember> : nullptr);
    AddMembers(lua, FindBoundType(*type));
}

void* FieldAt(lua_State* lua, const Member& field) {
    return reinterpret_cast<std::byte*>(&TargetAt(lua, 1)) + field.Offset;
}

// The first upvalue is the table of members, which contains functions, and accessors as light user data.
const Accessor* FindAccessor(lua_State* lua) { // null: not an accessor; the function is left on top of the stack
    lua_pushvalue(lua, 2);
    if (lua_rawget(lua, lua_upvalueindex(1)) == LUA_TNIL)
        throw ScriptError(Format("no member {0}", luaL_tolstring(lua, 2, nullptr)));
    if (lua_type(lua, -1) != LUA_TLIGHTUSERDATA) return nullptr;
    auto* accessor = static_cast<const Accessor*>(lua_touserdata(lua, -1));
    lua_pop(lua, 1);
    return accessor;
}

int GetMember(lua_State* lua) { // __index(object, name)
    const Accessor* accessor = FindAccessor(lua);
    if (!accessor) return 1;
    if (accessor->Property) {
        if (!accessor->Property->Get) throw ScriptError("it can only be written");
        lua_settop(lua, 1);
        return accessor->Property->Get(lua);
    }
    const Member& field = *accessor->Field;
    if (field.Type->Form != Form::Event) {
        Push(lua, *field.Type, FieldAt(lua, field));
        return 1;
    }
    NewHandle<EventHandle>(lua, {HandleSort::Event, AnyRef(&TargetAt(lua, 1)), &field});
    lua_rawgetp(lua, LUA_REGISTRYINDEX, &EventKey);
    lua_setmetatable(lua, -2);
    return 1;
}

int SetMember(lua_State* lua) { // __newindex(object, name, value)
    const Accessor* accessor = FindAccessor(lua);
    if (!accessor) throw ScriptError("a method can't be replaced");
    if (accessor->Property) {
        if (!accessor->Property->Set) throw ScriptError("it can only be read");
        lua_remove(lua, 2);
        return accessor->Property->Set(lua);
    }
    Pull(lua, 3, *accessor->Field->Type, FieldAt(lua, *accessor->Field));
    return 0;
}

// Pops the table of members and installs it in the metatable below.
void SetAccess(lua_State* lua) {
    lua_pushvalue(lua, -1);
    lua_pushcclosure(lua, &Guarded<GetMember>, 1);
    lua_setfield(lua, -3, "__index");
    lua_pushcclosure(lua, &Guarded<SetMember>, 1);
    lua_setfield(lua, -2, "__newindex");
}

int IsSameRef(lua_State* lua) {
    const AnyRef *a = FindRef(lua, 1), *b = FindRef(lua, 2);
    lua_pushboolean(lua, a && b && *a == *b);
    return 1;
}
int RefToText(lua_State* lua) { // __tostring
    const AnyRef* ref = FindRef(lua, 1);
    Referable* target = ref ? ref->Target() : nullptr;
    std::string text = "destroyed";
    if (auto* object = dynamic_cast<Object*>(target)) text = "Object " + object->Path();
    if (auto* component = dynamic_cast<Component*>(target))
        text = Format("{0} of {1}", component->Class().Name, component->Owner().Path());
    lua_pushlstring(lua, text.data(), text.size());
    return 1;
}

// --- Bound classes

void PushBoundMetatable(lua_State* lua, const BoundType& type) {
    if (lua_rawgetp(lua, LUA_REGISTRYINDEX, &type) == LUA_TTABLE) return;
    lua_pop(lua, 1);
    lua_newtable(lua);
    lua_newtable(lua);
    AddMembers(lua, &type);
    SetAccess(lua);
    lua_pushcfunction(lua, [](lua_State* lua) {
        HandleAt<BoundHandle>(lua, 1).~BoundHandle();
        return 0;
    });
    lua_setfield(lua, -2, "__gc");
    lua_pushcfunction(lua, [](lua_State* lua) {
        bool isSame = SortAt(lua, 1) == HandleSort::Bound && SortAt(lua, 2) == HandleSort::Bound;
        lua_pushboolean(lua, isSame && HandleAt<BoundHandle>(lua, 1).Object == HandleAt<BoundHandle>(lua, 2).Object);
        return 1;
    });
    lua_setfield(lua, -2, "__eq");
    lua_pushboolean(lua, false); // hides the metatable from scripts
    lua_setfield(lua, -2, "__metatable");
    lua_pushvalue(lua, -1);
    lua_rawsetp(lua, LUA_REGISTRYINDEX, &type);
}

// --- Events of components, as in onClick:AddListener(function)

const Kind& EventAt(lua_State* lua, void** event) {
    if (SortAt(lua, 1) != HandleSort::Event) throw ScriptError("expected an event; is it called with a colon?");
    auto& handle = HandleAt<EventHandle>(lua, 1);
    Referable* owner = handle.Owner.Target();
    if (!owner) throw ScriptError("its owner is destroyed");
    *event = reinterpret_cast<std::byte*>(owner) + handle.Field->Offset;
    return *handle.Field->Type;
}
int AddListener(lua_State* lua) {
    void* event;
    const Kind& kind = EventAt(lua, &event);
    if (!lua_isfunction(lua, 2)) ThrowCast(lua, 2, "function");
    ScriptValue function(lua, 2);
    kind.SetCall(event, [function](auto kinds, void** args, const Kind& resultKind, void* result) {
        function.CallWith(kinds, args, resultKind, result);
    });
    return 0;
}
int RemoveAllListeners(lua_State* lua) {
    void* event;
    EventAt(lua, &event).Clear(event);
    return 0;
}
int Invoke(lua_State* lua) {
    void* event;
    const Kind& kind = EventAt(lua, &event);
    kind.Raise(event, Arguments(lua, 2, kind.Args).At());
    return 0;
}

// --- Types, as in GameData.Version, Vector3(), GetComponent(Button)

int Construct(lua_State* lua) {
    const BoundType* type = HandleAt<TypeHandle>(lua, 1).Type;
    if (!type || !type->Construct) throw ScriptError("scripts can't create objects of this type");
    return type->Construct(lua);
}

int FindGlobal(lua_State* lua) { // __index of the global table: looks up types by name on first use
    const char* name = lua_type(lua, 2) == LUA_TSTRING ? lua_tostring(lua, 2) : "";
    const BoundType* type = FindBoundType(name);
    const ClassInfo* classInfo = type ? type->Class : FindClass(name);
    if ((!type && !classInfo) || !*name) return 0;
    NewHandle<TypeHandle>(lua, {HandleSort::Type, type, classInfo});
    lua_newtable(lua); // the handle's metatable
    lua_newtable(lua);
    if (classInfo)
        AddMembers(lua, classInfo);
    else
        AddMembers(lua, type);
    SetAccess(lua);
    lua_pushcfunction(lua, &Guarded<Construct>);
    lua_setfield(lua, -2, "__call");
    lua_pushboolean(lua, false);
    lua_setfield(lua, -2, "__metatable");
    lua_setmetatable(lua, -2);
    lua_pushvalue(lua, 2);
    lua_pushvalue(lua, -2);
    lua_rawset(lua, 1);
    return 1;
}

int Exists(lua_State* lua) { // false for nil and destroyed objects
    const AnyRef* ref = FindRef(lua, 1);
    lua_pushboolean(lua, ref ? bool(*ref) : !lua_isnoneornil(lua, 1));
    return 1;
}

} // namespace

HandleSort SortAt(lua_State* lua, int index) {
    auto* sort = lua_type(lua, index) == LUA_TUSERDATA ? static_cast<HandleSort*>(lua_touserdata(lua, index)) : nullptr;
    return sort ? *sort : HandleSort::None;
}

const AnyRef* FindRef(lua_State* lua, int index) {
    return SortAt(lua, index) == HandleSort::Ref ? &HandleAt<RefHandle>(lua, index).Ref : nullptr;
}

Referable& TargetAt(lua_State* lua, int index) {
    const AnyRef* ref = FindRef(lua, index);
    if (!ref) ThrowCast(lua, index, "scene object or component");
    if (Referable* target = ref->Target()) return *target;
    throw ScriptError("it is destroyed");
}

void PushRef(lua_State* lua, const AnyRef& ref) {
    Referable* target = ref.Target();
    if (!target) return lua_pushnil(lua);
    NewHandle<RefHandle>(lua, {HandleSort::Ref, ref});
    PushMetatable(lua, target->Class());
    lua_setmetatable(lua, -2);
}

void PushMetatable(lua_State* lua, const ClassInfo& type) {
    if (lua_rawgetp(lua, LUA_REGISTRYINDEX, &type) == LUA_TTABLE) return;
    lua_pop(lua, 1);
    lua_newtable(lua);
    lua_newtable(lua);
    AddMembers(lua, &type);
    SetAccess(lua);
    lua_pushcfunction(lua, &IsSameRef);
    lua_setfield(lua, -2, "__eq");
    lua_pushcfunction(lua, &Guarded<RefToText>);
    lua_setfield(lua, -2, "__tostring");
    lua_pushboolean(lua, false);
    lua_setfield(lua, -2, "__metatable");
    lua_pushvalue(lua, -1);
    lua_rawsetp(lua, LUA_REGISTRYINDEX, &type);
}

void PushBound(lua_State* lua, const char* tag, void* object, std::shared_ptr<void> owner) {
    if (!object) return lua_pushnil(lua);
    const BoundType& type = BoundTypeOf(tag);
    NewHandle<BoundHandle>(lua, {HandleSort::Bound, &type, object, std::move(owner)});
    PushBoundMetatable(lua, type);
    lua_setmetatable(lua, -2);
}

void* BoundAt(lua_State* lua, int index, const char* tag, std::shared_ptr<void>* owner) {
    if (lua_isnoneornil(lua, index)) return nullptr;
    if (SortAt(lua, index) != HandleSort::Bound) ThrowCast(lua, index, BoundTypeOf(tag).Name);
    auto& handle = HandleAt<BoundHandle>(lua, index);
    if (owner) *owner = handle.Owner;
    void* object = handle.Object;
    for (const BoundType* type = handle.Type; type; type = type->Base) {
        if (type->Tag == tag) return object;
        if (type->ToBase) object = type->ToBase(object);
    }
    throw common::InvalidCastError(Format("expected a {0}, not a {1}", BoundTypeOf(tag).Name, handle.Type->Name));
}

void PushObject(lua_State* lua, const common::Value& value) {
    const common::Value::Object& object = *value.AsObject();
    if (object.Type == TypeTag<AnyRef>()) return PushRef(lua, *static_cast<AnyRef*>(object.Data.get()));
    if (object.Type == TypeTag<ScriptValue>()) return static_cast<ScriptValue*>(object.Data.get())->Push(lua);
    const BoundType& type = BoundTypeOf(object.Type);
    if (type.Record) return Push(lua, *type.Record, object.Data.get());
    PushBound(lua, object.Type, object.Data.get(), object.Data);
}

const ClassInfo* ClassAt(lua_State* lua, int index) {
    if (lua_isnoneornil(lua, index)) return nullptr;
    const ClassInfo* found = SortAt(lua, index) == HandleSort::Type ? HandleAt<TypeHandle>(lua, index).Class
                             : lua_type(lua, index) == LUA_TSTRING  ? FindClass(lua_tostring(lua, index))
                                                                    : nullptr;
    if (!found) throw ScriptError(Format("no component class {0}", luaL_tolstring(lua, index, nullptr)));
    return found;
}

void OpenTypes(lua_State* lua) {
    lua_newtable(lua);
    lua_newtable(lua);
    for (auto [name, function] :
         {std::pair{"AddListener", &Guarded<AddListener>},
          std::pair{"RemoveAllListeners", &Guarded<RemoveAllListeners>}, std::pair{"Invoke", &Guarded<Invoke>}}) {
        lua_pushcfunction(lua, function);
        lua_setfield(lua, -2, name);
    }
    lua_setfield(lua, -2, "__index");
    lua_pushboolean(lua, false);
    lua_setfield(lua, -2, "__metatable");
    lua_rawsetp(lua, LUA_REGISTRYINDEX, &EventKey);

    lua_register(lua, "Exists", &Exists);
    lua_pushglobaltable(lua);
    lua_newtable(lua);
    lua_pushcfunction(lua, &Guarded<FindGlobal>);
    lua_setfield(lua, -2, "__index");
    lua_setmetatable(lua, -2);
    lua_pop(lua, 1);
}

} // namespace engine
