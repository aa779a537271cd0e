#pragma once
#include <functional>
#include <span>
#include <type_traits>

#include "lockstep/frame/event.h"
#include "lockstep/frame/handles.h"
#include "lockstep/frame/input.h"

// Delivers simulation events and the session's own callbacks to the subscribers of their class, in order of
// subscription, on the thread that advances the session. Works without a running game. Handlers may subscribe and
// unsubscribe, themselves included. An exception in a handler is logged, and the next handler runs.
namespace lockstep {

// Asks for a local player's input for a tick. Without an answer the input is empty.
struct InputPollCallback {
    static constexpr int ID = -1;
    SimGame& Game;
    int Frame; // the tick
    PlayerSlot Player;
    PlayerTickInput& Answer;

    // input: the game's serialized input record.
    void SetInput(std::span<const std::byte> input, TickInputFlags flags) {
        Answer.Input.assign(input.begin(), input.end());
        Answer.Flags = flags;
    }
};
struct GameStartCallback { // the verified frame and its systems have started
    static constexpr int ID = -2;
    SimGame& Game;
};
struct GameResyncCallback { // a snapshot replaced the verified frame
    static constexpr int ID = -3;
    SimGame& Game;
};
struct UpdateViewCallback { // once per runner update, after all due ticks, even if there were none
    static constexpr int ID = -4;
    SimGame& Game;
};
struct GameDestroyedCallback { // before the game's frames are destroyed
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
// Ends all subscriptions of a listener. Every listener must call it before it is destroyed.
void UnsubscribeAll(const void* listener);
size_t SubscriptionCount(); // of all listeners; tests find leaked subscriptions by it

inline void Deliver(SimEventBase& event) { Raise(event.Id, &event); }
template <class E>
void Deliver(E callback) {
    Raise(E::ID, &callback);
}

} // namespace SimEventDispatcher
} // namespace lockstep
