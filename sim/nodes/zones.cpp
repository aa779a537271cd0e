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

// Graph nodes that create temporary zones on the map, and control the poison circle.
namespace sim::nodes {
namespace {

// Smoke hides characters inside it.
struct SdCreateSmoke : SdAction {
    SdNeeded<SdPortV3> Position;
    SdNeeded<SdPortFP> Radius;
    SdNeeded<SdPortInt> Duration; // in ticks
    int32_t SmokeID = 0;
    int32_t EffectID = 0; // shown for characters that enter the smoke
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

// Creates a zone that reports the characters inside it to graphs.
struct SdAddScout : SdAction {
    int32_t Id = 0; // row of the scene's scout table, which then provides the other values
    SdIn<SdPortInt> InputId;
    std::string KeyName; // graph variable sent with each report
    bool IsTeam = false; // reports members of the team, else all others
    int32_t Flag = 0;    // team flag; -1: that of Source
    SdIn<SdPortInt> InputFlag;
    int32_t Duration = 30; // in ticks
    SdIn<SdPortInt> InputDuration;
    int32_t Interval = 5; // ticks between scans
    SdIn<SdPortInt> InputInterval;
    FixedNum Radius = 3;
    SdIn<SdPortFP> InputRadius;
    FixedVector3 Point; // zero: the source's position
    SdIn<SdPortV3> InputPoint;
    SdIn<SdPortEntity> Source;
    bool IncludeInvisible = true;
    int32_t Count = 0; // maximum number of characters per report; 0: no limit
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

// Creates a zone that deletes projectiles.
struct SdAddDeleteFlyer : SdAction {
    SdVarKey KeyName; // a new zone with the same key replaces the initiator's previous one
    SdIn<SdPortEntity> Initiator;
    SdIn<SdPortInt> InputFlag;
    SdIn<SdPortInt> InputDuration;
    SdIn<SdPortV3> InputPosition;
    SdIn<SdPortFP> InputRadius;
    int32_t Flag = 0;      // team flag; 0: that of the initiator
    FixedVector3 Position; // zero: the initiator's position
    FixedNum Radius;
    int32_t Duration = 300; // in ticks
    bool IsTeam = false;    // deletes projectiles of the team, else those of all others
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
    SdVarKey KeyName; // selects the initiator's zone with this key if there is no InstId
    SdIn<SdPortInt> InstId;
    SdIn<SdPortEntity> Initiator;
    SD_NODE(SdRemoveDeleteFlyer, SdAction, KeyName, InstId, Initiator)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRemoveDeleteFlyer Execute");
        InteractionUtils::RemoveDeleteFlyer(context.F, InstId.Value(), Initiator.Or(context.Entity), KeyName.Key());
    }
};

// Starts the shrinking of the poison circle in CD ticks; IsLonger: delays it by CD ticks instead.
struct SdSetPoisonCircleCD : SdAction {
    int32_t CD = 0;
    bool IsLonger = false;
    SD_NODE(SdSetPoisonCircleCD, SdAction, CD, IsLonger)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdSetPoisonCircleCD Execute");
        PoisonCircleSystem::SetWaiting(context.F, CD, IsLonger);
    }
};

// Creates an area in which a character has to stay until `duration` has passed, see Casting.
struct SdStartCasting : SdAction {
    SdIn<SdPortEntity> creator;
    SdNeeded<SdPortV3> poison; // centre of the area
    SdNeeded<SdPortFP> radius;
    SdNeeded<SdPortInt> duration; // in ticks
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
