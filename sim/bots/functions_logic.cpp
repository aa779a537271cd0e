#include "sim/bots/functions.h"
#include "sim/match/squad_ex.h"
#include "sim/model/movable.h"
#include "sim/model/weapon.h"

// AI functions for the bot's team, for single facts, and logical operators.
namespace sim {
namespace {

struct GetNearestTeammate : BotFunction<AIValueFunction<EntityHandle>> {
    FixedNum SearchRange = 10000;
    TeammateSearchType searchType = TeammateSearchType::Nearest;
    bool IsInBattle = false;
    AI_ASSET(GetNearestTeammate, BotFunction, SearchRange, searchType, IsInBattle)
    EntityHandle Evaluate(const Bot& bot) const override {
        return SquadEx::GetNearestTeammate(bot.View, bot.Self, SearchRange, searchType, IsInBattle);
    }
};

struct GetTeamLeader : BotFunction<AIValueFunction<EntityHandle>> {
    AI_ASSET(GetTeamLeader, BotFunction)
    EntityHandle Evaluate(const Bot& bot) const override { return SquadEx::GetTeamLeader(bot.View, bot.Self); }
};

// The person who leads the bot's squad. Empty if the bot itself or another bot leads.
EntityHandle FindLeader(const Bot& bot) {
    const EntityHandle leader = SquadEx::GetTeamLeader(bot.View, bot.Self);
    const AIAgent* agent = bot.View->TryGet<AIAgent>(leader);
    return leader == bot.Self || (agent && agent->AIType == AvatarAIType::GOAP) ? EntityHandle() : leader;
}

// False if the bot should leave an item to the person who leads its squad: they have no gun, and are within LeaderRange
// of the item. This holds even if the bot is nearer, since bots are faster than beginners.
struct CheckMayTakeThings : BotFunction<AIValueFunction<bool>, Board> {
    AIValueParam<FixedVector3> Place; // position of the item
    FixedNum LeaderRange = 10;
    AI_ASSET(CheckMayTakeThings, BotFunction, Place, LeaderRange)
    AI_REFS(Place)

    bool Evaluate(const Bot& bot) const override {
        const EntityHandle person = FindLeader(bot);
        const Pose3D* pose = bot.View->TryGet<Pose3D>(person);
        const WeaponContainer* guns = bot.View->TryGet<WeaponContainer>(person);
        if (!pose || !guns || !guns->First.IsNull() || !guns->Second.IsNull()) return true;
        return Distance(pose->Position.XZ(), bot(Place).XZ()) > LeaderRange;
    }
};

// Whether a place is within Range of the person who leads the bot. Always true for a bot that no person leads.
struct CheckNearLeadingPerson : BotFunction<AIValueFunction<bool>, Board> {
    AIValueParam<FixedVector3> Place;
    FixedNum Range = 14;
    AI_ASSET(CheckNearLeadingPerson, BotFunction, Place, Range)
    AI_REFS(Place)

    bool Evaluate(const Bot& bot) const override {
        const Pose3D* pose = bot.View->TryGet<Pose3D>(FindLeader(bot));
        return !pose || Distance(pose->Position.XZ(), bot(Place).XZ()) < Range;
    }
};

struct CheckTeammateValid : BotFunction<AIValueFunction<bool>, Board> {
    AIValueParam<EntityHandle> Value;
    AI_ASSET(CheckTeammateValid, BotFunction, Value)
    bool Evaluate(const Bot& bot) const override {
        return SquadEx::GetTeammateValidCount(bot.View, bot.OrSelf(Value)) > 0;
    }
};

// Both operators short-circuit, and throw for an entity without a blackboard.
struct OperatorAND : BotFunction<AIValueFunction<bool>> {
    AIValueParam<bool> ValueA = true, ValueB = true, ValueC = true, ValueD = true;
    AI_ASSET(OperatorAND, BotFunction, ValueA, ValueB, ValueC, ValueD)

    bool Evaluate(const Bot& bot) const override {
        bot.View->Get<AIBlackboardComponent>(bot.Self);
        return bot(ValueA) && bot(ValueB) && bot(ValueC) && bot(ValueD);
    }
};
struct OperatorOR : BotFunction<AIValueFunction<bool>> {
    AIValueParam<bool> ValueA, ValueB, ValueC, ValueD;
    AI_ASSET(OperatorOR, BotFunction, ValueA, ValueB, ValueC, ValueD)

    bool Evaluate(const Bot& bot) const override {
        bot.View->Get<AIBlackboardComponent>(bot.Self);
        return bot(ValueA) || bot(ValueB) || bot(ValueC) || bot(ValueD);
    }
};

struct GetSelfEntity : BotFunction<AIValueFunction<EntityHandle>> {
    AI_ASSET(GetSelfEntity, BotFunction)
    EntityHandle Evaluate(const Bot& bot) const override { return bot.Self; }
};

struct GetFrameNumber : BotFunction<AIValueFunction<int32_t>> {
    int32_t Value = 0;
    AI_ASSET(GetFrameNumber, BotFunction, Value)
    int32_t Evaluate(const Bot& bot) const override { return bot.Tick() + Value; }
};

// Ticks since the fight began, 0 before. Unlike the frame number, it doesn't include the waiting time before.
struct GetFightTick : BotFunction<AIValueFunction<int32_t>> {
    AI_ASSET(GetFightTick, BotFunction)
    int32_t Evaluate(const Bot& bot) const override {
        const int32_t start = bot.View->Global()->GameStartTick;
        return start == 0 ? 0 : bot.Tick() - start;
    }
};

struct GetEntityPosition : BotFunction<AIValueFunction<FixedVector3>, Board> {
    AIValueParam<EntityHandle> Value;
    AI_ASSET(GetEntityPosition, BotFunction, Value)
    FixedVector3 Evaluate(const Bot& bot) const override {
        const Pose3D* pose = bot.View->TryGet<Pose3D>(bot.OrSelf(Value));
        return pose ? pose->Position : FixedVector3();
    }
};

// Whether the entity exists and the bot doesn't ignore it.
struct CheckEntityValid : BotFunction<AIValueFunction<bool>, Board, AIAgent> {
    AIValueParam<EntityHandle> Value;
    AI_ASSET(CheckEntityValid, BotFunction, Value)
    bool Evaluate(const Bot& bot) const override {
        EntityHandle entity = bot(Value);
        return entity && bot.View->Exists(entity) && entity != bot.TryGet<AIAgent>()->AIEnvInfo.IgnoreInfo.Entity;
    }
};

struct GetTransferRemainFrame : BotFunction<AIValueFunction<int32_t>> {
    AI_ASSET(GetTransferRemainFrame, BotFunction)
    int32_t Evaluate(const Bot& bot) const override {
        const Transfer* transfer = bot.TryGet<Transfer>();
        return transfer ? transfer->Tick : 0;
    }
};

} // namespace
} // namespace sim
