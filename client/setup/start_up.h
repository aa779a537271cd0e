#pragma once
#include <functional>
#include <string>

#include "common/task.h"
#include "engine/scene/component.h"

namespace client {

// From the first frame to the running scripts: network, services, hard and hot update, tables, Lua. Only the scene
// "Load" takes the whole road.
class StartUp : public engine::Component {
  public:
    static void Begin();                 // from the scene "Load" on
    static common::Task<> RuntimeInit(); // once the first scene stands
    static void InitBeforeHotUpdate();
    static common::Task<> CheckNetwork();
    static void InitWithoutHotUpdate();
    static common::Task<> InitOnlineServices();
    static void CheckUpdate();
    static void CheckHotUpdate();
    static void InitAfterHotUpdate();
    static void ConnectNetHost();
    static void CloseView(); // the launch view, when the scripts show their first screen

    // Whether the network leads anywhere; a server on this machine needs none. Tests bring their own.
    static std::function<bool()> IsReachable;
    // Starts a server here and names it: at once, or if the one that was given is silent and the player wants to.
    static inline std::function<void()> StartOwnServer;

    void OnAwake() override { InitBeforeHotUpdate(); }
};

} // namespace client
