/*
 * Raises events of state graphs and compares the links that their nodes follow and the values that
 * they output. A Case names a node class, its fields, an output and a function that raises the
 * event. GraphOf turns the first three into a graph with a recording step behind each link, and
 * Check adds that graph to an entity of a new GraphFrame, raises the event and compares the
 * recorded texts. Their order counts too: where Next is expected along with other links, it comes
 * last. Only the profiler test builds its graph by hand.
 */
#include <gtest/gtest.h>

#include "common/profiler.h"
#include "sim/model/ability.h"
#include "sim/model/avatar_state.h"
#include "sim/model/buff.h"
#include "sim/model/bullet.h"
#include "sim/model/combat_state.h"
#include "sim/model/delete_flyer.h"
#include "sim/model/harm.h"
#include "sim/model/missile.h"
#include "sim/model/movable.h"
#include "sim/model/tactical_prop.h"
#include "sim/model/turret.h"
#include "tests/sim/graphs/graphs_frame.h"

// For each event: the values that its nodes output, and the links that they follow.
using namespace sim;
using sim::tests::GraphFrame;
using Texts = std::vector<std::string>;

namespace {

// A node of the class, with a TestStep behind each of its links that records the link's name and one output.
std::string GraphOf(const std::string& className, const std::string& fields, const std::string& output) {
    // The class has to exist, and output has to be empty or one of its fields, since both lookups
    // are used directly.
    const SdNodeClass* nodeClass = SdNodeClass::Find(className);
    // With the field "WeaponId": 12, the event node gets its class, that field and one entry per
    // link, such as "True": "True". The node's brace stays open until the return, because the loop
    // still adds links to it, and the steps are collected apart to follow behind it.
    std::string event = "\"event\": {\"Class\": \"" + className + "\"" + (fields.empty() ? "" : ", " + fields), steps;
    std::string input;
    if (!output.empty()) {
        const auto* port = nodeClass->FindField(output)->Port;
        // The type of the port decides which input of the step is connected, and so how the text
        // looks: "Next=12" for a number, "Next@2" for a list of two, "Next@1" for entity 1. A port
        // that is neither a number nor a list is taken for an entity.
        input = port == &sd::PortTypeOf<SdPortInt> ? "Value" : port == &sd::PortTypeOf<SdPortList> ? "List" : "Entity";
        input = ", \"" + input + "\": \"event." + output + "\"";
    }
    for (const auto& field : nodeClass->Fields) {
        if (field.What != SdNodeClass::Field::Kind::Link) continue;
        std::string name(field.Name);
        // The link's name serves as the id of its step as well, so no link may be called "event".
        event += ", \"" + name + "\": \"" + name + "\"";
        steps += ", \"" + name + "\": {\"Class\": \"TestStep\", \"Text\": \"" + name + "\"" + input + "}";
    }
    return event + "}" + steps;
}

// One event raised once on a graph of its own. The first three members describe the graph, and an
// empty Output leaves the inputs of the steps unconnected, so that they record just their names.
struct Case {
    const char* Class;
    const char* Fields;
    const char* Output; // recorded by all steps
    // Runs after the graph was added to me. It may first add the components that the event reads.
    std::function<void(sim::Frame&, EntityHandle me, EntityHandle other)> Raise;
    Texts Expected; // me is entity 0, the other one entity 1
};

void Check(const std::vector<Case>& cases) {
    for (const Case& c : cases) {
        // Each case gets a new frame, so components and graphs of one case can't influence the
        // next.
        GraphFrame f({GraphOf(c.Class, c.Fields, c.Output)});
        // The order of creation gives me index 0 and the other entity index 1, which the expected
        // "@0" and "@1" rely on. Only me has a StateDevContainer and the graph, so a text is
        // recorded only if the event reaches me.
        EntityHandle me = f.Entity(), other = f.Frame.Create();
        f.Add(me, 1);
        c.Raise(f.Frame, me, other);
        EXPECT_EQ(f.Seen(), c.Expected) << c.Class << " " << c.Fields;
    }
}

// Makes the Raise of a case from an event function that takes the frame, the entity and fixed
// values: Raise<SdHealthChangeEvent::Execute>(1) calls Execute(f, me, 1). The values are captured
// by copy because Check calls the lambda later. Of a string only the pointer is copied, which is
// enough for a literal.
template <auto Event, class... Args>
auto Raise(Args... args) {
    return [=](sim::Frame& f, EntityHandle me, EntityHandle) { Event(f, me, args...); };
}

// Measurements of different versions are compared by these scope names.
TEST(SdEvents, ProfilerScopesNameTheirParameterCount) {
    GraphFrame f({R"("kill": {"Class": "SdKillEvent"}, "begin": {"Class": "SdAddStateDevEvent"})"});
    EntityHandle me = f.Entity(), other = f.Frame.Create();
    // The profiler's state is static and shared by all tests. Reset drops what earlier ones have
    // measured, and On has to be cleared again so that later ones aren't measured.
    common::SimProfiler::Reset();
    common::SimProfiler::On = true;
    f.Add(me, 1);
    SdKillEvent::ExecuteEvent(f.Frame, me, other);
    common::SimProfiler::On = false;
    const std::string report = common::SimProfiler::Report();
    for (const char* scope :
         {"StateDevSystem CheckExecute", "StateDevSystem ExecuteEvent<E1, P1>", "StateDevSystem ExecuteSdNode<E1>"})
        EXPECT_NE(report.find(scope), std::string::npos) << scope << "\n" << report;
}

TEST(SdEvents, TheMatch) {
    // The status is raised with the frame alone, yet the graph on me has to react to it.
    auto status = [](GameStatus type) {
        return [=](sim::Frame& f, EntityHandle, EntityHandle) { SdGameStatusEvent::ExecuteEvent(f, type); };
    };
    auto other = [](int32_t value) {
        return [=](sim::Frame& f, EntityHandle, EntityHandle) { SdGameStatusEvent::ExecuteOtherEvent(f, value); };
    };
    // A status without a link of its own, such as Matching, follows just Next, and so does the
    // value 4. The classes with a filter behave differently: if State, TextKey or isBan doesn't
    // match the raised value, nothing is followed, not even Next.
    Check({
        {"SdGameStatusEvent", "", "", status(GameStatus::Matching), {"Next"}},
        {"SdGameStatusEvent", "", "", status(GameStatus::Waiting), {"Waiting", "Next"}},
        {"SdGameStatusEvent", "", "", status(GameStatus::BanInteracting), {"BanInteract", "Next"}},
        {"SdGameStatusEvent", "", "", status(GameStatus::Gaming), {"Start", "Next"}},
        {"SdGameStatusEvent", "", "", status(GameStatus::End), {"End", "Next"}},
        {"SdGameStatusEvent", "", "", other(1), {"BanWaitingEnd", "Next"}},
        {"SdGameStatusEvent", "", "", other(2), {"OneTeam", "Next"}},
        {"SdGameStatusEvent", "", "", other(3), {"ZeroTeam", "Next"}},
        {"SdGameStatusEvent", "", "", other(4), {"Next"}},
        {"OnChallengeStateChangeEvent",
         R"("State": 2)",
         "",
         Raise<OnChallengeStateChangeEvent::ExecuteEvent>(2),
         {"Next"}},
        {"OnChallengeStateChangeEvent", R"("State": 2)", "", Raise<OnChallengeStateChangeEvent::ExecuteEvent>(3), {}},
        {"OnNewbieTipClickEvent", R"("TextKey": 2)", "", Raise<OnNewbieTipClickEvent::ExecuteEvent>(3), {}},
        {"SdOnBanFruitChange", R"("isBan": true)", "", Raise<SdOnBanFruitChange::ExecuteEvent>(true), {"Next"}},
        {"SdOnBanFruitChange", R"("isBan": true)", "", Raise<SdOnBanFruitChange::ExecuteEvent>(false), {}},
    });
}

TEST(SdEvents, CombatStatesAndWeapons) {
    constexpr auto Aim = CombatState::Aim, Attack = CombatState::Attack;
    // All three events report the same change from Aim to Attack. They differ in how their fields
    // name the states: a single name, numbers separated by commas, or names joined by "|".
    auto change = Raise<SdFsmStateChangeEvent::ExecuteEvent>(Aim, Attack);
    auto change2 = Raise<SdFsmStateChange2Event::ExecuteEvent>(Aim, Attack);
    auto change3 = Raise<SdFamStateChange3Event::ExecuteEvent>(Aim, Attack);
    auto switchIn = Raise<SdSwitchWeaponEvent::ExecuteEvent>(12, SwitchWeaponType::In);
    // A mismatch follows False and then still Next. Both states have to match:
    // SdFamStateChange3Event accepts Aim as the previous state in both cases, but follows False
    // once InputState is left out. The weapon is output even then, as "False=12" shows.
    Check({
        {"SdFsmStateChangeEvent",
         R"("InputPreviousState": "Any", "InputState": "Attack")",
         "",
         change,
         {"True", "Next"}},
        {"SdFsmStateChangeEvent",
         R"("InputPreviousState": "Any", "InputState": "Reload")",
         "",
         change,
         {"False", "Next"}},
        {"SdFsmStateChange2Event", R"("InputPreviousState": "1,2", "InputState": "-1")", "", change2, {"True", "Next"}},
        {"SdFsmStateChange2Event",
         R"("InputPreviousState": "11, 1", "InputState": "2")",
         "",
         change2,
         {"False", "Next"}},
        {"SdFsmStateChange2Event", R"("InputPreviousState": "-1")", "", change2, {"False", "Next"}},
        {"SdFamStateChange3Event",
         R"("InputPreviousState": "Aim", "InputState": "Aim|Attack")",
         "",
         change3,
         {"True", "Next"}},
        {"SdFamStateChange3Event", R"("InputPreviousState": "Aim")", "", change3, {"False", "Next"}},
        {"SdSwitchWeaponEvent", R"("WeaponId": 12)", "", switchIn, {"True", "Next"}},
        {"SdSwitchWeaponEvent", R"("WeaponId": 11)", "", switchIn, {"False", "Next"}},
        {"SdSwitchWeapon2Event",
         R"("Type": "Out")",
         "OutWeaponId",
         Raise<SdSwitchWeapon2Event::ExecuteEvent>(12, SwitchWeaponType::In),
         {"False=12", "Next=12"}},
    });
}

TEST(SdEvents, HarmAndHits) {
    HarmInfo harm;
    // Always hits with weapon 11, which comes back as "=11". Harm is default-constructed, since
    // these cases compare only links, entities and the weapon.
    auto hit = [=](bool isBullet, bool charge) {
        return [=](sim::Frame& f, EntityHandle me, EntityHandle other) {
            SdCommonHitEvent::ExecuteEvent(f, me, isBullet, other, 11, charge, harm, {});
        };
    };
    // Treatment 2 follows End as well as Success, so a graph linked to End hears of 1 and 2 alike.
    // For the entities, mind the order of arguments: the harm received and the attack take me
    // first, while the harm suffered, the kill and the hit received take the other entity first
    // and me second. In each of them the graph on me gets the event and outputs the other one. An
    // attack without a target still follows Next.
    Check({
        {"SdHealthChangeEvent", "", "", Raise<SdHealthChangeEvent::Execute>(0), {"Health", "Next"}},
        {"SdHealthChangeEvent", "", "", Raise<SdHealthChangeEvent::Execute>(1), {"ReplyHealth", "Next"}},
        {"SdHealthChangeEvent", "", "", Raise<SdHealthChangeEvent::Execute>(2), {"Armor", "Next"}},
        {"OnTreatedEvent", "", "", Raise<OnTreatedEvent::ExecuteEvent>(0), {"Start", "Next"}},
        {"OnTreatedEvent", "", "", Raise<OnTreatedEvent::ExecuteEvent>(1), {"End", "Next"}},
        {"OnTreatedEvent", "", "", Raise<OnTreatedEvent::ExecuteEvent>(2), {"End", "Success", "Next"}},
        {"SdReplenishBloodEvent",
         "",
         "",
         Raise<SdReplenishBloodEvent::ExecuteEvent>(ReplenishBloodState::Success),
         {"Success", "Next"}},
        {"SdCommonHitEvent", "", "OutTarget", hit(true, false), {"BulletHit@1", "Next@1"}},
        {"SdCommonHitEvent", "", "OutWeaponId", hit(false, true), {"OutChargeAttack=11", "MeleeHit=11", "Next=11"}},
        // The entity that each event is sent to.
        {"SdReceiveHarmEvent",
         "",
         "SourceEntity",
         [=](auto& f, auto me, auto other) { SdReceiveHarmEvent::ExecuteEvent(f, me, other, harm); },
         {"Next@1"}},
        {"SdSufferHarmEvent",
         "",
         "TargetEntity",
         [=](auto& f, auto me, auto other) { SdSufferHarmEvent::ExecuteEvent(f, other, me, harm); },
         {"Next@1"}},
        {"SdBeingKillEvent",
         "",
         "Source",
         [](auto& f, auto me, auto other) { SdBeingKillEvent::ExecuteEvent(f, other, me); },
         {"Next@1"}},
        {"SdAttackEvent",
         "",
         "Target",
         [](auto& f, auto me, auto other) { SdAttackEvent::ExecuteEvent(f, me, other); },
         {"Next@1"}},
        {"SdAttackEvent",
         "",
         "Target",
         [](auto& f, auto me, auto) { SdAttackEvent::ExecuteEvent(f, me, {}); },
         {"Next@0"}},
        {"SdBeingHitEvent",
         "",
         "WeaponId",
         [](auto& f, auto me, auto other) { SdBeingHitEvent::ExecuteEvent(f, other, me); },
         {"Next=0"}},
        {"SdBeingHitEvent",
         "",
         "WeaponId",
         [](auto& f, auto me, auto other) {
             // The weapon is found through the Bullet of the entity that hits. Without this
             // component the output is 0, as in the case before, so it has to be added before the
             // event is raised. The type of f is deduced here, hence the word template.
             f.template Add<Bullet>(other)->WeaponId = 31;
             SdBeingHitEvent::ExecuteEvent(f, other, me);
         },
         {"Next=31"}},
    });
}

TEST(SdEvents, AbilitiesAndBuffs) {
    auto update = [](bool isFirst) {
        return [=](sim::Frame& f, EntityHandle me, EntityHandle) {
            // Entities of GraphFrame start with just a StateDevContainer, so the test adds the
            // container of the abilities itself.
            f.Add<AbilityContainer>(me);
            SdAbilityUpdateEvent::ExecuteEvent(f, me, isFirst);
        };
    };
    auto buff = [](int32_t instId) {
        return [=](sim::Frame& f, EntityHandle me, EntityHandle other) {
            BuffInst inst;
            // A buff's event goes to one graph instance and not to all graphs of the entity. Check
            // has added a single graph, which is instance 1, so 1 reaches it, while 2 finds
            // nothing and makes ExecuteEvent return false.
            inst.GraphInstId = instId;
            inst.Source = other;
            EXPECT_EQ(SdBuffAddEvent::ExecuteEvent(f, me, inst), instId == 1);
        };
    };
    // Me gives buff 5 to the other entity. The graph of the giver gets the event, and its target
    // is entity 1.
    auto given = [](sim::Frame& f, EntityHandle me, EntityHandle other) { SdAddBuffToEvent::On(f, me, 5, other); };
    Check({
        {"SdAbilityUpdateEvent", "", "", update(true), {"FirstUpdateAc", "UpdateAc", "Next"}},
        {"SdAbilityUpdateEvent", "", "", update(false), {"UpdateAc", "Next"}},
        {"SdBuffAddEvent", "", "Source", buff(1), {"Next@1"}},
        {"SdBuffAddEvent", "", "Source", buff(2), {}},
        {"SdAddBuffToEvent", R"("buffID": 5)", "target", given, {"Next@1"}},
        {"SdAddBuffToEvent", R"("buffID": 6)", "target", given, {}},
    });
}

TEST(SdEvents, Projectiles) {
    struct Flight {
        int32_t Hits;
        bool IsWall, IsDeleted;
    };
    auto removed = [](Flight flight) {
        return [=](sim::Frame& f, EntityHandle me, EntityHandle bullet) {
            // The bullet's components belong to the other entity, while the event is sent to me.
            Bullet& flown = *f.Add<Bullet>(bullet);
            flown.BulletId = 7;
            flown.HitWall = flight.IsWall;
            flown.IsBeingDeleted = flight.IsDeleted;
            BulletHit& hit = *f.Add<BulletHit>(bullet);
            // The list of targets lives in the frame's memory and has to be allocated before
            // Resolve can reach it.
            if (!hit.HitTargets) f.Allocate(hit.HitTargets);
            // Adds the same entity repeatedly. Duplicates are kept, so two hits give a list of
            // length 2, recorded as "@2".
            for (int i = 0; i < flight.Hits; ++i) f.Resolve(hit.HitTargets).Add(me);
            SdBulletRemoveEvent::ExecuteEvent(f, me, bullet);
        };
    };
    auto landed = [](int32_t ticksAgo) {
        return [=](sim::Frame& f, EntityHandle me, EntityHandle) {
            // Dates the landing back from the current tick, so no ticks have to be simulated.
            f.Add<TacticalProp>(me)->LandingTime = f.Number() - ticksAgo;
            SdTacLandingEvent::ExecuteEvent(f, me);
        };
    };
    auto turret = [](sim::Frame& f, EntityHandle me, EntityHandle) {
        // An age of 5 ticks follows Attack with the default interval. With an interval of 4, it
        // leaves a remainder of 1 and only Next is followed.
        f.Add<Turret>(me)->CreateTime = f.Number() - 5;
        SdTurretUpdateEvent::ExecuteEvent(f, me);
    };
    auto used = Raise<OnSdUseTacEvent::ExecuteEvent>(3, FixedVector3(), FixedVector3(), 40, EntityHandle());
    // A bullet that is being deleted follows BeingDelete in place of Hit and HitWall, even with
    // two hits and a wall. InputBulletId takes precedence over bulletId: 7 matches although
    // bulletId is 8. By default, a landed prop has its Effect after 10 ticks but not after 40,
    // whereas Attack is followed at both. An EffectTime of 0 gives no Effect even in the tick of
    // the landing.
    Check({
        {"SdBulletRemoveEvent", R"("bulletId": 7)", "Entities", removed({0, false, false}), {"Out@0", "Next@0"}},
        {"SdBulletRemoveEvent",
         R"("bulletId": 7)",
         "Entities",
         removed({2, true, false}),
         {"Hit@2", "HitWall@2", "Next@2"}},
        {"SdBulletRemoveEvent", R"("bulletId": 7)", "", removed({2, true, true}), {"BeingDelete", "Next"}},
        {"SdBulletRemoveEvent", R"("bulletId": 8)", "", removed({0, false, false}), {}},
        {"SdBulletRemoveEvent",
         R"("bulletId": 8, "InputBulletId": 7)",
         "",
         removed({0, false, false}),
         {"Out", "Next"}},
        {"SdTacLandingEvent", "", "", landed(9), {"Next"}},
        {"SdTacLandingEvent", "", "", landed(10), {"Effect", "Attack", "Next"}},
        {"SdTacLandingEvent", "", "", landed(40), {"Attack", "Next"}},
        {"SdTacLandingEvent", R"("EffectTime": 0, "AttackDelay": 1)", "", landed(0), {"Next"}},
        {"SdTurretUpdateEvent", "", "", turret, {"Attack", "Next"}},
        {"SdTurretUpdateEvent", R"("AttackInterval": 4)", "", turret, {"Next"}},
        {"OnSdUseTacEvent", "", "volLeft", used, {"Next=40"}},
        {"OnSdUseTacEvent", R"("tacId": 2)", "", used, {}},
    });
}

TEST(SdEvents, InteractablesAndVisibility) {
    // The key is an index into the VarKeys of GraphFrame, where "Power" is 1 and "Steps" 2. With
    // KeyName "Power", key 2 is ignored but key 0 is let through. A node without KeyName accepts 2
    // as well.
    auto zone = [](int32_t key, bool isRefresh) {
        return [=](sim::Frame& f, EntityHandle me, EntityHandle) {
            DeleteFlyerData data;
            data.KeyInt = key;
            data.InstId = 9;
            OnAddDeleteFlyerEvent::ExecuteEvent(f, me, data, isRefresh);
        };
    };
    auto flyer = [](bool isBullet) {
        return [=](sim::Frame& f, EntityHandle me, EntityHandle other) {
            // Add returns a different pointer type for each component, so both branches are cast
            // to void to give the conditional one type. The event tells the links apart by the
            // component that the flyer has.
            isBullet ? void(f.Add<Bullet>(other)) : void(f.Add<Missile>(other));
            OnDeleteFlyerEvent::ExecuteEvent(f, me, other, {}, DeleteFlyerData());
        };
    };
    auto targets = [](sim::Frame& f, EntityHandle me, EntityHandle other) {
        // GetVarKey stays inside the lambda because the names are known only after GraphFrame has
        // set up its tables.
        OnScoutTargetsEvent::ExecuteEvent(f, me, {me, other}, SdGraphConfig::GetVarKey("Power"), {});
    };
    auto invisible = [](sim::Frame& f, EntityHandle me, EntityHandle) {
        // The event carries no value. Which link is followed depends on the component, so it has
        // to be set first.
        f.Add<AvatarInvisible>(me)->IsInvisible = true;
        SdInvisibleChangeEvent::ExecuteEvent(f, me);
    };
    auto model = Raise<OnSdModelChangeEvent::ExecuteEvent>("barrel");
    // The end of a cast follows only Finish or Interrupt, without a Next. A model change without a
    // Key in the node matches each model, and with one just the same name.
    Check({
        {"OnAddDeleteFlyerEvent", "", "OutputInstId", zone(2, true), {"Refresh=9", "Next=9"}},
        {"OnAddDeleteFlyerEvent", R"("KeyName": "Power")", "", zone(0, false), {"Add", "Next"}},
        {"OnAddDeleteFlyerEvent", R"("KeyName": "Power")", "", zone(2, false), {}},
        {"OnDeleteFlyerEvent", "", "", flyer(true), {"DeleteBullet", "Next"}},
        {"OnDeleteFlyerEvent", "", "", flyer(false), {"DeleteMissile", "Next"}},
        {"OnScoutTargetsEvent", R"("KeyName": "Power")", "Entities", targets, {"Next@2"}},
        {"OnScoutTargetsEvent", R"("KeyName": "Steps")", "Entities", targets, {}},
        {"SdOnCastingEnd", "", "ID", Raise<SdOnCastingEnd::On>(4, true), {"Finish=4"}},
        {"SdOnCastingEnd", "", "ID", Raise<SdOnCastingEnd::On>(4, false), {"Interrupt=4"}},
        {"SdInvisibleChangeEvent", "", "", invisible, {"True", "Next"}},
        {"OnSdModelChangeEvent", "", "", model, {"Next"}},
        {"OnSdModelChangeEvent", R"("Key": "barrel")", "", model, {"Next"}},
        {"OnSdModelChangeEvent", R"("Key": "crate")", "", model, {}},
    });
}

} // namespace
