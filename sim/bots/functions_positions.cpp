#include "lockstep/assets/map.h"
#include "lockstep/frame/sim_log.h"
#include "lockstep/nav/navigation.h"
#include "sim/bots/ai_core_system.h"
#include "sim/bots/functions.h"
#include "sim/bots/path_find_system.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/common_ex_positions.h"
#include "sim/model/env_info.h"
#include "sim/model/log_utils.h"
#include "sim/model/qrandom.h"

// AI functions for positions and vectors.
namespace sim {
namespace {

// A random position near the entity stored under TargetKey.
struct GetNearToTargetPosition : BotFunction<AIConditionFunction<FixedVector3>, Board, Gate> {
    AIBlackboardValueKey TargetKey;
    FixedNum Range = 1;
    AI_ASSET(GetNearToTargetPosition, BotFunction, TargetKey, Range)

    FixedVector3 Evaluate(const Bot& bot) const override {
        EntityHandle target = bot.Blackboard->GetEntityRef(bot.View, TargetKey);
        return target ? AvatarEx::GetNearTargetPosition(bot.View, bot.Self, target, 0, Range) : FixedVector3();
    }
};

// A position to attack the target from, near the last segment of the path to it. The bot must be moving to the position
// that this function stores under TargetPosKey.
struct GetPredictAttackTargetPos : BotFunction<AIValueFunction<FixedVector3>, Board, GOAPAgent, AIAgent> {
    AIBlackboardValueKey TargetKey;
    sim::CalcType CalcType = sim::CalcType::Ratio;
    FixedNum Value = FixedNum(3) / 4;
    FixedNum Range = 1;
    AIBlackboardValueKey TargetPosKey, AttackPosKey;
    AI_ASSET(GetPredictAttackTargetPos, BotFunction, TargetKey, CalcType, Value, Range, TargetPosKey, AttackPosKey)

    FixedVector3 Evaluate(const Bot& bot) const override {
        ThreadFrameView f = bot.View;
        EntityHandle self = bot.Self, target = bot.Blackboard->GetEntityRef(f, TargetKey);
        const Pose3D* pose = f->TryGet<Pose3D>(target);
        if (!pose) return {};

        AICalcAttackPosNode unknown;
        unknown.EnemyPos = FixedVector3::MaxValue();
        AICalcAttackPosNode& memory = bot.Remembered(&AIFrameControlNode::Samples, Id, unknown);
        bool moved = memory.EnemyPos == FixedVector3::MaxValue() ||
                     (memory.EnemyPos - pose->Position).SqrLength() >= FixedNum::Smallest();
        FixedVector3 result;
        if (moved) {
            memory.SamplePos = AvatarEx::GetNearTargetPosition(f, self, target, 0, 0);
            memory.EnemyPos = pose->Position;
            memory.SampleStart = memory.SampleEnd = {};
            bot.Blackboard->Set(f, TargetPosKey, memory.SamplePos);
            bot.Blackboard->Set(f, AttackPosKey, FixedVector3());
            result = memory.SamplePos;
        }
        int count = PathFindSystem::GetWaypointCount(f, self);
        FixedVector3 goal = PathFindSystem::GetMoveTarget(f, self);
        bool isOnTheWay = count > 0 && (memory.SamplePos - goal).SqrLength() <= FixedNum(1) / 4;
        if (isOnTheWay && (moved || (memory.SampleStart == FixedVector3() && memory.SampleEnd == FixedVector3()))) {
            memory.SampleStart = PathFindSystem::GetWaypoint(f, self, count - 1);
            memory.SampleEnd = PathFindSystem::GetWaypoint(f, self, std::max(count - 2, 0));
        }
        if (memory.SampleStart != FixedVector3() || memory.SampleEnd != FixedVector3()) {
            result = AvatarEx::GetAttackTargetPos(f, self, target, CalcType, memory.SampleStart, memory.SampleEnd,
                                                  Value, Range, {}, false);
            bot.Blackboard->Set(f, AttackPosKey, result);
        }
        return result;
    }
};

struct GetSafeRangePos : BotFunction<AIConditionFunction<FixedVector3>, Board, Gate> {
    FixedNum Radius = 5, Distance = 5, Range = 1;
    AI_ASSET(GetSafeRangePos, BotFunction, Radius, Distance, Range)

