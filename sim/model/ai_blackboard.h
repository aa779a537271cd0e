#pragma once
#include <string>

#include "sim/model/ai_values.h"
#include "sim/model/links.h"
#include "sim/model/record.h"

namespace sim {

struct AIBlackboardEntry;
struct AIContext;
class BTParams;

// The name of a blackboard entry and its hash; the frame stores only the hash.
struct AIBlackboardValueKey {
    std::string Key;
    int32_t Hash = 0;

    AIBlackboardValueKey() = default;
    AIBlackboardValueKey(std::string_view key) : Key(key), Hash(HashOf(key)) {}
    AIBlackboardValueKey(const char* key) : AIBlackboardValueKey(std::string_view(key)) {}
    bool operator==(const AIBlackboardValueKey&) const = default;

    static constexpr int32_t HashOf(std::string_view key) {
        uint32_t hash = 2166136261u;
        for (char c : key) hash = (hash ^ uint8_t(c)) * 16777619u;
        return int32_t(hash);
    }
};
void ReadValue(const common::JsonValue& json, AIBlackboardValueKey& value);

struct BlackboardEntry {
    FrameListRef<AssetRefBTDecorator> ReactiveDecorators; // used by behaviour trees only
    BlackboardValue Value;
    RECORD(BlackboardEntry, 1307, ReactiveDecorators, Value)

    // Notifies each decorator in turn, until a reaction aborts the running node of the tree.
    void TriggerDecorators(BTParams& params, AIContext& context) const;
    void TriggerDecorators(BTParams& params) const;
};

// A bot's blackboard: named values, keyed by the 32-bit hash of the name.
struct AIBlackboardComponent {
    int32_t GameEventKey = 0; // event for the entity's state graphs, raised once; below 1: none
    FrameDictionaryRef<int32_t, BlackboardEntry> Entries;
    AssetRefAIBlackboard Board; // asset that declares the entries
    RECORD(AIBlackboardComponent, 1319, GameEventKey, Entries, Board)

    static BlackboardValue CreateValueFromEntry(const AIBlackboardEntry& entry); // zero of the declared type
    void Initialize(Frame& frame, const AIBlackboard& board);
    void Free(Frame& frame);

    using Key = AIBlackboardValueKey;
    bool HasEntry(ThreadFrameView frame, const Key& key) const;
    BlackboardEntry* GetBlackboardEntry(ThreadFrameView frame, const Key& key) const; // null: not declared
    // Returns a value without an active member if the key isn't declared.
    BlackboardValue GetBlackboardValue(ThreadFrameView frame, const Key& key) const;
    // These return zero if the entry holds another type or isn't declared.
    bool GetBoolean(ThreadFrameView frame, const Key& key) const;
    uint8_t GetByte(ThreadFrameView frame, const Key& key) const;
    int32_t GetInteger(ThreadFrameView frame, const Key& key) const;
    FixedNum GetFP(ThreadFrameView frame, const Key& key) const;
    FixedVector2 GetVector2(ThreadFrameView frame, const Key& key) const;
    FixedVector3 GetVector3(ThreadFrameView frame, const Key& key) const;
    EntityHandle GetEntityRef(ThreadFrameView frame, const Key& key) const;
    AssetLink GetAssetRef(ThreadFrameView frame, const Key& key) const;
    // Sets the value and type of an entry. An undeclared key returns null and is logged.
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, Bool32 value);
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, uint8_t value);
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, int32_t value);
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, FixedNum value);
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, FixedVector2 value);
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, FixedVector3 value);
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, EntityHandle value);
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, AssetLink value);
    void Set(ThreadFrameView frame, const Key& key, bool value) = delete; // use Bool32
    void RegisterReactiveDecorator(Frame& frame, const Key& key, const BTDecorator& decorator);
    void UnregisterReactiveDecorator(Frame& frame, const Key& key, const BTDecorator& decorator);
    bool TryGetID(ThreadFrameView frame, const Key& key, int32_t* id) const; // index among the declared entries
    void Dump(ThreadFrameView frame) const;                                  // writes all entries to the simulation log
};

} // namespace sim
