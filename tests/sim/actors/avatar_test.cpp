#include <gtest/gtest.h>

#include <set>

#include "common/errors.h"
#include "sim/actors/avatar_thread_system.h"
#include "sim/actors/avatar_utils.h"
#include "sim/actors/player_data.h"
#include "sim/match/squad_ex.h"
#include "sim/match/squad_flag_system.h"
#include "sim/match/squad_utils.h"
#include "sim/setup/system_makers.h"
#include "tests/sim/battle_fixture.h"

namespace sim {

namespace tests {
namespace {

FixedNum Part(int32_t over, int32_t under) { return FixedNum(over) / FixedNum(under); }

TEST(PlayerData, TextHoldsEveryField) {
    PlayerData p;
    p.UserId = 1001;
    p.AvatarId = 3;
    p.Flag = 2;
    p.Level = 5;
    p.SkinId = 7;
    p.PropSkinIds = "101,5";
    p.EquipmentIds = "9,2";
    PlayerData bot = p;
    bot.UserId = -4;
    bot.Bot = BotType::GOAP;
    bot.BotStrength = 6;
    bot.DeathBoxSkinId = 8;
    bot.KillEffectId = 9;
    bot.V3 = {Part(3, 2), 0, Part(-9, 4)};
    bot.GraphIDs = "1,2";

    std::string text;
    PlayerData::Encode(std::vector{p, bot}, text);
    EXPECT_EQ(text,
              "1001*3*2*None*(0, 0, 0)*0*5*7*0*0*101,5**9,2|"
              "-4*3*2*GOAP*(1.5, 0, -2.25)*6*5*7*8*9*101,5*1,2*9,2");
    std::vector<PlayerData> players;
    PlayerData::Decode(text, players);
    EXPECT_EQ(players, (std::vector{p, bot}));

    // Very small positions survive the text form, too.
    p.V3 = {FixedNum::Smallest(), 0, 0};
    text.clear();
    PlayerData::Encode(p, text);
    EXPECT_EQ(PlayerData::Decode(text), p);
}

TEST(PlayerData, ReadsVariantsAndRejectsInvalidText) {
    auto with = [](int field, std::string value) {
        std::string parts[13] = {"1", "1", "1", "None", "(0, 0, 0)", "0", "1", "0", "0", "0", "", "", ""}, text;
        parts[field] = value;
        for (int i = 0; i < 13; ++i) text += (i ? "*" : "") + parts[i];
        return text;
    };
    EXPECT_EQ(PlayerData::Decode(with(0, " +12 ")).UserId, 12);
    EXPECT_EQ(PlayerData::Decode(with(3, "2")).Bot, BotType::Training);
    EXPECT_EQ(PlayerData::Decode(with(4, "( 1 ,2,3)")).V3, (FixedVector3{1, 2, 3}));
    EXPECT_EQ(PlayerData::Decode(with(6, "0")).Level, 1);
    EXPECT_EQ(PlayerData::Decode(with(6, "7")).Level, 7);
    EXPECT_EQ(PlayerData::Decode(with(12, "3,1*more")).EquipmentIds, "3,1");

    std::vector<PlayerData> players;
    PlayerData::Decode("", players);
    EXPECT_TRUE(players.empty());
    for (const std::string& bad :
         {std::string("1*2*3"), with(0, "x"), with(0, "99999999999"), with(3, "none"), with(3, "7"), with(4, "0"),
          with(4, "(1, 2)"), with(4, "(1, 2, 3, 4)"), with(0, "1") + "|"}) {
        EXPECT_THROW(PlayerData::Decode(with(0, "5") + "|" + bad, players), common::Error) << bad;
        EXPECT_TRUE(players.empty()) << bad;
    }
}

TEST(PlayerData, ListsThatCantBeAppliedAreRejected) {
    Battle b({});
    PlayerData good;
    good.AvatarId = 1;
    good.PropSkinIds = "1,5,2,5";
    EXPECT_NO_THROW(AvatarUtils::CheckPlayers({good, good}));
    auto check = [&](auto change) {
        PlayerData p = good;
        change(p);
        EXPECT_THROW(AvatarUtils::CheckPlayers({good, p}), common::Error);
    };
    check([](PlayerData& p) { p.AvatarId = 99; });
    check([](PlayerData& p) { p.PropSkinIds = "1,5,1,6"; });
    check([](PlayerData& p) { p.PropSkinIds = "1,5,2"; });
    check([](PlayerData& p) { p.EquipmentIds = "1"; });
    check([](PlayerData& p) { p.EquipmentIds = "a,b"; });
    check([](PlayerData& p) { p.GraphIDs = "98765"; });
    check([](PlayerData& p) { p.V3.Z = -1025; });
    check([](PlayerData& p) { p.V3.X = FixedNum::Max(); });
    check([](PlayerData& p) {
        p.Bot = BotType::GOAP;
        p.BotStrength = 1001;
    });
    EXPECT_THROW(AvatarUtils::CheckPlayers(std::vector(23, good)), common::Error);
}

TEST(Squads, MembersAndSurvivors) {
    Battle b({});
    EntityHandle e[7];
    for (int i = 0; i < 7; ++i) e[i] = b.Character(-1, i < 6 ? 1 : 2, {i, 0, 0});
    auto state = [&](int i) -> CombatState& { return b.Frame.Get<CombatFsm>(e[i]).State; };

    EXPECT_EQ(SquadEx::SafeGetTeammates(b.Frame, 1), (Squad{e[4], e[3], e[2], e[1], e[0]})); // at most five members
    EXPECT_EQ(SquadEx::SafeGetTeammates(b.Frame, 2), (Squad{e[6]}));
    EXPECT_EQ(SquadEx::SafeGetTeammates(b.Frame, 9), Squad{});
    std::vector<EntityHandle> list = {e[6], e[6]};
    SquadEx::PaddingTeammate(b.Frame, e[6], list);
    EXPECT_EQ(list, (std::vector<EntityHandle>{e[6], {}, {}, {}, {}}));

    state(1) = CombatState::Death;
    state(2) = CombatState::Fall;
    list.clear();
    SquadFlagSystem::GetTeams(b.Frame, e[0], list);
    EXPECT_EQ(list, (std::vector{e[4], e[3], e[2]}));
    EXPECT_EQ(SquadEx::GetTeammateValidCount(b.Frame, e[0]), 3);
    EXPECT_EQ(SquadFlagSystem::IdleValue(b.Frame, e[0]), 2);
    EXPECT_FALSE(SquadFlagSystem::IsSquadDead(b.Frame, e[0]));
    EXPECT_TRUE(SquadFlagSystem::IsSquadDead(b.Frame, e[6])); // without teammates
    EXPECT_EQ(SquadFlagSystem::UpdateSurvivalTeamCount(b.Frame), 2);
    state(6) = CombatState::Fall;
    EXPECT_EQ(SquadFlagSystem::UpdateSurvivalTeamCount(b.Frame), 1);
    EXPECT_EQ(b.Frame.SurvivalTeamCount(), 1);

    for (int i : {0, 2, 3, 4}) b.Frame.Get<SquadFlag>(e[i]).Index = i;
    SquadUtils::SetIndex(b.Frame, e[0]);
    EXPECT_EQ(SquadUtils::Index(b.Frame, e[0]), 0);
    SquadUtils::UpdateFlag(b.Frame, e[6], 1, 5);
    EXPECT_EQ(b.Frame.Get<Obstacle>(e[6]).type, ObstacleType::Role);
    b.Frame.Remove<SquadFlag>(e[6]);
    EXPECT_EQ(SquadUtils::Flag(b.Frame, e[6]), 1); // falls back to the flag of its Obstacle
    EXPECT_EQ(SquadUtils::Index(b.Frame, e[6]), -100);
}

TEST(Squads, NearestTeammateByState) {
    Battle b({});
    EntityHandle self = b.Character(-1, 1), down = b.Character(-1, 1, {1, 0, 0}), near = b.Character(-1, 1, {3, 0, 0}),
                 far = b.Character(-1, 1, {0, 0, 5});
    b.Character(-1, 2, {0, 0, 1});
    b.Frame.Get<CombatFsm>(down).State = CombatState::Fall;
    b.Frame.Get<CombatFsm>(far).InBattle = true;
    struct {
        int32_t Range;
        TeammateSearchType Type;
        bool InBattle;
        EntityHandle Found;
    } const cases[] = {{9, TeammateSearchType::Nearest, false, near}, {3, TeammateSearchType::Nearest, false, near},
                       {2, TeammateSearchType::Nearest, false, {}},   {9, TeammateSearchType::Fall, false, down},
                       {9, TeammateSearchType::Nearest, true, far},   {2, TeammateSearchType::Random, false, down}};
    for (const auto& c : cases)
        EXPECT_EQ(SquadEx::GetNearestTeammate(b.Frame, self, c.Range, c.Type, c.InBattle), c.Found) << c.Range;
}

TEST(Visibility, CombinesTimesAndGrass) {
    using namespace AvatarThreadSystem;
    Battle b({AvatarThreadSystem::Create, AvatarMainSystem::Create});
    EntityHandle e = b.Character(-1, 1), watcher = b.Character(-1, 2, {3, 0, 4});
    auto isSeen = [&] {
        b.Run();
        return !IsInvisible(b.Frame, e);
    };
    EXPECT_TRUE(isSeen());
    OpenInvisible(b.Frame, e, 3); // for the next two ticks
    EXPECT_FALSE(isSeen());
    EXPECT_FALSE(isSeen());
    EXPECT_TRUE(isSeen());

    UpdateGrassInvisible(b.Frame, e, 4, 77);
    EXPECT_FALSE(isSeen());
    b.Frame.Get<Avatar>(watcher).ViewRadius = 5;
    EXPECT_FALSE(AvatarUtils::InView(b.Frame, {watcher}, e)); // exactly at the edge
    b.Frame.Get<Avatar>(watcher).ViewRadius = 6;
    EXPECT_TRUE(AvatarUtils::InView(b.Frame, {watcher}, e));

    OpenManifest(b.Frame, e, 3);
    EXPECT_TRUE(isSeen());
    EXPECT_TRUE(isSeen());
    EXPECT_FALSE(isSeen()); // still in the grass
    ChangeManifest(b.Frame, e, true);
    OpenInvisible(b.Frame, e, 100);
    EXPECT_TRUE(isSeen());
    ChangeManifest(b.Frame, e, false);
    EXPECT_FALSE(isSeen());
    CloseInvisible(b.Frame, e);
    UpdateGrassInvisible(b.Frame, e, 0, 0);
    EXPECT_TRUE(isSeen());
}

TEST(Squads, LeadersAreLivingHumansIfPossible) {
    Battle b({AvatarThreadSystem::Create});
    EntityHandle bot = b.Character(-1, 1), person = b.Character(-1, 1), last = b.Character(-1, 1);
    b.Frame.Get<AIAgent>(bot).AIType = b.Frame.Get<AIAgent>(last).AIType = AvatarAIType::GOAP;
    const Avatar& avatar = b.Frame.Get<Avatar>(bot);
    b.Run(2); // leaders aren't checked in every tick
    EXPECT_EQ(avatar.Leader, person);
    b.Frame.Get<CombatFsm>(person).State = CombatState::Death;
    b.Run(2);
    EXPECT_EQ(avatar.Leader, bot);
}

class Players : public testing::Test {
  protected:
    Players() {
        _globals_& g = *B.Frame.Global();
        g.MatchEndTick = g.GameBanInteractTick = g.GameStartTick = 0;
        B.Frame.Allocate(g.LinkDict);
        B.Frame.Allocate(g.PropNodeDict);
    }
    Battle B;

