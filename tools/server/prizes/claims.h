#pragma once
#include <cstdint>
#include <map>
#include <set>
#include <vector>

#include "client/net/packets/match_packets.h"
#include "tools/server/people/tables.h"

namespace tools {

// Players by id, with what they have done.
using Results = std::map<int32_t, client::BattlePlayerResult>;
Results ByPlayer(const client::BattleResult& result);
int32_t TeamsIn(const Results& results);

// How a battle ended for somebody.
struct Ending {
    bool IsGone = false;  // or it still goes on: who has no place yet gave up
    bool HasLeft = false; // by himself
    bool IsOver = false;  // the battle, when he went
    bool IsEarly = false; // it had only just begun
    bool IsShort = false; // for him
};
bool HasTakenPart(const client::BattlePlayerResult& player); // he didn't only stand there
// For how long what he has done may have kept him busy: he isn't paid for more time.
int32_t BusyTicks(const client::BattlePlayerResult& player);
bool HasTakenPart(const Results& results, int32_t user);
// Not if he only stood there. Where there are sides, only a battle that he has fought for a while and to its end does.
bool TellsHowHeFights(const GameMode& mode, const Results& results, int32_t user, const Ending& end);
// He has done harm: picking up what one has dropped is quickly done.
bool HasFought(const Results& results, int32_t user);
// What he gets whom nobody can look into.
Results LeastOf(const GameMode& mode, const Results& results, int32_t user, const Ending& end);
// As long as he could: to his death, to the end, or until his connection was lost.
bool HasFoughtOn(const GameMode& mode, const Results& results, int32_t user, const Ending& end);
// The others met an idle body in his place: he ran away, or gave up at once.
bool WasMissed(const GameMode& mode, const Results& results, int32_t user, const Ending& end);
// His place; who runs away at once has none, and no part in the battle.
void Place(const GameMode& mode, Results& results, int32_t user, const Ending& end);

// Whether a player gets the same for both.
bool IsSame(const Results& one, const Results& other, int32_t player);

// A battle as it counts for a player.
struct Fight {
    const GameMode* Mode = nullptr;
    Results Counted;
    int64_t At = 0; // by the server's clock
};

// No battle ends with figures below 0, or so many kills that all others together can't have died so often.
bool CanBe(const client::BattleResult& result);

} // namespace tools
