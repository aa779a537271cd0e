#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "common/lifetimes.h"
#include "common/value.h"

// The client's global events, whose senders don't know the listeners. Scripts receive each event first.
//     GameEvent::RegEvent("OnMatchFound", this, [this](const GameEvent::Args&) { Connect(); });
//     GameEvent::DispatchEvent("Match_Found", {address, port});
// Components register with themselves as the owner and call UnRegAllEvent(this) when destroyed. Main thread only.
namespace client::GameEvent {

using Args = std::vector<common::Value>;
using Handler = std::function<void(const Args& args)>;

// Returns the handler's number, for UnRegEvent.
int RegEvent(std::string_view name, const void* owner, Handler handler);
void UnRegEvent(std::string_view name, const void* owner, int handler);
void UnRegAllEvent(const void* owner);
// Calls the handlers of the newest owner first, and each owner's in the order of registration. An exception ends the
// dispatch and reaches the caller.
void DispatchEvent(std::string_view name, const Args& args = {});
void Reset(bool flag); // does nothing: registrations survive every change of scene

inline auto& DisableLuaEvent = common::PerGame<bool>();
// Receives each event before the client's own handlers; set by the script host.
extern std::function<void(std::string_view name, const Args& args)> ToScripts;

} // namespace client::GameEvent
