#pragma once
#include <map>
#include <optional>

#include "common/ordered_map.h"
#include "common/task.h"
#include "engine/reflect/register.h"
#include "engine/script/convert.h"
#include "engine/ui/sprite.h"

// Declares classes and functions for scripts, in addition to the members in COMPONENT lines. In a source file:
//     SCRIPT_TYPE(GameData)
//         .Functions(SCRIPT_MEMBERS(GameData, UpdateToken, SetUserId))            // GameData.UpdateToken(a, b)
//         .Properties(SCRIPT_MEMBERS(GameData, Version, SkinId))                  // GameData.Version
//         .Property("UserToken", &GameData::UserToken, &GameData::SetUserToken)   // GameData.UserToken = "..."
//         .Function("Buy", &BuyForScripts);                                       // with another name than in C++
//     SCRIPT_NAMESPACE(ServerUtils).Functions(SCRIPT_MEMBERS(ServerUtils, SetUnlockNodes));
//     SCRIPT_ENUM(RoomState);                                                    // RoomState.Playing
//     SCRIPT_RECORD(RoomPacket);  // for records in events: boxed in a common::Value as a shared_ptr
// Scripts call methods as object:Method(...). Numbers, text, vectors, lists and records are passed by value, even
// behind a pointer; so are maps, but only from C++ to scripts. Sprites are passed by name. Components, scene objects
// and classes with a SCRIPT_TYPE are passed as handles, script functions as std::function, and tasks as objects with
// GetAwaiter(). Trailing arguments are optional.
namespace engine {

template <class T>
constexpr const char* TypeTag() { // identifies the class, even in boxed values
    return common::Value::TypeOf<T>();
}

struct BoundMember {
    std::function<int(lua_State*)> Call;     // for functions and methods
    std::function<int(lua_State*)> Get, Set; // for properties
};
struct BoundType {
    std::string Name;
    const char* Tag = nullptr;        // TypeTag of the C++ class; null: a namespace
    const ClassInfo* Class = nullptr; // for components and scene objects
    const Kind* Record = nullptr;     // for types passed by value
    const BoundType* Base = nullptr;
    void* (*ToBase)(void*) = nullptr;
    std::function<int(lua_State*)> Construct;
    std::map<std::string, BoundMember> Members;
};
BoundType& AddBoundType(std::string name, const char* tag, const ClassInfo* classInfo);
BoundType& BoundTypeOf(const char* tag); // creates an unnamed entry if the class isn't declared

// Handles of objects outside the scene. An object without an owner must outlive the script.
void PushBound(lua_State* lua, const char* tag, void* object, std::shared_ptr<void> owner);
void* BoundAt(lua_State* lua, int index, const char* tag, std::shared_ptr<void>* owner = nullptr);
const ClassInfo* ClassAt(lua_State* lua, int index); // the argument is Button or "Button"; null: nil
lua_State* Enter(const ScriptValue& function);       // pushes the function. Throws ScriptError if its script is closed.

class ScriptTask { // a task of any type, for scripts
  public:
    virtual ~ScriptTask() = default;
    virtual bool IsDone() const = 0;
    virtual int Push(lua_State* lua) const = 0; // pushes its result, or throws its error
    virtual void OnDone(std::function<void()> call) const = 0;
};

namespace detail {

template <class T>
constexpr bool IsSceneThing = std::is_base_of_v<Referable, T>;
template <class T>
struct Shape {
    static constexpr bool IsHandled = // passed as a handle
        std::is_class_v<T> && (!common::IsRecord<T> || requires { typename T::IsHandled; }) &&
        FloatCount<T>::value == 0 && !std::is_same_v<T, std::string> && !std::is_same_v<T, std::string_view> &&
        !std::is_same_v<T, Color> && !std::is_base_of_v<AssetPath, T> && !std::is_base_of_v<AnyRef, T> &&
        !std::is_same_v<T, common::Value> && !std::is_same_v<T, ScriptValue>;
};
template <class T>
struct Shape<std::vector<T>> {
    static constexpr bool IsHandled = false;
    using Item = T;
};
template <class K, class V>
struct Shape<std::map<K, V>> {
    static constexpr bool IsHandled = false;
    using Key = K;
};
template <class K, class V>
struct Shape<common::OrderedMap<K, V>> : Shape<std::map<K, V>> {};
template <class T>
struct Shape<std::optional<T>> {
    static constexpr bool IsHandled = false;
    using Maybe = T;
};
template <class T>
struct Shape<std::shared_ptr<T>> {
    static constexpr bool IsHandled = false;
    using Shared = T;
};
template <class T>
struct Shape<common::Task<T>> {
    static constexpr bool IsHandled = false;
    using Awaited = T;
};
template <class R, class... A>
struct Shape<std::function<R(A...)>> {
    static constexpr bool IsHandled = false;
    static std::function<R(A...)> Make(ScriptValue function);
};

template <class T>
void PushAs(lua_State* lua, const T& value);
template <class T>
T PullAs(lua_State* lua, int index);

template <class T>
struct TaskOf : ScriptTask {
    explicit TaskOf(common::Task<T> task) : Task(std::move(task)) {}
    bool IsDone() const override { return Task.IsDone(); }
    int Push(lua_State* lua) const override {
        if constexpr (std::is_void_v<T>) {
            Task.Result();
            return 0;
        } else {
            PushAs(lua, Task.Result());
            return 1;
        }
    }
    void OnDone(std::function<void()> call) const override { CallWhenDone(Task, std::move(call)); }
    static common::Task<> CallWhenDone(common::Task<T> task, std::function<void()> call) {
        try {
            co_await task;
        } catch (...) { // reported by GetResult
        }
        call();
    }
    common::Task<T> Task;
};

template <class T>
void PushAs(lua_State* lua, const T& value) {
    using S = Shape<T>;
    if constexpr (std::is_same_v<T, ScriptValue>) {
        value.Push(lua);
    } else if constexpr (std::is_same_v<T, common::Value>) {
        Push(lua, value);
    } else if constexpr (std::is_convertible_v<T, std::string_view>) {
        std::string_view text = value;
        lua_pushlstring(lua, text.data(), text.size());
    } else if constexpr (requires { typename S::Item; }) {
        lua_createtable(lua, int(value.size()), 0);
        for (size_t i = 0; i < value.size(); ++i) {
            PushAs<typename S::Item>(lua, value[i]);
            lua_rawseti(lua, -2, int(i) + 1);
        }
    } else if constexpr (requires { typename S::Key; }) {
        lua_newtable(lua);
        for (const auto& [key, item] : value) {
            PushAs(lua, key);
            PushAs(lua, item);
            lua_rawset(lua, -3);
        }
    } else if constexpr (requires { typename S::Maybe; }) {
        if (value)
            PushAs(lua, *value);
        else
            lua_pushnil(lua);
    } else if constexpr (requires { typename S::Shared; }) {
        PushBound(lua, TypeTag<std::remove_const_t<typename S::Shared>>(),
                  const_cast<void*>(static_cast<const void*>(value.get())),
                  std::const_pointer_cast<std::remove_const_t<typename S::Shared>>(value));
    } else if constexpr (requires { typename S::Awaited; }) {
        std::shared_ptr<ScriptTask> task = std::make_shared<TaskOf<typename S::Awaited>>(value);
        PushAs(lua, task);
    } else if constexpr (std::is_pointer_v<T>) {
        using X = std::remove_const_t<std::remove_pointer_t<T>>;
        if constexpr (IsSceneThing<X>)
            PushRef(lua, AnyRef(value));
        else if constexpr (std::is_same_v<X, Sprite>)
            PushAs<std::string>(lua, value ? value->Name : "");
        else if constexpr (requires { typename Shape<X>::Item; })
            PushAs(lua, value ? *value : X());
        else if constexpr (common::IsRecord<X> && !Shape<X>::IsHandled)
            value ? PushAs(lua, *value) : lua_pushnil(lua);
        else
            PushBound(lua, TypeTag<X>(), const_cast<X*>(value), {});
    } else if constexpr (std::is_enum_v<T>) {
        lua_pushinteger(lua, int64_t(value));
    } else if constexpr (S::IsHandled && IsSceneThing<T>) {
        PushRef(lua, AnyRef(&value));
    } else if constexpr (S::IsHandled) {
        static_assert(std::is_copy_constructible_v<T>);
        PushAs(lua, std::make_shared<T>(value));
    } else {
        Push(lua, KindOf<T>, &value);
    }
}

template <class T>
T PullAs(lua_State* lua, int index) {
    using S = Shape<T>;
    if constexpr (std::is_same_v<T, ScriptValue>) {
        return ScriptValue(lua, index);
    } else if constexpr (std::is_same_v<T, common::Value>) {
        return PullValue(lua, index);
    } else if constexpr (requires { typename S::Item; }) {
        T list;
        if (lua_isnoneornil(lua, index)) return list;
        if (!lua_istable(lua, index)) ThrowCast(lua, index, "list");
        for (int i = 1, count = int(lua_rawlen(lua, index)); i <= count; ++i) {
            lua_rawgeti(lua, index, i);
            list.push_back(PullAs<typename S::Item>(lua, lua_gettop(lua)));
            lua_pop(lua, 1);
        }
        return list;
    } else if constexpr (requires { typename S::Maybe; }) {
        if (lua_isnoneornil(lua, index)) return {};
        return PullAs<typename S::Maybe>(lua, index);
    } else if constexpr (requires { typename S::Shared; }) {
        using X = std::remove_const_t<typename S::Shared>;
        std::shared_ptr<void> owner;
        void* object = BoundAt(lua, index, TypeTag<X>(), &owner);
        return std::shared_ptr<X>(std::move(owner), static_cast<X*>(object));
    } else if constexpr (requires { S::Make(ScriptValue()); }) {
        if (lua_isnoneornil(lua, index)) return {};
        if (!lua_isfunction(lua, index)) ThrowCast(lua, index, "function");
        return S::Make(ScriptValue(lua, index));
    } else if constexpr (std::is_same_v<T, const ClassInfo*>) {
        return ClassAt(lua, index);
    } else if constexpr (std::is_pointer_v<T>) {
        using X = std::remove_const_t<std::remove_pointer_t<T>>;
        if constexpr (IsSceneThing<X>) {
            Ref<X> ref;
            Pull(lua, index, KindOf<Ref<X>>, &ref);
            return ref.Get();
        } else
            return static_cast<X*>(BoundAt(lua, index, TypeTag<X>()));
    } else if constexpr (std::is_enum_v<T>) {
        return T(PullAs<std::underlying_type_t<T>>(lua, index));
    } else {
        T value{};
        Pull(lua, index, KindOf<T>, &value);
        return value;
    }
}

template <class R, class... A>
std::function<R(A...)> Shape<std::function<R(A...)>>::Make(ScriptValue function) {
    return [function = std::move(function)](A... args) -> R {
        if constexpr (std::is_void_v<R>)
            if (function.IsNil()) return; // its script is closed
        lua_State* lua = Enter(function);
        (PushAs<std::remove_cvref_t<A>>(lua, args), ...);
        CallTop(lua, sizeof...(A), std::is_void_v<R> ? 0 : 1);
        if constexpr (!std::is_void_v<R>) {
            std::optional<R> result;
            try {
                result.emplace(PullAs<R>(lua, lua_gettop(lua)));
            } catch (...) {
                lua_pop(lua, 1);
                throw;
            }
            lua_pop(lua, 1);
            return std::move(*result);
        }
    };
}

// Holds a converted argument during a call: a pointer for handle types, the string for a string_view.
template <class A>
struct Argument {
    using Plain = std::remove_cvref_t<A>;
    static constexpr bool IsText = std::is_same_v<Plain, std::string_view> || std::is_same_v<Plain, const char*>;
    static constexpr bool IsPointed = Shape<Plain>::IsHandled && std::is_reference_v<A>;
    using Stored = std::conditional_t<IsText, std::string, std::conditional_t<IsPointed, Plain*, Plain>>;
    Stored Value;
    Argument(lua_State* lua, int index) : Value(PullAs<Stored>(lua, index)) {
        if constexpr (IsPointed)
            if (!Value) ThrowCast(lua, index, common::TypeName<Plain>());
    }
    A Get() {
        if constexpr (std::is_same_v<Plain, const char*>)
            return Value.c_str();
        else if constexpr (IsPointed)
            return static_cast<A>(*Value);
        else
            return static_cast<A>(Value);
    }
};

template <class R, class Fn>
int PushResult(lua_State* lua, Fn&& call) {
    if constexpr (std::is_void_v<R>) {
        call();
        return 0;
    } else {
        using Plain = std::remove_cvref_t<R>;
        if constexpr (std::is_reference_v<R> && Shape<Plain>::IsHandled)
            PushAs(lua, &call());
        else
            PushAs<Plain>(lua, call());
        return 1;
    }
}
template <class R, class... A, class Fn>
int CallFrom(lua_State* lua, int first, Fn&& call) {
    return [&]<size_t... I>(std::index_sequence<I...>) {
        std::tuple<Argument<A>...> args{Argument<A>(lua, first + int(I))...};
        return PushResult<R>(lua, [&]() -> R { return call(std::get<I>(args).Get()...); });
    }(std::index_sequence_for<A...>());
}

template <class C>
C& SelfAt(lua_State* lua) {
    return *Argument<C&>(lua, 1).Value;
}

template <class T, class First = void, class...>
constexpr bool TakesSelf = !std::is_void_v<T> && std::is_same_v<First, std::add_lvalue_reference_t<T>>;

// Wraps functions and methods. `first`: stack index of the first argument of a static function. A function whose first
// parameter is a T& is a method.
template <class T, class R, class... A>
std::function<int(lua_State*)> MakeCall(R (*function)(A...), int first = 1) {
    if (TakesSelf<T, A...>) first = 1;
    return [function, first](lua_State* lua) { return CallFrom<R, A...>(lua, first, function); };
}
template <class T, class C, class R, class... A>
std::function<int(lua_State*)> MakeCall(R (C::*method)(A...), int = 1) {
    return [method](lua_State* lua) {
        return CallFrom<R, A...>(lua, 2, [&, self = &SelfAt<T>(lua)](auto&&... args) -> R {
            return (self->*method)(std::forward<decltype(args)>(args)...);
        });
    };
}
template <class T, class C, class R, class... A>
std::function<int(lua_State*)> MakeCall(R (C::*method)(A...) const, int = 1) {
    return [method](lua_State* lua) {
        return CallFrom<R, A...>(lua, 2, [&, self = &SelfAt<T>(lua)](auto&&... args) -> R {
            return (self->*method)(std::forward<decltype(args)>(args)...);
        });
    };
}

} // namespace detail

template <class M>
struct NamedMember {
    const char* Name;
    M Member;
};
template <class M>
NamedMember(const char*, M) -> NamedMember<M>;

template <class T> // void: a namespace
class ScriptType {
  public:
    explicit ScriptType(std::string name) {
        if constexpr (std::is_void_v<T>)
            m_type = &AddBoundType(std::move(name), nullptr, nullptr);
        else if constexpr (std::is_base_of_v<Referable, T>)
            m_type = &AddBoundType(std::move(name), TypeTag<T>(), &ClassOf<T>);
        else
            m_type = &AddBoundType(std::move(name), TypeTag<T>(), nullptr);
    }

