#include <gtest/gtest.h>

#include <map>

#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/projectile.h"
#include "client/setup/offline_battle_scene.h"
#include "client/tables/prop_asset_config.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "tests/content_folder.h"

namespace client {

struct BulletsTest : testing::Test {
    void TearDown() override { PropAssetConfig::Clear(); }
    int32_t IdAt(int32_t aimTime, std::vector<int32_t> aimInfo) {
        PropAssetConfig table;
        table.bullets.resize(1);
        table.bullets[0].id = 7;
        table.bullets[0].aimInfo = std::move(aimInfo);
        PropAssetConfig::SetInstance(std::move(table));
        sim::Bullet bullet;
        bullet.BulletId = 7;
        bullet.IsNodeCreate = true;
        bullet.AimTime = aimTime;
        return Projectile::GetBulletId(bullet);
    }
};

TEST_F(BulletsTest, LongerAimingSelectsAnotherBullet) {
    const std::vector<int32_t> info = {10, 2001, 20, 2002};
    EXPECT_EQ(IdAt(5, info), 7);
    EXPECT_EQ(IdAt(10, info), 2001);
    EXPECT_EQ(IdAt(25, info), 2002);
    EXPECT_EQ(IdAt(25, {10, 2001, 20}), 7);
    EXPECT_EQ(IdAt(25, {}), 7);
}

static int Flying() { // objects in use
    int count = 0;
    for (const Object* each : Projectile::BulletObjCache().Children()) count += each->IsActive();
    return count;
}
static bool IsShown(glm::vec3 at) {
    for (const Object* each : Projectile::BulletObjCache().Children())
        if (each->IsActive() && glm::distance(each->Position, at) < 5) return true;
    return false;
}

TEST_F(BulletsTest, EveryShotIsVisibleAndItsObjectReturnsToThePool) {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Headless = true});
    struct Flight {
        int Ticks = 0, Seen = 0;
    };
    std::map<uint64_t, Flight> flights;
    {
        OfflineBattleScene battle({.Players = 22, .Seed = 3, .Steered = false});
        for (int i = 0; i < 30 * 60; ++i) {
            app.Frame(1 / 30.);
            for (auto [entity, bullet] : VorlanTools::GetFrameVerified()->All<sim::Bullet>()) {
                if (bullet->IsBeingDeleted || bullet->Speed <= 0) continue;
                Flight& flight = flights[entity.Raw()];
                ++flight.Ticks;
                flight.Seen +=
                    IsShown(ToScene(VorlanTools::GetFrameVerified()->Get<lockstep::Pose3D>(entity).Position));
            }
        }
        EXPECT_LT(Flying(), 5 * 16);
    }
    app.Frame(1 / 30.);
    constexpr int Late = 2; // ticks: the object of the first bullet of each kind has to be loaded
    EXPECT_GT(flights.size(), 300u);
    for (const auto& [entity, flight] : flights) EXPECT_GE(flight.Seen, flight.Ticks - Late) << entity;
    EXPECT_EQ(Flying(), 0);
}

} // namespace client
