#include "sim/model/components.h"

#include <gtest/gtest.h>

#include <set>

#include "common/json.h"
#include "common/log.h"
#include "lockstep/assets/entity_template.h"
#include "model_frame.h"
#include "sim/model/casting.h"
#include "sim/model/fov_obstacle.h"
#include "sim/model/input.h"
#include "sim/model/machine.h"
#include "sim/model/npc_spawn.h"
#include "sim/model/runtime_config.h"
#include "sim/model/runtime_player.h"

namespace sim::tests {
namespace {

TEST(Components, IdsFollowAlphabeticalOrder) {
    ComponentRegistry::Initialize(&RegisterComponents);
    const ComponentRegistry& registry = ComponentRegistry::Get();
    ASSERT_EQ(registry.Count(), 84);
    for (int id = 20; id < 84; ++id) {
        EXPECT_LT(id == 20 ? "" : registry[id - 1].Name, registry[id].Name);
        EXPECT_EQ(registry[id].Flags == ComponentKindFlags::Singleton, registry[id].Name == "GOAPData");
    }
    EXPECT_EQ(registry.Find("AIAgent"), 20);
    EXPECT_EQ(registry.Find("WeaponContainer"), 83);
}

// The field order determines what peers store and send, so it must follow one fixed rule.
struct FieldPlace {
    std::string_view Name;
    size_t Size;
    bool Collection;
    const void* Type;
};
template <class T>
const int TypeMark = 0;
template <class T>
struct ElementOf {
    using Type = T;
};
template <class T, size_t N>
struct ElementOf<std::array<T, N>> {
    using Type = T;
};
template <class T>
void CheckOrder(std::set<std::string_view>& seen) {
    if constexpr (common::IsRecord<T>) {
        if (!seen.insert(T::TypeName).second) return;
        std::vector<FieldPlace> fields;
        T::WithFields([&](auto... field) {
            (fields.push_back({field.Name, sizeof(typename ElementOf<typename decltype(field)::Type>::Type),
                               IsCollectionRef<typename decltype(field)::Type>,
                               &TypeMark<typename ElementOf<typename decltype(field)::Type>::Type>}),
             ...);
            (CheckOrder<typename ElementOf<typename decltype(field)::Type>::Type>(seen), ...);
        });
        for (size_t i = 1; i < fields.size(); ++i) {
            const FieldPlace &a = fields[i - 1], &b = fields[i];
            std::string place = std::string(T::TypeName) + "." + std::string(b.Name);
            EXPECT_LE(a.Size, b.Size) << place;
            EXPECT_TRUE(a.Size < b.Size || a.Collection <= b.Collection) << place;
            bool sameKind = a.Type == b.Type || (a.Collection && b.Collection);
            EXPECT_TRUE(!sameKind || a.Name < b.Name) << place;
        }
    } else if constexpr (lockstep::detail::IsListRef<T>::value) {
        CheckOrder<typename T::Element>(seen);
    } else if constexpr (lockstep::detail::IsDictionaryRef<T>::value) {
        CheckOrder<typename T::Value>(seen);
    }
}

TEST(Components, FieldsFollowTheOrderRule) {
    std::set<std::string_view> seen{"SessionRandom"}; // framework type with its own order
    CheckOrder<Casting>(seen);
    CheckOrder<GNpcSpawn>(seen);
    CheckOrder<QFovObstacle>(seen);
    CheckOrder<MachineC>(seen);
    CheckOrder<FallC>(seen);
    CheckOrder<PropNode>(seen);
    CheckOrder<PropBox>(seen);
    CheckOrder<SmokeGrass>(seen);
#define CHECK_ORDER(Name, Id) CheckOrder<Name>(seen);
    SIM_COMPONENTS(CHECK_ORDER)
    EXPECT_GT(seen.size(), 100u);
}

template <class T>
std::vector<std::byte> Bytes(T value) {
    BitPacker stream;
    StateSerializer serializer(stream, nullptr);
    lockstep::Serialize(serializer, value);
    return stream.Take();
}
std::vector<std::byte> Hex(std::string_view text) {
    std::vector<std::byte> bytes;
    for (size_t i = 0; i < text.size(); i += 3)
        bytes.push_back(std::byte(std::stoi(std::string(text.substr(i, 2)), nullptr, 16)));
    return bytes;
}

TEST(Records, SerializeWithoutPadding) {
    EXPECT_EQ(Bytes(CombatFsm{}).size(), 8 * 4u);
    EXPECT_EQ(Bytes(WeaponInst{}).size(), 13 * 4u + 18 * 8u);
    EXPECT_EQ(Bytes(KdaRecordData{}).size(), 37 * 4u + 8u);
    EXPECT_EQ(Bytes(SpellParam{}).size(), 4u + 8u + 72u); // in memory, there is padding after the first field
    EXPECT_EQ(Bytes(SpellObj{}).size(), 1u + 12u + 48u + 84u);
    EXPECT_EQ(Bytes(SpellInfo{}).size(), 4u + 8 * 145u);
    EXPECT_EQ(Bytes(AICommand{}).size(), 1u + 3 * 4u);
    InputLink link;
    link.BotType = BotType::Training;
    EXPECT_EQ(Bytes(link)[0], std::byte(2));
}

TEST(Input, SerializesTo36Bytes) {
    Input input{InputType::Attack, {1, 0}, {0, -1}};
    auto bytes =
        Hex("01 00 00 00 00 00 01 00 00 00 00 00 00 00 00 00 00 00 00 00 "
            "00 00 00 00 00 00 00 00 00 00 FF FF FF FF FF FF");
    EXPECT_EQ(input.ToByteArray(), bytes);
    Input back = Input::FromByteArray(bytes);
    EXPECT_EQ(back.Type, InputType::Attack);
    EXPECT_EQ(back.AttackDirection(), input.ADirection);
    EXPECT_EQ(back.MoveDirection(), input.MDirection);
    EXPECT_EQ(Input::FromByteArray({}).Type, InputType::Invalid);
    EXPECT_THROW(Input::FromByteArray(std::span(bytes).first(35)), common::DataError);
}

TEST(JoinData, HasAFixedWireFormat) {
    auto bytes = Hex("00 00 00 00 00 00 00 00 01 00 00 00 15 00 00 00");
    EXPECT_EQ(RuntimePlayer::ToByteArray({}), bytes);
    auto sent = Hex("05 00 00 00 FF FF FF FF 03 00 00 00 16 00 00 00 07 00 00 00"); // includes the actor number
    RuntimePlayer player = RuntimePlayer::FromByteArray(sent);
    EXPECT_EQ(std::tuple(player.UserId, player.MainUserId, player.TeamNum, player.MaxCount), std::tuple(5, -1, 3, 22));
    EXPECT_THROW(RuntimePlayer::FromByteArray(std::span(sent).first(15)), common::DataError);
}

TEST(RuntimeConfig, HasAFixedWireFormat) {
    RuntimeConfig config;
    config.Seed = 258;
    config.Map.Id = {0x1122334455667788};
    auto bytes = Hex("02 01 00 00 88 77 66 55 44 33 22 11 00 00 00 00 00 00 00 00");
    EXPECT_EQ(RuntimeConfig::ToByteArray(config), bytes);
    RuntimeConfig back = RuntimeConfig::FromByteArray(bytes);
    EXPECT_EQ(back.Seed, 258);
    EXPECT_EQ(back.Map, config.Map);
    EXPECT_EQ(back.Dump(), "\nSeed: 258\nMap.Guid: " + ToText(config.Map.Id) +
                               "\nSimulationConfig.Guid: " + ToText(AssetId{}) + " ");
}

TEST(TaggedValue, AccessSelectsTheMember) {
    AIDynamicValue value;
    EXPECT_EQ(Bytes(value).size(), 4u);
    value.FPVector2Value() = {1, 2};
    EXPECT_EQ(Bytes(value).size(), 4u + 16u);
    EXPECT_EQ(value.TypeToString() + value.ToString(), "Vector2" + ToText(FixedVector2{1, 2}));
    AIDynamicValue restored;
    auto bytes = Bytes(value);
    BitPacker stream(bytes);
    StateSerializer reader(stream, nullptr);
    lockstep::Serialize(reader, restored);
    EXPECT_EQ(restored.Field(), AIDynamicValue::FPVECTOR2VALUE);
    EXPECT_EQ(HashOf(restored), HashOf(value));

    EXPECT_EQ(value.IntegerValue(), 0); // only the four bytes of the integer are cleared
    EXPECT_EQ(value.Field(), AIDynamicValue::INTEGERVALUE);
    EXPECT_EQ(restored.FPVector2Value(), (FixedVector2{1, 2}));

    auto unknown = Hex("09 00 00 00");
    BitPacker hostile(unknown);
    StateSerializer hostileReader(hostile, nullptr);
    EXPECT_THROW(lockstep::Serialize(hostileReader, restored), common::DataError);
}

TEST(Records, HashCollectionsByHandle) {
    Knapsack a, b;
    a.TacId = b.TacId = 3;
    a.Fruits.Ptr = b.Fruits.Ptr = 64;
    EXPECT_EQ(HashOf(a), HashOf(b));
    b.Fruits.Ptr = 128;
    EXPECT_NE(HashOf(a), HashOf(b));
    // A graph reference has a different hash than its id.
    EXPECT_EQ(HashOf(AssetRefSdGraph{}), 5177);
}

TEST(Templates, InitializeComponents) {
    BareFrame bare;
    FrameCore& frame = bare.Frame;
    auto make = [&](const char* components) {
        auto document = common::JsonDocument::Parse(std::string(R"({"Components": )") + components + "}", "template");
        EntityTemplate entityTemplate;
        entityTemplate.Read(document.Root());
        EntityHandle entity = frame.Create();
        entityTemplate.Materialize(frame, entity, {});
        return entity;
    };
    EntityHandle empty = make(R"({"Knapsack": {"TacId": 5, "Fruits": []}, "WeaponContainer": {"Graphs": [5, 9]}})");
    EXPECT_EQ(frame.Get<Knapsack>(empty).TacId, 5);
    EXPECT_FALSE(frame.Get<Knapsack>(empty).Fruits);
    auto graphs = frame.Resolve(frame.Get<WeaponContainer>(empty).Graphs);
    EXPECT_EQ(std::vector(graphs.begin(), graphs.end()), (std::vector<int32_t>{5, 9}));

    int64_t errors = common::SimLog::ErrorCount();
    EntityHandle entity = make(R"({
        "Knapsack": {"Fruits": [{"Key": 1, "Value": 10}, {"Key": 2, "Value": 20}, {"Key": 1, "Value": 30}]},
        "CombatFsm": {"State": "Reload", "InBattle": true},
        "NpcElite": {"ThreatInfo": {"Count": 2, "ThreatArray": [{"Valid": 1}, {"Valid": 2}, {"Valid": 3}, {"Valid": 4}]}},
        "AIAgent": {"AICommand": {"Type": "Attack", "Value1": {"FPVECTOR3VALUE": [1, 2, 3]}, "Value2": {"NOVALUE": 1}}}
    })");
    auto fruits = frame.Resolve(frame.Get<Knapsack>(entity).Fruits);
    EXPECT_EQ(fruits.Count(), 2);
    EXPECT_EQ(fruits[1], 10);
    EXPECT_EQ(frame.Get<CombatFsm>(entity).State, CombatState::Reload);
    EXPECT_EQ(frame.Get<NpcElite>(entity).ThreatInfo.ThreatArray[2].Valid, 3);
    AICommand command = frame.Get<AIAgent>(entity).AICommand;
    EXPECT_EQ(command.Value1.Field(), AIDynamicValue::FPVECTOR3VALUE);
    EXPECT_EQ(command.Value1.FPVector3Value(), (FixedVector3{1, 2, 3}));
    EXPECT_EQ(command.Value2.Field(), 0);
    // The repeated key, the array that is too long, the unknown member.
    EXPECT_EQ(common::SimLog::ErrorCount() - errors, 3);
}

} // namespace
} // namespace sim::tests