    FixedVector3 Evaluate(const Bot& bot) const override {
        return AvatarEx::GetSafeRangePos(bot.View, bot.Self, Radius, Distance, Range);
    }
};

struct GetEntityRandomPos : BotFunction<AIConditionFunction<FixedVector3>, Started, Board, Gate> {
    AIValueParam<EntityHandle> Entity;
    AIValueParam<FixedNum> Range = FixedNum(1);
    bool correct = false; // moves the position out of the poison
    AI_ASSET(GetEntityRandomPos, BotFunction, Entity, Range, correct)

    FixedVector3 Evaluate(const Bot& bot) const override {
        EntityHandle entity = bot.OrSelf(Entity);
        FixedNum range = bot(Range);
        return AvatarEx::GetEntityRandomPos(bot.View, bot.Self, entity, range, correct, IsShowLog());
    }
};

struct GetEntityRandomPosEx : BotFunction<AIConditionFunction<FixedVector3>, Started, Board, Gate> {
    AIValueParam<EntityHandle> Entity;
    AIValueParam<FixedNum> MinRange = FixedNum(0), MaxRange = FixedNum(2);
    bool correct = false;
    AI_ASSET(GetEntityRandomPosEx, BotFunction, Entity, MinRange, MaxRange, correct)

    FixedVector3 Evaluate(const Bot& bot) const override {
        EntityHandle entity = bot.OrSelf(Entity);
        FixedNum min = bot(MinRange), max = bot(MaxRange);
        return AvatarEx::GetEntityRandomPos(bot.View, bot.Self, entity, min, max, correct, IsShowLog());
    }
};

struct GetShotPos : BotFunction<AIValueFunction<FixedVector3>> {
    bool random = false;
    AI_ASSET(GetShotPos, BotFunction, random)

    FixedVector3 Evaluate(const Bot& bot) const override { return AvatarEx::GetShotPos(bot.View, bot.Self, random); }
};

struct GetAvatarLastFovPos : BotFunction<AIValueFunction<FixedVector3>> {
    AI_ASSET(GetAvatarLastFovPos, BotFunction)

    FixedVector3 Evaluate(const Bot& bot) const override { return AvatarEx::GetAvatarLastFovPos(bot.View, bot.Self); }
};

// Whether the position is on the navigation mesh.
struct CheckPositionValid : BotFunction<AIValueFunction<bool>, Board, GOAPAgent> {
    AIValueParam<FixedVector3> Value;
    AI_ASSET(CheckPositionValid, BotFunction, Value)

    bool Evaluate(const Bot& bot) const override {
        FixedVector3 point = bot(Value);
        if (point == FixedVector3::MaxValue()) return false;
        const NavigationMesh* mesh = bot.NavMesh();
        return mesh && mesh->Contains(point);
    }
};

struct CheckArrivedPosition : BotFunction<AILogFunction<bool>, Board, GOAPAgent> {
    AIValueParam<FixedVector3> Value;
    AI_ASSET(CheckArrivedPosition, BotFunction, Value)

    bool Evaluate(const Bot& bot) const override {
        return AvatarEx::CheckArrivedPosition(bot.View, bot.Self, bot(Value), AICoreSystem::ArrivedThreshold,
                                              IsShowLog());
    }
};

struct CalcFPVector3Length : BotFunction<AIValueFunction<FixedNum>, Board> {
    AIValueParam<FixedVector3> Value;
    AI_ASSET(CalcFPVector3Length, BotFunction, Value)

