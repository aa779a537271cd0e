#pragma once
#include "lockstep/frame/command.h"
#include "lockstep/frame/pack_record.h"
#include "sim/model/forbidden.h"
#include "sim/model/frame.h"

// Base of the players' commands. Each command is a file in this folder, with its number, its fields, when it is
// accepted and what it does. If a system handles it, Check returns the command, valid for this tick, or null.
namespace sim {
namespace CommandExtensions {

// The player's first command of the class in this tick, or null.
const CommandBase* GetSentCommand(ThreadFrameView frame, PlayerSlot player, int classId);
// The command of the entity's player, even if an AI controls the entity.
const CommandBase* GetLinkCommand(ThreadFrameView frame, EntityHandle entity, int classId);
// The command that controls the entity: a bot's own if an AI controls it, else its player's.
const CommandBase* GetCommand(ThreadFrameView frame, EntityHandle entity, int classId, bool humansOnly);

template <class T>
const T* GetSentCommand(ThreadFrameView frame, PlayerSlot player) {
    return static_cast<const T*>(GetSentCommand(frame, player, T::ClassId));
}
template <class T>
const T* GetCommand(ThreadFrameView frame, EntityHandle entity) {
    return static_cast<const T*>(GetCommand(frame, entity, T::ClassId, T::HumansOnly));
}

// Players who may set up the match: those with a character, then those who are still waiting for one.
std::vector<PlayerSlot> GetPlayers(Frame& frame);

} // namespace CommandExtensions

bool IsDead(ThreadFrameView frame, EntityHandle entity); // also true for entities without CombatFsm
// Requirements of most actions: a match phase that allows them, no ban, and a living character.
bool MayAct(ThreadFrameView frame, EntityHandle entity, ForbiddenType type);

enum class SentBy { Anybody, Humans }; // whether bots may use a command, too

// Number identifies the command in packets, so it must never change.
template <class Self, int Number, SentBy Sender = SentBy::Anybody>
struct PlayerCommand : CommandOf<Self, Number> {
    static constexpr bool HumansOnly = Sender == SentBy::Humans;

    void Serialize(BitPacker& stream) override {
        static_assert(SizeOfFields() == sizeof(Self), "the RECORD line of this command leaves out a field");
        auto& self = static_cast<Self&>(*this);
        PackFields(stream, self);
        if constexpr (requires { self.Bound(); }) // limits values from peers that would break computations
            if (!stream.Writing()) self.Bound();
    }

  protected:
    static const Self* Get(ThreadFrameView frame, EntityHandle entity) {
        return CommandExtensions::GetCommand<Self>(frame, entity);
    }
    static const Self* GetOfPlayer(ThreadFrameView frame, EntityHandle entity) {
        return static_cast<const Self*>(CommandExtensions::GetLinkCommand(frame, entity, Number));
    }

  private:
    static constexpr size_t SizeOfFields() {
        size_t end = sizeof(void*);
        auto add = [&](size_t size, size_t align) { end = (end + align - 1) / align * align + size; };
        Self::WithFields([&](auto... field) {
            (add(sizeof(typename decltype(field)::Type), alignof(typename decltype(field)::Type)), ...);
        });
        add(0, alignof(Self));
        return end;
    }
};

} // namespace sim
