#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "lockstep/frame/serializer.h"

// The process-wide registry of component types. The framework's own have the numbers 1 to 19, then the game's follow in
// the order of registration. A component is a plain record in the frame's memory.
namespace common {
class JsonValue;
}
namespace lockstep {

class FrameCore;
class FrameSharedContext;

// Reads a component of an entity template from JSON. Defined in lockstep/assets/value_template.h, which files that
// register components include.
template <class T>
void ReadComponent(const common::JsonValue& json, void* component);

// Number of a component type. Specialised next to the list of types, so that it is known for types that are only
// declared: template <> inline constexpr int ComponentId<sim::Avatar> = 23;
template <class T>
inline constexpr int ComponentId = [] {
    static_assert(!std::is_same_v<T, T>, "not a component, or the list that numbers it is not included");
    return 0;
}();

constexpr int FirstGameComponent = 20;
constexpr int MaxComponentTypes = 128;

enum class ComponentKindFlags : uint8_t { None = 0, Singleton = 1 };

struct ComponentType {
    std::string_view Name;
    uint32_t Size = 0;
    ComponentKindFlags Flags = ComponentKindFlags::None;
    void (*Serialize)(StateSerializer&, void* component) = nullptr;
    void (*ClearPointers)(void* component) = nullptr; // null: the type has no collections
    void (*Dump)(std::string& out, const std::string& path, const void* component, FrameHeap* heap) = nullptr;
    void (*Read)(const common::JsonValue& json, void* component) = nullptr;
};

class ComponentRegistry {
  public:
    // The first call registers the framework's types, then the game's; later calls do nothing.
    static void Initialize(void (*registerGame)(ComponentRegistry&));
    static const ComponentRegistry& Get();

    template <class T>
    void Add(ComponentKindFlags flags = ComponentKindFlags::None) {
        static_assert(ComponentId<T> > 0 && std::is_trivially_copyable_v<T>);
        ComponentType type{T::TypeName,
                           sizeof(T),
                           flags,
                           [](StateSerializer& s, void* c) { Serialize(s, *static_cast<T*>(c)); },
                           nullptr,
                           [](std::string& out, const std::string& path, const void* c, FrameHeap* heap) {
                               Dump(out, path, *static_cast<const T*>(c), heap);
                           },
                           &ReadComponent<T>};
        if constexpr (HoldsCollections<T>())
            type.ClearPointers = [](void* c) { ClearCollections(*static_cast<T*>(c)); };
        AddType(ComponentId<T>, type);
    }
    int Count() const { return int(m_types.size()); } // including the unused number 0
    const ComponentType& operator[](int id) const { return m_types[size_t(id)]; }
    int Find(std::string_view name) const; // 0: none

  private:
    void AddType(int id, const ComponentType& type);
    std::vector<ComponentType> m_types{ComponentType{}};
};

} // namespace lockstep
