#include "lockstep/assets/map.h"
#include "lockstep/nav/navigation.h"
#include "sim/graphs/sd_core.h"
#include "sim/match/squad_flag_system.h"
#include "sim/model/frame.h"
#include "sim/model/qrandom.h"
#include "sim/nodes/random.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/arguments.h"

// Graph nodes that provide values: conversions, positions and directions, match state, and random choices.
namespace sim::nodes {
namespace {

// Converts an entity handle to a number, which graph variables can store.
struct SdEntityToFP : SdValue {
    SdIn<SdPortEntity> ValueA;
    SdOut<SdPortFP> ValueB;
    SD_NODE(SdEntityToFP, SdValue, ValueA, ValueB)

    void Do(const SdContext& context) override { ValueB = FixedNum::FromRaw(int64_t(ValueA.Or(context.Entity).Raw())); }
};

struct SdFpToEntity : SdValue {
    SdNeeded<SdPortFP> ValueA;
    SdOut<SdPortEntity> ValueB;
    SdLink True, False; // by whether the entity still exists
    SD_NODE(SdFpToEntity, SdValue, ValueA, ValueB, True, False)

    void Do(const SdContext& context) override {
        EntityHandle entity = EntityHandle::FromRaw(uint64_t(ValueA.Value().Raw));
        ValueB = entity;
        (context.F.Exists(entity) ? True : False).Execute(context);
    }
};

// Converts an integer to a fixed-point number. Its name and that of SdGetIntToFP are swapped; existing graphs use them
// as they are.
struct SdGetFPToInt : SdValue {
    SdNeeded<SdPortInt> ValueA;
    SdOut<SdPortFP> ValueB;
    SD_NODE(SdGetFPToInt, SdValue, ValueA, ValueB)
    void Do(const SdContext&) override { ValueB = FixedNum(ValueA.Value()); }
};

// Converts a fixed-point number to an integer, rounded down.
struct SdGetIntToFP : SdValue {
    SdNeeded<SdPortFP> ValueA;
    SdOut<SdPortInt> ValueB;
    SD_NODE(SdGetIntToFP, SdValue, ValueA, ValueB)
    void Do(const SdContext&) override { ValueB = ValueA.Value().ToInt(); }
};

struct SdGetV2ToV3 : SdValue {
    SdNeeded<SdPortV2> V2;
    SdOut<SdPortV3> V3;
    SD_NODE(SdGetV2ToV3, SdValue, V2, V3)
    void Do(const SdContext&) override { V3 = FromXZ(V2.Value()); }
};

struct SdGetV3ToV2 : SdValue {
    SdNeeded<SdPortV3> V3;
    SdOut<SdPortV2> V2;
    SD_NODE(SdGetV3ToV2, SdValue, V3, V2)
    void Do(const SdContext&) override { V2 = V3.Value().XZ(); }
};

FixedVector3 PositionOf(const SdContext& context, EntityHandle entity) {
    return context.F.Get<Pose3D>(entity).Position;
}

// The point at a distance in a direction, from Position or from the entity.
struct SdGetV2 : SdValue {
    FixedNum Distance;
    SdNeeded<SdPortV2> Direction;
    SdIn<SdPortV2> Position;
    SdIn<SdPortFP> DistancePort;
    SdOut<SdPortV2> V2;
    SD_NODE(SdGetV2, SdValue, Distance, Direction, Position, DistancePort, V2)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdGetV2 Execute");
        FixedVector2 from = Position ? Position.Value() : PositionOf(context, context.Entity).XZ();
        V2 = from + Direction.Value() * DistancePort.Or(Distance);
    }
};

struct SdGetV3 : SdValue {
    FixedNum Distance;
    SdIn<SdPortFP> DistancePort;
    SdNeeded<SdPortV2> Direction;
    SdIn<SdPortV3> Position;
    SdOut<SdPortV3> V3;
    SD_NODE(SdGetV3, SdValue, Distance, DistancePort, Direction, Position, V3)

    void Do(const SdContext& context) override {
        FixedVector3 from = Position ? Position.Value() : PositionOf(context, context.Entity);
        V3 = from + FromXZ(Direction.Value()) * DistancePort.Or(Distance);
    }
};

// Direction between two points. If a point is zero, the position of its target is used.
struct SdGetDirection : SdAction {
    FixedVector3 PointA, PointB;
    SdIn<SdPortV3> InputPointA, InputPointB;
    SdIn<SdPortEntity> TargetA, TargetB;
    bool toB = false; // false: from B to A
    SdOut<SdPortV2> Direction;
    SD_NODE(SdGetDirection, SdAction, PointA, InputPointA, TargetA, PointB, InputPointB, TargetB, toB, Direction)

