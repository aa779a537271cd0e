#pragma once
#include "lockstep/frame/command.h"
#include "lockstep/frame/pack_record.h"
#include "sim/model/forbidden.h"
#include "sim/model/frame.h"

// What the commands of players stand on. Each is a file of this room, which tells its number, its fields, when it
// counts and what it does; where a system goes on from there, Check hands it the command, valid for the tick, or null.
namespace sim {
namespace CommandExtensions {

// The first of its class that a player sent for this tick, or null.
const CommandBase* GetSentCommand(ThreadFrameView frame, PlayerSlot player, int classId);
// That of the entity's player, whoever steers the entity.
const CommandBase* GetLinkCommand(ThreadFrameView frame, EntityHandle entity, int classId);
// That which drives the entity: a bot's own where an AI steers, else its player's.
const CommandBase* GetCommand(ThreadFrameView frame, EntityHandle entity, int classId, bool byPeopleOnly);

template <class T>
const T* GetSentCommand(ThreadFrameView frame, PlayerSlot player) {
    return static_cast<const T*>(GetSentCommand(frame, player, T::ClassId));
}
template <class T>
const T* GetCommand(ThreadFrameView frame, EntityHandle entity) {
    return static_cast<const T*>(GetCommand(frame, entity, T::ClassId, T::ByPeopleOnly));
}

// Who may set up the match: players with a character, then those who still wait for theirs.
std::vector<PlayerSlot> GetPlayers(Frame& frame);

} // namespace CommandExtensions

bool IsDead(ThreadFrameView frame, EntityHandle entity); // or can't fight at all
// What most actions need: the phase, no ban, a character that isn't dead.
bool MayAct(ThreadFrameView frame, EntityHandle entity, ForbiddenType type);

enum class SentBy { Anybody, People }; // bots decide by commands too, but not by all

// The number is what the command travels under; it stays with it for good.
template <class Self, int Number, SentBy Sender = SentBy::Anybody>
struct PlayerCommand : CommandOf<Self, Number> {
    static constexpr bool ByPeopleOnly = Sender == SentBy::People;

    void Serialize(BitPacker& stream) override {
        static_assert(SizeOfFields() == sizeof(Self), "the RECORD line of this command leaves out a field");
        auto& self = static_cast<Self&>(*this);
        PackFields(stream, self);
        if constexpr (requires { self.Bound(); }) // a peer may send what nobody can compute with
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
