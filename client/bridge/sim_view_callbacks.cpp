#include "client/bridge/sim_view_callbacks.h"

#include <utility>

#include "client/bridge/vorlan_tools.h"
#include "common/log.h"
#include "common/profiler.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "lockstep/session/dispatcher.h"

namespace client {

COMPONENT(SimViewCallbacks, engine::Component)

namespace {

// The enabled components in calling order. A component that is disabled during a call leaves a null entry; one that is
// enabled joins after the call.
struct Receivers {
    struct Entry {
        int Order;
        SimViewCallbacks* Who; // null: disabled during a call
    };
    std::vector<Entry> Live, Joining;
    int Depth = 0;

    Receivers() {
        using namespace lockstep;
        SimEventDispatcher::Subscribe<GameStartCallback>(this, [this](GameStartCallback& call) {
            if (IsFollowed(call.Game)) Call("OnGameStart", [&](SimViewCallbacks& who) { who.OnGameStart(call.Game); });
        });
        SimEventDispatcher::Subscribe<GameResyncCallback>(this, [this](GameResyncCallback& call) {
            if (IsFollowed(call.Game))
                Call("OnGameResync", [&](SimViewCallbacks& who) { who.OnGameResync(call.Game); });
        });
        SimEventDispatcher::Subscribe<UpdateViewCallback>(this, [this](UpdateViewCallback& call) {
            sim::Frame& frame = VorlanTools::FrameOf(call.Game);
            Call("OnUpdateView", [&](SimViewCallbacks& who) {
                // An earlier callback may have ended the game.
                if (VorlanTools::GetVorlanGame() == &call.Game) who.OnUpdateView(frame);
            });
        });
        SimEventDispatcher::Subscribe<GameDestroyedCallback>(this, [this](GameDestroyedCallback& call) {
            Call("OnGameDestroyed", [&](SimViewCallbacks& who) { who.OnGameDestroyed(call.Game); });
        });
    }
    // A process may run several sessions. Views follow the client's own, but are told when any of them is destroyed.
    static bool IsFollowed(const SimGame& game) {
        const SimGame* followed = VorlanTools::GetVorlanGame();
        return !followed || followed == &game;
    }

    void Add(SimViewCallbacks& who) {
        Remove(who);
        Entry entry{who.ViewOrder(), &who};
        if (Depth > 0)
            Joining.push_back(entry);
        else
            Insert(entry);
    }
    void Insert(Entry entry) {
        auto after = [](int order, const Entry& each) { return order < each.Order; };
        Live.insert(std::upper_bound(Live.begin(), Live.end(), entry.Order, after), entry);
    }
    void Remove(SimViewCallbacks& who) {
        auto is = [&](const Entry& each) { return each.Who == &who; };
        std::erase_if(Joining, is);
        if (Depth == 0)
            std::erase_if(Live, is);
        else
            for (Entry& each : Live)
                if (is(each)) each.Who = nullptr;
    }
    template <class Callback>
    void Call(const char* name, const Callback& callback) {
        ++Depth;
        for (size_t i = 0; i < Live.size(); ++i) {
            SimViewCallbacks* who = Live[i].Who;
            if (!who) continue;
            common::ProfilerScope scope(who->Class().Name);
            try {
                callback(*who);
            } catch (const std::exception& error) {
                common::SimLog::Error("{0}.{1} of {2}: {3}", who->Class().Name, name, who->Owner().Name, error.what());
            }
        }
        if (--Depth > 0) return;
        std::erase_if(Live, [](const Entry& each) { return !each.Who; });
        for (const Entry& each : std::exchange(Joining, {})) Insert(each);
    }
};
Receivers& All() {
    static Receivers* receivers = new Receivers; // outlives every component
    return *receivers;
}

} // namespace

SimViewCallbacks::~SimViewCallbacks() {
    All().Remove(*this);
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
}
void SimViewCallbacks::OnEnable() { All().Add(*this); }
void SimViewCallbacks::OnDisable() { All().Remove(*this); }

} // namespace client