    void Do(const SdContext& context) override {
        auto place = [&](FixedVector3 point, const SdIn<SdPortEntity>& target) {
            return point == FixedVector3() ? PositionOf(context, target.Or(context.Entity)) : point;
        };
        FixedVector2 a = place(InputPointA.Or(PointA), TargetA).XZ(), b = place(InputPointB.Or(PointB), TargetB).XZ();
        Direction = (toB ? b - a : a - b).Normalized();
    }
};

struct SdGetForward : SdValue {
    bool IsReverse = false;
    SdOut<SdPortV2> Direction;
    SD_NODE(SdGetForward, SdValue, IsReverse, Direction)

    void Do(const SdContext& context) override {
        FixedVector2 forward = TransformUtils::Forward(context.F, context.Entity);
        Direction = IsReverse ? -forward : forward;
    }
};

// Length of V3 if it is wired, else of V2.
struct SdGetMagnitude : SdValue {
    SdIn<SdPortV2> V2;
    SdIn<SdPortV3> V3;
    SdOut<SdPortFP> Magnitude;
    SD_NODE(SdGetMagnitude, SdValue, V2, V3, Magnitude)
    void Do(const SdContext&) override { Magnitude = V3 ? V3.Value().Length() : V2.Value().Length(); }
};

// Position of an entity, plus an offset in its local space. Zero if there is no entity.
struct SdGetLocation : SdValue {
    SdIn<SdPortEntity> Target;
    FixedVector3 Offset;
    SdOut<SdPortV2> V2;
    SdOut<SdPortV3> V3;
    SD_NODE(SdGetLocation, SdValue, Target, Offset, V2, V3)

    void Do(const SdContext& context) override {
        const Pose3D* pose = context.F.TryGet<Pose3D>(Target.OrIfNone(context.Entity));
        FixedVector3 point = pose ? pose->TransformPoint(Offset) : FixedVector3();
        V2 = point.XZ();
        V3 = point;
    }
};

// A random reachable point around the centre; the centre if there is none.
struct SdGetRandomPoint : SdValue {
    SdIn<SdPortV3> PositionPort;
    SdIn<SdPortFP> RadiusPort;
    FixedVector3 Position;
    FixedNum Radius;
    SdOut<SdPortV3> V3;
    SD_NODE(SdGetRandomPoint, SdValue, PositionPort, RadiusPort, Position, Radius, V3)

    void Do(const SdContext& context) override {
        Frame& frame = context.F;
        FixedVector3 point = PositionPort.Or(Position);
        if (const NavigationMesh* mesh = frame.Map() ? frame.Map()->FindNavMesh("NavMesh") : nullptr)
            mesh->FindRandomPoint(point, RadiusPort.Or(Radius), *frame.RNG(), NavRegionMask::Default(), &point);
        V3 = point;
    }
};

// Start ticks of the match phases.
struct SdGameTick : SdValue {
    SdOut<SdPortInt> InitTick, MatchEndTick;
    SdOut<SdPortInt> BirthRandomTick, BirthStartTick; // obsolete phases: always 0
    SdOut<SdPortInt> GameStartTick, GameEndTick;
    SD_NODE(SdGameTick, SdValue, InitTick, MatchEndTick, BirthRandomTick, BirthStartTick, GameStartTick, GameEndTick)

    void Do(const SdContext& context) override {
        const _globals_& match = *context.F.Global();
        InitTick = match.GameInitTick;
        MatchEndTick = match.MatchEndTick;
        BirthRandomTick = 0;
        BirthStartTick = 0;
        GameStartTick = match.GameStartTick;
        GameEndTick = match.GameEndTick;
    }
};

// The tick at which the running graph started.
struct SdGetTick : SdValue {
    SdOut<SdPortInt> Tick;
    SD_NODE(SdGetTick, SdValue, Tick)
    void Do(const SdContext& context) override { Tick = context.CreatedAt; }
};

struct SdGetFrameNumber : SdValue {
    SdOut<SdPortInt> Number1;
    SdOut<SdPortFP> Number2;
    SD_NODE(SdGetFrameNumber, SdValue, Number1, Number2)

    void Do(const SdContext& context) override {
        Number1 = context.F.Number();
        Number2 = FixedNum(context.F.Number());
    }
};

struct SdGetGameStatus : SdValue {
    SdOut<SdPortInt> Status;
    SD_NODE(SdGetGameStatus, SdValue, Status)
    void Do(const SdContext& context) override { Status = int32_t(context.F.GameStatus()); }
};

struct SdGetChallengeState : SdValue {
    SdOut<SdPortInt> State;
    SD_NODE(SdGetChallengeState, SdValue, State)
    void Do(const SdContext& context) override { State = context.F.ChallengeState(); }
};

// Always 0; kept for existing graphs.
struct SdGetNewbieState : SdValue {
    SdOut<SdPortInt> State;
    SD_NODE(SdGetNewbieState, SdValue, State)
    void Do(const SdContext&) override { State = 0; }
};

// Number of squads with a standing member. Also updates the count stored in the frame.
struct SdGetSurvivalCount : SdValue {
    SdOut<SdPortInt> Number;
    SD_NODE(SdGetSurvivalCount, SdValue, Number)

