#pragma once
// HashOf and Dump: separate from serializer.h because few files need them.
#include "lockstep/frame/serializer.h"

namespace lockstep {

template <class T>
int32_t HashOf(const T& value) {
    if constexpr (requires { value.GetHashCode(); }) {
        return value.GetHashCode();
    } else if constexpr (common::IsRecord<T>) {
        constexpr size_t count = T::WithFields([](auto... f) { return sizeof...(f); });
        std::array<std::pair<std::string_view, int32_t>, count> hashes;
        size_t i = 0;
        common::ForEachField(value,
                             [&](std::string_view name, const auto& field) { hashes[i++] = {name, HashOf(field)}; });
        std::sort(hashes.begin(), hashes.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
        uint32_t hash = uint32_t(T::HashSeed);
        for (const auto& h : hashes) hash = hash * 31 + uint32_t(h.second);
        return int32_t(hash);
    } else if constexpr (detail::IsArray<T>::value) {
        uint32_t hash = 0;
        for (const auto& element : value) hash = hash * 31 + uint32_t(HashOf(element));
        return int32_t(hash);
    } else if constexpr (IsCollectionRef<T>) {
        return int32_t(value.Ptr);
    } else if constexpr (requires { T::Length, T::HashSeed; }) {
        uint32_t hash = 0;
        for (uint64_t word : value.Words) hash = hash * 31 + uint32_t(word ^ word >> 32);
        return int32_t(hash + uint32_t(T::HashSeed));
    } else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) {
        if constexpr (sizeof(T) == 8)
            return int32_t(uint32_t(uint64_t(value)) ^ uint32_t(uint64_t(value) >> 32));
        else
            return int32_t(value);
    } else if constexpr (std::is_same_v<T, Bool32>) {
        return value.Value;
    } else {
        return HashValue(value);
    }
}

template <class T>
void Dump(std::string& out, const std::string& path, const T& value, FrameHeap* heap) {
    if constexpr (requires { value.Dump(out, path, heap); }) {
        value.Dump(out, path, heap);
    } else if constexpr (common::IsRecord<T>) {
        common::ForEachField(value, [&](std::string_view name, const auto& field) {
            Dump(out, path.empty() ? std::string(name) : path + "." + std::string(name), field, heap);
        });
    } else if constexpr (detail::IsArray<T>::value) {
        for (size_t i = 0; i < value.size(); ++i) Dump(out, path + "[" + std::to_string(i) + "]", value[i], heap);
    } else if constexpr (detail::IsListRef<T>::value) {
        if (!detail::IsLive<FrameListHeader>(*heap, value.Ptr)) return DumpLine(out, path, "none");
        FrameList<typename T::Element> list(heap, value.Ptr);
        DumpLine(out, path + ".Count", std::to_string(list.Count()));
        for (int i = 0; i < list.Count(); ++i) Dump(out, path + "[" + std::to_string(i) + "]", list[i], heap);
    } else if constexpr (detail::IsDictionaryRef<T>::value) {
        if (!detail::IsLive<FrameDictionaryHeader>(*heap, value.Ptr)) return DumpLine(out, path, "none");
        FrameDictionary<typename T::Key, typename T::Value> dictionary(heap, value.Ptr);
        auto* head = dictionary.Header();
        DumpLine(out, path + ".Count", std::to_string(head->Count));
        for (int slot = 0; slot < head->Slots; ++slot) {
            auto& e = dictionary.Entries()[slot];
            std::string place = path + "{" + std::to_string(slot) + "}";
            if (e.Next < -1) {
                DumpLine(out, place, "free, next " + std::to_string(-3 - e.Next));
                continue;
            }
            Dump(out, place + ".Key", e.Key, heap);
            Dump(out, place + ".Value", e.Value, heap);
        }
    } else if constexpr (std::is_same_v<T, Bool32>) {
        DumpLine(out, path, value ? "true" : "false");
    } else if constexpr (std::is_integral_v<T>) {
        DumpLine(out, path, std::to_string(value));
    } else if constexpr (std::is_enum_v<T> && !requires { ToText(value); }) {
        DumpLine(out, path, std::to_string(int64_t(value)));
    } else if constexpr (requires { T::Length, T::HashSeed; }) {
        for (size_t i = 0; i < value.Words.size(); ++i)
            DumpLine(out, path + "[" + std::to_string(i) + "]", std::to_string(value.Words[i]));
    } else {
        DumpLine(out, path, ToText(value));
    }
}

} // namespace lockstep
