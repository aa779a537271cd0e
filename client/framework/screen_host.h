#pragma once
#include "client/net/net_host.h"

namespace client {

// What the framework asks of the battle and of the screens above it. Whoever has such a thing fills its hook when the
// game starts, as with NetHost.
struct ScreenHost {
    // The battle.
    Hook<void()> ResetClient; // ends its connection and session
    Hook<void()> ResetGame;   // the same, and all that it showed
    Hook<void()> LeaveGame;   // InGame is false from then on
    Hook<void()> HideLocalInput;
    Hook<void()> HideLoading; // the battle's loading screen
    Hook<void()> DestroyCombat;
    Hook<void()> CamerasToGame, CamerasToOther;
    // The lobby: looks for a match room that the player still holds. False: there is no lobby.
    Hook<bool()> CheckOldRoom;
    // Settings.
    Hook<void()> HideSettings;
    Hook<bool()> BlocksFriends, BlocksTeams;
    Hook<void(bool)> SetBlocksFriends, SetBlocksTeams;
    // The figures at the edge of the screen.
    Hook<void()> StartRuntimeInfo;
    Hook<bool()> ShowsFrameRate;
    Hook<void(bool)> SetShowsFrameRate;
};
ScreenHost& Screens();

} // namespace client
