#pragma once
#include <array>
#include <concepts>
#include <cstdint>
#include <string_view>
#include <type_traits>

// One line per record says which fields it has; everything generic (serializer, checksum, value hash, templates, text
// dump, content files) walks that line:
//     struct HarmInfo { HarmSource Source; int32_t Val; RECORD(HarmInfo, 547, Source, Val) };
// The number is the constant that the record's value hash starts from.
namespace common {

template <class R, class T>
struct Field {
    std::string_view Name;
    T R::*Member;
    using Type = T;
};
template <class R, class T>
Field(std::string_view, T R::*) -> Field<R, T>;

template <class T>
concept IsRecord = requires {
    std::remove_cvref_t<T>::TypeName;
    std::remove_cvref_t<T>::HashSeed;
};

// Calls f(name, value) for each field in layout order. R::WithFields(f) hands f all fields at once.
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
// Templates, so that a file pays only for the records that it walks.
#define RECORD(Type, Seed, ...)                         \
    using Self = Type;                                  \
    static constexpr int32_t HashSeed = Seed;           \
    static constexpr std::string_view TypeName = #Type; \
    template <class F, class Rec = Type>                \
    static constexpr auto WithFields(F&& f) {           \
        return f(REC_EACH(REC_FIELD, __VA_ARGS__));     \
    }
// For a class that adds fields to its base: the base's come first.
#define RECORD_OF(Base, Type, Seed, ...)                                                                     \
    using Self = Type;                                                                                       \
    static constexpr int32_t HashSeed = Seed;                                                                \
    static constexpr std::string_view TypeName = #Type;                                                      \
    template <class F, class Rec = Type>                                                                     \
    static constexpr auto WithFields(F&& f) {                                                                \
        return Base::WithFields([&](auto... base) { return f(base..., REC_EACH(REC_FIELD, __VA_ARGS__)); }); \
    }
