#pragma once
#include <functional>
#include <span>
#include <type_traits>

#include "lockstep/frame/event.h"
#include "lockstep/frame/handles.h"
#include "lockstep/frame/input.h"

// Brings simulation events and the session's own callbacks to whoever subscribed to their class, in subscription order,
// on the thread that advances the session. Works without a running game. Handlers may subscribe and unsubscribe,
// themselves included; an error in one is logged and the next one follows.
namespace lockstep {

// Raised for each tick and local player whose input is needed. Left unanswered, the player does nothing in that tick.
struct InputPollCallback {
    static constexpr int ID = -1;
    SimGame& Game;
    int Frame; // the tick
    PlayerSlot Player;
    PlayerTickInput& Answer;

    // The input as the game's frame takes it.
    void SetInput(std::span<const std::byte> input, TickInputFlags flags) {
        Answer.Input.assign(input.begin(), input.end());
        Answer.Flags = flags;
    }
};
struct GameStartCallback { // the verified frame exists and its systems have started
    static constexpr int ID = -2;
    SimGame& Game;
};
struct GameResyncCallback { // the verified frame jumped to a snapshot
    static constexpr int ID = -3;
    SimGame& Game;
};
struct UpdateViewCallback { // once per runner update, after the ticks that were due, also when none was
    static constexpr int ID = -4;
    SimGame& Game;
};
struct GameDestroyedCallback { // before the game's frames go
    static constexpr int ID = -5;
    SimGame& Game;
};

namespace SimEventDispatcher {

void SubscribeTo(int id, const void* listener, std::function<void(void*)> handler);
void UnsubscribeFrom(int id, const void* listener);
void Raise(int id, void* callback);

template <class E, class Fn>
void Subscribe(const void* listener, Fn handler) {
    SubscribeTo(E::ID, listener, [handler = std::move(handler)](void* event) mutable {
        if constexpr (std::is_base_of_v<SimEventBase, E>)
            handler(static_cast<E&>(*static_cast<SimEventBase*>(event)));
        else
            handler(*static_cast<E*>(event));
    });
}
template <class E>
void Unsubscribe(const void* listener) {
    UnsubscribeFrom(E::ID, listener);
}
// Every class at once. A listener must call it, or its base class for it, before it is destroyed.
void UnsubscribeAll(const void* listener);
size_t SubscriptionCount(); // of everybody: what a test finds left over

inline void Deliver(SimEventBase& event) { Raise(event.Id, &event); }
template <class E>
void Deliver(E callback) {
    Raise(E::ID, &callback);
}

} // namespace SimEventDispatcher
} // namespace lockstep
