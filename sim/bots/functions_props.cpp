#include <charconv>

#include "sim/bots/functions.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/knapsack_ex.h"
#include "sim/match/prop_node_ex.h"
#include "sim/match/weapon_ex.h"
#include "sim/tables/weapon_config.h"

// AI functions for props on the map, the backpack and weapons.
namespace sim {
namespace {

// Base class of searches for a prop node. They return its id, or the last result while ExecuteFunction is false.
template <class Search>
struct SearchesProps : BotFunction<AIConditionFunction<int32_t>, Board, Gate> {
    int32_t Evaluate(const Bot& bot) const final {
        int32_t node = static_cast<const Search*>(this)->Find(bot).NodeId;
        if (bot.TryGet<AIAgent>()) bot.Remembered(&AIFrameControlNode::PropNodes, Id, 0) = node;
        return node;
    }
    int32_t Default(const Bot& bot) const final {
        const auto* agent = bot.TryGet<AIAgent>();
        if (!agent) return 0;
        const int32_t* node = bot.View->Resolve(agent->FrameControlNodeData.PropNodes).TryGet(int64_t(Id.Value));
        return node ? *node : 0;
    }
};

struct GetNearestProp : SearchesProps<GetNearestProp> {
    ECollectPropType PropType = ECollectPropType::None;
    FixedNum SearchRange = 15;
    bool Random = false, IgnoreCollecting = false;
    AI_ASSET(GetNearestProp, BotFunction, PropType, SearchRange, Random, IgnoreCollecting)

    PropNode Find(const Bot& bot) const {
        return PropNodeEx::GetNearestProp(bot.View, bot.Self, SearchRange, PropType, Random, IgnoreCollecting,
                                          IsShowLog());
    }
};

struct GetNearestPropBox : SearchesProps<GetNearestPropBox> {
    sim::PropBoxState PropBoxState = sim::PropBoxState::Unopened;
    FixedNum SearchRange = 15, IgnoreRange = 5;
    bool Random = false;
    AI_ASSET(GetNearestPropBox, BotFunction, PropBoxState, SearchRange, IgnoreRange, Random)

    PropNode Find(const Bot& bot) const {
        return PropNodeEx::GetNearestPropBox(bot.View, bot.Self, SearchRange, IgnoreRange, PropBoxState, Random,
                                             IsShowLog());
    }
};

struct GetNecessaryProp : SearchesProps<GetNecessaryProp> {
    FixedNum SearchRange = 15;
    bool IgnoreCollecting = false;
    AI_ASSET(GetNecessaryProp, BotFunction, SearchRange, IgnoreCollecting)

    PropNode Find(const Bot& bot) const {
        return PropNodeEx::GetNecessaryProp(bot.View, bot.Self, SearchRange, IgnoreCollecting, IsShowLog());
    }
};

struct GetPropNodePosition : BotFunction<AIValueFunction<FixedVector3>, Board, Pose3D> {
    AIValueParam<int32_t> PropNodeID;
    AI_ASSET(GetPropNodePosition, BotFunction, PropNodeID)

    FixedVector3 Evaluate(const Bot& bot) const override {
        const PropNode* node = FrameExtensions::GetPropNode(bot.View, bot(PropNodeID));
        return node ? FromXZ(node->Vector2) : bot.TryGet<Pose3D>()->Position;
    }
};

// How many props of a node the bot can pick up. -1: ExecuteFunction is false; 1: the entity isn't a bot.
struct GetPropNodePickCount : BotFunction<AIConditionFunction<int32_t>, Board> {
    AIValueParam<int32_t> PropNodeID;
    ECollectPropType PropType = ECollectPropType::None;
    bool IgnoreCollecting = false;
    AI_ASSET(GetPropNodePickCount, BotFunction, PropNodeID, PropType, IgnoreCollecting)

    int32_t Evaluate(const Bot& bot) const override {
        if (!bot(ExecuteFunction)) return -1;
        if (!bot.TryGet<GOAPAgent>()) return 1;
        return PropNodeEx::GetPropPickCount(bot.View, bot.Self, FrameExtensions::GetPropNode(bot.View, bot(PropNodeID)),
                                            PropType, IgnoreCollecting, IsShowLog());
    }
    int32_t Default(const Bot&) const override { return 1; }
};

struct CheckPropIsCollecting : BotFunction<AIConditionFunction<bool>, Board, Gate, GOAPAgent> {
    AIValueParam<int32_t> PropNodeID;
    AI_ASSET(CheckPropIsCollecting, BotFunction, PropNodeID)

    bool Evaluate(const Bot& bot) const override {
        const PropNode* node = FrameExtensions::GetPropNode(bot.View, bot(PropNodeID));
        if (!node) return false;
        FrameList<PropInst> props = FrameExtensions::GetAllPropInst(bot.View, *node);
        return !props.Empty() && props[0].Picker > 0;
    }
};

struct GetKnapsackPropCount : BotFunction<AIValueFunction<int32_t>> {
    sim::PropType PropType = sim::PropType::Weapon;
    AI_ASSET(GetKnapsackPropCount, BotFunction, PropType)

