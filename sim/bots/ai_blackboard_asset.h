#pragma once
#include <map>
#include <memory>
#include <span>

#include "lockstep/assets/asset.h"
#include "sim/model/ai_blackboard.h"
#include "sim/model/core.h"

// Blackboards: AIBlackboard declares the named entries of a kind of bot, AIBlackboardInitializer their initial values.
namespace sim {

enum class AIBlackboardValueType : int32_t { Boolean, Byte, Integer, FP, Vector2, Vector3, EntityRef, AssetRef };
ENUM_NAMES(AIBlackboardValueType, Boolean, Byte, Integer, FP, Vector2, Vector3, EntityRef, AssetRef)

struct AIBlackboardEntry {
    AIBlackboardValueType Type{};
    AIBlackboardValueKey Key;
    RECORD(AIBlackboardEntry, 0, Type, Key)
    bool operator==(const AIBlackboardEntry&) const = default;
};

class AIBlackboard : public SimAsset {
  public:
    std::vector<AIBlackboardEntry> Entries; // an entry's id is its index
    AssetRefAIBlackboardInitializer InitializerRef;
    RECORD(AIBlackboard, 0, Entries, InitializerRef)

    std::string_view ClassName() const override { return TypeName; }
    void Read(const common::JsonValue& json) override;
    void Loaded(AssetRegistry& assets) override;

    bool TryGetEntryID(const AIBlackboardValueKey& key, int32_t* id) const;
    const std::string& GetEntryName(int32_t id) const { return Entries.at(size_t(id)).Key.Key; }
    bool HasEntry(const AIBlackboardValueKey& key) const { return m_map.count(key.Hash) != 0; }
    AIBlackboardEntry GetEntry(const AIBlackboardValueKey& key) const; // empty when it isn't declared
    // Applies the values of InitializerRef; does nothing without one.
    void Initialize(Frame& frame, AIBlackboardComponent& component) const;
    bool HasEntriesOf(const AIBlackboard& other) const;
    // Adds the entries that only the other one declares. Shared blackboards may only be merged while tables load:
    // running frames read them.
    void Merge(const AIBlackboard& other);

  private:
    std::map<int32_t, int32_t> m_map; // entry ids by key hash
};

struct AIBlackboardInitialValue {
    bool AsBoolean = false;
    uint8_t AsByte = 0;
    int32_t AsInteger = 0;
    FixedNum AsFP;
    FixedVector2 AsFPVector2;
    FixedVector3 AsFPVector3;
    EntityHandle AsEntityRef;
    AssetLink AsAssetRef;
    RECORD(AIBlackboardInitialValue, 0, AsBoolean, AsByte, AsInteger, AsFP, AsFPVector2, AsFPVector3, AsEntityRef,
           AsAssetRef)
    bool operator==(const AIBlackboardInitialValue&) const = default;
};
struct AIBlackboardInitialValueEntry {
    AIBlackboardValueKey Key;
    AIBlackboardInitialValue Value; // only the member for the entry's type is used
    RECORD(AIBlackboardInitialValueEntry, 0, Key, Value)
    bool operator==(const AIBlackboardInitialValueEntry&) const = default;
};

class AIBlackboardInitializer : public SimAsset {
  public:
    bool ReportMissingEntries = true;
    AssetRefAIBlackboard AIBlackboard;
    std::vector<AIBlackboardInitialValueEntry> InitialValues; // the last one for a key applies
    RECORD(AIBlackboardInitializer, 0, ReportMissingEntries, AIBlackboard, InitialValues)

    // Replaces AIBlackboard for characters whose other blackboards haven't been merged into it.
    std::shared_ptr<const sim::AIBlackboard> Merged;

    std::string_view ClassName() const override { return TypeName; }
    void Read(const common::JsonValue& json) override;

    static void InitializeBlackboard(Frame& frame, AIBlackboardComponent& component,
                                     const AIBlackboardInitializer& initializer,
                                     std::span<const AIBlackboardInitialValueEntry> extraValues = {});
    void Apply(Frame& frame, AIBlackboardComponent& component,
               std::span<const AIBlackboardInitialValueEntry> values) const;
};

} // namespace sim
