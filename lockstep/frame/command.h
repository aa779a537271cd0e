#pragma once
#include <memory>
#include <span>
#include <vector>

#include "lockstep/frame/bit_packer.h"

// Discrete actions that travel in a player's input of one tick.
namespace lockstep {

// Commands are told apart by small integers, not by run-time type information: checks run for every entity and tick.
class CommandBase {
  public:
    virtual ~CommandBase() = default;
    virtual void Serialize(BitPacker& stream) = 0; // both directions
    virtual int TypeId() const = 0;
    virtual std::unique_ptr<CommandBase> Create() const = 0; // a fresh one: an instance is its own factory
    virtual std::unique_ptr<CommandBase> Clone() const = 0;
};

// struct CommandMark : CommandOf<CommandMark, 7> { ... }; the number only has to differ between classes.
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

// Does nothing to the simulation; tools send it to see that commands arrive.
class SimDebugCommand : public CommandOf<SimDebugCommand, 1001> {
  public:
    std::string Text;
    void Serialize(BitPacker& stream) override { stream.Serialize(Text); }
};

// The types that a session knows. Their place in the list, from 1, is their number on the wire.
class CommandFactories {
  public:
    // A second factory of a type is refused with an error line.
    void Add(std::unique_ptr<CommandBase> factory);
    int NumberOf(int typeId) const; // 0: not listed
    int Count() const { return int(m_factories.size()); }
    const CommandBase& operator[](int number) const { return *m_factories[size_t(number - 1)]; }

    void Write(BitPacker& stream, CommandBase& command) const; // number, then the fields
    // DataError for an unknown number, and for the type that may not be there.
    std::unique_ptr<CommandBase> Read(BitPacker& stream, int exceptType = 0) const;
    // All commands that a player sent for one tick. One that can't be read ends the list with DataError.
    std::vector<std::byte> Encode(std::span<CommandBase* const> commands) const;
    std::vector<std::shared_ptr<const CommandBase>> Decode(std::span<const std::byte> data) const;

  private:
    std::vector<std::unique_ptr<CommandBase>> m_factories;
};

// Several commands in one tick's input. Its factory carries the list that it reads its members with.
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
