#include <gtest/gtest.h>

#include <set>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/effect_instances.h"
#include "client/effects/effect_trigger.h"
#include "client/effects/link_initiator.h"
#include "client/effects/surface_effects.h"
#include "client/setup/offline_battle_scene.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/views/npc_view.h"
#include "client/views/player_hurt_effect.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "engine/render/renderer.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/runtime/transform_utils.h"
#include "tests/content_folder.h"

namespace client {

// Each NPC has the model of its type, and an info panel while it is visible.
TEST(NpcViews, ShowModelPanelAndReactions) {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Title = "Monsters", .Headless = true});
    const std::map<int32_t, std::string> models = {{4, "Dock crab"}, {5, "Marsh hound"}, {8, "The Dredger"}};
    std::set<int32_t> seen;
    int panels = 0, thrownBack = 0, grew = 0, noticed = 0;
    lockstep::SimEventDispatcher::Subscribe<sim::EventEffectEvent>(
        &noticed, [&noticed](sim::EventEffectEvent& event) { noticed += event.EffectInst.EffectId == 5049; });
    for (const int seed : {1, 2, 3, 7}) {
        std::map<std::pair<int, int>, int> came;
        OfflineBattleScene battle({.Seed = seed, .Steered = false});
        std::set<int> hidden; // NPCs that weren't visible, but had a panel at the last check
        for (int i = 0; i < 30 * 130; ++i) {
            app.Frame(1 / 30.);
            sim::Frame* frame = VorlanTools::GetFrameVerified();
            if (!frame) break; // the battle has ended
            if (i % 5) continue;
            for (auto [entity, npc] : frame->All<sim::Npc>()) {
                const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(entity);
                ASSERT_TRUE(view);
                auto* shown = view->Owner().Get<NpcView>();
                const int age = i - came.try_emplace({entity.Index, entity.Version}, i).first->second;
                ASSERT_TRUE(shown && (shown->Model() || age < 10));
                if (!shown->Model()) continue; // still loading
                EXPECT_EQ(shown->Model()->GetBelow<engine::CharacterModel>(engine::Which::All)->model,
                          models.at(npc->Id));
                const bool isHidden = shown->Info() && !shown->Visible()->IsVisible();
                EXPECT_FALSE(isHidden && hidden.contains(entity.Index)) << "the panel must disappear within a frame";
                isHidden ? void(hidden.insert(entity.Index)) : void(hidden.erase(entity.Index));
                const lockstep::EntityHandle own = CameraFollow::Self();
                if (i == 30 * 60) // bots fight NPCs that are close
                    sim::TransformUtils::SetPosition(*frame, own, sim::TransformUtils::Position(*frame, entity));
                seen.insert(npc->Id);
                panels += bool(shown->Info());
                const Object& body = *shown->Model()->GetBelow<PlayerHurtEffect>()->m_Body;
                thrownBack += body.Position != glm::vec3(0);
                EXPECT_TRUE(age < 30 || body.Parent()->Scale == glm::vec3(1)) << "hasn't emerged from the ground";
                grew += body.Parent()->Scale != glm::vec3(1);
            }
        }
    }
    lockstep::SimEventDispatcher::UnsubscribeAll(&noticed);
    EXPECT_EQ(seen.size(), 3u);
    EXPECT_GT(panels, 0);
    EXPECT_GT(thrownBack, 0); // hit by shots
    EXPECT_GT(grew, 0);       // emerging from the ground
    EXPECT_GT(noticed, 0);    // effect when an NPC notices a target
    EXPECT_LT(noticed, 100) << "the effect is played once per target";
}

