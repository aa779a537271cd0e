#include <gtest/gtest.h>

#include "lockstep/session/dispatcher.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/events.h"
#include "sim/model/systems.h"

// The game's events as the view hears them, over predicted ticks and their verified repetition.
namespace sim::tests {
namespace {

class ScriptedSession : public LockstepSession {
  public:
    using LockstepSession::LockstepSession;
    void Advance(int64_t) override {}
    const TickInputs* NextVerified() override {
        if (Due == 0) return nullptr;
        --Due;
        m_inputs.Tick = ++m_verified;
        return &m_inputs;
    }
    int PredictTo() const override { return m_verified + 1; }
    const TickInputs& Predict(int tick) override {
        m_inputs.Tick = tick;
        return m_inputs;
    }
    bool TakeMisprediction() override { return std::exchange(Wrong, false); }
    int Due = 0;
    bool Wrong = false;

  private:
    TickInputs m_inputs;
};

// Everything twice in each tick.
class RaisingSystem : public MainThreadSystem {
  public:
    RaisingSystem() : MainThreadSystem("RaisingSystem") {}
    void Update(Frame& frame) override {
        for (int i = 0; i < 2; ++i) {
            frame.Events.InBounty();
            frame.Events.OnTip({}, Tip);
            frame.Events.AvatarKill({1, 1}, {2, 1}, HarmSource::Weapon);
        }
    }
    static inline int32_t Tip = 0;
};

TEST(Events, ReachTheViewAsOftenAsTheyShould) {
    FrameSharedContext::Settings settings;
    settings.Systems.push_back(std::make_unique<RaisingSystem>());
    SimGame game(std::make_unique<FrameContextUser>(std::move(settings)), [](FrameSharedContext& context) {
        return std::make_unique<Frame>(static_cast<FrameContextUser&>(context));
    });
    auto owned = std::make_unique<ScriptedSession>(game, LockstepSessionConfig());
    ScriptedSession& session = *owned;
    game.SetSession(std::move(owned));

    std::string heard;
    auto note = [&](SimEventBase& e, std::string what) {
        EXPECT_EQ(&e.Game(), &game);
        heard += std::to_string(e.Tick) + " " + what + ", ";
    };
    const int listener = 0;
    SimEventDispatcher::Subscribe<EventInBounty>(&listener, [&](EventInBounty& e) { note(e, "bounty"); });
    SimEventDispatcher::Subscribe<EventOnTip>(&listener, [&](EventOnTip& e) { note(e, std::to_string(e.tipId)); });
    SimEventDispatcher::Subscribe<EventAvatarKill>(&listener, [&](EventAvatarKill& e) {
        EXPECT_EQ(e.Killer, (EntityHandle{2, 1}));
        note(e, "kill");
    });
    auto update = [&](int32_t tip) {
        RaisingSystem::Tip = tip;
        heard.clear();
        game.Update(0);
        return heard;
    };
    EXPECT_EQ(update(5), "2 bounty, 2 5, "); // predicted
    session.Due = 1;
    EXPECT_EQ(update(5), "2 kill, 2 kill, 3 bounty, 3 5, "); // true, and the next one is predicted
    session.Due = 1;
    session.Wrong = true;
    EXPECT_EQ(update(6), "3 6, 3 kill, 3 kill, 4 bounty, 4 6, "); // it was otherwise
    SimEventDispatcher::UnsubscribeAll(&listener);
}

} // namespace
} // namespace sim::tests
