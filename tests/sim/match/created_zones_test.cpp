#include <gtest/gtest.h>

#include "sim/match/frame_extensions.h"
#include "sim/match/interaction_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/casting.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/delete_flyer.h"
#include "sim/model/scout.h"
#include "sim/model/squad_flag.h"
#include "tests/sim/graphs/graphs_frame.h"

// Zones created by state graphs, and the events that they send to graphs.
using namespace sim;
using sim::tests::GraphFrame;
using Texts = std::vector<std::string>;

namespace {

constexpr const char* Listener = R"(
    "scouted": {"Class": "OnScoutEvent", "KeyName": "Power", "Next": "scoutedStep"},
    "scoutedStep": {"Class": "TestStep", "Text": "scouted"},
    "targets": {"Class": "OnScoutTargetsEvent", "KeyName": "Power", "Next": "targetsStep"},
    "targetsStep": {"Class": "TestStep", "Text": "targets"},
    "added": {"Class": "OnAddDeleteFlyerEvent", "Add": "addStep", "Refresh": "refreshStep"},
    "addStep": {"Class": "TestStep", "Text": "add"},
    "refreshStep": {"Class": "TestStep", "Text": "refresh"},
    "removed": {"Class": "OnRemoveDeleteFlyerEvent", "Next": "removeStep"},
    "removeStep": {"Class": "TestStep", "Text": "remove"})";

struct ZoneFrame : GraphFrame {
    ZoneFrame() : GraphFrame({Listener}) {
        FrameExtensions::InitScout(Frame);
        FrameExtensions::InitDeleteFlyer(Frame);
        FrameExtensions::InitCasting(Frame);
    }
    EntityHandle Character(int32_t squad, FixedVector3 position) {
        EntityHandle e = Entity();
        Frame.Add<Pose3D>(e)->Position = position;
        Frame.Add<Avatar>(e);
        Frame.Add<CombatFsm>(e);
        Frame.Add<AvatarInvisible>(e);
        Frame.Add<SquadFlag>(e)->Flag = squad;
        return e;
    }
    int32_t AddScout(EntityHandle source, int32_t duration, int32_t interval, int32_t count = 0, bool isTeam = false,
                     bool includeInvisible = false) {
        return InteractionUtils::AddScout(Frame, source, 0, "Power", isTeam, 1, duration, interval, 5, includeInvisible,
                                          count, {}, false);
    }
};

TEST(CreatedZones, ScoutsScanAtIntervals) {
    ZoneFrame f;
    EntityHandle source = f.Entity();
    f.Add(source, 1);
    f.Character(2, {1, 0, 0});
    f.To(10);
    EXPECT_EQ(InteractionUtils::AddScout(f.Frame, source, 0, "Unknown", false, 1, 1, 1, 5, false, 0, {}, false), 0);
    std::map<int32_t, std::string> scans; // by duration
    for (int32_t duration : {0, 5}) {
        f.AddScout(source, duration, 1); // at most every second tick
        const int32_t start = f.Frame.Number();
        for (int32_t tick = 1; tick < 8; ++tick) {
            f.To(start + tick);
            InteractionUtils::UpdateScout(f.Frame);
            scans[duration] += f.Seen().empty() ? "-" : "x";
        }
        EXPECT_TRUE(f.Frame.Resolve(f.Frame.Global()->ScoutDict).Empty());
    }
    EXPECT_EQ(scans[0], "x------");
    EXPECT_EQ(scans[5], "x-x-x--");
}

TEST(CreatedZones, ScoutsReportVisibleCharacters) {
    ZoneFrame f;
    f.Character(1, {9, 0, 0}); // too far away to detect the invisible character
    std::vector<EntityHandle> all = {f.Character(1, {1, 0, 0}), f.Character(2, {3, 0, 0}), f.Character(3, {2, 0, 0}),
                                     f.Character(2, {4, 0, 0}), f.Character(2, {6, 0, 0})};
    f.Frame.Get<AvatarInvisible>(all[3]).IsInvisible = true;
    auto scan = [&](bool isTeam, bool includeInvisible) {
        std::vector<EntityHandle> found;
        const FixedVector3 center;
        InteractionUtils::CheckScout(f.Frame, center, {&center, 1}, 5, 1, isTeam, includeInvisible, found);
        return found;
    };
    using List = std::vector<EntityHandle>;
    EXPECT_EQ(scan(false, false), (List{all[2], all[1]})); // nearest first
    EXPECT_EQ(scan(false, true), (List{all[2], all[1], all[3]}));
    EXPECT_EQ(scan(true, false), (List{all[0]}));

    for (EntityHandle entity : all) f.Add(entity, 1);
    f.AddScout(all[4], 1, 1, 1, false, true);
    InteractionUtils::UpdateScout(f.Frame);
    EXPECT_EQ(f.Seen(), (Texts{"scouted", "targets"})); // one character found: one event for it, one for the source
}

