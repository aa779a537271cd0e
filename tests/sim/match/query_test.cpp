#include <gtest/gtest.h>

#include "lockstep/frame/core_systems.h"
#include "sim/match/query_utils.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/grassland.h"
#include "sim/setup/system_makers.h"
#include "tests/sim/battle_fixture.h"

// Queries for entities near a point, and the removal of entities at the end of a tick.
namespace sim {
namespace tests {
namespace {

TEST(QueryUtils, FindsCharactersInASector) {
    Battle b{&CreatePhysicsSystem3D};
    std::map<EntityHandle, std::string, bool (*)(EntityHandle, EntityHandle)> names(
        [](EntityHandle x, EntityHandle y) { return x.Raw() < y.Raw(); });
    auto put = [&](const char* name, int32_t squad, FixedVector3 position) {
        EntityHandle e = b.Character(-1, squad, position);
        names[e] = name;
        return e;
    };
    put("ahead", 2, {0, 0, 4});
    put("left", 2, {-3, 0, 1});
    put("rim", 2, {0, 9, -5}); // height is ignored
    put("beyond", 2, {0, 0, FixedNum::FromRaw(-5 * 65536 - 256)});
    // Its centre is outside, but the edge ray touches it.
    put("edge", 2, {FixedNum(4) + FixedNum::FromRaw(13107), 0, 2});
    b.Frame.Get<CombatFsm>(put("downed", 1, {0, 0, 2})).State = CombatState::Fall;
    b.Frame.Get<CombatFsm>(put("dead", 1, {0, 0, 1})).State = CombatState::Death;
    FactorExcludeCollision* hidden = b.Frame.Add<FactorExcludeCollision>(put("hidden", 2, {0, 0, 3}));
    hidden->Enabled = true;
    hidden->Flag = 2;
    b.Run();

    struct {
        int32_t Flag;
        FixedVector2 Direction;
        FixedNum Angle;
        bool IncludeFall;
        const char* Expected;
    } cases[] = {
        {0, {}, 90, true, "downed hidden left ahead edge rim"},
        {0, {0, 1}, 360, false, "hidden left ahead edge rim"},
        {2, {}, 0, true, "left ahead edge rim"},
        {1, {}, 0, true, "downed"},
        {0, {0, 1}, 20, true, "downed hidden ahead"},
        {0, {0, 1}, 124, true, "downed hidden ahead edge"},
    };
    for (const auto& c : cases) {
        std::vector<EntityHandle> found;
        QueryUtils::QueryAvatars(b.Frame, c.Flag, {0, 1, 0}, 5, found, c.Direction, c.Angle, true, c.IncludeFall);
        std::string text;
        for (EntityHandle e : found) text += (text.empty() ? "" : " ") + names[e];
        EXPECT_EQ(text, c.Expected) << c.Angle.ToInt();
    }
}

TEST(RemoveSystem, RemovesMarkedEntitiesAndShowsTheirGrassland) {
    Battle b{&RemoveSystem::Create};
    b.Frame.Allocate(b.Frame.Global()->TempGrasslandDict);
    auto grass = b.Frame.Resolve(b.Frame.Global()->TempGrasslandDict);
    grass.Add(3, {});
    auto remove = [&] {
        EntityHandle e = b.Frame.Create();
        *b.Frame.Add<TempGrassland>(e) = {30, 0, 3};
        b.Frame.Add<CommonContainer>(e);
        b.Run();
        EXPECT_TRUE(b.Frame.Exists(e));
        b.Frame.Get<CommonContainer>(e).IsRemove = true;
        b.Run();
        EXPECT_FALSE(b.Frame.Exists(e));
    };
    remove();
    const int32_t start = b.Frame.Number() + 30;
    EXPECT_EQ(grass[3].StartTick, start);
    remove();
    EXPECT_EQ(grass[3].StartTick, start); // already scheduled to appear
    EXPECT_EQ(grass[3].EndTick, start + 1080000);
    EXPECT_TRUE(grass[3].Show);
}

} // namespace
} // namespace tests
} // namespace sim