    void Do(const SdContext& context) override {
        if (Number) Number = SquadFlagSystem::UpdateSurvivalTeamCount(context.F);
    }
};

// Assigns a new effect instance id.
struct SdGetEffectInstId : SdValue {
    SdOut<SdPortInt> InstId;
    SD_NODE(SdGetEffectInstId, SdValue, InstId)

    void Do(const SdContext& context) override {
        if (InstId) InstId = CommonUtils::EffectInstId(context.F, context.Entity);
    }
};

struct SdGetFRNG : SdValue {
    SdIn<SdPortInt> Min, Max; // Max is exclusive
    int32_t InputMin = 0, InputMax = 100;
    SdOut<SdPortInt> BackValue;
    SD_NODE(SdGetFRNG, SdValue, Min, Max, InputMin, InputMax, BackValue)
    void Do(const SdContext& context) override {
        BackValue = RandomOf(context).Next(Min.Or(InputMin), Max.Or(InputMax));
    }
};

// Chooses `count` of the numbers at random, in their original order. All combinations are equally likely, except for
// the excluded ones.
struct SdRandomChoose : SdValue {
    int32_t count = 0;
    std::string items;    // numbers, as in "1,2,3"
    std::string excludes; // combinations of `count` numbers, one after another
    SdOut<SdPortList> results;
    SD_NODE(SdRandomChoose, SdValue, count, items, excludes, results)

    std::vector<int32_t> numbers;
    std::vector<std::vector<int32_t>> excludeNumbers; // each combination sorted
    void Init() override {
        numbers.clear();
        excludeNumbers.clear();
        std::vector<int32_t> all;
        CombatUtils::ParseArguments(items, &numbers); // throws for anything but integers
        CombatUtils::ParseArguments(excludes, &all);
        if (count < 1) return;
        for (size_t i = 0; i < all.size(); i += size_t(count)) {
            auto end = all.begin() + int64_t(std::min(all.size(), i + size_t(count)));
            std::vector<int32_t>& excluded = excludeNumbers.emplace_back(all.begin() + int64_t(i), end);
            std::sort(excluded.begin(), excluded.end());
        }
    }
    void Do(const SdContext& context) override {
        std::optional<std::vector<int32_t>> unwired;
        std::vector<int32_t>& chosen = results ? results->Fill<int32_t>() : unwired.emplace();
        QRandom& random = RandomOf(context);
        // Limits the attempts, since most or all combinations may be excluded.
        for (int round = 0; round < 1000; ++round) {
            chosen.clear();
            int32_t left = int32_t(numbers.size());
            for (int32_t number : numbers) {
                if (random.Next(0, left--) < count - int32_t(chosen.size())) chosen.push_back(number);
                if (int32_t(chosen.size()) >= count) break;
            }
            if (!IsExcluded(chosen)) return;
        }
        SimLog::Error("SdGraph {0}: SdRandomChoose found no combination that isn't excluded", context.Id);
    }
    bool IsExcluded(const std::vector<int32_t>& chosen) const {
        if (excludeNumbers.empty()) return false;
        PooledList<int32_t> sorted;
        sorted.assign(chosen.begin(), chosen.end());
        std::sort(sorted.begin(), sorted.end());
        return std::any_of(excludeNumbers.begin(), excludeNumbers.end(), [&](const std::vector<int32_t>& excluded) {
            return std::equal(excluded.begin(), excluded.end(), sorted.begin(), sorted.end());
        });
    }
};

struct SdSelectIntByIndex : SdValue {
    SdIn<SdPortInt> Index;
    SdOut<SdPortInt> Back;
    int32_t Int0 = 0, Int1 = 0, Int2 = 0, Int3 = 0, Int4 = 0, Int5 = 0, Int6 = 0;
    SD_NODE(SdSelectIntByIndex, SdValue, Index, Back, Int0, Int1, Int2, Int3, Int4, Int5, Int6)

    void Do(const SdContext&) override {
        const int32_t values[] = {Int0, Int1, Int2, Int3, Int4, Int5, Int6};
        uint32_t index = uint32_t(Index.Value());
        Back = index < std::size(values) ? values[index] : 0;
    }
};

// An item of a list of numbers; 0 if the index is out of range.
struct SdGetValueToList : SdValue {
    int32_t Index = 0;
    SdNeeded<SdPortList> Collection;
    SdOut<SdPortFP> BackValue;
    SD_NODE(SdGetValueToList, SdValue, Index, Collection, BackValue)

    void Do(const SdContext&) override {
        const auto* list = Collection.GetOnly<FixedNum>();
        BackValue = list && size_t(uint32_t(Index)) < list->size() ? (*list)[size_t(Index)] : FixedNum();
    }
};

} // namespace
} // namespace sim::nodes
