#include "sim/model/events.h"

#include <gtest/gtest.h>

#include "common/errors.h"
#include "model_frame.h"

namespace sim::tests {
namespace {

TEST(Events, AreListedById) {
    int synced = 0;
    for (int id = 0; id < FrameEvents::EVENT_TYPE_COUNT; ++id) {
        const EventKind& kind = FrameEvents::GetEventType(id);
        auto event = kind.Create();
        EXPECT_EQ(event->Id, id);
        EXPECT_EQ(event->Flags, kind.Flags);
        synced += int(kind.Flags) == 7;
        EXPECT_TRUE(int(kind.Flags) == 7 || int(kind.Flags) == 6);
    }
    EXPECT_EQ(synced, 26);
    EXPECT_EQ(FrameEvents::GetEventType(0).Name, "EventRaycastResult");
    EXPECT_EQ(FrameEvents::GetEventType(80).Name, "EventTrainReset");
    EXPECT_EQ(FrameEvents::GetParentEventID(12), -1);
    for (int id : {-1, 81}) {
        try {
            FrameEvents::GetEventType(id);
            FAIL();
        } catch (const common::ArgumentOutOfRangeError& error) {
            EXPECT_EQ(error.Parameter, "eventID");
        }
    }
}

TEST(Events, HashIdAndPayload) {
    EXPECT_EQ(EventInBounty().GetHashCode(), 79);
    EXPECT_EQ(EventMatchEnd().GetHashCode(), 443);
    EXPECT_EQ(EventBanInteract().GetHashCode(), 449);
    EXPECT_EQ(EventGameStart().GetHashCode(), 457);
    EXPECT_EQ(EventGameEnd().GetHashCode(), 461);
    EventTriggerAttack attack;
    attack.Entity = {7, 2};
    attack.WeaponId = 1001;
    EXPECT_EQ(attack.GetHashCode(), 43 * 961 + (7 * 59209 + 2) * 31 + 1001);
    EventOnMsg a, b;
    a.Msg = "hello";
    b.Msg = "hellp";
    EXPECT_NE(a.GetHashCode(), b.GetHashCode());
}

TEST(Events, AreRaisedWithTheirPayload) {
    BareFrame bare;
    FrameEvents events(bare.Frame);
    bare.Tick(1, true);
    // Synced events are dropped on predicted frames.
    EXPECT_EQ(events.AvatarKill({1, 1}, {2, 1}, HarmSource::Poison), nullptr);
    EXPECT_EQ(bare.Context.Events().TakeAll(), nullptr);
    EventSwitchWeapon* first = events.SwitchWeapon({3, 1}, 10, 20);
    ASSERT_EQ(bare.Context.Events().TakeAll(), first);
    EXPECT_EQ(first->Tick, 1);
    bare.Context.Events().Release(first);

    bare.Tick(2, false);
    EventSwitchWeapon* again = events.SwitchWeapon({4, 1}, 30, 40);
    EXPECT_EQ(again, first); // reused from the pool, with a new payload
    EXPECT_EQ(std::tuple(again->Tick, again->Entity.Index, again->WeaponId, again->PreviousId),
              std::tuple(2, 4, 30, 40));
    EventAvatarKill* kill = events.AvatarKill({1, 1}, {2, 1}, HarmSource::Poison);
    ASSERT_NE(kill, nullptr);
    EXPECT_EQ(kill->HarmSource, HarmSource::Poison);
    EXPECT_EQ(again->Next, kill);
}

} // namespace
} // namespace sim::tests
