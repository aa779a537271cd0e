#include "client/hud/shoot_text.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/vorlan_tools.h"
#include "client/hud/ui_main_player_info.h"
#include "client/setup/offline_battle_scene.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "tests/client/hud/hud_test.h"

namespace client {

using lockstep::EntityHandle;
using sim::RecoverType;

// The frames are too short for a tick, so that only the test's events create numbers.
struct ShootTextTest : BattleTest {
    void SetUp() override {
        BattleTest::SetUp();
        for (auto [entity, avatar] : VorlanTools::GetFrame()->All<sim::Avatar>())
            if (entity != self) (foe ? third : foe) = entity;
        numbers = UIMainPlayerInfo::Instance->Owner().GetBelow<ShootTextController>();
        ASSERT_TRUE(numbers && numbers->EntityView());
        numbers->m_CacheDamageInterval = numbers->m_ShootInterval = 0;
        for (int i = 0; i < 3; ++i) app.Frame(1 / 30.);
        numbers->HideAllText();
    }
    void Change(EntityHandle source, EntityHandle target, RecoverType type, int32_t value, bool isExtra = false,
                sim::HarmSource harm = sim::HarmSource::Weapon) {
        sim::EventAvatarPropertyChange e;
        e.Source = source;
        e.Target = target;
        e.Type = type;
        e.Val = value;
        e.IsExtra = isExtra;
        e.HarmSource = harm;
        lockstep::SimEventDispatcher::Deliver(e);
    }
    std::vector<std::string> Shown(int frames = 2) { // summed in the first frame, shown in the second
        for (int i = 0; i < frames; ++i) app.Frame(1e-4);
        std::vector<std::string> texts;
        for (ShootText* each : numbers->Owner().AllBelow<ShootText>())
            texts.push_back(each->Owner().GetBelow<engine::Text>()->text);
        return texts;
    }
    using Texts = std::vector<std::string>;
    Ref<ShootTextController> numbers;
    EntityHandle foe, third;
};

TEST_F(ShootTextTest, HitsOfOneAttackerAreSummedApartFromExtraDamage) {
    Change(foe, self, RecoverType::Health, -30);
    Change(foe, self, RecoverType::Health, -10, true);
    Change(foe, self, RecoverType::Health, -45);
    EXPECT_EQ(Shown(), (Texts{"<sprite=7 color=#FFFFFF><sprite=5 color=#FFFFFF>",
                              "<sprite=1 color=#FFC000><sprite=0 color=#FFC000>"}));

    numbers->m_LifeTime = numbers->m_ExtraLifeTime = 1e-3f; // for the numbers created from here on
    Change(self, self, RecoverType::ReplyHealth, 8);
    EXPECT_EQ(Shown().back(), "<sprite=8 color=#00FF18>");
    numbers->SetEntityView(numbers->EntityView());
    EXPECT_TRUE(Shown(0).empty());
    Change(self, self, RecoverType::BaseArmor, -9);
    EXPECT_EQ(Shown(), Texts{"<sprite=9 color=#00BAFF>"});
    EXPECT_TRUE(Shown(15).empty()); // its lifetime is over
}

TEST_F(ShootTextTest, OnlyChangesOfThePlayersOwnHealthMakeNumbers) {
    Change(foe, self, RecoverType::Health, 0);
    Change(foe, self, RecoverType::Health, -5, false, sim::HarmSource::Base);
    Change(self, self, RecoverType::Vigor, -5);
    Change(self, foe, RecoverType::Health, -5); // belongs to the panel over that player
    EXPECT_TRUE(Shown().empty());

    numbers->SetEntityView(nullptr);
    Change(foe, self, RecoverType::Health, -5);
    EXPECT_TRUE(Shown().empty());
}

} // namespace client
