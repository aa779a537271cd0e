/*
 * Sends commands through BitPacker and checks that they come back with the same type and the same
 * fields. The fixture holds the factories, and Send has them write a command with its number, then
 * read a new one from the resulting bytes. Bits measures a single Serialize call, without the
 * number. A class that has no number can't take this way, so its test calls Serialize directly, as
 * does the last test, which reads lengths that must be refused.
 */
#include <gtest/gtest.h>

#include "lockstep/frame/bit_packer.h"
#include "sim/commands/all.h"
#include "sim/model/command_setup.h"

namespace sim::tests {
namespace {

// The order of adding decides the numbers, which start at 1. The two commands added by hand take 1
// and 2, so those of the setup start at 3 and have to follow in the order of their ClassId.
// GroupedCommand gets the address of the very set that it is added to.
struct Commands : testing::Test {
    CommandFactories Factories;
    Commands() {
        Factories.Add(std::make_unique<SimDebugCommand>());
        Factories.Add(std::make_unique<GroupedCommand>(&Factories));
        CommandFactorySetup::AddCommandFactoriesUser(Factories);
    }
    // Encodes and decodes the command with its number, as when it is sent.
    std::unique_ptr<CommandBase> Send(CommandBase& command) {
        BitPacker out;
        Factories.Write(out, command);
        std::vector<std::byte> bytes = out.Take();
        BitPacker in(bytes);
        auto received = Factories.Read(in);
        // The bits read are rounded up to whole bytes, as 9 bits give (9 + 7) / 8 = 2. If reading
        // consumes less or more than was written, this fails as soon as the difference reaches
        // another byte.
        EXPECT_EQ((in.BitsUsed() + 7) / 8, bytes.size());
        return received;
    }
};
size_t Bits(CommandBase& command) {
    BitPacker stream;
    command.Serialize(stream);
    return stream.BitsUsed();
}

TEST_F(Commands, AllAreEncodedWithTheirNumbers) {
    EXPECT_EQ(Factories.NumberOf(CommandOverlap::ClassId), 0) << "it is never sent";
    for (int number = 3; number <= Factories.Count(); ++number) {
        EXPECT_EQ(Factories[number].TypeId(), number) << "ClassId of the command";
        if (number == CommandAIControl::ClassId) continue; // contains another one
        auto command = Factories[number].Create();
        EXPECT_EQ(Send(*command)->TypeId(), number);
    }
}

TEST_F(Commands, ArriveAsTheyWereSent) {
    // Values that differ in every byte, to reveal fields that swap places or change their width.
    CommandMark mark;
    mark.Point = {FixedNum::FromRaw(0x0102030405060708), -1, 3};
    mark.IsDelete = true;
    // Three coordinates of 64 bits and a single bit for the flag: 193.
    EXPECT_EQ(Bits(mark), 3 * 64u + 1u);
    auto mark2 = Send(mark);
    EXPECT_EQ(CommandCast<CommandMark>(mark2.get())->Point, mark.Point);
    EXPECT_TRUE(CommandCast<CommandMark>(mark2.get())->IsDelete);

    CommandSyncPlayers players;
    players.TimeStamp = -5;
    players.Data = "1*2|3*4";
    auto players2 = Send(players);
    EXPECT_EQ(CommandCast<CommandSyncPlayers>(players2.get())->TimeStamp, -5);
    EXPECT_EQ(CommandCast<CommandSyncPlayers>(players2.get())->Data, players.Data);

    CommandRaycast rays;
    // Even an empty list costs 32 bits, for its length.
    EXPECT_EQ(Bits(rays), 32u);
    rays.RaycastInputList = {{1, 2, 3, {10, 20, 30}}, {4, 5, 6, {40, 50, 60}}};
    auto rays2 = Send(rays);
    const auto& inputs = CommandCast<CommandRaycast>(rays2.get())->RaycastInputList;
    ASSERT_EQ(inputs.size(), 2u);
    EXPECT_EQ(inputs[1].RayLength, FixedNum(6));
    EXPECT_EQ(inputs[1].RayAngles, rays.RaycastInputList[1].RayAngles);
    EXPECT_EQ(inputs[0].OutputSize(), 6);

    CommandOverlap overlap;
    overlap.OverlapInputList = {{1, 2, 3, 4, OverlapType::Box}};
    // The length, four numbers and the type of the shape: 32 + 256 + 32 = 320 bits.
    EXPECT_EQ(Bits(overlap), 32u + 4 * 64u + 32u);
    BitPacker out;
    overlap.Serialize(out);
    // A packer made from bytes turns the same Serialize into reading.
    BitPacker in(out.Bytes());
    CommandOverlap overlap2;
    overlap2.Serialize(in);
    EXPECT_EQ(overlap2.OverlapInputList[0].Type, OverlapType::Box);
}

// A component whose square overflows would give the direction an arbitrary length, even 0.
TEST_F(Commands, DirectionsAreLimited) {
    for (int64_t raw : {int64_t(1) << 40, INT64_MAX, INT64_MIN, int64_t(-1) << 36}) {
        CommandAttack attack;
        CommandSpell spell;
        CommandTac tac;
        // Y is half of X, so however the length is limited, the normalized X has to stay at 2 /
        // sqrt(5), about 0.894, with the sign of raw.
        attack.Direction = spell.Direction = tac.Direction = {FixedNum::FromRaw(raw), FixedNum::FromRaw(raw / 2)};
        // The list owns the received commands until the end of the loop body. Its elements are
        // const and can't be moved out, so only their directions are copied.
        const auto sent = {Send(attack), Send(spell), Send(tac)};
        const FixedVector2 got[] = {CommandCast<CommandAttack>(sent.begin()[0].get())->Direction,
                                    CommandCast<CommandSpell>(sent.begin()[1].get())->Direction,
                                    CommandCast<CommandTac>(sent.begin()[2].get())->Direction};
        for (FixedVector2 direction : got) {
            EXPECT_GT(direction.SqrLength(), 1) << raw;
            EXPECT_LT(Abs(direction.X), 1025) << raw;
            EXPECT_LT(Abs(direction.Normalized().X - FixedNum(raw > 0 ? 1 : -1) * FixedNum(894) / 1000),
                      FixedNum(1) / 100)
                << raw;
        }
    }
}

TEST_F(Commands, CarryAnotherCommandForAnEntity) {
    auto question = std::make_unique<CommandEnvProp>();
    question->Range = 20;
    question->PropBoxState = PropBoxState::Opened;
    question->ECollectPropType = ECollectPropType::Weapon | ECollectPropType::Armor;
    CommandAIControl control;
    control.EntityHandleRaw = 0x1122334455667788;
    control.ControlType = 2;
    control.Command = std::move(question);
    auto copy = control.Clone(); // sending copies the whole command
    // Changes the original after cloning. If the clone shared the inner command, 99 would arrive
    // instead of 20.
    static_cast<CommandEnvProp&>(*control.Command).Range = 99;
    auto received = Send(*copy);
    const auto* control2 = CommandCast<CommandAIControl>(received.get());
    EXPECT_EQ(control2->EntityHandleRaw, control.EntityHandleRaw);
    const auto* question2 = CommandCast<CommandEnvProp>(control2->Command.get());
    ASSERT_NE(question2, nullptr);
    EXPECT_EQ(question2->Range, 20);
    EXPECT_EQ(question2->PropBoxState, PropBoxState::Opened);
    EXPECT_EQ(int(question2->ECollectPropType), 3);

    CommandAIControl unknown;
    unknown.ControlType = 200;
    // 64 bits for the handle and 8 for the type: nothing follows for a type without a command, and
    // the receiver gets null.
    EXPECT_EQ(Bits(unknown), 72u);
    EXPECT_EQ(CommandCast<CommandAIControl>(Send(unknown).get())->Command, nullptr);
}

TEST_F(Commands, RejectLengthsBeyondTheirMessage) {
    for (int32_t count : {-1, 2, 0x7FFFFFFF}) {
        BitPacker out;
        out.Serialize(count);
        // Eight numbers are 512 bits. Two overlap inputs would need 2 * 288 = 576, so even the
        // small count 2 is too long for them, while a text of length 2 fits.
        for (int i = 0; i < 8; ++i) out.Serialize(FixedNum() = 1);
        CommandRaycast rays;
        CommandOverlap overlap;
        CommandTest text;
        for (CommandBase* command : std::initializer_list<CommandBase*>{&rays, &overlap, &text}) {
            if (count == 2 && command == &text) continue; // a valid length for a text
            BitPacker in(out.Bytes());
            EXPECT_THROW(command->Serialize(in), common::DataError) << command->TypeId() << " " << count;
        }
    }
}

} // namespace
} // namespace sim::tests