    FixedNum Evaluate(const Bot& bot) const override {
        FixedNum length = FixedMath::Sqrt(bot(Value).SqrLength());
        if (LogUtils::EnableAIInfo())
            LogUtils::AIInfo(common::Format("[Entity_{0}]GOAP:Calc FPVector3 Length->{1}", bot.Self.Index, length));
        return length;
    }
    FixedNum Default(const Bot&) const override { return FixedNum::Max(); }
};

struct CalcFPVector3Normalized : BotFunction<AIValueFunction<FixedVector3>, Board> {
    AIValueParam<FixedVector3> Value;
    AI_ASSET(CalcFPVector3Normalized, BotFunction, Value)

    FixedVector3 Evaluate(const Bot& bot) const override {
        FixedVector3 direction = bot(Value).Normalized();
        if (LogUtils::EnableAIInfo())
            LogUtils::AIInfo(
                common::Format("[Entity_{0}]GOAP:Calc FPVector3 Normalized ->{1}", bot.Self.Index, direction));
        return direction;
    }
};

struct CalcDirection : BotFunction<AIValueFunction<FixedVector3>, Board> {
    AIValueParam<FixedVector3> Start, End;
    AI_ASSET(CalcDirection, BotFunction, Start, End)

    FixedVector3 Evaluate(const Bot& bot) const override {
        FixedVector3 start = bot(Start), end = bot(End);
        FixedVector3 direction = (end - start).Normalized();
        if (LogUtils::EnableAIInfo())
            LogUtils::AIInfo(common::Format("[Entity_{0}]GOAP:Calc Direction->{1}", bot.Self.Index, direction));
        return direction;
    }
};

struct CalcDistanceToPosition : BotFunction<AIValueFunction<FixedNum>, Board> {
    AIValueParam<EntityHandle> Target;
    AIValueParam<FixedVector3> Position;
    AI_ASSET(CalcDistanceToPosition, BotFunction, Target, Position)

    FixedNum Evaluate(const Bot& bot) const override {
        EntityHandle target = bot(Target);
        FixedVector3 position = bot(Position);
        return AvatarEx::CalcDistanceToPos(bot.View, target, position);
    }
    FixedNum Default(const Bot&) const override { return FixedNum::Max(); }
};

struct RandomPos : BotFunction<AILogFunction<FixedVector3>, Started, Board> {
    AIValueParam<FixedVector3> Position;
    AIValueParam<FixedNum> Radius;
    bool correct = false;
    AI_ASSET(RandomPos, BotFunction, Position, Radius, correct)
    AI_REFS()

    FixedVector3 Evaluate(const Bot& bot) const override {
        FixedVector3 position = bot(Position);
        FixedNum radius = bot(Radius);
        if (radius != 0)
            position = CommonEx::GetRandomPosition(bot.View, bot.Self, position, radius, correct, IsShowLog());
        if (IsShowLog())
            LogUtils::AIInfo(common::Format("[Entity_{0}]GOAP: Random Pos->{1}", bot.Self.Index, position));
        return position;
    }
};

struct RandomPosByList : BotFunction<AILogFunction<FixedVector3>, Started, Board> {
    AIValueParam<FixedVector3> Position1, Position2, Position3, Position4, Position5;
    AI_ASSET(RandomPosByList, BotFunction, Position1, Position2, Position3, Position4, Position5)
    AI_REFS()

    FixedVector3 Evaluate(const Bot& bot) const override {
        std::array<FixedVector3, 5> list;
        int32_t count = 0, index = 0;
        for (const auto* input : {&Position1, &Position2, &Position3, &Position4, &Position5})
            if (FixedVector3 position = bot(*input); position != FixedVector3()) list[size_t(count++)] = position;
        QRandom* random = nullptr;
        if (QRandom::Check(bot.View, bot.Self, random); random) index = random->Next(0, count);
        FixedVector3 position = count > 0 ? list[size_t(index)] : FixedVector3();
        if (ShowLog)
            lockstep::SimLog::Info("[Entity_{0}][{1}]GOAP: RandomPosByList position->{2}, count->{3}, index->{4}",
                                   bot.Self.Index, bot.Tick(), position, count, index);
        return position;
    }
};

} // namespace
} // namespace sim