TEST(CreatedZones, DeleteZonesExpireAndRefresh) {
    ZoneFrame f;
    EntityHandle owner = f.Character(1, {1, 0, 0});
    f.Add(owner, 1);
    auto add = [&](int32_t duration, int32_t key) {
        return InteractionUtils::AddDeleteFlyer(f.Frame, owner, 1, duration, false, 2, {}, key, true);
    };
    auto get = [&](int32_t id) { return InteractionUtils::GetDeleteFlyer(f.Frame, id); };
    f.To(100);
    const int32_t id = add(1000, 7);
    EXPECT_EQ(get(id).Duration, 300);
    EXPECT_EQ(add(0, 7), id);
    EXPECT_EQ(get(id).Duration, 2);
    EXPECT_EQ(f.Seen(), (Texts{"add", "refresh"}));
    EXPECT_NE(add(5, 0), add(5, 0));

    EXPECT_EQ(InteractionUtils::InDeleteZone(f.Frame, 2, {2, 0, 0}).InstId, id);
    EXPECT_EQ(InteractionUtils::InDeleteZone(f.Frame, 1, {2, 0, 0}).InstId, 0); // projectiles of the same team pass
    f.To(102);
    InteractionUtils::UpdateDeleteFlyer(f.Frame);
    EXPECT_EQ(get(id).V3, (FixedVector3{1, 0, 0}));
    f.To(103);
    f.Seen();
    InteractionUtils::UpdateDeleteFlyer(f.Frame);
    EXPECT_EQ(get(id).InstId, 0);
    EXPECT_EQ(f.Seen(), Texts{"remove"});

    const int32_t last = add(5, 8);
    InteractionUtils::RemoveDeleteFlyer(f.Frame, 0, f.Entity(), 8); // wrong initiator: nothing is removed
    EXPECT_EQ(get(last).InstId, last);
    InteractionUtils::RemoveDeleteFlyer(f.Frame, 0, owner, 8);
    EXPECT_EQ(get(last).InstId, 0);
    f.Seen();
    InteractionUtils::InitDeleteFlyer(f.Frame);
    EXPECT_EQ(f.Seen(), (Texts{"remove", "remove"}));
}

TEST(CreatedZones, CastingsEndByTimeOrWhenEmpty) {
    struct {
        int32_t Duration;
        bool Leaves;
        const char* Seen;
    } const cases[] = {{5, false, "5yes"}, {5, true, "3no"}, {0, false, "1yes"}};
    for (const auto& each : cases) {
        GraphFrame f({R"("end": {"Class": "SdOnCastingEnd", "Finish": "yes", "Interrupt": "no"},
                          "yes": {"Class": "TestStep", "Text": "yes"}, "no": {"Class": "TestStep", "Text": "no"})"});
        FrameExtensions::InitCasting(f.Frame);
        EntityHandle creator = f.Entity();
        f.Add(creator, 1);
        f.Frame.Add<Avatar>(creator);
        f.Frame.Add<CombatFsm>(creator);
        f.Frame.Add<SquadFlag>(creator)->Flag = 1;
        f.Frame.Add<Pose3D>(creator);
        Casting casting;
        casting.CreateTick = f.Frame.Number();
        casting.Duration = each.Duration;
        casting.Radius = 1;
        casting.IncludeSelf = casting.IncludeTeam = true;
        casting.Creator = creator;
        EXPECT_EQ(InteractionUtils::AddCasting(f.Frame, casting), 1);
        std::string seen;
        for (int32_t tick = 1; tick <= 6; ++tick) {
            f.To(casting.CreateTick + tick);
            if (each.Leaves && tick == 3) f.Frame.Get<Pose3D>(creator).Position = {2, 0, 0};
            InteractionUtils::UpdateCasting(f.Frame);
            for (const std::string& text : f.Seen()) seen += std::to_string(tick) + text;
        }
        EXPECT_EQ(seen, each.Seen);
    }
}

} // namespace
