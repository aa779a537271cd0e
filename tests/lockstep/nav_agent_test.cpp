#include <gtest/gtest.h>

#include "lockstep/assets/map.h"
#include "lockstep/frame/core_systems.h"
#include "tests/lockstep/nav_grid.h"

// Tests of agents on small maps. A test system moves the agents as signalled, and logs the signals.
namespace {

using namespace lockstep;
using lockstep::tests::NavGrid;

class Walkers : public SystemBase {
  public:
    Walkers() : SystemBase("Walkers") {
        Signals.WaypointReached = [this](FrameCore&, EntityHandle, FixedVector3 waypoint, int flags, bool& reset) {
            Log += "at " + ToText(waypoint.XZ()) + " " + std::to_string(flags) + "\n";
            reset = ResetAtWaypoints;
        };
        Signals.SearchFailed = [this](FrameCore&, EntityHandle, bool& reset) {
            Log += "no way\n";
            reset = true;
        };
        Signals.MoveAgent = [this](FrameCore& frame, EntityHandle entity, FixedVector2 direction) {
            ++Moves;
            if (Walk) frame.Get<Pose3D>(entity).Position += FromXZ(direction * (FixedNum(6) / 30));
        };
    }
    void Run(FrameCore& frame) override {
        if (!Wander) return;
        for (auto [entity, p] : frame.All<PathfinderComponent>())
            if (!Pathfinder::IsActive(*p) || frame.Rng().Next(0, 20) == 0) {
                FixedVector3 target;
                frame.Map()->FindNavMesh("NavMesh")->FindRandomPoint(frame.Get<Pose3D>(entity).Position, 15,
                                                                     frame.Rng(), p->RegionMask, &target);
                Pathfinder::SetTarget(frame, entity, target, frame.Map()->FindNavMesh("NavMesh"));
            }
    }
    std::string Log;
    int Moves = 0;
    bool Walk = true, Wander = false, ResetAtWaypoints = false;
};

class NavGround {
  public:
    explicit NavGround(const NavGrid& grid, int threads = 1) {
        ComponentRegistry::Initialize(nullptr);
        auto mesh = std::make_unique<NavigationMesh>();
        grid.Build(*mesh);
        m_assets->Add(std::move(mesh), "Nav");
        m_assets->Add(std::make_unique<NavAgentSettings>(), "Agent", {2});
        m_map.Max = {grid.Width(), 1, grid.Height()};
        m_map.NavMeshes = {{"NavMesh", "Nav"}};
        m_map.Loaded(*m_assets);
        FrameSharedContext::Settings settings;
        settings.Assets = m_assets;
        settings.Map = &m_map;
        settings.Session.Threads = threads;
        settings.Session.MinParallelMicros = 0;
        settings.Systems.push_back(CreateNavigationSystem());
        settings.Systems.push_back(std::make_unique<Walkers>());
        m_context = std::make_unique<FrameSharedContext>(std::move(settings));
        Frame = NewFrame();
        Frame->Start();
    }
    std::unique_ptr<FrameCore> NewFrame() { return std::make_unique<FrameCore>(*m_context); }
    Walkers& Game() { return static_cast<Walkers&>(*m_context->Systems()[1]); }

    EntityHandle Add(FixedNum x, FixedNum z) {
        EntityHandle entity = Frame->Create();
        Frame->Set(entity, Pose3D{{x, 0, z}, {}});
        Frame->Set(entity, Pathfinder::Create(*Frame, entity, m_assets->Find<NavAgentSettings>(AssetLink{AssetId{2}})));
        return entity;
    }
    void Send(EntityHandle entity, FixedNum x, FixedNum z) {
        Pathfinder::SetTarget(*Frame, entity, {x, 0, z}, m_map.FindNavMesh("NavMesh"));
    }
    void Run(int ticks, bool predicted = false) {
        for (int i = 0; i < ticks; ++i) Frame->Simulate(TickInputs{Frame->Number() + 1, {}, {}}, predicted);
    }
    PathfinderComponent& Finder(EntityHandle entity) { return Frame->Get<PathfinderComponent>(entity); }

