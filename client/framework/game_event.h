#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "common/lasting.h"
#include "common/value.h"

// The client's global events: whoever raises one needs to know nobody who listens. Scripts hear each event first.
//     GameEvent::RegEvent("OnMatchFound", this, [this](const GameEvent::Args&) { Connect(); });
//     GameEvent::DispatchEvent("Match_Found", {address, port});
// A component registers with itself as owner and calls UnRegAllEvent(this) when it goes. For the main thread.
namespace client::GameEvent {

using Args = std::vector<common::Value>;
using Handler = std::function<void(const Args& args)>;

// The handler's number, by which it can be removed alone.
int RegEvent(std::string_view name, const void* owner, Handler handler);
void UnRegEvent(std::string_view name, const void* owner, int handler);
void UnRegAllEvent(const void* owner);
// Calls the owners from the newest to the oldest, each one's handlers in the order of registration. An error ends it
// and reaches the caller.
void DispatchEvent(std::string_view name, const Args& args = {});
void Reset(bool flag); // does nothing: registrations survive every change of scene

inline auto& DisableLuaEvent = common::PerGame<bool>();
// Where events go before the client's own handlers; the script host sets it.
extern std::function<void(std::string_view name, const Args& args)> ToScripts;

} // namespace client::GameEvent
