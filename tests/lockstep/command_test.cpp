#include <gtest/gtest.h>

#include "lockstep/frame/input.h"

namespace lockstep {
namespace {

struct Mark : CommandOf<Mark, 5> {
    int32_t Id = 0;
    bool IsOn = false;
    void Serialize(BitPacker& stream) override { stream.Serialize(Id, IsOn); }
};
struct Unlisted : CommandOf<Unlisted, 6> {
    void Serialize(BitPacker&) override {}
};

struct Commands : testing::Test {
    Commands() {
        Factories.Add(std::make_unique<SimDebugCommand>());
        Factories.Add(std::make_unique<GroupedCommand>(&Factories));
        Factories.Add(std::make_unique<Mark>());
    }
    static std::shared_ptr<Mark> MakeMark(int id) {
        auto mark = std::make_shared<Mark>();
        mark->Id = id;
        mark->IsOn = id % 2;
        return mark;
    }
    CommandFactories Factories;
};

TEST_F(Commands, DecodeInOrderWithGroupsExpanded) {
    SimDebugCommand debug;
    debug.Text = "hello";
    GroupedCommand group(&Factories);
    group.Commands = {MakeMark(2), MakeMark(3)};
    auto first = MakeMark(1);
    CommandBase* sent[] = {first.get(), &debug, &group};
    auto read = Factories.Decode(Factories.Encode(sent));
    ASSERT_EQ(read.size(), 4u);
    EXPECT_EQ(CommandCast<SimDebugCommand>(read[1].get())->Text, "hello");
    for (auto [place, id] : {std::pair{0, 1}, {2, 2}, {3, 3}}) {
        const Mark* mark = CommandCast<Mark>(read[size_t(place)].get());
        ASSERT_TRUE(mark);
        EXPECT_EQ(mark->Id, id);
        EXPECT_EQ(mark->IsOn, id % 2 == 1);
    }
    EXPECT_EQ(CommandCast<Mark>(read[1].get()), nullptr);
}

TEST_F(Commands, InvalidMessagesAreRejected) {
    auto message = [](std::initializer_list<int32_t> words) {
        BitPacker out;
        for (int32_t word : words) out.Serialize(word);
        return out.Take();
    };
    for (auto& data : {message({0}), message({-1}), message({4}), message({3}), message({3, 1}), message({1, 1000}),
                       message({2, -1}), message({2, INT32_MAX}), message({2, 2, 3, 7, 0})})
        EXPECT_THROW(Factories.Decode(data), common::DataError) << data.size();
    // Deeply nested groups must not overflow the stack.
    BitPacker deep;
    for (int32_t i = 0, group = 2, one = 1; i < 1000000; ++i) deep.Serialize(group, one);
    EXPECT_THROW(Factories.Decode(deep.Take()), common::DataError);

    Unlisted unlisted;
    CommandBase* sent[] = {&unlisted};
    EXPECT_THROW(Factories.Encode(sent), common::ArgumentError);
    Factories.Add(std::make_unique<Mark>()); // a second factory of a type is ignored
    EXPECT_EQ(Factories.Count(), 3);

    // Invalid commands of one player don't affect the others'.
    auto mark = MakeMark(9);
    CommandBase* good[] = {mark.get()};
    TickInputs inputs;
    inputs.Players.resize(3);
    for (auto& player : inputs.Players) player.Flags = TickInputFlags::Command;
    inputs.Players[0].Data = message({99});
    inputs.Players[1].Data = Factories.Encode(good);
    inputs.Decode(Factories);
    EXPECT_EQ(inputs.Commands[0].size(), 0u);
    EXPECT_EQ(inputs.Commands[1].size(), 1u);
    EXPECT_EQ(inputs.Commands[2].size(), 0u);
}

} // namespace
} // namespace lockstep
