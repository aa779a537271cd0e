#pragma once
#include <array>
#include <concepts>
#include <cstdint>
#include <string_view>
#include <type_traits>

// Compile-time reflection. One RECORD line lists a struct's fields for all generic code: serializer, checksum, hash,
// templates, text dump, content files:
//     struct HarmInfo { HarmSource Source; int32_t Val; RECORD(HarmInfo, 547, Source, Val) };
// The number is the seed of the record's hash.
namespace common {

template <class R, class T>
struct Field {
    std::string_view Name;
    T R::* Member;
    using Type = T;
};
template <class R, class T>
Field(std::string_view, T R::*) -> Field<R, T>;

template <class T>
concept IsRecord = requires {
    std::remove_cvref_t<T>::TypeName;
    std::remove_cvref_t<T>::HashSeed;
};

// Calls f(name, value) for each field in order. R::WithFields(f) passes all fields to f at once.
template <IsRecord R, class F>
constexpr void ForEachField(R& record, F&& f) {
    std::remove_const_t<R>::WithFields([&](auto... field) { (f(field.Name, record.*(field.Member)), ...); });
}

} // namespace common

#define REC_PARENS ()
#define REC_EXPAND(...) REC_EXPAND4(REC_EXPAND4(REC_EXPAND4(REC_EXPAND4(__VA_ARGS__))))
#define REC_EXPAND4(...) REC_EXPAND3(REC_EXPAND3(REC_EXPAND3(REC_EXPAND3(__VA_ARGS__))))
#define REC_EXPAND3(...) REC_EXPAND2(REC_EXPAND2(REC_EXPAND2(REC_EXPAND2(__VA_ARGS__))))
#define REC_EXPAND2(...) __VA_ARGS__
#define REC_EACH(m, ...) __VA_OPT__(REC_EXPAND(REC_EACH_(m, __VA_ARGS__)))
#define REC_EACH_(m, a, ...) m(a) __VA_OPT__(, REC_AGAIN REC_PARENS(m, __VA_ARGS__))
#define REC_AGAIN() REC_EACH_

#define REC_FIELD(f) \
    ::common::Field<Rec, decltype(Rec::f)> { #f, &Rec::f }
// WithFields is a template, so that it is only compiled where it is used.
#define RECORD(Type, Seed, ...)                         \
    using Self = Type;                                  \
    static constexpr int32_t HashSeed = Seed;           \
    static constexpr std::string_view TypeName = #Type; \
    template <class F, class Rec = Type>                \
    static constexpr auto WithFields(F&& f) {           \
        return f(REC_EACH(REC_FIELD, __VA_ARGS__));     \
    }
// For a derived class: the fields of the base class come first.
#define RECORD_OF(Base, Type, Seed, ...)                                                                     \
    using Self = Type;                                                                                       \
    static constexpr int32_t HashSeed = Seed;                                                                \
    static constexpr std::string_view TypeName = #Type;                                                      \
    template <class F, class Rec = Type>                                                                     \
    static constexpr auto WithFields(F&& f) {                                                                \
        return Base::WithFields([&](auto... base) { return f(base..., REC_EACH(REC_FIELD, __VA_ARGS__)); }); \
    }
