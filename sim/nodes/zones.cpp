#include "sim/graphs/sd_core.h"
#include "sim/match/interaction_system.h"
#include "sim/match/interaction_utils.h"
#include "sim/match/poison_circle_system.h"
#include "sim/match/squad_utils.h"
#include "sim/model/casting.h"
#include "sim/model/frame.h"
#include "sim/model/grassland.h"
#include "sim/model/scout.h"
#include "sim/runtime/transform_utils.h"

// Nodes that make zones on the map for a time, and set the poison circle.
namespace sim::nodes {
namespace {

// Smoke hides who is in it.
struct SdCreateSmoke : SdAction {
    SdNeeded<SdPortV3> Position;
    SdNeeded<SdPortFP> Radius;
    SdNeeded<SdPortInt> Duration; // ticks
    int32_t SmokeID = 0;
    int32_t EffectID = 0; // for who enters it
    SD_NODE(SdCreateSmoke, SdAction, Position, Radius, Duration, SmokeID, EffectID)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreateSmoke Execute");
        SmokeGrass smoke;
        smoke.Duration = Duration.Value();
        smoke.EffectID = EffectID;
        smoke.SmokeID = SmokeID;
        smoke.Pos = Position.Value();
        smoke.Radius = Radius.Value();
        InteractionSystem::CreateSmokeGrass(context.F, smoke);
    }
};

// A zone that reports the characters in it to graphs.
struct SdAddScout : SdAction {
    int32_t Id = 0; // of the scene's table, which then tells the rest
    SdIn<SdPortInt> InputId;
    std::string KeyName; // the graph variable told with each report
    bool IsTeam = false; // reports the team's own, else the others
    int32_t Flag = 0;    // team; -1: the source's
    SdIn<SdPortInt> InputFlag;
    int32_t Duration = 30; // ticks
    SdIn<SdPortInt> InputDuration;
    int32_t Interval = 5; // ticks between reports
    SdIn<SdPortInt> InputInterval;
    FixedNum Radius = 3;
    SdIn<SdPortFP> InputRadius;
    FixedVector3 Point; // zero: where the source is
    SdIn<SdPortV3> InputPoint;
    SdIn<SdPortEntity> Source;
    bool IncludeInvisible = true;
    int32_t Count = 0; // the most that a report names; 0: all
    SdIn<SdPortInt> InputCount;
    bool IsFollowSource = false;
    SdOut<SdPortInt> InstId;
    SD_NODE(SdAddScout, SdAction, Id, InputId, KeyName, IsTeam, Flag, InputFlag, Duration, InputDuration, Interval,
            InputInterval, Radius, InputRadius, Point, InputPoint, Source, IncludeInvisible, Count, InputCount,
            IsFollowSource, InstId)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdAddScout Execute");
        EntityHandle source = Source.OrIfNone(context.Entity);
        FixedVector3 point = InputPoint.Or(Point);
        if (point == FixedVector3()) point = TransformUtils::Position(context.F, source);
        int32_t flag = InputFlag.Or(Flag);
        if (flag == -1) flag = SquadUtils::Flag(context.F, source);
        InstId =
            InteractionUtils::AddScout(context.F, source, InputId.Or(Id), KeyName, IsTeam, flag,
                                       InputDuration.Or(Duration), InputInterval.Or(Interval), InputRadius.Or(Radius),
                                       IncludeInvisible, InputCount.Or(Count), point, IsFollowSource);
    }
};
struct SdRemoveScout : SdAction {
    SdIn<SdPortInt> InputInstId;
    SD_NODE(SdRemoveScout, SdAction, InputInstId)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRemoveScout Execute");
        int32_t instId = InputInstId.Value();
        if (instId == 0) return;
        FrameDictionary<int32_t, Scout> scouts = context.F.Resolve(context.F.Global()->ScoutDict);
        if (!scouts.Remove(instId)) SimLog::Error("[Scout]Remove scout failed: {0}, count:{1}", instId, scouts.Count());
    }
};

// A zone that deletes projectiles.
struct SdAddDeleteFlyer : SdAction {
    SdVarKey KeyName; // the same again replaces the initiator's zone
    SdIn<SdPortEntity> Initiator;
    SdIn<SdPortInt> InputFlag;
    SdIn<SdPortInt> InputDuration;
    SdIn<SdPortV3> InputPosition;
    SdIn<SdPortFP> InputRadius;
    int32_t Flag = 0;      // team; 0: the initiator's
    FixedVector3 Position; // zero: where the initiator is
    FixedNum Radius;
    int32_t Duration = 300; // ticks
    bool IsTeam = false;    // deletes the team's own, else the others'
    bool IsFollow = true;
    SdOut<SdPortInt> InstId;
    SD_NODE(SdAddDeleteFlyer, SdAction, KeyName, Initiator, InputFlag, InputDuration, InputPosition, InputRadius, Flag,
            Position, Radius, Duration, IsTeam, IsFollow, InstId)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdAddDeleteFlyer Execute");
        EntityHandle initiator = Initiator.OrIfNone(context.Entity);
        int32_t flag = InputFlag.Or(Flag);
        if (flag == 0) flag = SquadUtils::Flag(context.F, initiator);
        FixedVector3 position = InputPosition.Value();
        if (position == FixedVector3()) position = Position;
        if (position == FixedVector3()) position = context.F.Get<Pose3D>(initiator).Position;
        InstId = InteractionUtils::AddDeleteFlyer(context.F, initiator, flag, InputDuration.Or(Duration), IsTeam,
                                                  InputRadius.Or(Radius), position, KeyName.Key(), IsFollow);
    }
};
struct SdRemoveDeleteFlyer : SdAction {
    SdVarKey KeyName; // the initiator's zone of that name, without an id
    SdIn<SdPortInt> InstId;
    SdIn<SdPortEntity> Initiator;
    SD_NODE(SdRemoveDeleteFlyer, SdAction, KeyName, InstId, Initiator)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRemoveDeleteFlyer Execute");
        InteractionUtils::RemoveDeleteFlyer(context.F, InstId.Value(), Initiator.Or(context.Entity), KeyName.Key());
    }
};

// The circle shrinks after that many ticks, or that many later than it would.
struct SdSetPoisonCircleCD : SdAction {
    int32_t CD = 0;
    bool IsLonger = false;
    SD_NODE(SdSetPoisonCircleCD, SdAction, CD, IsLonger)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdSetPoisonCircleCD Execute");
        PoisonCircleSystem::SetWaiting(context.F, CD, IsLonger);
    }
};

// An area that someone channels for a while.
struct SdStartCasting : SdAction {
    SdIn<SdPortEntity> creator;
    SdNeeded<SdPortV3> poison; // its centre
    SdNeeded<SdPortFP> radius;
    SdNeeded<SdPortInt> duration;
    SdOut<SdPortInt> CastID;
    bool includeSelf = true, includeTeam = true, includeEnemy = true, includeFall = false;
    SD_NODE(SdStartCasting, SdAction, creator, poison, radius, duration, CastID, includeSelf, includeTeam, includeEnemy,
            includeFall)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdStartCasting Execute");
        Casting casting;
        casting.Creator = creator.Or(context.Entity);
        casting.CreateTick = context.F.Number();
        casting.Duration = duration.Value();
        casting.Pos = poison.Value();
        casting.Radius = radius.Value();
        casting.IncludeSelf = includeSelf;
        casting.IncludeTeam = includeTeam;
        casting.IncludeEnemy = includeEnemy;
        casting.IncludeFall = includeFall;
        CastID = InteractionUtils::AddCasting(context.F, casting);
    }
};

} // namespace
} // namespace sim::nodes
