#pragma once
#include "client/framework/hook.h"

namespace client {

// Functions of the battle and its screens that lower layers call. Their implementers set these hooks when the game
// starts, as with NetHost.
struct ScreenHost {
    Hook<void()> DestroyCombat;
    Hook<void()> CamerasToGame, CamerasToOther;
    // The settings screen, microphone and voice output.
    Hook<void()> ShowSettings;
    Hook<bool()> OpensMic, OpensEar;
    Hook<void()> SwitchMic, SwitchEar;
    // The performance figures at the edge of the screen.
    Hook<void()> StartRuntimeInfo;
};
ScreenHost& Screens();

} // namespace client
