#pragma once
#include <map>
#include <memory>
#include <span>

#include "lockstep/assets/asset.h"
#include "sim/model/ai_blackboard.h"
#include "sim/model/core.h"

// Which named values bots of a kind have, and what these start with.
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
    std::vector<AIBlackboardEntry> Entries; // an entry's place is its id
    AssetRefAIBlackboardInitializer InitializerRef;
    RECORD(AIBlackboard, 0, Entries, InitializerRef)

    std::string_view ClassName() const override { return TypeName; }
    void Read(const common::JsonValue& json) override;
    void Loaded(AssetRegistry& assets) override;

    bool TryGetEntryID(const AIBlackboardValueKey& key, int32_t* id) const;
    const std::string& GetEntryName(int32_t id) const { return Entries.at(size_t(id)).Key.Key; }
    bool HasEntry(const AIBlackboardValueKey& key) const { return m_map.count(key.Hash) != 0; }
    AIBlackboardEntry GetEntry(const AIBlackboardValueKey& key) const; // empty when it isn't declared
    // With the values of InitializerRef; nothing without one.
    void Initialize(Frame& frame, AIBlackboardComponent& component) const;
    bool HasEntriesOf(const AIBlackboard& other) const;
    // Adds what the other declares and this one doesn't. A shared one only while tables load: frames follow it.
    void Merge(const AIBlackboard& other);

  private:
    std::map<int32_t, int32_t> m_map; // ids by hash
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
    AIBlackboardInitialValue Value; // only the member of the entry's type counts
    RECORD(AIBlackboardInitialValueEntry, 0, Key, Value)
    bool operator==(const AIBlackboardInitialValueEntry&) const = default;
};

class AIBlackboardInitializer : public SimAsset {
  public:
    bool ReportMissingEntries = true;
    AssetRefAIBlackboard AIBlackboard;
    std::vector<AIBlackboardInitialValueEntry> InitialValues; // a later one for the same key counts
    RECORD(AIBlackboardInitializer, 0, ReportMissingEntries, AIBlackboard, InitialValues)

    // Declares the entries in place of AIBlackboard, for characters whose further blackboards weren't merged into it.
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
