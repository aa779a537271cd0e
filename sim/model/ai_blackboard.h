#pragma once
#include <string>

#include "sim/model/ai_values.h"
#include "sim/model/links.h"
#include "sim/model/record.h"

namespace sim {

struct AIBlackboardEntry;
struct AIContext;
class BTParams;

// The name of an entry with its hash, which is what the frame keeps.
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

// A bot's named values. An entry's key is the 32-bit hash of its name.
struct BlackboardEntry {
    FrameListRef<AssetRefBTDecorator> ReactiveDecorators; // only behaviour trees use them
    BlackboardValue Value;
    RECORD(BlackboardEntry, 1307, ReactiveDecorators, Value)

    // Has the tree's agent react to each decorator, until one reaction aborts what it was doing.
    void TriggerDecorators(BTParams& params, AIContext& context) const;
    void TriggerDecorators(BTParams& params) const;
};

struct AIBlackboardComponent {
    int32_t GameEventKey = 0; // event for the entity's state graphs, told once; below 1: none
    FrameDictionaryRef<int32_t, BlackboardEntry> Entries;
    AssetRefAIBlackboard Board; // declares the entries
    RECORD(AIBlackboardComponent, 1319, GameEventKey, Entries, Board)

    static BlackboardValue CreateValueFromEntry(const AIBlackboardEntry& entry); // a zero of the declared type
    void Initialize(Frame& frame, const AIBlackboard& board);
    void Free(Frame& frame);

    using Key = AIBlackboardValueKey;
    bool HasEntry(ThreadFrameView frame, const Key& key) const;
    BlackboardEntry* GetBlackboardEntry(ThreadFrameView frame, const Key& key) const; // null: not declared
    BlackboardValue GetBlackboardValue(ThreadFrameView frame, const Key& key) const;  // no member when not declared
    // Zero when the entry holds another type or isn't declared.
    bool GetBoolean(ThreadFrameView frame, const Key& key) const;
    uint8_t GetByte(ThreadFrameView frame, const Key& key) const;
    int32_t GetInteger(ThreadFrameView frame, const Key& key) const;
    FixedNum GetFP(ThreadFrameView frame, const Key& key) const;
    FixedVector2 GetVector2(ThreadFrameView frame, const Key& key) const;
    FixedVector3 GetVector3(ThreadFrameView frame, const Key& key) const;
    EntityHandle GetEntityRef(ThreadFrameView frame, const Key& key) const;
    AssetLink GetAssetRef(ThreadFrameView frame, const Key& key) const;
    // The entry takes the value's type. Null: not declared; that is logged.
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, Bool32 value);
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, uint8_t value);
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, int32_t value);
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, FixedNum value);
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, FixedVector2 value);
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, FixedVector3 value);
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, EntityHandle value);
    BlackboardEntry* Set(ThreadFrameView frame, const Key& key, AssetLink value);
    void Set(ThreadFrameView frame, const Key& key, bool value) = delete; // Bool32
    void RegisterReactiveDecorator(Frame& frame, const Key& key, const BTDecorator& decorator);
    void UnregisterReactiveDecorator(Frame& frame, const Key& key, const BTDecorator& decorator);
    bool TryGetID(ThreadFrameView frame, const Key& key, int32_t* id) const; // place among the declared entries
    void Dump(ThreadFrameView frame) const;                                  // to the simulation's log
};

} // namespace sim
