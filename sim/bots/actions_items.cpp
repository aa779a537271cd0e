#include "sim/bots/actions.h"
#include "sim/bots/ai_core_system.h"
#include "sim/bots/falling_boxes.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/prop_node_ex.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/falling.h"
#include "sim/tables/prop_box_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/prototype_config.h"

// AI actions for picking up and dropping items, healing, and removing the bot.
namespace sim {

enum class ECureType : int32_t { Fixed, Percent };
ENUM_NAMES(ECureType, Fixed, Percent)

namespace {

// Makes the bot ignore an entity for IgnoreFrame ticks. Setting Ignore to false ends that at once, even while Excute is
// false.
struct IgnoreEntity : BotAction<Condition, AIAgent> {
    AIValueParam<EntityHandle> Target;
    AIValueParam<bool> Ignore;
    int32_t IgnoreFrame = 10;
    AI_ACTION(IgnoreEntity, Target, Ignore, IgnoreFrame)

    void Act(const Bot& bot, AIAgent& agent) const override {
        bool execute = bot(Excute);
        EntityHandle target = bot(Target);
        bool ignore = bot(Ignore);
        IgnoreInfo& info = agent.AIEnvInfo.IgnoreInfo;
        if (execute && ignore && target && !info.Entity) {
            info.Entity = target;
            info.Valid = bot.Tick() + IgnoreFrame;
        } else if (!ignore || bot.Tick() > info.Valid) {
            info.Entity = {};
        }
    }
};

struct CollectProp : BotAction<Condition> {
    ECollectPropType PropType = ECollectPropType::All;
    bool IgnoreCollecting = false;
    AIBlackboardValueKey IdleFrameCountKey; // not used
    AI_ACTION(CollectProp, PropType, IgnoreCollecting, IdleFrameCountKey)

    void Act(const Bot& bot) const override {
        if (!bot(Excute)) return;
        PropNode node = PropNodeEx::GetNearestProp(bot.View, bot.Self, PropConfig::GetCommonPropDistance() * 2,
                                                   PropType, false, IgnoreCollecting, false);
        if (!node.NodeId || !IsOpen(bot, node.PropBoxInstId)) return;
        PropInst prop;
        if (PropNodeEx::PickPropInst(bot.View, bot.Self, node, PropType, prop) && IsShowLog())
            AICoreSystem::LogAI(
                common::Format("[Entity_{0}]GOAP:Collect Prop [Prop_{1}]", bot.Self.Index, prop.PropId));
    }

  private:
    static bool IsOpen(const Bot& bot, int32_t boxInstId) {
        if (boxInstId < 1) return true;
        const PropBox* box = FrameExtensions::GetPropBox(bot.View, boxInstId);
        return !box || (box->StartOpenTime != 0 &&
                        PropBoxConfig::GetPropBoxData(box->Id).OpenTime < bot.Tick() - box->StartOpenTime);
    }
};

// Starts healing, or ends it if Enable is false: one command does both.
struct Cure : BotAction<Condition> {
    bool Enable = true;
    AI_ACTION(Cure, Enable)

    void Act(const Bot& bot) const override {
        if (!bot(Excute)) return;
        const CombatFsm* fsm = bot.TryGet<CombatFsm>();
        if (fsm && Enable != (fsm->State == CombatState::ReplenishBlood))
            AIAgent::SendAICommandReplenishBlood(bot.View, bot.Self);
    }
};

// Evaluates Value for a wounded target only: nothing is healed.
struct QuickCure : BotAction<Condition> {
    AIValueParam<EntityHandle> Target = EntityHandle::None();
    ECureType CureType = ECureType::Percent;
    AIValueParam<FixedNum> Value = FixedNum(1);
    AI_ACTION(QuickCure, Target, CureType, Value)

    void Act(const Bot& bot) const override {
        if (!bot(Excute)) return;
        EntityHandle target = bot.OrSelf(Target);
        if (AvatarEx::GetAvatarCurHealth(bot.View, target) < AvatarEx::GetAvatarMaxHealth(bot.View, target)) bot(Value);
    }
};

struct FallingBox : BotAction<Condition, Pose3D> {
    AIValueParam<int32_t> BoxId = 0;     // id in PropBoxConfig; content's "Id" names the asset itself
    AIValueParam<FixedVector3> Position; // zero: the bot's position
    AI_ACTION(FallingBox, BoxId, Position)

    void Act(const Bot& bot, Pose3D& pose) const override {
        if (!bot(Excute)) return;
        int32_t id = bot(BoxId);
        if (id < 1) return;
        FixedVector3 position = bot(Position);
        if (position == FixedVector3()) position = pose.Position;
        if (auto* agent = bot.TryGet<AIAgent>()) FallingBoxes::Add(bot.View, *agent, {id, pose.Forward(), position});
        if (LogUtils::EnableAIInfo())
            AICoreSystem::LogAI(
                common::Format("[Entity_{0}]GOAP:Falling Box->[{1}][{2}]", bot.Self.Index, id, position));
    }
};

struct FallingProp : BotAction<Condition, Falling> {
    AIValueParam<int32_t> PropId = 0, Time = 0;
    AIValueParam<FixedVector3> Position, EulerAngles;
    FixedNum Range = 4;
    AI_ACTION(FallingProp, PropId, Time, Position, EulerAngles, Range)

    void Act(const Bot& bot, Falling& falling) const override {
        if (!bot(Excute)) return;
        falling.Type = 1;
        if (int32_t id = bot(PropId); id > 0) falling.FallingId = id;
        falling.Position = bot(Position);
        if (falling.Position == FixedVector3())
            if (const auto* pose = bot.TryGet<Pose3D>()) falling.Position = pose->Position;
        falling.EulerAngles = bot(EulerAngles);
        falling.Range = Range;
        falling.Number = bot.Tick() + PrototypeConfig::FallingPropTime1;
    }
};

struct RemoveEntity : BotAction<Condition, AIAgent> {
    AI_ACTION(RemoveEntity)

    void Act(const Bot& bot, AIAgent& agent) const override {
        if (!bot(Excute)) return;
        agent.AIEventInfo.Event = AIEvent::RemoveEntity;
        agent.AIEventInfo.Target = bot.Self;
    }
};

struct CancelPeculiarState : BotAction<Condition, AIAgent> {
    AI_ASSET(CancelPeculiarState, BotAction)
    std::string_view ScopeName() const override { return "ChangePeculiarState Update"; }

    void Act(const Bot& bot, AIAgent&) const override {
        if (bot(Excute)) AIAgent::SendAICommandGameEvent(bot.View, bot.Self, GameEventType::CancelPeculiarState);
    }
};

} // namespace
} // namespace sim
