#pragma once
#include "lockstep/session/raised_events.h"
#include "sim/actors/avatar_utils.h"
#include "sim/actors/player_data.h"
#include "sim/model/input_link.h"
#include "sim/setup/system_setup.h"
#include "tests/sim/setup/content_frame.h"

namespace sim::tests {

// A match in such a frame.
struct ContentMatch : ContentFrame {
    explicit ContentMatch(const std::string& map, int32_t seed = 1)
        : ContentFrame(map, SystemSetup::CreateSystems(), seed), F(*Frame) {
        F.Start();
        Run(1);
    }
    virtual ~ContentMatch() = default;
    void Begin(const std::vector<PlayerData>& players) {
        AvatarUtils::UpdatePlayers(F, players);
        F.GameMatchEnd();
        F.BanInteract();
        F.GameStart();
        for (auto [entity, link] : F.All<InputLink>()) {
            link->Player = PlayerSlot(link->UserId - 1);
            Heroes.push_back(entity);
        }
    }
    void Run(int ticks) {
        for (; ticks > 0; --ticks) {
            TickInputs inputs;
            inputs.Tick = F.Number() + 1;
            inputs.Players.resize(sim::Frame::MaxPlayers);
            inputs.Commands.resize(sim::Frame::MaxPlayers);
            F.Simulate(inputs, false);
            DispatchEvents(Context->Events(), [this](SimEventBase& event) { OnEvent(event); });
        }
    }
    virtual void OnEvent(SimEventBase&) {}
    template <class T>
    T& Of(int hero) {
        return F.Get<T>(Heroes[size_t(hero)]);
    }

    sim::Frame& F;
    std::vector<EntityHandle> Heroes; // by player
};

} // namespace sim::tests
