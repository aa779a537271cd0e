#include "sim/bots/ai_blackboard_asset.h"

#include <algorithm>

#include "common/errors.h"
#include "lockstep/assets/read.h"
#include "sim/model/frame.h"

namespace sim {

REGISTER_ASSET(AIBlackboard);
REGISTER_ASSET(AIBlackboardInitializer);

void ReadValue(const JsonValue& json, AIBlackboardValueKey& value) { value = AIBlackboardValueKey(json.AsText()); }
void AIBlackboard::Read(const JsonValue& json) { ReadValue(json, *this); }
void AIBlackboardInitializer::Read(const JsonValue& json) { ReadValue(json, *this); }

void AIBlackboard::Loaded(AssetRegistry&) {
    for (const AIBlackboardEntry& entry : Entries)
        if (!m_map.emplace(entry.Key.Hash, int32_t(m_map.size())).second)
            throw common::ArgumentError("an entry is declared twice: " + entry.Key.Key);
}

bool AIBlackboard::TryGetEntryID(const AIBlackboardValueKey& key, int32_t* id) const {
    auto found = m_map.find(key.Hash);
    if (found != m_map.end()) *id = found->second;
    return found != m_map.end();
}
AIBlackboardEntry AIBlackboard::GetEntry(const AIBlackboardValueKey& key) const {
    int32_t id = 0;
    return TryGetEntryID(key, &id) ? Entries[size_t(id)] : AIBlackboardEntry();
}

bool AIBlackboard::HasEntriesOf(const AIBlackboard& other) const {
    return std::all_of(other.m_map.begin(), other.m_map.end(),
                       [&](const auto& entry) { return m_map.count(entry.first); });
}
void AIBlackboard::Merge(const AIBlackboard& other) {
    for (const AIBlackboardEntry& entry : other.Entries) {
        auto [found, isNew] = m_map.emplace(entry.Key.Hash, int32_t(Entries.size()));
        if (isNew)
            Entries.push_back(entry);
        else if (!(Entries[size_t(found->second)] == entry))
            SimLog::Error("{0} and {1} declare the entry {2} differently", Path, other.Path, entry.Key.Key);
    }
}

void AIBlackboard::Initialize(Frame& frame, AIBlackboardComponent& component) const {
    if (!InitializerRef.IsValid()) return;
    if (const auto* initializer = frame.Assets().Find<AIBlackboardInitializer>(InitializerRef))
        AIBlackboardInitializer::InitializeBlackboard(frame, component, *initializer);
}

void AIBlackboardInitializer::InitializeBlackboard(Frame& frame, AIBlackboardComponent& component,
                                                   const AIBlackboardInitializer& initializer,
                                                   std::span<const AIBlackboardInitialValueEntry> extraValues) {
    const auto* board = initializer.Merged ? initializer.Merged.get()
                                           : frame.Assets().Find<sim::AIBlackboard>(initializer.AIBlackboard);
    if (!board) throw common::KeyNotFoundError(initializer.Path + " names no blackboard");
    component.Initialize(frame, *board);
    initializer.Apply(frame, component, initializer.InitialValues);
    initializer.Apply(frame, component, extraValues);
}

void AIBlackboardInitializer::Apply(Frame& frame, AIBlackboardComponent& component,
                                    std::span<const AIBlackboardInitialValueEntry> values) const {
    for (const auto& [key, value] : values) {
        const BlackboardEntry* entry = component.GetBlackboardEntry(frame, key);
        if (!entry) {
            if (ReportMissingEntries)
                SimLog::Warn("Blackboard {0} does not have an entry with a key called '{1}'", component.Board, key.Key);
            continue;
        }
        switch (entry->Value.Field()) {
        case BlackboardValue::BOOLEANVALUE:
            component.Set(frame, key, Bool32(value.AsBoolean));
            break;
        case BlackboardValue::BYTEVALUE:
            component.Set(frame, key, value.AsByte);
            break;
        case BlackboardValue::INTEGERVALUE:
            component.Set(frame, key, value.AsInteger);
            break;
        case BlackboardValue::FPVALUE:
            component.Set(frame, key, value.AsFP);
            break;
        case BlackboardValue::FPVECTOR2VALUE:
            component.Set(frame, key, value.AsFPVector2);
            break;
        case BlackboardValue::FPVECTOR3VALUE:
            component.Set(frame, key, value.AsFPVector3);
            break;
        case BlackboardValue::ENTITYREFVALUE:
            component.Set(frame, key, value.AsEntityRef);
            break;
        case BlackboardValue::ASSETREFVALUE:
            component.Set(frame, key, value.AsAssetRef);
            break;
        default:
            break;
        }
    }
}

} // namespace sim
