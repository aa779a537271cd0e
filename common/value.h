#pragma once
#include <concepts>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "common/errors.h"

// A dynamically typed value, for arguments of global events, scripts and text placeholders:
//     Value args[] = {entity, 3, "Fire"};   int count = args[1].As<int>();
// For other types, define two functions in their namespace:
//     Value ToValue(const Point& point);   void FromValue(const Value& value, Point& point);
namespace common {

template <class T>
concept SharedPointer = requires { requires std::same_as<T, std::shared_ptr<typename T::element_type>>; };

class Value {
  public:
    struct Vector {
        float X = 0, Y = 0, Z = 0;
        bool operator==(const Vector&) const = default;
    };
    struct Handle { // an entity or another object with a numeric id
        uint64_t Raw = 0;
        bool operator==(const Handle&) const = default;
    };
    using List = std::vector<Value>;

    Value() = default; // empty
    Value(std::nullptr_t) {}
    Value(bool value) : m_data(value) {}
    template <std::integral T>
    Value(T value) : m_data(int64_t(value)) {}
    template <std::floating_point T>
    Value(T value) : m_data(double(value)) {}
    template <class T>
    requires std::is_enum_v<T>
    Value(T value) : m_data(int64_t(value)) {}
    Value(const char* text) : m_data(std::string(text)) {}
    Value(std::string_view text) : m_data(std::string(text)) {}
    Value(std::string text) : m_data(std::move(text)) {}
    Value(Vector vector) : m_data(vector) {}
    Value(Handle handle) : m_data(handle) {}
    Value(List list) : m_data(std::make_shared<const List>(std::move(list))) {}
    template <class T>
    Value(std::shared_ptr<T> object) : m_data(Object{std::move(object), &TypeTag<T>}) {}
    template <class T>
    requires requires(const T& value) {
        { ToValue(value) } -> std::same_as<Value>;
    }
    Value(const T& value) : Value(ToValue(value)) {}

    bool IsEmpty() const { return m_data.index() == 0; }
    template <class T> // bool, int64_t, double, std::string, Vector or Handle
    bool Is() const {
        return std::holds_alternative<T>(m_data);
    }
    bool IsNumber() const { return Is<int64_t>() || Is<double>(); }
    bool IsList() const { return Is<std::shared_ptr<const List>>(); }

    // InvalidCastError if the value is of another type. Integers and floating-point numbers convert to each other,
    // truncating fractions.
    template <class T>
    T As() const {
        if constexpr (std::same_as<T, bool> || std::same_as<T, std::string> || std::same_as<T, Vector> ||
                      std::same_as<T, Handle>) {
            return Get<T>();
        } else if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
            return Is<double>() ? T(Get<double>()) : T(Get<int64_t>());
        } else if constexpr (SharedPointer<T>) {
            if (IsEmpty()) return nullptr;
            const Object& object = Get<Object>();
            if (object.Type != &TypeTag<typename T::element_type>) throw InvalidCastError();
            return std::static_pointer_cast<typename T::element_type>(object.Data);
        } else {
            T value;
            FromValue(*this, value);
            return value;
        }
    }
    const List& AsList() const { return *Get<std::shared_ptr<const List>>(); }

    struct Object {
        std::shared_ptr<void> Data;
        const char* Type; // TypeOf its class
    };
    const Object* AsObject() const { return std::get_if<Object>(&m_data); } // null: not an object
    template <class T>
    static constexpr const char* TypeOf() {
        return &TypeTag<T>;
    }

    friend std::string ToText(const Value& value); // as shown for a text placeholder

  private:
    template <class T>
    static constexpr char TypeTag = 0; // its address identifies the type
    template <class T>
    const T& Get() const {
        if (const T* value = std::get_if<T>(&m_data)) return *value;
        throw InvalidCastError();
    }

    std::variant<std::monostate, bool, int64_t, double, std::string, Vector, Handle, std::shared_ptr<const List>,
                 Object>
        m_data;
};

} // namespace common
