/*
 * Runs graph nodes from JSON text and compares the events they leave behind with expected values.
 * Most cases hand one node's fields to NodeBattle, play the frame's command buffer so that queued
 * events are raised, and read back the events of one type. Many cases leave fields out, which pins
 * down the defaults and the cases where a node raises nothing. The last test runs a whole graph
 * instead, in which nodes set off listeners of the same graph, and checks the order of the steps.
 */
#include "common/log.h"
#include "sim/model/effect.h"
#include "sim/model/events.h"
#include "sim/model/log_utils.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "tests/sim/graphs/graphs_frame.h"
#include "tests/sim/nodes/nodes_battle.h"

// Graph nodes that notify the view, other graphs and the log.
using namespace sim;
using namespace sim::tests;

namespace {

// Runs a node and returns the events that it pushed.
template <class Event>
std::vector<const Event*> Push(NodeBattle& b, const char* fields) {
    // The fields are the inside of a JSON object, without its braces. Events that a node queues
    // reach Raised only once the buffer has been played, so the buffer must run between the two.
    b.Node(fields);
    EntityCommandBufferSystem::ExecuteEntityEventCommandBuffers(b.Frame);
    return b.Raised<Event>();
}

TEST(ViewNodes, Effects) {
    NodeBattle b({0, 0, 2});
    b.Get<Avatar>(b.Other).SkinId = 7;
    // Gives the event's fields as text, or the number of events if there isn't exactly one, so
    // that a failed comparison shows which of the two happened.
    auto effect = [&](const char* fields) -> std::string {
        auto events = Push<EventEffectEvent>(b, fields);
        if (events.size() != 1) return std::to_string(events.size());
        const EventEffectEvent& e = *events[0];
        return Join(e.Entity, e.EventType, e.EffectInst.EffectId, e.EffectInst.SkinId, e.EffectInst.SrcInstId,
                    e.EffectInst.Position, e.FollowType);
    };
    EXPECT_EQ(effect(R"("Class": "SdEffectDispatch")"), "0");
    // Neither skin nor position is given, so both come from the target: its avatar's skin 7 and
    // its place at (0, 0, 2). IsFollow makes the follow type 1 instead of -1.
    EXPECT_EQ(effect(R"("Class": "SdEffectDispatch", "EffectId": 5, "Target": "test.Other", "IsFollow": true)"),
              "other Auto 5 7 1 (0, 0, 2) 1");
    // A target that isn't found falls back to "me". An InputSkinId of 0 counts as not given, so
    // the skin is still 7, and the Point is used as it stands.
    EXPECT_EQ(effect(R"("Class": "SdEffectDispatch", "EffectId": 5, "Type": "Add", "Source": "test.Other",
        "Target": "test.Nobody", "InputSkinId": 0, "Point": [1, 0, 0])"),
              "me Add 5 7 1 (1, 0, 0) -1");
    // With IsLocal the Point is an offset from the target: (0, 0, 2) + (0, 0, 1) = (0, 0, 3). The
    // given SkinId 3 wins over the avatar's 7.
    EXPECT_EQ(effect(R"("Class": "SdEffectDispatch", "InputEffectId": 6, "Type": "Remove", "RemoveInstId": 12,
        "SkinId": 3, "Target": "test.Other", "Point": [0, 0, 1], "IsLocal": true)"),
              "other Remove 6 3 12 (0, 0, 3) -1");
    // The node's result is the instance id. A removal returns the id it was given and uses up no
    // new one, so the next effect gets 2. The two effects further up both got 1, so the count
    // isn't shared by all entities.
    EXPECT_EQ(b.ResultOf(R"("Class": "SdEffectDispatch", "EffectId": 5, "Type": "Remove", "RemoveInstId": 12)"), "12");
    EXPECT_EQ(b.ResultOf(R"("Class": "SdEffectDispatch", "EffectId": 5)"), "2");

    EXPECT_EQ(Push<EventWarnEffect>(b, R"("Class": "SdEffectWarn")").size(), 0u);
    auto warn = Push<EventWarnEffect>(b, R"("Class": "SdEffectWarn", "Position": [1, 0, 1])");
    ASSERT_EQ(warn.size(), 1u);
    EXPECT_EQ(Join(warn[0]->EffectInst.EffectId, warn[0]->Scale, warn[0]->Duration), "8999 (1, 1, 1) 5");

    auto steal = Push<EventOnStealProp>(
        b, R"("Class": "SdStealEffectDispatch", "EffectId": 4, "Target": "test.Other", "Point": [0, 0, 5])");
    ASSERT_EQ(steal.size(), 1u);
    EXPECT_EQ(Join(steal[0]->EffectInst.SkinId, steal[0]->EffectInst.Position, steal[0]->EffectInst.Direction),
              "7 (0, 0, 5) (0, 0, -1)");
}

TEST(ViewNodes, Triggers) {
    NodeBattle b;
    EXPECT_EQ(Push<EventTriggerEffect>(b, R"("Class": "SdTriggerEffect")").size(), 0u);
    EXPECT_TRUE(Push<EventTriggerEffect>(b, R"("Class": "SdTriggerEffect", "DefaultID": 2)").at(0)->Enable);
    auto animator = Push<EventTriggerAnimator>(b, R"("Class": "SdTriggerAnimator", "TriggerID": 2, "DefaultIndex": 3,
        "AcPresetFlag": "Attack", "DefaultValue": 6)");
    // The index combines both fields: the preset flag adds 256 to the DefaultIndex, 256 + 3 = 259.
    EXPECT_EQ(Join(animator.at(0)->AnimId, animator[0]->ParamIndex, animator[0]->ParamValue), "2 259 6");
    auto animation = Push<EventTriggerAnimation>(b, R"("Class": "SdTriggerAnimation", "DefaultID": 1, "AnimIndex": 4)");
    EXPECT_EQ(Join(animation.at(0)->AnimId, animation[0]->AnimIndex, animation[0]->StopAtEnd), "1 4 0");
    EXPECT_EQ(Push<EventAnimatorEvent>(b, R"("Class": "SdAnimatorDispatch")").size(), 0u);
    EXPECT_EQ(Push<EventTriggerVibration>(b, R"("Class": "SdTriggerVibration")").at(0)->Type, VibrateType::Simple);

    EXPECT_EQ(Push<EventTriggerCameraShake>(b, R"("Class": "SdTriggerCameraShake")").size(), 1u);
    // A shake for all receivers needs a position and raises nothing without one. The default
    // receiver above does without.
    EXPECT_EQ(Push<EventTriggerCameraShake>(b, R"("Class": "SdTriggerCameraShake", "ShakeReceiver": "All")").size(),
              0u);
    EXPECT_EQ(Push<EventTriggerCameraShake>(
                  b, R"("Class": "SdTriggerCameraShake", "ShakeReceiver": "All", "InputShakePos": [1, 0, 0])")
                  .size(),
              1u);

    // This event can be read without playing the command buffer, so the test calls Node directly
    // instead of Push.
    b.Node(R"("Class": "SdSplashScreen", "Target": "test.Other", "InputDuration": 9)");
    auto splash = b.Raised<EventSplashScreen>();
    EXPECT_EQ(Join(splash.at(0)->Entity, splash[0]->Color, splash[0]->Alpha, splash[0]->Duration),
              "other (1, 1, 1) 0.25 9");
    EXPECT_EQ(Push<EventUIEvent>(b, R"("Class": "SdDispatchUIEvent", "Key": 8)").at(0)->Key, 8);
    b.Node(R"("Class": "SdDispatchVersusTxtEvent", "TxtIndex": 3)");
    EXPECT_EQ(b.Raised<EventOnVersusTxt>().at(0)->TxtId, 3);
    EXPECT_EQ(Push<EventOtherAttackEvent>(b, R"("Class": "SdDispatchOtherAttack")").size(), 1u);
    EXPECT_EQ(Push<EventOnUseCacheCommand>(b, R"("Class": "SdUseCacheCommand")").at(0)->Number, 5);
}

TEST(ViewNodes, AttacksNotifyOtherGraphs) {
    GraphFrame f({R"(
        "start": {"Class": "SdGameEvent", "KeyName": "start", "Next": "tell"},
        "tell": {"Class": "SdDispatchGameEvent", "KeyName": "go", "Next": "attack"},
        "attack": {"Class": "SdDispatchOnMeleeAttack", "WeaponId": 7, "Next": "self"},
        "self": {"Class": "SdCreatHarm", "Next": "hit"},
        "hit": {"Class": "SdDispatchMeleeHit", "Direction": [0, 1], "HarmInfo": "self.HarmInfo", "Next": "end"},
        "end": {"Class": "TestStep", "Text": "end"},
        "go": {"Class": "SdGameEvent", "KeyName": "go", "Next": "gone"}, "gone": {"Class": "TestStep", "Text": "go"},
        "melee": {"Class": "SdOnMeleeAttackEvent", "Next": "heard"}, "heard": {"Class": "TestStep", "Text": "melee"},
        "being": {"Class": "SdBeingHitEvent", "Next": "wrong"}, "wrong": {"Class": "TestStep", "Text": "wrong"})"});
    EntityHandle entity = f.Entity();
    f.Add(entity, 1);
    SdGameEvent::ExecuteEvent(f.Frame, entity, "start", false);
    // Listeners finish before the node that set them off goes on: "go" and "melee" come before
    // "end". The hit must not start the graph's own SdBeingHitEvent, or "wrong" would show up
    // here.
    EXPECT_EQ(f.Seen(), (std::vector<std::string>{"go", "melee", "end"}));
}

} // namespace
