#include <gtest/gtest.h>

#include "lockstep/session/dispatcher.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/events.h"
#include "sim/model/systems.h"

// Delivery of events to the view, across predicted ticks and their verified simulation.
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
    int PredictTo() const override { return m_verified + Ahead; }
    const TickInputs& Predict(int tick) override {
        m_inputs.Tick = tick;
        return m_inputs;
    }
    bool TakeMisprediction() override { return std::exchange(Wrong, false); }
    int Due = 0, Ahead = 1;
    bool Wrong = false;

  private:
    TickInputs m_inputs;
};

// Raises each event twice per tick.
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

struct DeliveryTest : testing::Test {
    explicit DeliveryTest(std::unique_ptr<lockstep::SystemBase> system) : Game(Context(std::move(system)), &MakeFrame) {
        auto session = std::make_unique<ScriptedSession>(Game, LockstepSessionConfig());
        Session = session.get();
        Game.SetSession(std::move(session));
    }
    ~DeliveryTest() override { SimEventDispatcher::UnsubscribeAll(this); }

    static std::unique_ptr<FrameSharedContext> Context(std::unique_ptr<lockstep::SystemBase> system) {
        FrameSharedContext::Settings settings;
        settings.Systems.push_back(std::move(system));
        return std::make_unique<FrameContextUser>(std::move(settings));
    }
    static std::unique_ptr<FrameCore> MakeFrame(FrameSharedContext& context) {
        return std::make_unique<Frame>(static_cast<FrameContextUser&>(context));
    }

    SimGame Game;
    ScriptedSession* Session;
};

struct FrequentEvents : DeliveryTest {
    FrequentEvents() : DeliveryTest(std::make_unique<RaisingSystem>()) {}
};
TEST_F(FrequentEvents, AreDeliveredOncePerTickUnlessSynced) {
    std::string heard;
    auto note = [&](SimEventBase& e, std::string what) {
        EXPECT_EQ(&e.Game(), &Game);
        heard += std::to_string(e.Tick) + " " + what + ", ";
    };
    SimEventDispatcher::Subscribe<EventInBounty>(this, [&](EventInBounty& e) { note(e, "bounty"); });
    SimEventDispatcher::Subscribe<EventOnTip>(this, [&](EventOnTip& e) { note(e, std::to_string(e.tipId)); });
    SimEventDispatcher::Subscribe<EventAvatarKill>(this, [&](EventAvatarKill& e) {
        EXPECT_EQ(e.Killer, (EntityHandle{2, 1}));
        note(e, "kill");
    });
    auto update = [&](int32_t tip) {
        RaisingSystem::Tip = tip;
        heard.clear();
        Game.Update(0);
        return heard;
    };
    EXPECT_EQ(update(5), "2 bounty, 2 5, "); // predicted
    Session->Due = 1;
    EXPECT_EQ(update(5), "2 kill, 2 kill, 3 bounty, 3 5, "); // tick 2 is verified as predicted, and tick 3 predicted
    Session->Due = 1;
    Session->Wrong = true;
    // Tick 3 differs from its prediction, and tick 4 is predicted.
    EXPECT_EQ(update(6), "3 6, 3 kill, 3 kill, 4 bounty, 4 6, ");
}

// Raises an event in the given ticks only.
class TipSystem : public MainThreadSystem {
  public:
    TipSystem() : MainThreadSystem("TipSystem") {}
    void Update(Frame& frame) override {
        for (int32_t tick : Ticks)
            if (tick == frame.Number()) frame.Events.OnTip({}, tick);
    }
    static inline std::vector<int32_t> Ticks;
};
struct RareEvents : DeliveryTest {
    RareEvents() : DeliveryTest(std::make_unique<TipSystem>()) {}
};
// After a wrong prediction, an event of an earlier tick can follow one of a later tick that was already delivered.
TEST_F(RareEvents, AreDeliveredOnceInAnyOrder) {
    std::string heard;
    SimEventDispatcher::Subscribe<EventOnTip>(this, [&](EventOnTip& e) { heard += std::to_string(e.tipId) + " "; });
    Session->Ahead = 3;
    TipSystem::Ticks = {4};
    Game.Update(0); // predicts ticks 2 to 4
    EXPECT_EQ(heard, "4 ");
    TipSystem::Ticks = {3, 4};
    Session->Due = 1;
    Session->Wrong = true;
    Game.Update(0);
    EXPECT_EQ(heard, "4 3 ");
    Session->Due = 3;
    Game.Update(0);
    EXPECT_EQ(heard, "4 3 ");
}

} // namespace
} // namespace sim::tests