    int32_t Evaluate(const Bot& bot) const override {
        return KnapsackEx::GetPropCount(bot.View, bot.Self, PropType, 0);
    }
};

struct CheckTacticalPropID : BotFunction<AIConditionFunction<bool>, Board, Gate> {
    AIValueParam<int32_t> Value;
    AI_ASSET(CheckTacticalPropID, BotFunction, Value)

    bool Evaluate(const Bot& bot) const override {
        return KnapsackEx::CheckTacticalPropID(bot.View, bot.Self, bot(Value));
    }
};

struct CheckTacticalPos : BotFunction<AIConditionFunction<bool>, Board, Gate> {
    AIValueParam<FixedVector3> Value;
    AI_ASSET(CheckTacticalPos, BotFunction, Value)

    bool Evaluate(const Bot& bot) const override {
        return KnapsackEx::CheckTacticalPos(bot.View, bot.Self, bot(Value));
    }
};

struct CheckWeaponId : BotFunction<AIValueFunction<bool>, Board, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    AIValueParam<std::string> WeaponId;
    WeaponHoldType Hold = WeaponHoldType::Current;
    AI_ASSET(CheckWeaponId, BotFunction, Target, WeaponId, Hold)
    AI_REFS(Target)

    bool Evaluate(const Bot& bot) const override {
        EntityHandle target = bot.OrSelf(Target);
        std::string text = bot(WeaponId);
        int32_t id = 0;
        auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), id);
        return error == std::errc() && end == text.data() + text.size() &&
               WeaponEx::CheckWeaponId(bot.View, target, Hold, id);
    }
};

struct GetWeaponAttackRange : BotFunction<AIValueFunction<FixedNum>, Board, GOAPAgent> {
    AIValueParam<EntityHandle> Target;
    WeaponHoldType Hold = WeaponHoldType::Current;
    AI_ASSET(GetWeaponAttackRange, BotFunction, Target, Hold)

    FixedNum Evaluate(const Bot& bot) const override {
        return WeaponEx::GetWeaponAttackRange(bot.View, bot.OrSelf(Target), Hold);
    }
};

struct CheckBulletEnough : BotFunction<AIValueFunction<bool>> {
    WeaponHoldType Hold = WeaponHoldType::Current;
    AI_ASSET(CheckBulletEnough, BotFunction, Hold)

    bool Evaluate(const Bot& bot) const override {
        return WeaponEx::GetWeaponBulletCount(bot.View, bot.Self, Hold) >=
               WeaponEx::GetWeaponConsumeBulletNum(bot.View, bot.Self, Hold);
    }
};

struct CheckWeaponType : BotFunction<AIValueFunction<bool>> {
    WeaponType Value = WeaponType::Fist;
    WeaponHoldType Hold = WeaponHoldType::Current;
    AI_ASSET(CheckWeaponType, BotFunction, Value, Hold)

    bool Evaluate(const Bot& bot) const override { return WeaponEx::GetWeaponType(bot.View, bot.Self, Hold) == Value; }
};

struct CheckWeaponOptType : BotFunction<AIValueFunction<bool>> {
    WeaponOptType Value = WeaponOptType::Continuation;
    WeaponHoldType Hold = WeaponHoldType::Current;
    AI_ASSET(CheckWeaponOptType, BotFunction, Value, Hold)

    bool Evaluate(const Bot& bot) const override {
        return WeaponEx::GetWeaponOptType(bot.View, bot.Self, Hold) == Value;
    }
};

struct CheckWeaponTypeFlag : BotFunction<AIValueFunction<bool>> {
    WeaponTypeFlag Value{};
    WeaponHoldType Hold = WeaponHoldType::Current;
    AI_ASSET(CheckWeaponTypeFlag, BotFunction, Value, Hold)

    bool Evaluate(const Bot& bot) const override {
        return WeaponEx::CheckWeaponOptType(bot.View, bot.Self, Value, Hold);
    }
};

struct GetWeaponBulletRatio : BotFunction<AIValueFunction<FixedNum>> {
    WeaponHoldType Hold = WeaponHoldType::Current;
    AI_ASSET(GetWeaponBulletRatio, BotFunction, Hold)

    FixedNum Evaluate(const Bot& bot) const override {
        int32_t size = WeaponEx::GetWeaponClipSize(bot.View, bot.Self, Hold);
        return size ? FixedNum(WeaponEx::GetWeaponBulletCount(bot.View, bot.Self, Hold)) / size : 1;
    }
};

struct GetWeaponNeedBulletCount : BotFunction<AIValueFunction<int32_t>> {
    WeaponHoldType Hold = WeaponHoldType::Current;
    AI_ASSET(GetWeaponNeedBulletCount, BotFunction, Hold)

    int32_t Evaluate(const Bot& bot) const override {
        const WeaponData* data = WeaponEx::GetWeaponData(bot.View, bot.Self, Hold);
        return data ? data->BulletNum : 0;
    }
};

struct GetWeaponAttackInterval : BotFunction<AIValueFunction<int32_t>> {
    AI_ASSET(GetWeaponAttackInterval, BotFunction)
    int32_t Evaluate(const Bot& bot) const override { return WeaponEx::GetWeaponAttackInterval(bot.View, bot.Self); }
};

} // namespace
} // namespace sim
