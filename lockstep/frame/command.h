#pragma once
#include <memory>
#include <span>
#include <vector>

#include "lockstep/frame/bit_packer.h"

// Commands: discrete player actions, sent with the input of one tick.
namespace lockstep {

// Command types are identified by integers instead of run-time type information, as they are checked for every entity
// and tick.
class CommandBase {
  public:
    virtual ~CommandBase() = default;
    virtual void Serialize(BitPacker& stream) = 0; // writes or reads the fields
    virtual int TypeId() const = 0;
    // A new command of this type: any instance serves as a factory.
    virtual std::unique_ptr<CommandBase> Create() const = 0;
    virtual std::unique_ptr<CommandBase> Clone() const = 0;
};

// Base class of a command: struct CommandMark : CommandOf<CommandMark, 7> { ... }. Type must be unique.
template <class Self, int Type>
class CommandOf : public CommandBase {
  public:
    static constexpr int ClassId = Type;
    int TypeId() const override { return Type; }
    std::unique_ptr<CommandBase> Create() const override { return std::make_unique<Self>(); }
    std::unique_ptr<CommandBase> Clone() const override {
        return std::make_unique<Self>(static_cast<const Self&>(*this));
    }
};
template <class T>
const T* CommandCast(const CommandBase* command) {
    return command && command->TypeId() == T::ClassId ? static_cast<const T*>(command) : nullptr;
}

// Has no effect on the simulation. For tests that commands arrive.
class SimDebugCommand : public CommandOf<SimDebugCommand, 1001> {
  public:
    std::string Text;
    void Serialize(BitPacker& stream) override { stream.Serialize(Text); }
};

// The command types of a session. Their position in the list, from 1, is their number on the wire.
class CommandFactories {
  public:
    // Logs an error and ignores the factory if its type is registered already.
    void Add(std::unique_ptr<CommandBase> factory);
    int NumberOf(int typeId) const; // 0: not registered
    int Count() const { return int(m_factories.size()); }
    const CommandBase& operator[](int number) const { return *m_factories[size_t(number - 1)]; }

    void Write(BitPacker& stream, CommandBase& command) const; // number, then the fields
    // DataError for an unknown number, and for a command of exceptType (0: none).
    std::unique_ptr<CommandBase> Read(BitPacker& stream, int exceptType = 0) const;
    // All commands of a player in one tick. Decode throws DataError if any of them is invalid.
    std::vector<std::byte> Encode(std::span<CommandBase* const> commands) const;
    std::vector<std::shared_ptr<const CommandBase>> Decode(std::span<const std::byte> data) const;

  private:
    std::vector<std::unique_ptr<CommandBase>> m_factories;
};

// Several commands in one. Its factory holds the list of factories for reading them.
class GroupedCommand : public CommandOf<GroupedCommand, 1002> {
  public:
    static constexpr int MaxCommands = 64;
    explicit GroupedCommand(const CommandFactories* factories = nullptr) : Factories(factories) {}
    std::vector<std::shared_ptr<CommandBase>> Commands;
    const CommandFactories* Factories;
    void Serialize(BitPacker& stream) override;
    std::unique_ptr<CommandBase> Create() const override { return std::make_unique<GroupedCommand>(Factories); }
};

} // namespace lockstep
