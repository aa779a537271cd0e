#include <gtest/gtest.h>

#include "sim/combat/weapon_utils.h"
#include "sim/model/events.h"
#include "tests/sim/battle_fixture.h"

namespace sim::tests {
namespace {

using namespace WeaponUtils;

constexpr int32_t Pistol = 1011, Pistol2 = 1012, Rifle = 1021; // Pistol2: the same kind, a level higher
constexpr int32_t Fists = Rifle;                               // which weapon is in slot 0 doesn't matter

struct Armed : Battle {
    EntityHandle Entity = Character(0, 1);
    WeaponContainer& Container = Frame.Get<WeaponContainer>(Entity);

    explicit Armed(int32_t first = 0, int32_t second = 0) {
        AddWeapon(Frame, Entity, Fists, 0, -1, false);
        for (auto [slot, id] : {std::pair{1, first}, {2, second}}) {
            if (id == 0) continue;
            WeaponInst weapon = CreateWeaponInst(Frame, Entity, id, 0, 5);
            weapon.Index = slot;
            UpdateWeapon(Frame, Entity, weapon);
        }
    }
    void Hold(int32_t index, int32_t last = 0) {
        Container.CurIndex = index;
        Container.LastIndex = last;
    }
    std::array<int32_t, 3> Slots() const {
        return {Container.CurIndex, Container.First.WeaponId, Container.Second.WeaponId};
    }
};

TEST(WeaponSlots, TheFirstWeaponIsTheDefaultOne) {
    Battle b;
    EntityHandle e = b.Character(0, 1);
    EXPECT_EQ(AddWeapon(b.Frame, e, Pistol, 7, 3, false, 2).PropId, 0);
    const WeaponInst& weapon = Weapon(b.Frame, e);
    EXPECT_EQ(std::tuple(weapon.WeaponId, weapon.Index, weapon.BulletNum, weapon.SkinId), std::tuple(Pistol, 0, 3, 7));
    EXPECT_FALSE(RemoveWeapon(b.Frame, e, 0, false));
}

// The slot that a new weapon gets, and the weapon that it replaces.
TEST(WeaponSlots, ChooseTheSlotOfANewWeapon) {
    struct Case {
        int32_t First, Second, Held, Last, Added;
        std::array<int32_t, 3> Slots; // held, first, second
        int32_t Dropped;
    };
    const Case cases[] = {
        {0, 0, 0, 0, Pistol, {1, Pistol, 0}, 0},
        {0, Pistol, 2, 0, Rifle, {2, Rifle, Pistol}, 0},
        {0, Pistol, 2, 0, Pistol2, {2, 0, Pistol2}, Pistol},
        {Pistol, 0, 1, 0, Rifle, {1, Pistol, Rifle}, 0}, // another kind isn't drawn
        {Pistol, 0, 0, 0, Pistol, {1, Pistol, 0}, Pistol},
        {Pistol, Rifle, 0, 0, Pistol, {1, Pistol, Rifle}, Pistol},
        {Pistol, Rifle, 0, 2, Pistol, {2, Pistol, Pistol}, Rifle},
        {Pistol, Rifle, 1, 0, Pistol2, {1, Pistol2, Rifle}, Pistol},
        {Rifle, Pistol, 1, 0, Pistol2, {1, Rifle, Pistol2}, Pistol}, // the better weapon of the same kind isn't drawn
        {Rifle, Pistol2, 1, 0, Pistol, {1, Pistol, Pistol2}, Rifle},
    };
    for (const Case& c : cases) {
        Armed a(c.First, c.Second);
        a.Hold(c.Held, c.Last);
        PropInst dropped = AddWeapon(a.Frame, a.Entity, c.Added, 0, -1, true);
        EXPECT_EQ(a.Slots(), c.Slots) << (&c - cases);
        EXPECT_EQ(dropped.PropId, c.Dropped) << (&c - cases);
        EXPECT_EQ(dropped.Value, c.Dropped ? 5 : 0);
    }
}

TEST(WeaponSlots, DrawTheNextWeaponIfOneIsRemoved) {
    Armed a(Pistol, Rifle);
    a.Hold(2);
    EXPECT_TRUE(RemoveWeapon(a.Frame, a.Entity, 2, false));
    EXPECT_EQ(a.Slots(), (std::array{1, Pistol, 0}));
    EXPECT_TRUE(RemoveWeapon(a.Frame, a.Entity, 1, false));
    EXPECT_EQ(a.Slots(), (std::array{0, 0, 0}));
    EXPECT_FALSE(RemoveWeapon(a.Frame, a.Entity, 1, false));
}

TEST(WeaponSlots, NameTheSlotToSwitchTo) {
    struct Case {
        int32_t First, Second, Held, Last, Asked, Target;
    };
    const Case cases[] = {
        {Pistol, Rifle, 1, 0, 1, 0}, // the slot in hand again: back to the default weapon
        {Pistol, Rifle, 1, 0, 2, 2},  {Pistol, Rifle, 1, 0, -1, 2}, {Pistol, Rifle, 2, 0, -1, 1},
        {Pistol, Rifle, 0, 2, -1, 2}, {0, Rifle, 2, 0, -1, 2},      {0, Rifle, 0, 1, -1, 2}, // slot 1 was discarded
    };
    for (const Case& c : cases) {
        Armed a(c.First, c.Second);
        a.Hold(c.Held, c.Last);
        EXPECT_EQ(GetSwitchIndex(a.Frame, a.Entity, c.Asked), c.Target) << (&c - cases);
    }
}

TEST(WeaponSlots, TemporaryWeaponsRestoreTheOldOne) {
    Armed a(Pistol);
    a.Hold(1);
    InExtraWeapon(a.Frame, a.Entity, Rifle, 9);
    EXPECT_EQ(std::pair(a.Container.First.WeaponId, a.Container.First.BulletNum), std::pair(Rifle, 9));
    EXPECT_EQ(a.Container.First.SkinId, 502); // the skin of every received weapon
    EXPECT_FALSE(CanReloadBullet(a.Frame, a.Entity));
    InExtraWeapon(a.Frame, a.Entity, Pistol2, -1); // only one temporary weapon at a time
    EXPECT_EQ(a.Container.First.WeaponId, Rifle);
    OutExtraWeapon(a.Frame, a.Entity);
    EXPECT_EQ(std::pair(a.Container.First.WeaponId, a.Container.First.BulletNum), std::pair(Pistol, 5));
    EXPECT_TRUE(CanReloadBullet(a.Frame, a.Entity));

    InExtraWeapon(a.Frame, a.Entity, Rifle, -1);
    a.Hold(0);
    OutExtraWeapon(a.Frame, a.Entity);
    EXPECT_EQ(a.Slots(), (std::array{0, Pistol, 0})) << "the weapon in hand stays the same";
}

TEST(WeaponSlots, UpgradeForBullets) {
    Armed a(Pistol, Rifle);
    a.Hold(2);
    Knapsack& knapsack = a.Frame.Get<Knapsack>(a.Entity);
    knapsack.BulletBagVal = 4;
    UpgradeWeapon(a.Frame, a.Entity, 3, 1, 2, false);
    EXPECT_EQ(a.Container.First.WeaponId, Pistol); // not allowed yet
    knapsack.CanUpgradeWeapon = true;
    UpgradeWeapon(a.Frame, a.Entity, 3, 1, 2, false);
    EXPECT_EQ(a.Slots(), (std::array{2, Pistol2, Rifle}));
    EXPECT_EQ(a.Container.First.BulletNum, a.Container.First.ClipSize);
    EXPECT_EQ(knapsack.BulletBagVal, 1);
    EXPECT_FALSE(CheckCanUpgradeWeapon(a.Frame, a.Entity, 1, 1, 2, false)); // already at that level
    EXPECT_FALSE(CheckCanUpgradeWeapon(a.Frame, a.Entity, 2, 1, 1, false)); // too expensive
    EXPECT_FALSE(CheckCanUpgradeWeapon(a.Frame, a.Entity, 1, 2, 5, false)); // no such level
}

TEST(WeaponBullets, RefillOverTime) {
    Armed a(Pistol);
    WeaponInst& weapon = a.Container.First;
    weapon.ClipSize = 30;
    weapon.ReloadTime = 60;
    weapon.BulletNum = 0;
    auto after = [&](int ticks) {
        for (int i = 0; i < ticks; ++i) ReplenishBullet(a.Frame, a.Entity);
        return weapon.BulletNum;
    };
    EXPECT_EQ(after(1), 0);
    EXPECT_EQ(GetNextReplenishBulletValue(weapon), 1);
    EXPECT_EQ(after(1), 1);
    EXPECT_EQ(after(2), 2);
    a.Hold(1);
    a.Frame.Get<CombatFsm>(a.Entity).State = CombatState::Attack;
    EXPECT_EQ(after(10), 2); // not while the weapon is used
    a.Frame.Get<CombatFsm>(a.Entity).State = CombatState::Idle;
    EXPECT_EQ(after(100), 30);
    EXPECT_EQ(weapon.ReplenishBulletNum, 0);
}

TEST(GunSound, IsRateLimited) {
    Armed a;
    FixedVector3 point;
    EXPECT_FALSE(GetGunSoundPoint(a.Frame, a.Entity, point));
    MarkGunSound(a.Frame, a.Entity, {1, 0, 1});
    a.Run(9);
    MarkGunSound(a.Frame, a.Entity, {2, 0, 2});
    EXPECT_TRUE(GetGunSoundPoint(a.Frame, a.Entity, point));
    EXPECT_EQ(point, (FixedVector3{1, 0, 1}));
    a.Run(2);
    EXPECT_FALSE(GetGunSoundPoint(a.Frame, a.Entity, point));
    MarkGunSound(a.Frame, a.Entity, {2, 0, 2});
    EXPECT_EQ(a.Raised<EventGunSound>().size(), 2u);
}

TEST(AimAssist, KeepsItsTarget) {
    Armed a(Rifle);
    a.Hold(1);
    a.Container.First.AssistWidth = 2;
    a.Frame.Get<CombatFsm>(a.Entity).State = CombatState::Attack;
    EntityHandle far = a.Character(1, 2, {0, 0, 9}), mate = a.Character(2, 1, {0, 0, 2});
    auto target = [&](FixedVector2 dir) {
        UpdateAssist(a.Frame, a.Entity, dir);
        return a.Container.AssistTarget;
    };
    EXPECT_EQ(target({0, 1}), far); // never a teammate
    EntityHandle near = a.Character(3, 2, {1, 0, 4});
    EXPECT_EQ(target({0, 1}), far);
    a.Frame.Get<Pose3D>(far).Position = {4, 0, 9};
    EXPECT_EQ(target({0, 1}), near);
    EXPECT_EQ(target({0, -1}), EntityHandle());
    EXPECT_EQ(target({1, 0}), EntityHandle());
    a.Frame.Get<CombatFsm>(near).State = CombatState::Death;
    EXPECT_EQ(target({0, 1}), EntityHandle());
    a.Frame.Get<CombatFsm>(a.Entity).State = CombatState::Idle;
    a.Container.AssistTarget = mate;
    EXPECT_EQ(target({0, 1}), EntityHandle());
}

} // namespace
} // namespace sim::tests
