#include "lockstep/session/dispatcher.h"

#include <algorithm>
#include <deque>
#include <map>

#include "common/asserts.h"
#include "lockstep/frame/sim_log.h"

namespace lockstep::SimEventDispatcher {
namespace {

struct Subscription {
    const void* Listener; // null: unsubscribed; removed when no Raise is iterating
    std::function<void(void*)> Handler;
};
// A deque, so that the running handler stays in place while others are added.
struct Subscribers {
    std::deque<Subscription> List;
    int Walks = 0; // running Raise calls
    bool HasEnded = false;
};
std::map<int, Subscribers>& All() {
    static std::map<int, Subscribers> all;
    return all;
}

void End(Subscribers& subscribers, const void* listener) {
    for (Subscription& each : subscribers.List)
        if (each.Listener == listener) {
            each.Listener = nullptr;
            subscribers.HasEnded = true;
        }
    if (subscribers.Walks > 0 || !subscribers.HasEnded) return;
    std::erase_if(subscribers.List, [](const Subscription& each) { return !each.Listener; });
    subscribers.HasEnded = false;
}

} // namespace

void SubscribeTo(int id, const void* listener, std::function<void(void*)> handler) {
    if (!listener) throw common::ArgumentNullError("listener");
    std::deque<Subscription>& list = All()[id].List;
    ASSERT(std::ranges::find(list, listener, &Subscription::Listener) == list.end(), "a listener subscribes twice");
    list.push_back({listener, std::move(handler)});
}

void UnsubscribeFrom(int id, const void* listener) {
    auto found = All().find(id);
    if (found != All().end() && listener) End(found->second, listener);
}

void UnsubscribeAll(const void* listener) {
    if (!listener) return;
    for (auto& [id, subscribers] : All()) End(subscribers, listener);
}

size_t SubscriptionCount() {
    size_t count = 0;
    for (const auto& [id, subscribers] : All()) count += subscribers.List.size();
    return count;
}

void Raise(int id, void* callback) {
    auto found = All().find(id);
    if (found == All().end()) return;
    Subscribers& subscribers = found->second;
    ++subscribers.Walks;
    for (size_t i = 0, count = subscribers.List.size(); i < count; ++i) { // not those that subscribe during the loop
        if (!subscribers.List[i].Listener) continue;
        try {
            subscribers.List[i].Handler(callback);
        } catch (const std::exception& error) {
            SimLog::Exception(error);
        }
    }
    if (--subscribers.Walks == 0 && subscribers.HasEnded) End(subscribers, nullptr);
}

} // namespace lockstep::SimEventDispatcher
