#pragma once
#include "client/framework/hook.h"

namespace client {

// What lower rooms ask of the battle and of the screens above them. Whoever has such a thing fills its hook when the
// game starts, as with NetHost.
struct ScreenHost {
    Hook<void()> DestroyCombat;
    Hook<void()> CamerasToGame, CamerasToOther;
    // Settings.
    Hook<void()> ShowSettings;
    Hook<bool()> OpensMic, OpensEar;
    Hook<void()> SwitchMic, SwitchEar;
    // The figures at the edge of the screen.
    Hook<void()> StartRuntimeInfo;
};
ScreenHost& Screens();

} // namespace client
