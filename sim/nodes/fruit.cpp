#include "lockstep/assets/map.h"
#include "lockstep/nav/navigation.h"
#include "sim/graphs/sd_core.h"
#include "sim/match/versus_system.h"
#include "sim/model/delay_create.h"
#include "sim/model/frame.h"
#include "sim/model/frame_events.h"
#include "sim/model/kda.h"
#include "sim/model/knapsack.h"
#include "sim/runtime/generate_entity_utils.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/fruit_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/versus_game_config.h"

// Graph nodes of the versus mode, in which players collect fruit and settle it for points. The carrier needs a
// Knapsack.
namespace sim::nodes {
namespace {

FrameDictionary<int32_t, int32_t> FruitsOf(Frame& frame, EntityHandle carrier) {
    return frame.Resolve(frame.Get<Knapsack>(carrier).Fruits);
}

// Adds a fruit; True if there was room for it.
struct SdAddFruit : SdNode {
    SdIn<SdPortInt> FruitIdPort;
    SdIn<SdPortEntity> EntityPort;
    SdLink True, False;
    int32_t FruitId = 0;
    SD_NODE(SdAddFruit, SdNode, FruitIdPort, EntityPort, True, False, FruitId)

    SdLink Execute(const SdContext& context) override {
        EntityHandle carrier = EntityPort.Or(context.Entity);
        auto fruits = FruitsOf(context.F, carrier);
        int32_t total = 0;
        for (auto [id, count] : fruits) total += count;
        if (total >= VersusGameConfig::FruitLimit) {
            context.F.Events.AddFruit(carrier, 0, false);
            return False;
        }
        int32_t id = FruitIdPort.Or(FruitId);
        const int32_t* count = fruits.TryGet(id);
        fruits.Set(id, count ? *count + 1 : 1);
        context.F.Events.AddFruit(carrier, id, true);
        return True;
    }
};

struct SdRemoveFruit : SdAction {
    SdIn<SdPortInt> FruitIdPort;
    SdIn<SdPortEntity> EntityPort;
    int32_t FruitId = 0;
    SD_NODE(SdRemoveFruit, SdAction, FruitIdPort, EntityPort, FruitId)

    void Do(const SdContext& context) override {
        int32_t* count = FruitsOf(context.F, EntityPort.Or(context.Entity)).TryGet(FruitIdPort.Or(FruitId));
        if (count && *count > 0) --*count;
    }
};

// Settles all carried fruit for points at current prices; True if there was any.
struct SdSettleFruits : SdNode {
    SdIn<SdPortEntity> Target;
    SdLink True, False;
    SD_NODE(SdSettleFruits, SdNode, Target, True, False)

    SdLink Execute(const SdContext& context) override {
        ProfilerScope scope("SdSettleFruits Execute");
        Frame& frame = context.F;
        EntityHandle carrier = Target.Or(context.Entity);
        auto fruits = FruitsOf(frame, carrier);
        int32_t score = 0;
        if (!fruits.Empty()) {
            auto prices = frame.Resolve(frame.Get<VersusInfo>(frame.Global()->PoisonCircleEntity).FruitsPrice);
            for (auto [id, count] : fruits) score += count * prices[id];
        }
        frame.Get<KdaRecord>(carrier).CurrData.VersusScore += score;
        fruits.Clear();
        if (score < 1) return False;
        VersusSystem::CheckScore(frame);
        frame.Events.SettleFruits(carrier, score);
        return True;
    }
};

// Drops all carried fruit around the carrier, where other players can pick it up.
struct SdDropAllFruit : SdAction {
    SdIn<SdPortEntity> EntityPort;
    FixedNum Radius;
    SD_NODE(SdDropAllFruit, SdAction, EntityPort, Radius)

    void Do(const SdContext& context) override {
        Frame& frame = context.F;
        EntityHandle carrier = EntityPort.Or(context.Entity);
        FixedVector3 place = frame.Get<Pose3D>(carrier).Position;
        const NavigationMesh* mesh = frame.Map() ? frame.Map()->FindNavMesh("NavMesh") : nullptr;
        auto fruits = FruitsOf(frame, carrier);
        for (auto [id, count] : fruits) {
            EndEntity fruit;
            fruit.EntityIndex = PrototypeConfig::GetPrototypeId(FruitConfig::GetData(id).PrototypeKey);
            fruit.Initiator = carrier;
            fruit.Direction = TransformUtils::Forward(frame, carrier);
            for (int32_t left = count; left > 0; --left) {
                fruit.Point = place;
                if (mesh) mesh->FindRandomPoint(place, Radius, *frame.RNG(), NavRegionMask::Default(), &fruit.Point);
                GenerateEntityUtils::GenerateEntity(frame, fruit);
            }
        }
        fruits.Clear();
    }
};

// Runs Deal once for each carried fruit.
struct SdForeachFruit : SdNode {
    SdIn<SdPortEntity> Entity;
    SdLink Next, Deal;
    SdOut<SdPortInt> Item;
    SD_NODE(SdForeachFruit, SdNode, Entity, Next, Deal, Item)

    SdLink Execute(const SdContext& context) override {
        ProfilerScope scope("SdForeachFruit Execute");
        for (auto [key, count] : FruitsOf(context.F, Entity.Or(context.Entity))) {
            int32_t id = key;
            for (int32_t left = count; left > 0; --left) {
                Item = id;
                Deal.Execute(context);
            }
        }
        return Next;
    }
};

struct SdInBanFruit : SdNode {
    SdLink True, False;
    SD_NODE(SdInBanFruit, SdNode, True, False)
    SdLink Execute(const SdContext& context) override { return VersusSystem::IsInBan(context.F) ? True : False; }
};

} // namespace
} // namespace sim::nodes