    template <class... F>
    ScriptType& Functions(NamedMember<F>... functions) {
        return (Function(functions.Name, functions.Member), ...);
    }
    template <class... M> // variables and getter functions
    ScriptType& Properties(NamedMember<M>... members) {
        auto add = [&]<class X>(const NamedMember<X>& it) -> ScriptType& {
            if constexpr (std::is_member_object_pointer_v<X> ||
                          (std::is_pointer_v<X> && std::is_object_v<std::remove_pointer_t<X>>))
                return Field(it.Name, it.Member);
            else
                return Property(it.Name, it.Member);
        };
        return (add(members), ...);
    }
    template <class F> // a method or static function; with a T& as first parameter it is a method, too
    ScriptType& Function(std::string name, F function) {
        m_type->Members[std::move(name)].Call = detail::MakeCall<T>(function);
        return *this;
    }
    template <class Get>
    ScriptType& Property(std::string name, Get getter) {
        m_type->Members[std::move(name)].Get = detail::MakeCall<T>(getter, 2);
        return *this;
    }
    template <class Get, class Set> // the setter's last parameter is the assigned value
    ScriptType& Property(std::string name, Get getter, Set setter) {
        BoundMember& member = m_type->Members[std::move(name)];
        member.Get = detail::MakeCall<T>(getter, 2);
        member.Set = detail::MakeCall<T>(setter, 2);
        return *this;
    }
    template <class V> // a static variable
    ScriptType& Field(std::string name, V* variable) {
        BoundMember& member = m_type->Members[std::move(name)];
        member.Get = [variable](lua_State* lua) {
            return detail::PushResult<V&>(lua, [=]() -> V& { return *variable; });
        };
        if constexpr (std::is_copy_assignable_v<V> && !detail::Shape<V>::IsHandled)
            member.Set = [variable](lua_State* lua) {
                *variable = detail::PullAs<V>(lua, 2);
                return 0;
            };
        return *this;
    }
    template <class C, class V>
    requires(!std::is_function_v<V>)
    ScriptType& Field(std::string name, V C::* field) {
        BoundMember& member = m_type->Members[std::move(name)];
        member.Get = [field](lua_State* lua) {
            T& self = detail::SelfAt<T>(lua);
            return detail::PushResult<V&>(lua, [&]() -> V& { return self.*field; });
        };
        if constexpr (std::is_copy_assignable_v<V> && !detail::Shape<V>::IsHandled)
            member.Set = [field](lua_State* lua) {
                detail::SelfAt<T>(lua).*field = detail::PullAs<V>(lua, 2);
                return 0;
            };
        return *this;
    }
    template <class V>
    ScriptType& Constant(std::string name, V value) {
        m_type->Members[std::move(name)].Get = [value](lua_State* lua) {
            detail::PushAs(lua, value);
            return 1;
        };
        return *this;
    }
    // For calls that need direct access to the Lua stack.
    ScriptType& Raw(std::string name, std::function<int(lua_State*)> call) {
        m_type->Members[std::move(name)].Call = std::move(call);
        return *this;
    }
    template <class... A> // allows Type(...); the script owns the result
    ScriptType& Constructor() {
        m_type->Construct = [](lua_State* lua) {
            return detail::CallFrom<std::shared_ptr<T>, A...>(
                lua, 2, [](auto&&... args) { return std::make_shared<T>(std::forward<decltype(args)>(args)...); });
        };
        return *this;
    }
    template <class B> // B needs its own SCRIPT_TYPE
    ScriptType& Base() {
        static_assert(std::is_base_of_v<B, T>);
        m_type->Base = &BoundTypeOf(TypeTag<B>());
        m_type->ToBase = [](void* object) -> void* { return static_cast<B*>(static_cast<T*>(object)); };
        return *this;
    }

