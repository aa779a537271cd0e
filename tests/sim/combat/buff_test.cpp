#include "sim/model/buff.h"

#include <gtest/gtest.h>

#include "sim/actors/forbidden_system.h"
#include "sim/combat/buff_main_system.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/forbidden.h"
#include "sim/setup/system_makers.h"
#include "sim/tables/buff_config.h"
#include "tests/sim/battle_tables.h"

namespace sim::tests {
namespace {

using namespace BuffMainSystem;
using Texts = std::vector<std::string>;

constexpr int32_t Refreshing = 1, Stacking = 2, Parallel = 3, Single = 4; // buff ids in the table

struct BuffBattle : Battle {
    EntityHandle Giver, OtherGiver, Holder;

    BuffBattle()
        : Battle(
              {BuffThreadSystem::Create, BuffMainSystem::Create, StateDevSystem::Create, StateDevMainSystem::Create}) {
        Giver = Character(0, 1);
        OtherGiver = Character(1, 1);
        Holder = Character(2, 2);
        int32_t own = AddListener(
            *this, {"SdBuffAddEvent", "SdBuffRefreshEvent", "SdBuffSuperpositionEvent", "SdBuffRemoveEvent"});
        int32_t giver = AddGraph(*this, R"("to": {"Class": "SdAddBuffToEvent", "buffID": 3, "Next": "given"},
            "gone": {"Class": "SdAddedBuffRemoveEvent", "buffID": 3, "Next": "ended"},
            "given": {"Class": "TestStep", "Text": "given"}, "ended": {"Class": "TestStep", "Text": "ended"})");
        EditTable<BuffConfig>(*this, "BuffConfig", [&](BuffConfig& table) {
            for (BuffData& buff : table.Buffs) buff.GraphId = own;
        });
        StateDevSystem::AddStateDev(Frame, Giver, giver, 0);
    }
    int32_t Give(int32_t buffId, int32_t duration = -1) { return AddBuff(Frame, Giver, Holder, buffId, duration); }
    FrameDictionary<int32_t, BuffInst> Buffs() { return Frame.Resolve(Frame.Get<BuffContainer>(Holder).BuffDict); }
};

TEST(Buffs, RepeatedOnesFollowTheirReplaceType) {
    struct Case {
        int32_t BuffId;
        std::vector<int32_t> Ids; // instance ids: four times from one source, then from another
        int32_t Layers;
        Texts Heard;
    };
    const Texts add = {"SdBuffAddEvent"};
    const Case cases[] = {
        {Refreshing,
         {1, 1, 1, 1, 2},
         1,
         {"SdBuffAddEvent", "SdBuffRefreshEvent", "SdBuffRefreshEvent", "SdBuffRefreshEvent", "SdBuffAddEvent"}},
        {Stacking,
         {1, 1, 1, 1, 2},
         3,
         {"SdBuffAddEvent", "SdBuffSuperpositionEvent", "SdBuffSuperpositionEvent", "SdBuffAddEvent"}},
        {Parallel,
         {1, 2, 3, 4, 5},
         1,
         {"SdBuffAddEvent", "given", "SdBuffAddEvent", "given", "SdBuffAddEvent", "given", "SdBuffAddEvent", "given",
          "SdBuffAddEvent"}},
        {Single, {1, 0, 0, 0, 2}, 1, {"SdBuffAddEvent", "SdBuffAddEvent"}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.BuffId);
        BuffBattle b;
        std::vector<int32_t> ids;
        for (int i = 0; i < 4; ++i) {
            ids.push_back(b.Give(c.BuffId, 50 + i));
            ++b.Frame.Core().Number;
        }
        ids.push_back(AddBuff(b.Frame, b.OtherGiver, b.Holder, c.BuffId));
        EXPECT_EQ(ids, c.Ids);
        EXPECT_EQ(Heard(), c.Heard);
        BuffInst first = b.Buffs()[1];
        EXPECT_EQ(first.LayerVal, c.Layers);
        bool isRenewed = c.BuffId == Refreshing || c.BuffId == Stacking;
        EXPECT_EQ(first.RefreshTick, isRenewed ? 103 : 100);
        EXPECT_EQ(first.Duration, isRenewed ? 53 : 50);
    }
}

TEST(Buffs, EndWithTheirDurationOrTheirHolder) {
    BuffBattle b;
    b.Give(Parallel, 10);
    b.Give(Parallel, 0);
    b.Run(9);
    EXPECT_EQ(b.Buffs().Count(), 2);
    Heard();
    b.Run();
    EXPECT_EQ(b.Buffs().Count(), 1);
    EXPECT_EQ(Heard(), (Texts{"SdBuffRemoveEvent", "ended"}));
    b.Run(1000);
    EXPECT_EQ(b.Buffs().Count(), 1);

    b.Frame.Get<CombatFsm>(b.Holder).State = CombatState::Death;
    EXPECT_EQ(b.Give(Parallel), 0);
    b.Run();
    EXPECT_EQ(b.Buffs().Count(), 0);
    b.Frame.Get<CombatFsm>(b.Holder).State = CombatState::Idle;
    b.Frame.Allocate(b.Frame.Get<Forbidden>(b.Holder).BuffDict);
    ForbiddenSystem::AddForbiddenBuff(b.Frame, b.Holder, Parallel);
    EXPECT_EQ(b.Give(Parallel), 0);
}

TEST(Buffs, LoseLayers) {
    BuffBattle b;
    for (int i = 0; i < 3; ++i) b.Give(Stacking);
    RemoveBuffLayer(b.Frame, b.Holder, Stacking, 2, true);
    EXPECT_EQ(b.Buffs()[1].LayerVal, 1);
    RemoveBuffLayer(b.Frame, b.Holder, Stacking, 0, true);
    EXPECT_FALSE(b.Buffs()[1].IsRemove);
    RemoveBuffLayer(b.Frame, b.Holder, Stacking, 9, true);
    EXPECT_TRUE(b.Buffs()[1].IsRemove);
    EXPECT_TRUE(b.Buffs()[1].IsInterrupt);
    b.Give(Refreshing);
    RemoveBuffLayer(b.Frame, b.Holder, Refreshing, 1, true);
    EXPECT_FALSE(b.Buffs()[2].IsRemove);
}

TEST(Buffs, AreRemovedByTagAndLevel) {
    const struct {
        SdBranchOp Op;
        std::vector<int32_t> Marked; // those of the levels 1, 2 and 3 that a comparison with 2 removes
    } cases[] = {{SdBranchOp::E, {1, 3}}, {SdBranchOp::LT, {1, 2}}, {SdBranchOp::GT, {2, 3}},  {SdBranchOp::LTE, {1}},
                 {SdBranchOp::GTE, {3}},  {SdBranchOp::NOE, {2}},   {SdBranchOp(6), {1, 2, 3}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(int(c.Op));
        BuffBattle b;
        EditTable<BuffConfig>(b, "BuffConfig", [](BuffConfig& table) {
            for (int i = 0; i < 4; ++i) {
                table.Buffs[size_t(i)].Tag = i < 3 ? 5 : 6;
                table.Buffs[size_t(i)].Level = i < 3 ? i + 1 : 9;
            }
        });
        for (int32_t buff : {1, 2, 3, 4}) b.Give(buff);
        RemoveBuffGather(b.Frame, b.Holder, 5, 2, c.Op);
        std::vector<int32_t> marked;
        for (auto [id, buff] : b.Buffs())
            if (buff.IsRemove) marked.push_back(BuffConfig::GetBuffDataById(buff.BuffId).Level);
        EXPECT_EQ(marked, c.Marked);
        RemoveBuffGather(b.Frame, b.Holder, -1, 2, SdBranchOp::E);
        EXPECT_TRUE(b.Buffs()[4].IsRemove);
    }
}

} // namespace
} // namespace sim::tests
