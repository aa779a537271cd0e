#include "lockstep/frame/command.h"

#include "lockstep/frame/sim_log.h"

namespace lockstep {

void CommandFactories::Add(std::unique_ptr<CommandBase> factory) {
    if (NumberOf(factory->TypeId())) {
        SimLog::Error("A command factory of type {0} is already registered.", factory->TypeId());
        return;
    }
    m_factories.push_back(std::move(factory));
}

int CommandFactories::NumberOf(int typeId) const {
    for (size_t i = 0; i < m_factories.size(); ++i)
        if (m_factories[i]->TypeId() == typeId) return int(i) + 1;
    return 0;
}

void CommandFactories::Write(BitPacker& stream, CommandBase& command) const {
    int32_t number = NumberOf(command.TypeId());
    if (!number) throw common::ArgumentError("a command of an unregistered type");
    stream.Serialize(number);
    command.Serialize(stream);
}

std::unique_ptr<CommandBase> CommandFactories::Read(BitPacker& stream, int exceptType) const {
    int32_t number = 0;
    stream.Serialize(number);
    if (number < 1 || number > Count()) throw common::DataError("unknown command " + std::to_string(number));
    if ((*this)[number].TypeId() == exceptType) throw common::DataError("a command group within a group");
    auto command = (*this)[number].Create();
    command->Serialize(stream);
    return command;
}

std::vector<std::byte> CommandFactories::Encode(std::span<CommandBase* const> commands) const {
    BitPacker stream;
    for (CommandBase* command : commands) {
        Write(stream, *command);
        uint64_t none = 0;
        if (stream.BitsUsed() & 7) stream.Bits(none, int(8 - (stream.BitsUsed() & 7))); // each command starts on a byte
    }
    return stream.Take();
}

std::vector<std::shared_ptr<const CommandBase>> CommandFactories::Decode(std::span<const std::byte> data) const {
    BitPacker stream(data);
    std::vector<std::shared_ptr<const CommandBase>> commands;
    while (stream.BitsLeft() >= 32) {
        std::shared_ptr<CommandBase> command = Read(stream);
        if (auto* group = CommandCast<GroupedCommand>(command.get()))
            commands.insert(commands.end(), group->Commands.begin(), group->Commands.end());
        else
            commands.push_back(std::move(command));
        uint64_t none = 0;
        if (stream.BitsUsed() & 7) stream.Bits(none, int(8 - (stream.BitsUsed() & 7)));
    }
    return commands;
}

void GroupedCommand::Serialize(BitPacker& stream) {
    int32_t count = stream.Count(Commands.size(), 32);
    if (count > MaxCommands) throw common::DataError("too many commands in one tick");
    if (!Factories) throw common::InvalidOperationError("a grouped command without factories");
    if (stream.Writing()) {
        for (const auto& command : Commands) Factories->Write(stream, *command);
        return;
    }
    Commands.clear();
    // Groups can't contain groups: deep nesting in a message would overflow the stack.
    for (int i = 0; i < count; ++i) Commands.push_back(Factories->Read(stream, ClassId));
}

} // namespace lockstep
