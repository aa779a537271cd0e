#pragma once
#include <functional>
#include <string>

#include "common/task.h"
#include "engine/scene/component.h"

namespace client {

// The start sequence, from the first frame to the running scripts: network, services, program and content updates,
// tables, Lua. Only the scene "Load" runs all of it.
class StartUp : public engine::Component {
  public:
    static void Begin();                 // loads the scene "Load"
    static common::Task<> RuntimeInit(); // called when the first scene is loaded
    static void InitBeforeHotUpdate();
    static common::Task<> CheckNetwork();
    static void InitWithoutHotUpdate();
    static common::Task<> InitOnlineServices();
    static void CheckUpdate();
    static void CheckHotUpdate();
    static void InitAfterHotUpdate();
    static void ConnectNetHost();
    static void CloseView(); // closes the launch screen when the scripts show their first screen

    // Whether the device is online; not needed for a local server. Replaced by tests.
    static std::function<bool()> IsReachable;
    // Starts a server on this machine and sets it as the server address: at once if none was given, or when the given
    // one doesn't respond and the player agrees.
    static inline std::function<void()> StartLocalServer;

    void OnAwake() override { InitBeforeHotUpdate(); }
};

} // namespace client