  private:
    BoundType* m_type;
};
void BindEnum(std::string name, const common::EnumNameList& names);

} // namespace engine

// Lists members of a class or namespace with their names.
#define SCRIPT_MEMBERS(Type, ...) REC_EXPAND(SCRIPT_EACH(Type, __VA_ARGS__))
#define SCRIPT_EACH(Type, name, ...) \
    ::engine::NamedMember{#name, &Type::name} __VA_OPT__(, SCRIPT_AGAIN REC_PARENS(Type, __VA_ARGS__))
#define SCRIPT_AGAIN() SCRIPT_EACH

#define SCRIPT_TYPE(Type) [[maybe_unused]] static const auto Type##IsBound = ::engine::ScriptType<Type>(#Type)
#define SCRIPT_NAMESPACE(Name) [[maybe_unused]] static const auto Name##IsBound = ::engine::ScriptType<void>(#Name)
#define SCRIPT_RECORD(Type)                            \
    [[maybe_unused]] static const bool Type##IsBound = \
        (::engine::BoundTypeOf(::engine::TypeTag<Type>()).Record = &::engine::KindOf<Type>, true)
#define SCRIPT_ENUM(Type) \
    [[maybe_unused]] static const bool Type##IsBound = (::engine::BindEnum(#Type, EnumNames(Type())), true)