    std::unique_ptr<FrameCore> Frame;

  private:
    std::shared_ptr<AssetRegistry> m_assets = std::make_shared<AssetRegistry>();
    SimMap m_map;
    std::unique_ptr<FrameSharedContext> m_context;
};

const NavGrid Rooms{{
    ".....#..", //
    ".###.#..", //
    ".###.#..", //
    ".....###", //
}};
const FixedNum Half = FixedNum::Half();

TEST(Pathfinder, WalksToTheEnd) {
    NavGround ground(Rooms);
    EntityHandle e = ground.Add(Half, 1);
    ground.Run(1);
    EXPECT_EQ(ground.Game().Moves, 0);
    ground.Send(e, 4 + Half, 3 + Half);
    EXPECT_TRUE(Pathfinder::IsActive(ground.Finder(e)));
    EXPECT_EQ(Pathfinder::GetWaypoint(ground.Finder(e), -1), ground.Finder(e).Target);
    ground.Run(1);
    EXPECT_EQ(Pathfinder::WaypointCount(ground.Finder(e)), 3);
    EXPECT_EQ(ToText(Pathfinder::GetWaypoint(ground.Finder(e), 1)), "(1, 0, 3)");
    EXPECT_EQ(Pathfinder::GetWaypoint(ground.Finder(e), 2), Pathfinder::GetWaypoint(ground.Finder(e), 9));
    EXPECT_EQ(Pathfinder::GetWaypointFlags(ground.Finder(e), 1), WaypointFlags::None);
    ground.Run(60);
    EXPECT_EQ(ground.Game().Log,
              "at (1, 3) 0\n"
              "at (4.5, 3.5) 5\n");
    EXPECT_FALSE(Pathfinder::IsActive(ground.Finder(e)));
    EXPECT_LE(Distance(ground.Frame->Get<Pose3D>(e).Position, {4 + Half, 0, 3 + Half}), FixedNum::FromRaw(13107));
    EXPECT_EQ(Pathfinder::WaypointCount(ground.Finder(e)), 3);

    // Setting the same target again doesn't move an agent that is there, but one that was moved away returns.
    const int moves = ground.Game().Moves;
    ground.Send(e, 4 + Half, 3 + Half);
    ground.Run(2);
    EXPECT_EQ(ground.Game().Moves, moves);
    ground.Frame->Get<Pose3D>(e).Position = {2, 0, 3 + Half};
    ground.Send(e, 4 + Half, 3 + Half);
    ground.Run(30);
    EXPECT_EQ(ground.Finder(e).State, PathState::Arrived);
    EXPECT_GT(ground.Frame->Get<Pose3D>(e).Position.X, 4);
}

TEST(Pathfinder, SearchesOnlyWhenNeeded) {
    NavGround ground(Rooms);
    ground.Game().Walk = false;
    EntityHandle e = ground.Add(Half, Half);
    ground.Send(e, 4 + Half, Half);
    ground.Run(5);
    const int first = ground.Finder(e).SearchTick;
    EXPECT_EQ(first, ground.Frame->Number() - 4);
    ground.Send(e, 4 + Half, Half);
    ground.Run(20);
    EXPECT_EQ(ground.Finder(e).SearchTick, first);

    Pathfinder::ForceRepath(*ground.Frame, e);
    EXPECT_EQ(Pathfinder::WaypointCount(ground.Finder(e)), 2);
    ground.Run(1);
    EXPECT_EQ(ground.Finder(e).SearchTick, ground.Frame->Number());

    ground.Run(10);
    ground.Frame->Get<Pose3D>(e).Position = {Half, 0, 3 + Half}; // pushed off its path
    ground.Run(1);
    EXPECT_EQ(ground.Finder(e).SearchTick, ground.Frame->Number());
    EXPECT_EQ(Pathfinder::WaypointCount(ground.Finder(e)), 3);

    Pathfinder::Stop(*ground.Frame, e);
    Pathfinder::ForceRepath(*ground.Frame, e);
    const int moves = ground.Game().Moves;
    ground.Run(1);
    EXPECT_EQ(ground.Game().Moves, moves);
    EXPECT_EQ(Pathfinder::WaypointCount(ground.Finder(e)), 0);
    EXPECT_FALSE(Pathfinder::IsActive(ground.Finder(e)));
    ground.Send(e, 4 + Half, Half); // after Stop, the same target causes a new search
    ground.Run(1);
    EXPECT_GT(ground.Game().Moves, moves);
    EXPECT_EQ(ground.Game().Log, "");
}

TEST(Pathfinder, FailuresAndResets) {
    NavGround ground(Rooms);
    EntityHandle e = ground.Add(Half, 1);
    ground.Send(e, 7, Half);
    ground.Run(3);
    EXPECT_EQ(ground.Game().Log, "no way\n");
    EXPECT_EQ(ground.Game().Moves, 0);
    EXPECT_FALSE(Pathfinder::IsActive(ground.Finder(e)));

    ground.Game().ResetAtWaypoints = true;
    ground.Send(e, 4 + Half, 3 + Half);
    ground.Run(60);
    EXPECT_EQ(ground.Game().Log, "no way\nat (1, 3) 0\n");
    EXPECT_EQ(Pathfinder::WaypointCount(ground.Finder(e)), 0);

    // A target in a wall: the path ends next to it, without WaypointFlags::Target.
    ground.Game().ResetAtWaypoints = false;
    ground.Game().Log.clear();
    ground.Frame->Get<Pose3D>(e).Position = {Half, 0, Half};
    ground.Send(e, 2, 1 + FixedNum::FromRaw(60000));
    ground.Run(60);
    EXPECT_EQ(ground.Game().Log, "at (2, 1) 4\n");

    Pathfinder::SetTarget(*ground.Frame, e, {1, 0, Half}, nullptr);
    EXPECT_FALSE(Pathfinder::IsActive(ground.Finder(e)));
}

TEST(Pathfinder, LongPathsAreSearchedInParts) {
    NavGrid snake{std::vector<std::string>(81, "....")};
    for (size_t y = 1; y < 81; y += 2) snake.Rows[y] = y % 4 == 1 ? "###." : ".###";
    NavGround ground(snake);
    EntityHandle e = ground.Add(Half, Half);
    ground.Send(e, Half, 80 + Half);
    ground.Run(1);
    EXPECT_EQ(Pathfinder::WaypointCount(ground.Finder(e)), PathfinderComponent::MaxWaypoints);
    EXPECT_EQ(Pathfinder::GetWaypointFlags(ground.Finder(e), PathfinderComponent::MaxWaypoints - 1),
              WaypointFlags::None);
    ground.Run(1500);
    EXPECT_EQ(ground.Finder(e).State, PathState::Arrived);
    EXPECT_EQ(ground.Frame->Get<Pose3D>(e).Position.Z.ToInt(), 80);
}

// Checksums must be the same with several threads, after rolled back predictions, and after joining by snapshot.
TEST(Pathfinder, AgentsAreDeterministic) {
    const NavGrid grid = NavGrid::Random(5, 40, 30);
    std::vector<uint64_t> expected;
    for (int threads : {1, 4}) {
        NavGround ground(grid, threads);
        ground.Game().Wander = true;
        for (int y = 0; y < 40; y += 4)
            for (int x = 0; x < 40; x += 8)
                if (!grid.IsWall(x, y)) ground.Add(x + Half, y + Half);
        std::vector<uint64_t> sums;
        auto saved = ground.NewFrame();
        for (int tick = 0; tick < 200; tick += 10) {
            if (threads > 1) {
                saved->CopyFrom(*ground.Frame);
                ground.Run(7, true);
                ground.Frame->CopyFrom(*saved);
            }
            if (threads > 1 && tick == 100) {
                auto joined = ground.NewFrame();
                joined->Deserialize(ground.Frame->Serialize());
                ground.Frame = std::move(joined);
            }
            ground.Run(10);
            sums.push_back(ground.Frame->Checksum());
        }
        EXPECT_GT(ground.Game().Moves, 4000);
        if (expected.empty()) expected = sums;
        EXPECT_EQ(sums, expected);
    }
}

} // namespace
