#include "lockstep/assets/entity_template.h"

#include <algorithm>
#include <utility>

#include "lockstep/assets/value_template.h"
#include "lockstep/frame/frame.h"
#include "lockstep/frame/sim_log.h"

namespace lockstep {
namespace {

thread_local ValueTemplate* t_reading = nullptr;

} // namespace

REGISTER_ASSET(EntityTemplate);

void ReportRepeatedKey() { SimLog::Error("A template gives a dictionary the same key twice; the first value stays"); }

bool ValueTemplate::IsReading() { return t_reading != nullptr; }

void ValueTemplate::Read(const JsonValue& json, size_t size, Reader read) {
    m_bytes.assign(size, std::byte());
    struct Scope {
        ValueTemplate* Outer;
        ~Scope() { t_reading = Outer; }
    } scope{std::exchange(t_reading, this)};
    read(json, m_bytes.data());
}

ValueTemplate::Part& ValueTemplate::AddPart(const JsonValue& json, const void* place) {
    size_t offset = size_t(static_cast<const std::byte*>(place) - m_bytes.data());
    if (offset >= m_bytes.size()) json.Fail("entities and collections must be fields of a component");
    Part& part = m_parts.emplace_back();
    part.Offset = offset;
    return part;
}

void ValueTemplate::AddEntity(const JsonValue& json, EntityHandle* entity) {
    if (!t_reading) json.Fail("entities are possible in templates only");
    int32_t index = int32_t(json.AsInt(0, std::numeric_limits<int32_t>::max()));
    if (index != 0) t_reading->AddPart(json, entity).MapEntity = index;
}

void ValueTemplate::AddList(const JsonValue& json, uint32_t* ref, size_t size, Reader read, Maker make) {
    AddDictionary(json, ref, 0, nullptr, size, read, make);
}

void ValueTemplate::AddDictionary(const JsonValue& json, uint32_t* ref, size_t keySize, Reader readKey, size_t size,
                                  Reader read, Maker make) {
    if (!t_reading) json.Fail("frame collections are possible in templates only");
    size_t count = json.AsList().Count();
    if (count == 0) return;
    Part& part = t_reading->AddPart(json, ref);
    part.Make = make;
    part.Count = int32_t(count);
    struct List {
        ValueTemplate* Outer;
        ~List() { t_reading = Outer; }
    } scope{t_reading};
    // Reads a member of all elements (null: the whole elements) into one template, so that they share its memory.
    auto readAll = [&](ValueTemplate& all, const char* member, size_t elementSize, Reader readOne) {
        all.m_bytes.assign(count * elementSize, std::byte());
        t_reading = &all;
        for (size_t i = 0; i < count; ++i)
            readOne(member ? json[i].At(member) : json[i], all.m_bytes.data() + i * elementSize);
    };
    if (readKey) {
        for (const JsonValue& entry : json)
            for (const JsonValue& member : entry.AsObject())
                if (member.Name() != "Key" && member.Name() != "Value") member.Fail("there is no such field");
        readAll(part.Keys, "Key", keySize, readKey);
    }
    readAll(part.Values, readKey ? "Value" : nullptr, size, read);
}

void ValueTemplate::Materialize(FrameCore& frame, const TemplateContext& context, std::byte* out) const {
    if (!m_bytes.empty()) std::memcpy(out, m_bytes.data(), m_bytes.size());
    for (const Part& part : m_parts) {
        if (!part.Make) {
            EntityHandle entity;
            if (context.MapEntities && size_t(part.MapEntity) <= context.MapEntities->size())
                entity = (*context.MapEntities)[size_t(part.MapEntity) - 1];
            std::memcpy(out + part.Offset, &entity, sizeof entity);
            continue;
        }
        std::vector<std::byte> keys(part.Keys.Size()), values(part.Values.Size());
        part.Keys.Materialize(frame, context, keys.data());
        part.Values.Materialize(frame, context, values.data());
        uint32_t ref = part.Make(frame.Heap(), keys.data(), values.data(), part.Count);
        std::memcpy(out + part.Offset, &ref, sizeof ref);
    }
}

EntityTemplate::EntityTemplate() = default;
EntityTemplate::~EntityTemplate() = default;

void EntityTemplate::Read(const JsonValue& json) {
    const ComponentRegistry& types = ComponentRegistry::Get();
    if (types.Count() < FirstGameComponent)
        throw common::InvalidOperationError("component types must be registered before templates load");
    for (const JsonValue& member : json)
        if (!member.Taken() && member.Name() != "Components") member.Fail("there is no such field");
    for (const JsonValue& component : json.At("Components").AsObject()) {
        int type = types.Find(component.Name());
        if (type == 0) component.Fail("there is no such component");
        m_components.emplace_back(type, std::make_unique<ValueTemplate>())
            .second->Read(component, types[type].Size, types[type].Read);
    }
    std::sort(m_components.begin(), m_components.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
}

bool EntityTemplate::Holds(int type) const {
    return std::any_of(m_components.begin(), m_components.end(),
                       [&](const auto& component) { return component.first == type; });
}

void EntityTemplate::Materialize(FrameCore& frame, EntityHandle entity, const TemplateContext& context) const {
    std::vector<std::byte> value;
    for (const auto& [type, component] : m_components) {
        // Map entities keep the position given in the map.
        if (type == ComponentId<Pose3D> && context.MapEntities && frame.Has<Pose3D>(entity)) continue;
        value.resize(component->Size());
        component->Materialize(frame, context, value.data());
        frame.SetComponent(type, entity, value.data());
    }
}

} // namespace lockstep
