#include <gtest/gtest.h>

#include <fstream>
#include <set>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/effect_controller.h"
#include "client/effects/preload_controller.h"
#include "client/effects/projectile.h"
#include "client/setup/offline_battle_scene.h"
#include "client/tables/effect_asset_config.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/views/player_view.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/render/pipeline.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "tests/content_folder.h"
#include "tools/pictures/allocations.h"

// Memory, file access and draw calls of effects in long battles.
namespace client {

struct EffectEndurance : testing::Test {
    EffectEndurance() { common::SetContentFolder(SourceContentFolder); }
    ~EffectEndurance() override { lockstep::SimEventDispatcher::UnsubscribeAll(this); }
    void Play(float seconds) {
        for (int i = 0; i < int(seconds * 30); ++i) app.Frame(1 / 30.);
    }
    static size_t Standing(const Object& cache) { // number of its active children
        size_t count = 0;
        for (const Object* each : cache.Children()) count += each->IsActive();
        return count;
    }
    static int Draws() { // of the last frame
        const std::string commands = engine::Pipeline::Main->Commands().Text();
        int draws = 0;
        for (size_t at = commands.find("draw "); at != commands.npos; at = commands.find("draw ", at + 1)) ++draws;
        return draws;
    }
    engine::Application app{{.Title = "Effects", .Headless = true}};
};

TEST_F(EffectEndurance, SuccessiveBattlesLeaveNoEffectsBehind) {
    std::set<int32_t> raised;
    lockstep::SimEventDispatcher::Subscribe<sim::EventEffectEvent>(
        this, [&](sim::EventEffectEvent& event) { raised.insert(event.EffectInst.EffectId); });
    lockstep::SimEventDispatcher::Subscribe<sim::EventWarnEffect>(
        this, [&](sim::EventWarnEffect& event) { raised.insert(event.EffectInst.EffectId); });
    constexpr int battles = 50;
    const char* const maps[] = {"Harbour", "Quarry"};
    const size_t renderers = engine::Renderer::Live.size();
    for (int i = 0; i < battles; ++i) {
        {
            OfflineBattleScene battle({.Map = maps[i % 2], .Seed = 100 + i, .Steered = false});
            Play(30);
        }
        app.Frame(1 / 30.);
        ASSERT_EQ(Standing(EffectController::ObjCache()), 0u) << "after battle " << i;
        ASSERT_EQ(Standing(Projectile::BulletObjCache()), 0u) << "after battle " << i;
        ASSERT_EQ(engine::Renderer::Live.size(), renderers) << "after battle " << i;
    }
    EXPECT_GT(raised.size(), 3u);
    for (const int32_t effect : raised) EXPECT_NO_THROW(EffectAssetConfig::GetEffect(effect, 0)) << effect;
}

TEST_F(EffectEndurance, ASteadyBattleReadsNoFiles) {
    const auto bytesRead = [] { // by this process, of any file
        std::ifstream figures("/proc/self/io");
        std::string name;
        long bytes = 0;
        figures >> name >> bytes;
        return bytes;
    };
    PreloadController::Instance().PreloadAll(); // as the game does when it starts
    OfflineBattleScene battle({.Seed = 5, .Steered = false});
    Play(10);
    const long before = bytesRead();
    Play(40);
    EXPECT_LT(bytesRead() - before, 20'000)
        << "more than the table of a first hint, the time zone and the battery state";
}

TEST_F(EffectEndurance, TwoHundredEffectsNeedFewDrawCalls) {
    OfflineBattleScene battle({.Seed = 5, .Steered = false});
    Play(14);
    const PlayerView* view = PlayerView::GetView(CameraFollow::Followed());
    ASSERT_TRUE(view);
    const int before = Draws();
    auto& effects = *view->Owner().Get<EffectController>();
    const glm::vec3 middle = CameraFollow::Instance->PlayerPosition();
    int shown = 0;
    while (shown < 200)
        for (const EffectAssetData& each : EffectAssetConfig::Instance().effects) {
            if (each.NoModel() || each.SpecialType == EffectSpecialType::UIFOLLOW || shown >= 200) continue;
            sim::EffectInst inst;
            inst.EffectId = each.Id;
            inst.SrcInstId = 100000 + shown;
            inst.Position = ToSim(
                middle + glm::vec3(shown % 20 - 10, each.Position == EffectMountPoint::Bottom ? 0 : 1, shown / 20 - 4));
            effects.AddEffectSync(CameraFollow::Followed(), inst, 0, {});
            ++shown;
        }
    int maxDraws = 0;
    for (int i = 0; i < 10; ++i) {
        app.Frame(1 / 30.);
        maxDraws = std::max(maxDraws, Draws());
    }
    EXPECT_GT(maxDraws, before);
    EXPECT_LT(maxDraws, before + 180);
}

TEST_F(EffectEndurance, ReusingPooledEffectsAllocatesNoMemory) {
    const EffectAssetData& record = EffectAssetConfig::GetEffect(1001, 0);
    sim::EffectInst inst;
    inst.EffectId = 1001;
    auto lend = [&] {
        EffectInstRef taken;
        taken.Inst = inst;
        taken.Ref = EffectInstPools::GetEffectPoolItemRefSync(record, inst);
        taken.Obj = taken.Ref->Item;
        EffectInstPools::RecycleEffectInstRef(record, taken);
    };
    for (int i = 0; i < 10; ++i) lend();
    const uint64_t before = tools::AllocationsOfThisThread();
    for (int i = 0; i < 1000; ++i) lend();
    EXPECT_EQ(tools::AllocationsOfThisThread(), before);
}

} // namespace client
