#include "sim/graphs/sd_core.h"

#include <map>

#include "common/errors.h"
#include "lockstep/physics/physics.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/state_dev_parts.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

constexpr std::string_view Prefix = "Vorlan.";

std::map<std::string_view, const SdNodeClass*>& Classes() {
    static std::map<std::string_view, const SdNodeClass*> classes;
    return classes;
}

} // namespace

void sd::FailListKind() { throw common::InvalidCastError("a list of another kind was expected"); }

SdPortList::SdPortList() = default;
SdPortList::~SdPortList() = default;

SdContext::SdContext(Frame& frame, EntityHandle entity, const StateDevInst& inst)
    : F(frame), Entity(entity), InstId(inst.InstId), Id(inst.Id), KeyId(inst.KeyId), CreatedAt(inst.CreatedAt) {}

int32_t SdVarKey::Find() const {
    int32_t key = SdGraphConfig::GetVarKey(Name);
    m_key.store(key, std::memory_order_relaxed);
    return key;
}

SdNodeClass::SdNodeClass(std::string_view name, size_t size, size_t align, SdNode* (*make)(void*),
                         SdNode* (*copy)(void*, const SdNode&))
    : Name(name), Size(uint32_t(size)), Align(uint32_t(align)), Make(make), Copy(copy), m_index(Classes().size()) {
    auto memory = std::make_unique<std::byte[]>(size);
    SdNode* sample = Make(memory.get());
    SdFieldList list(memory.get(), Fields);
    sample->ListFields(list);
    sample->~SdNode();
    if (!Classes().emplace(name, this).second)
        throw common::ArgumentError("two node classes are named " + std::string(name));
}

const SdNodeClass* SdNodeClass::Find(std::string_view name) {
    if (name.starts_with(Prefix)) name.remove_prefix(Prefix.size());
    auto found = Classes().find(name);
    return found == Classes().end() ? nullptr : found->second;
}

std::vector<const SdNodeClass*> SdNodeClass::All() {
    std::vector<const SdNodeClass*> all;
    for (const auto& [name, nodeClass] : Classes()) all.push_back(nodeClass);
    return all;
}

std::vector<int32_t> SdNodeClass::EventKeys;
static TableStatics s_sdCoreStatics(SdNodeClass::EventKeys);

void SdNodeClass::FindEventKeys() {
    EventKeys.resize(Classes().size());
    for (const auto& [name, each] : Classes())
        EventKeys[each->m_index] = SdGraphConfig::GetEventKey(std::string(Prefix) + std::string(name));
}

const SdNodeClass::Field* SdNodeClass::FindField(std::string_view name) const {
    for (const Field& field : Fields)
        if (field.Name == name) return &field;
    return nullptr;
}

void SdAction::ListFields(SdFieldList& list) { list.Add("Next", Next); }

void SdFieldList::Add(SdNodeClass::Field field, const void* at) {
    field.Offset = uint32_t(static_cast<const std::byte*>(at) - static_cast<const std::byte*>(m_node));
    m_fields.push_back(field);
}

} // namespace sim
