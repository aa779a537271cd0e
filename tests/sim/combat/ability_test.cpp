#include "sim/model/ability.h"

#include <gtest/gtest.h>

#include "sim/actors/forbidden_system.h"
#include "sim/combat/ability_thread_system.h"
#include "sim/combat/ability_utils.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/events.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/setup/system_makers.h"
#include "tests/sim/battle_tables.h"

namespace sim::tests {
namespace {

using namespace AbilityUtils;
using Texts = std::vector<std::string>;

// Ability 1 of the table has a cooldown of 60 ticks. A cast waits for 2 ticks, acts for 5 and ends after 3 more.
// Ability 2 has two layers.
struct AbilityBattle : Battle {
    EntityHandle Hero;
    AbilityContainer& Ability;
    CombatFsm& Fsm;

    explicit AbilityBattle(int32_t ability)
        : Battle({AbilityThreadSystem::Create, AbilityMainSystem::Create, StateDevSystem::Create,
                  StateDevMainSystem::Create, EntityCommandBufferSystem::Create}),
          Hero(Character(0, 1)),
          Ability(Frame.Get<AbilityContainer>(Hero)),
          Fsm(Frame.Get<CombatFsm>(Hero)) {
        int32_t graph = AddGraph(*this, R"(
            "start": {"Class": "SdAbilityStartEvent", "Next": "s"}, "s": {"Class": "TestStep", "Text": "start"},
            "update": {"Class": "SdAbilityUpdateEvent", "FirstUpdateAc": "f", "UpdateAc": "u"},
            "f": {"Class": "TestStep", "Text": "first"}, "u": {"Class": "TestStep", "Text": "update"},
            "end": {"Class": "SdAbilityEndEvent", "InterruptAc": "i", "End": "e"},
            "i": {"Class": "TestStep", "Text": "interrupted"}, "e": {"Class": "TestStep", "Text": "end"},
            "cool": {"Class": "SdAbilityEnterCDEvent", "Next": "c"}, "c": {"Class": "TestStep", "Text": "cooldown"},
            "layer": {"Class": "SdAbilityLayerChangeEvent", "Next": "l"}, "l": {"Class": "TestStep", "Text": "layer"})");
        StateDevSystem::AddStateDev(Frame, Hero, graph, 0);
        ChangeAbility(Frame, Hero, ability, false, false);
        Heard();
    }
    // Sends the command to cast in every tick. Returns the events recorded, each with its tick.
    Texts Cast(int ticks) {
        Texts all;
        for (; ticks > 0; --ticks) {
            Send<CommandSpell>(0).Direction = {3, 0};
            Run();
            for (const std::string& text : Heard()) all.push_back(std::to_string(Frame.Number()) + " " + text);
        }
        return all;
    }
};

TEST(Ability, IsCastInPhases) {
    AbilityBattle b(1);
    EXPECT_EQ(b.Cast(100), // not before the fifth tick, and only once until the cooldown starts
              (Texts{"105 start", "107 first", "107 update", "108 update", "109 update", "110 update", "111 update",
                     "114 end"}));
    EXPECT_EQ(b.Ability.Direction, (FixedVector2{1, 0}));
    auto ends = b.Raised<EventAbilityEnd>();
    ASSERT_EQ(ends.size(), 1u);
    EXPECT_EQ(ends[0]->Tick, 112);
    EXPECT_EQ(b.Raised<EventOnAbility>().size(), 1u);

    SignSpellStartCoolDownTick(b.Frame, b.Hero, 5); // starts at tick 205
    Heard();
    EXPECT_EQ(b.Cast(64), Texts{});
    EXPECT_EQ(b.Cast(1), Texts{"265 start"});
}

TEST(Ability, ABanInterruptsIt) {
    AbilityBattle b(1);
    b.Cast(8);
    ForbiddenSystem::AddForbiddenAction(b.Frame, b.Hero, ForbiddenType::ActiveSkills);
    EXPECT_EQ(b.Cast(3), Texts{"109 interrupted"});
    EXPECT_FALSE(b.Ability.Spelling);
}

TEST(Ability, IsCastOnlyInItsStates) {
    const struct {
        CombatState State;
        bool Can;
    } cases[] = {{CombatState::Idle, true},    {CombatState::Aim, true},    {CombatState::PreSpell, true},
                 {CombatState::Attack, false}, {CombatState::Spell, false}, {CombatState::Death, false}};
    for (const auto& c : cases) {
        AbilityBattle b(1);
        b.Frame.Core().Number += 10;
        b.Fsm.State = c.State;
        EXPECT_EQ(AbilityThreadSystem::CheckSpell(b.Frame, b.Hero), c.Can) << int(c.State);
    }
}

TEST(Ability, ChangesAfterARunningCast) {
    AbilityBattle b(1);
    b.Fsm.State = CombatState::Spell;
    ChangeAbility(b.Frame, b.Hero, 2, true, false);
    b.Run(3);
    EXPECT_EQ(b.Ability.Id, 1);
    b.Fsm.State = CombatState::Idle;
    b.Run();
    EXPECT_EQ(b.Ability.Id, 2);
    EXPECT_EQ(b.Ability.NextId, 0);
    EXPECT_EQ(b.Ability.StartCoolDownTick, b.Frame.Number());
    EXPECT_EQ(b.Raised<EventChangeAbility>().size(), 2u);
}

TEST(Ability, LayersAreUsedAndRecharge) {
    AbilityBattle b(2);
    EXPECT_EQ(GetAbilityCd(b.Frame, b.Hero), 15); // independent of the time that a layer takes to recharge
    b.Ability.LastModifyLayerTick = 100;
    EXPECT_EQ(b.Cast(89), Texts{});
    EXPECT_EQ(b.Cast(2), (Texts{"190 layer", "190 start", "190 first", "190 update", "191 layer", "191 end"}));
    EXPECT_EQ(b.Ability.CurLayer, 0);

    SetLayer(b.Frame, b.Hero, b.Ability, 2, false);
    EXPECT_EQ(Heard(), Texts{"layer"});
    int32_t began = b.Frame.Number();
    const struct {
        int32_t Change, Layers;
    } cases[] = {{1, 2}, {-3, 2}, {-1, 1}, {2, 1}, {0, 1}, {-1, 0}, {-1, 0}, {2, 2}};
    for (const auto& c : cases) {
        ++b.Frame.Core().Number;
        ModifyLayer(b.Frame, b.Hero, b.Ability, c.Change, false);
        EXPECT_EQ(b.Ability.CurLayer, c.Layers) << c.Change;
    }
    // The recharge time began when a layer was used with all of them charged.
    EXPECT_EQ(b.Ability.LastModifyLayerTick, began + 3);
}

TEST(Ability, AimingExtendsItsRange) {
    AbilityBattle b(1);
    for (auto [ticks, range] : {std::pair{0, 5}, {4, 6}, {30, 7}}) {
        UpdateCurrRange(b.Frame, b.Hero, ticks);
        EXPECT_EQ(CurrRange(b.Frame, b.Hero), range);
    }
    // The command to cast may arrive a little after the stick was released; later, the aim counts as cancelled.
    b.Ability.LastOutPreTick = b.Frame.Number();
    b.Run(2);
    EXPECT_EQ(CurrRange(b.Frame, b.Hero), 7);
    b.Run(4);
    EXPECT_EQ(CurrRange(b.Frame, b.Hero), 5);
}

} // namespace
} // namespace sim::tests