// A line connects the boss with the target of its anchor until the anchor strikes. The second time the target runs
// away, which ends the line, too.
TEST(NpcViews, LinkTheBossToItsTarget) {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Title = "Monsters", .Headless = true});
    OfflineBattleScene battle({});
    int begins = 0, ends = 0;
    bool isShown = false;
    for (int i = 0; i < 30 * 150 && ends < 2; ++i) {
        app.Frame(1 / 30.);
        sim::Frame* frame = VorlanTools::GetFrameVerified();
        ASSERT_TRUE(frame);
        const lockstep::EntityHandle own = CameraFollow::Self();
        if (!frame->Exists(own)) continue;
        frame->Get<sim::Damageable>(own).Health = 1000; // the target must survive
        for (auto [entity, npc] : frame->All<sim::Npc>()) {
            if (npc->Id != 8) continue;
            const int away = isShown && ends == 1 ? 30 : 6;
            frame->Get<lockstep::Pose3D>(own).Position =
                frame->Get<lockstep::Pose3D>(entity).Position + lockstep::FixedVector3(0, 0, away);
            for (auto [other, avatar] : frame->All<sim::Avatar>()) // others are too far away to be targets
                if (other != own)
                    frame->Get<lockstep::Pose3D>(other).Position =
                        frame->Get<lockstep::Pose3D>(entity).Position - lockstep::FixedVector3(0, 0, 60);
            const auto* model = EntityViewUpdaterPool::ViewOf(entity)->Owner().Get<NpcView>()->Model();
            const auto* hunt = model ? model->GetBelow<LinkInitiator>() : nullptr;
            if (!hunt) continue;
            const bool wasShown = std::exchange(isShown, hunt->model->IsActive());
            begins += isShown && !wasShown;
            ends += wasShown && !isShown;
            if (isShown && wasShown && ends == 0) {
                EXPECT_NEAR(hunt->model->Scale.z, 6, 1.5f);
            }
        }
    }
    EXPECT_EQ(begins, 2);
    EXPECT_EQ(ends, 2);
}

// Pooled models show one NPC after another, and dissolve each time one dies.
TEST(NpcViews, DissolveReusedModelsAgain) {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Title = "Monsters", .Headless = true});
    Object& model = Instantiate(engine::Load<Object>("Packages/Prefabs/Models/Monsters|Dock crab"));
    const auto* dissolves = model.GetBelow<DissolveController>(engine::Which::All);
    ASSERT_TRUE(dissolves);
    for (int monster = 0; monster < 3; ++monster) {
        app.Frame(1 / 30.);
        EXPECT_FALSE(dissolves->IsLive());
        model.Get<EffectTrigger>()->PlayEffect();
        EXPECT_TRUE(dissolves->IsLive()) << monster;
        for (int i = 0; i < 40; ++i) app.Frame(1 / 30.);
        model.SetActive(false);
        model.SetActive(true);
    }
    model.Destroy();
}

// The boss lifts its anchor, throws it, and it strikes. Then all effects return to their pools.
TEST(NpcViews, ShowEachStepOfASpell) {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Title = "Monsters", .Headless = true});
    OfflineBattleScene battle({.Players = 2, .Steered = false});
    const auto shown = [] { // the visible effects of all spells
        std::vector<std::string> names;
        for (const Object* each : EffectInstPools::GetEffectCacheObj().Children())
            if (each->IsActive() && each->Name.starts_with("Anchor")) names.push_back(each->Name);
        return names;
    };
    NpcSpells spells;
    sim::SpellInfo info;
    info.Count = 2;
    for (int i = 0; i < 2; ++i) {
        info.SpellObjs[size_t(i)].InstId = i + 1;
        info.SpellObjs[size_t(i)].SpellId = 1;
    }
    const std::pair<sim::SpellStatus, const char*> steps[] = {{sim::SpellStatus::Notice, "Anchor lifted"},
                                                              {sim::SpellStatus::Running, "Anchor thrown"},
                                                              {sim::SpellStatus::Effect, "Anchor lands"}};
    for (const auto& [status, name] : steps) {
        info.SpellObjs[0].Status = status;
        spells.Update(8, info);
        EXPECT_EQ(shown(), std::vector<std::string>{name});
    }
    // The simulation removes a spell by replacing it with the last one.
    std::swap(info.SpellObjs[0], info.SpellObjs[1]);
    info.Count = 1;
    spells.Update(8, info);
    EXPECT_EQ(spells.Count(), 1);
    EXPECT_TRUE(shown().empty());

    info.SpellObjs[0].InstId = 3;
    info.SpellObjs[0].SpellId = 99; // not in the tables
    EXPECT_THROW(spells.Update(8, info), common::KeyNotFoundError);
    spells.Clear(); // as when the NPC is removed
    EXPECT_EQ(spells.Count(), 0);
}

} // namespace client
