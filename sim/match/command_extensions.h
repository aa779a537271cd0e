#pragma once
#include "sim/model/commands.h"
#include "sim/model/core.h"

// The command that drives an entity in this tick.
namespace sim::CommandExtensions {

// The first of its class: a bot's own for an entity that an AI controls, else its player's. Null: none. Valid for the
// tick.
const CommandBase* GetCommand(ThreadFrameView frame, EntityHandle entity, int classId);
// What the entity's player sent, whoever controls the entity.
const CommandBase* GetLinkCommand(ThreadFrameView frame, EntityHandle entity, int classId);
const CommandBase* GetPlayerCommand(ThreadFrameView frame, PlayerSlot player, int classId);

template <class T>
const T* GetCommand(ThreadFrameView frame, EntityHandle entity) {
    return static_cast<const T*>(GetCommand(frame, entity, T::ClassId));
}
template <class T>
const T* GetLinkCommand(ThreadFrameView frame, EntityHandle entity) {
    return static_cast<const T*>(GetLinkCommand(frame, entity, T::ClassId));
}
template <class T>
const T* GetPlayerCommand(ThreadFrameView frame, PlayerSlot player) {
    return static_cast<const T*>(GetPlayerCommand(frame, player, T::ClassId));
}

} // namespace sim::CommandExtensions