    static PlayerData Person(int32_t user, int32_t squad, int32_t avatar = 1) {
        PlayerData p;
        p.UserId = user;
        p.Flag = squad;
        p.AvatarId = avatar;
        p.Level = 1;
        return p;
    }
    EntityHandle Of(int32_t user) {
        for (auto [entity, avatar] : B.Frame.All<Avatar>())
            if (avatar->UserId == user) return entity;
        return {};
    }
};

TEST_F(Players, AvatarsFollowThePlayerList) {
    PlayerData a = Person(1, 1), b = Person(2, 1, 2), bot = Person(-1, 2), bot2 = Person(-2, 3);
    a.PropSkinIds = "101,5";
    b.V3 = {0, 9, 5};
    bot.Bot = bot2.Bot = BotType::GOAP;
    bot.BotStrength = 1;
    AvatarUtils::UpdatePlayers(B.Frame, {a, b, bot, bot2});
    ASSERT_EQ(B.Frame.CountOf<Avatar>(), 4);

    EntityHandle first = Of(1), second = Of(2);
    const Avatar &x = B.Frame.Get<Avatar>(first), &y = B.Frame.Get<Avatar>(second);
    EXPECT_EQ(x.BirthId, y.BirthId); // squad members share a birth point
    EXPECT_NE(x.BirthIndex, y.BirthIndex);
    EXPECT_NE(x.BirthId, B.Frame.Get<Avatar>(Of(-1)).BirthId);
    EXPECT_EQ(B.Frame.Get<Pose3D>(second).Position, (FixedVector3{0, 0, 5})); // the given height is ignored
    EXPECT_EQ(SquadUtils::Index(B.Frame, first), 0);
    EXPECT_EQ(SquadUtils::Index(B.Frame, second), 1);
    EXPECT_EQ(AvatarUtils::GetSelfPropSkinId(B.Frame, first, 101), 5);
    EXPECT_EQ(B.Frame.Get<AIAgent>(first).AIInfo.Level, 10);
    EXPECT_EQ(B.Frame.Get<AIAgent>(Of(-1)).AIInfo.Level, 1);
    const Damageable& health = B.Frame.Get<Damageable>(first);
    EXPECT_GT(health.Health, 0);
    EXPECT_EQ(health.Health, health.MaxHealth);
    // Bots get player slots at once, people when they join.
    EXPECT_EQ(B.Frame.Get<InputLink>(Of(-1)).Player.Index(), 20);
    EXPECT_EQ(B.Frame.Get<InputLink>(Of(-2)).Player.Index(), 19);
    EXPECT_FALSE(B.Frame.Get<InputLink>(first).IsInit);
    B.Frame.Resolve(B.Frame.Global()->LinkDict).Set(1, PlayerSlot(3));
    AvatarUtils::BindAllInput(B.Frame);
    EXPECT_EQ(B.Frame.Get<InputLink>(first).Player.Index(), 3);
    EXPECT_TRUE(B.Frame.Resolve(B.Frame.Global()->LinkDict).Empty());

    // An avatar that is removed takes the props that it created with it; one that stays only changes squads.
    EntityHandle thrown = B.Frame.Create(), other = B.Frame.Create();
    TacticalProp prop;
    prop.Initiator = second;
    B.Frame.Set(thrown, prop);
    prop.Initiator = first;
    B.Frame.Set(other, prop);
    a.Flag = 5;
    a.AvatarId = 2;
    AvatarUtils::UpdatePlayers(B.Frame, {a, bot});
    EXPECT_EQ(B.Frame.CountOf<Avatar>(), 2);
    EXPECT_EQ(Of(1), first);
    EXPECT_EQ(x.AvatarId, 1);
    EXPECT_EQ(SquadUtils::Flag(B.Frame, first), 5);
    EXPECT_FALSE(B.Frame.Exists(thrown));
    EXPECT_TRUE(B.Frame.Exists(other));

    B.Frame.Global()->MatchEndTick = 1; // matching is over
    AvatarUtils::UpdatePlayers(B.Frame, {});
    EXPECT_EQ(B.Frame.CountOf<Avatar>(), 2);
}

// In a full match every player slot is used once, no matter who joins first.
TEST_F(Players, BotsGiveTheirSlotsToHumans) {
    for (int people : {1, 2, 21}) {
        SCOPED_TRACE(people);
        auto joined = B.Frame.Resolve(B.Frame.Global()->LinkDict);
        std::vector<PlayerData> players;
        for (int i = 0; i < Frame::MaxPlayers; ++i) {
            players.push_back(Person(people * 100 + i, i));
            if (i >= people) {
                players.back().Bot = BotType::GOAP;
                players.back().BotStrength = 1;
            }
        }
        std::reverse(players.begin(), players.end());
        if (people == 2) joined.Set(200, PlayerSlot(0)); // the second person joins later
        AvatarUtils::UpdatePlayers(B.Frame, players);
        for (int i = 0; i < people; ++i) {
            joined.Set(people * 100 + i, PlayerSlot(i));
            AvatarUtils::BindAllInput(B.Frame);
        }
        std::set<int> numbers;
        for (auto [entity, link] : B.Frame.All<InputLink>()) {
            numbers.insert(link->Player.Index());
            if (link->BotType == BotType::None) {
                EXPECT_EQ(link->Player.Index(), link->UserId - people * 100);
            }
        }
        EXPECT_EQ(numbers.size(), size_t(Frame::MaxPlayers));
        EXPECT_EQ(*numbers.begin(), 0);
    }
}

TEST_F(Players, AreRecreatedAtTheirPosition) {
    PlayerData a = Person(1, 2);
    a.PropSkinIds = "101,5";
    a.SkinId = 7;
    EntityHandle old = AvatarUtils::CreateAvatar(B.Frame, a);
    B.Frame.Get<Pose3D>(old).Position = {3, 0, 4};
    B.Frame.Get<Damageable>(old).Health = 1;
    AvatarUtils::ResetAllAvatars(B.Frame);
    EXPECT_FALSE(B.Frame.Exists(old));
    EntityHandle e = Of(1);
    ASSERT_TRUE(e);
    EXPECT_EQ(B.Frame.Get<Pose3D>(e).Position, (FixedVector3{3, 0, 4}));
    EXPECT_EQ(B.Frame.Get<Damageable>(e).Health, B.Frame.Get<Damageable>(e).MaxHealth);
    EXPECT_EQ(B.Frame.Get<Avatar>(e).SkinId, 7);
    EXPECT_EQ(SquadUtils::Flag(B.Frame, e), 2);
    EXPECT_EQ(AvatarUtils::GetSelfPropSkinId(B.Frame, e, 101), 5);
}

} // namespace
} // namespace tests
} // namespace sim
