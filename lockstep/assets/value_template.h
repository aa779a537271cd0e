#pragma once
#include <cstring>
#include <memory>

#include "lockstep/assets/read.h"
#include "lockstep/frame/collections.h"
#include "lockstep/frame/component.h"
#include "lockstep/frame/every_field.h"

// A component's value in an entity template: its bytes, and the parts that differ between frames: map entities and
// collections. Only included by files that register components.
namespace lockstep {

class FrameCore;
struct TemplateContext;

class ValueTemplate {
  public:
    // Allocates a collection on the heap from arrays of keys and values. Lists have no keys.
    using Maker = uint32_t (*)(FrameHeap& heap, const std::byte* keys, const std::byte* values, int count);
    using Reader = void (*)(const JsonValue&, void*);

    // Reads the value; missing fields are zero.
    void Read(const JsonValue& json, size_t size, Reader read);
    void Materialize(FrameCore& frame, const TemplateContext& context, std::byte* out) const;
    size_t Size() const { return m_bytes.size(); }

    // Called by ReadValue for entities, lists and dictionaries, which are only possible in templates: elsewhere they
    // throw DataError.
    static void AddEntity(const JsonValue& json, EntityHandle* entity);
    static void AddList(const JsonValue& json, uint32_t* ref, size_t size, Reader read, Maker make);
    static void AddDictionary(const JsonValue& json, uint32_t* ref, size_t keySize, Reader readKey, size_t size,
                              Reader read, Maker make);
    static bool IsReading(); // whether this thread is reading a template

  private:
    struct Part;
    Part& AddPart(const JsonValue& json, const void* place);

    std::vector<std::byte> m_bytes;
    std::vector<Part> m_parts;
};
struct ValueTemplate::Part {
    size_t Offset;         // in the value, bytes
    int32_t MapEntity = 0; // index + 1 of a map entity; used if Make is null
    int32_t Count = 0;     // elements of the collection
    Maker Make = nullptr;
    ValueTemplate Keys, Values;
};

// Logs an error for a repeated dictionary key.
void ReportRepeatedKey();

template <class T>
void ReadValue(const JsonValue& json, FrameListRef<T>& ref) {
    ValueTemplate::AddList(json, &ref.Ptr, sizeof(T), &detail::ReadErased<T>,
                           [](FrameHeap& heap, const std::byte*, const std::byte* values, int count) {
                               uint32_t ptr = FrameList<T>::Allocate(heap, count);
                               FrameList<T> list(&heap, ptr);
                               for (int i = 0; i < count; ++i) {
                                   T value;
                                   std::memcpy(static_cast<void*>(&value), values + size_t(i) * sizeof(T), sizeof(T));
                                   list.Add(value);
                               }
                               return ptr;
                           });
}
template <class K, class V>
void ReadValue(const JsonValue& json, FrameDictionaryRef<K, V>& ref) {
    ValueTemplate::AddDictionary(json, &ref.Ptr, sizeof(K), &detail::ReadErased<K>, sizeof(V), &detail::ReadErased<V>,
                                 [](FrameHeap& heap, const std::byte* keys, const std::byte* values, int count) {
                                     uint32_t ptr = FrameDictionary<K, V>::Allocate(heap, count);
                                     FrameDictionary<K, V> dictionary(&heap, ptr);
                                     for (int i = 0; i < count; ++i) {
                                         K key;
                                         V value;
                                         std::memcpy(static_cast<void*>(&key), keys + size_t(i) * sizeof(K), sizeof(K));
                                         std::memcpy(static_cast<void*>(&value), values + size_t(i) * sizeof(V),
                                                     sizeof(V));
                                         if (dictionary.Contains(key))
                                             ReportRepeatedKey();
                                         else
                                             dictionary.Add(key, value);
                                     }
                                     return ptr;
                                 });
}

template <class T>
void ReadComponent(const JsonValue& json, void* component) {
    static_assert(NamesEveryField<T>());
    ReadValue(json, *static_cast<T*>(component));
}

} // namespace lockstep
