#include "client/net/match_flow.h"

#include <utility>

#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "common/lifetimes.h"

namespace client::MatchFlow {

namespace {

struct Flow {
    MatchStep Step = MatchStep::Idle;
    int64_t SearchedSince = 0, FoundAt = 0;
};
auto& g_flow = common::PerGame<Flow>();
auto& g_isInRoom = common::PerBattle<bool>();

// Signing out ends the search. The next player can't start a match until an open match connection is closed.
[[maybe_unused]] const bool g_endsWithPlayer = [] {
    common::OnLifetimeEnd(common::Lifetime::Player,
                          [] { g_flow = {HasConnection() ? MatchStep::Leaving : MatchStep::Idle, 0, 0}; });
    return true;
}();

} // namespace

MatchStep Step() { return g_flow.Step; }
bool HasConnection() { return g_flow.Step >= MatchStep::Connecting; }

void SetStep(MatchStep step) {
    if (step <= MatchStep::Arriving) g_flow.SearchedSince = g_flow.FoundAt = 0;
    if (std::exchange(g_flow.Step, step) == step) return;
    LoggerManager::UInfo("Match step", step);
    GameEvent::DispatchEvent("OnMatchStep");
}

bool IsInRoom() { return g_isInRoom; }
void EnterRoom() {
    g_isInRoom = true;
    if (HasConnection()) SetStep(MatchStep::Entering);
}

int64_t SearchedSince() { return g_flow.SearchedSince; }
int64_t FoundAt() { return g_flow.FoundAt; }
void SetSearchedSince(int64_t time) {
    g_flow.SearchedSince = time;
    if (time != 0 && g_flow.Step < MatchStep::Searching) SetStep(MatchStep::Searching);
    if (time == 0 && g_flow.Step == MatchStep::Searching) SetStep(MatchStep::Idle);
}
void SetFoundAt(int64_t time) {
    g_flow.FoundAt = time;
    if (time != 0 && g_flow.Step < MatchStep::Found) SetStep(MatchStep::Found);
    if (time == 0 && g_flow.Step == MatchStep::Found) SetStep(MatchStep::Idle);
}

} // namespace client::MatchFlow
