#include "tests/lockstep/session_game.h"

#include <gtest/gtest.h>

#include "common/log.h"
#include "lockstep/session/network.h"
#include "lockstep/session/runner.h"

// Tests of SimGame with a scripted session, and of SessionRunner.
namespace lockstep::tests {
namespace {

// A session with scripted verified and predicted ticks. Only player 0 has inputs.
class ScriptedSession : public LockstepSession {
  public:
    explicit ScriptedSession(SimGame& game) : LockstepSession(game, GameConfig()) { m_localPlayers = {PlayerSlot(0)}; }
    void Advance(int64_t) override {}
    const TickInputs* NextVerified() override {
        if (Due.empty()) return nullptr;
        PlayerTickInput input = Due.front();
        Due.pop_front();
        Fill(++m_verified, input);
        return &m_inputs;
    }
    int PredictTo() const override { return m_verified + Ahead; }
    const TickInputs& Predict(int tick) override {
        const auto other = Moves.find(tick);
        Fill(tick, {TickInputFlags::Repeatable, InputBytes(other == Moves.end() ? Move : other->second), {}});
        return m_inputs;
    }
    bool TakeMisprediction() override { return std::exchange(Wrong, false); }

    // Makes ticks with these moves of player 0 due for verification.
    void Verify(std::initializer_list<int> moves) {
        for (int x : moves) Due.push_back({TickInputFlags::Repeatable, InputBytes(x), {}});
    }

    std::deque<PlayerTickInput> Due;
    int Ahead = 0, Move = 0;  // ticks to predict; the predicted move
    std::map<int, int> Moves; // predicted moves of single ticks, instead of Move
    bool Wrong = false;

  private:
    void Fill(int tick, PlayerTickInput input) {
        m_inputs.Tick = tick;
        m_inputs.Players.assign(size_t(m_config.PlayerCount), {});
        m_inputs.Players[0] = std::move(input);
        m_inputs.Decode(m_game.Context().Commands());
    }
    TickInputs m_inputs;
};

class SessionGame : public testing::Test {
  protected:
    void Begin(bool deliversPredictions) {
        LockstepSessionConfig config = GameConfig();
        config.PredictionAge = 0;
        config.DeliversPredictions = deliversPredictions;
        Game = std::make_unique<SimGame>(MakeGameContext(config), MakeGameFrame);
        auto session = std::make_unique<ScriptedSession>(*Game);
        Session = session.get();
        Game->SetSession(std::move(session));
        PlayerTickInput join{TickInputFlags::None, {}, std::vector<std::byte>(8)};
        Session->Due.push_back(join);
        Game->Update(0);
    }
    void SetUp() override {
        Begin(true);
        SimEventDispatcher::Subscribe<EventStep>(this, [this](EventStep& e) { Heard.push_back({e.Tick, e.Value}); });
        SimEventDispatcher::Subscribe<EventJump>(this,
                                                 [this](EventJump& e) { Heard.push_back({e.Tick, 100 + e.Value}); });
        GameFrame::Done = {};
    }
    void TearDown() override { SimEventDispatcher::UnsubscribeAll(this); }
    std::vector<std::pair<int, int>> Update() { // returns the delivered events: tick and value
        Heard.clear();
        Game->Update(0);
        return Heard;
    }
    void Jump(int times) {
        CommandJump jump;
        jump.Height = 5;
        std::vector<CommandBase*> commands(size_t(times), &jump);
        Session->Due.push_back({TickInputFlags::Command, {}, Game->Context().Commands().Encode(commands)});
    }

    std::unique_ptr<SimGame> Game;
    ScriptedSession* Session;
    std::vector<std::pair<int, int>> Heard;
    using Events = std::vector<std::pair<int, int>>;
};

TEST_F(SessionGame, RollbackCostsItsTicksAndOneCopy) {
    Session->Ahead = 10;
    Update();
    EXPECT_EQ(GameFrame::Done.Predicted, 10);
    EXPECT_EQ(GameFrame::Done.Copies, 1);

    GameFrame::Done = {}; // correct predictions: each update simulates one verified and one predicted tick
    for (int i = 0; i < 5; ++i) {
        Session->Verify({0});
        Update();
    }
    EXPECT_EQ(GameFrame::Done.Verified, 5);
    EXPECT_EQ(GameFrame::Done.Predicted, 5);
    EXPECT_EQ(GameFrame::Done.Copies, 0);

    GameFrame::Done = {}; // several mispredicted ticks: one rollback
    Session->Verify({2, 3, 2});
    Session->Move = 2;
    Session->Wrong = true;
    Update();
    EXPECT_EQ(GameFrame::Done.Verified, 3);
    EXPECT_EQ(GameFrame::Done.Predicted, 10);
    EXPECT_EQ(GameFrame::Done.Copies, 1);
    auto x = [](FrameCore* frame) { return frame->Get<Pose3D>(frame->EntityAt(0)).Position.X; };
    EXPECT_EQ(x(Game->VerifiedFrame()), FixedNum(2) / 30 * 2 + FixedNum(3) / 30);
    EXPECT_EQ(x(Game->PredictedFrame()), FixedNum(2) / 30 * 12 + FixedNum(3) / 30);

    Session->Ahead = 0;
    Update();
    EXPECT_EQ(Game->PredictedFrame(), nullptr);
}

TEST_F(SessionGame, EventsAreDeliveredOnce) {
    Session->Ahead = 2;
    EXPECT_EQ(Update(), (Events{{3, 0}, {4, 0}}));
    Session->Verify({0}); // as predicted: only the new tick's event
    EXPECT_EQ(Update(), (Events{{5, 0}}));
    Session->Verify({3}); // tick 4 was mispredicted: the right event is delivered, too
    Session->Move = 3;
    Session->Wrong = true;
    EXPECT_EQ(Update(), (Events{{4, 3}, {5, 3}, {6, 3}}));
    Session->Ahead = 0;
    Jump(2); // synced events are delivered even if equal; of the others, equal ones of a tick count once
    EXPECT_EQ(Update(), (Events{{5, 105}, {5, 105}}));

    const auto state = Game->VerifiedFrame()->Serialize();
    Session->Move = 7;
    Session->Ahead = 2;
    Session->Wrong = true;
    const Events predicted = Update();
    EXPECT_FALSE(predicted.empty());
    Game->LoadSnapshot(state);
    EXPECT_EQ(Update(), predicted) << "after a desync, those before may have been wrong";
}

TEST_F(SessionGame, PredictedEventsAreOffWithoutDeliversPredictions) {
    Begin(false);
    Session->Ahead = 2;
    EXPECT_EQ(Update(), Events{});
    Session->Verify({3});
    Session->Wrong = true;
    EXPECT_EQ(Update(), (Events{{3, 3}}));
}

// Events with a FeedbackKey are delivered when predicted and not again when verified, even if that is some ticks
// earlier or later.
TEST_F(SessionGame, EventsWithAFeedbackKeyAreDeliveredOnce) {
    Begin(false);
    Game->SetFeedbackKey([](const SimEventBase& event) {
        const int value = static_cast<const EventStep&>(event).Value;
        return uint64_t(event.Id == EventStep::ID && value >= 5 ? value : 0);
    });
    Session->Ahead = 3;
    const auto predict = [&](std::map<int, int> moves) {
        Session->Moves = std::move(moves);
        Session->Wrong = true;
    };
    predict({{4, 5}, {5, 2}});
    EXPECT_EQ(Update(), (Events{{4, 5}}));
    predict({{5, 5}}); // the same event, predicted a tick later
    Session->Verify({0});
    EXPECT_EQ(Update(), (Events{{3, 0}}));
    predict({{5, 5}, {6, 5}}); // and a second event
    EXPECT_EQ(Update(), (Events{{6, 5}}));
    predict({});
    Session->Verify({0, 5, 5}); // both are confirmed
    EXPECT_EQ(Update(), (Events{{4, 0}}));
    predict({{8, 6}});
    EXPECT_EQ(Update(), (Events{{8, 6}}));
    predict({}); // mispredicted: the next one counts as new
    EXPECT_EQ(Update(), Events{});
    predict({{9, 6}});
    EXPECT_EQ(Update(), (Events{{9, 6}}));

    const int first = Session->VerifiedTick() + 3;
    predict({{first, 8}});
    EXPECT_EQ(Update(), (Events{{first, 8}}));
    for (int late = 1; late < 30; ++late) { // each prediction has it a tick later
        predict({{first + late, 8}});
        Session->Verify({0});
        EXPECT_EQ(Update(), (Events{{first + late - 3, 0}})) << late;
    }
}

TEST_F(SessionGame, HandlersMayThrowAndUnsubscribe) {
    int second = 0, third = 0, own = 0;
    int listeners[3];
    common::SimLog::Init({}, {}, {}, {});
    SimEventDispatcher::Subscribe<EventStep>(&listeners[0], [&](EventStep& e) {
        EXPECT_EQ(&e.Game(), Game.get());
        ++own;
        SimEventDispatcher::Unsubscribe<EventStep>(&listeners[0]);
        SimEventDispatcher::UnsubscribeAll(&listeners[1]);
        SimEventDispatcher::Subscribe<EventStep>(&listeners[2], [&](EventStep&) { ++third; });
        throw std::runtime_error("an exception in a handler");
    });
    SimEventDispatcher::Subscribe<EventStep>(&listeners[1], [&](EventStep&) { ++second; });
    Session->Verify({1, 2, 3});
    EXPECT_EQ(Update().size(), 3u);
    EXPECT_EQ(own, 1);
    EXPECT_EQ(second, 0);
    EXPECT_EQ(third, 2);
    SimEventDispatcher::UnsubscribeAll(&listeners[2]);
    common::SimLog::Reset();
}

class SessionRunnerTest : public testing::Test {
  protected:
    void TearDown() override {
        SessionRunner::ShutdownAll(true);
        SimEventDispatcher::UnsubscribeAll(this);
    }
    static SessionRunner* Start(int players = 1, int tick = 0, std::vector<std::byte> snapshot = {}) {
        SessionStartParameters parameters;
        parameters.InitialFrame = tick;
        parameters.FrameData = std::move(snapshot);
        parameters.GameMode = SessionGameMode::Local;
        parameters.PlayerCount = 6;
        parameters.LocalPlayerCount = players;
        parameters.MakeContext = [](const SessionStartParameters& p) { return MakeGameContext(p.SessionConfig); };
        parameters.MakeFrame = MakeGameFrame;
        return SessionRunner::Start("1", std::move(parameters));
    }
};

TEST_F(SessionRunnerTest, LocalSessionsVerifyEveryTick) {
    std::vector<std::pair<int, int>> polls;
    std::vector<int> views;
    int started = 0;
    SimEventDispatcher::Subscribe<GameStartCallback>(this, [&](GameStartCallback& start) {
        ++started;
        EXPECT_EQ(SessionRunner::Default()->Game(), &start.Game);
        for (int i = 0; i < 3; ++i)
            start.Game.SendPlayerData(PlayerSlot(i), std::vector<std::byte>(4)); // player 2 is a bot
    });
    SimEventDispatcher::Subscribe<InputPollCallback>(this, [&](InputPollCallback& poll) {
        polls.push_back({poll.Frame, poll.Player.Index()});
        poll.SetInput(InputBytes(poll.Player.Index() + 1), TickInputFlags::Repeatable);
    });
    std::vector<int> parts; // TickFraction in percent
    SimEventDispatcher::Subscribe<UpdateViewCallback>(this, [&](UpdateViewCallback& view) {
        views.push_back(view.Game.VerifiedFrame()->Number());
        parts.push_back(int(view.Game.TickFraction() * 100 + 0.5));
    });
    SessionRunner* runner = Start(2);
    SimGame& game = *runner->Game();
    for (int i = 0; i < 4; ++i) SessionRunner::UpdateLocalRunners(0.025);
    EXPECT_EQ(started, 1);
    EXPECT_EQ(views, (std::vector{1, 2, 3, 4}));
    EXPECT_EQ(parts, (std::vector{75, 50, 25, 0}));
    EXPECT_EQ(polls, (std::vector<std::pair<int, int>>{{2, 0}, {2, 1}, {3, 0}, {3, 1}, {4, 0}, {4, 1}}));
    EXPECT_EQ(game.VerifiedFrame()->PlayerData().size(), 3u);
    EXPECT_EQ(game.PredictedFrame(), nullptr);

    // While paused, no ticks run and commands stay queued; the time isn't caught up.
    runner->SetUpdateTimeMode(UpdateTimeMode::Paused);
    EXPECT_TRUE(game.Session()->IsPaused());
    CommandJump jump;
    game.SendCommand(PlayerSlot(1), jump);
    game.SendCommand(PlayerSlot(1), jump);
    SessionRunner::UpdateLocalRunners(1);
    EXPECT_EQ(game.VerifiedFrame()->Number(), 4);
    EXPECT_EQ(views.size(), 5u);
    runner->SetUpdateTimeMode(UpdateTimeMode::EngineTime);
    EXPECT_FALSE(game.Session()->IsPaused());
    SessionRunner::UpdateLocalRunners(0.034);
    EXPECT_EQ(game.VerifiedFrame()->Number(), 5);
    EXPECT_EQ(static_cast<GameFrame*>(game.VerifiedFrame())->Globals().Scores.Jumps, 2);

    EXPECT_TRUE(runner->IsStalling()); // the first updates count as a stall
    for (int i = 0; i < 20; ++i) SessionRunner::UpdateLocalRunners(0.001);
    EXPECT_FALSE(runner->IsStalling());
}

TEST_F(SessionRunnerTest, SessionsContinueFromASnapshot) {
    SessionRunner* first = Start();
    first->Update(0.3);
    int tick = first->Game()->VerifiedFrame()->Number();
    std::vector<std::byte> snapshot = first->Game()->VerifiedFrame()->Serialize();
    SessionRunner* second = Start(1, tick, snapshot);
    first->Update(0.2);
    second->Update(0.2);
    EXPECT_GT(second->Game()->VerifiedFrame()->Number(), tick);
    EXPECT_EQ(second->Game()->VerifiedFrame()->Checksum(), first->Game()->VerifiedFrame()->Checksum());
    EXPECT_THROW(Start(1, tick + 1, snapshot), common::DataError);
}

TEST_F(SessionRunnerTest, RunnersEndAtOnceOrAtTheirNextUpdate) {
    int destroyed = 0;
    SimEventDispatcher::Subscribe<GameDestroyedCallback>(this, [&](GameDestroyedCallback& end) {
        ++destroyed;
        EXPECT_GT(end.Game.VerifiedFrame()->Number(), 0);
    });
    SessionRunner* first = Start();
    // A restart from within a tick: the old runner ends at its next update, and the new one is the default at once.
    SessionRunner* second = nullptr;
    SimEventDispatcher::Subscribe<UpdateViewCallback>(this, [&](UpdateViewCallback&) {
        if (second) return;
        SessionRunner::ShutdownAll(false);
        second = Start();
    });
    first->Update(0.05);
    EXPECT_EQ(destroyed, 0);
    EXPECT_EQ(SessionRunner::Default(), second);
    SessionRunner::UpdateLocalRunners(0.05);
    EXPECT_EQ(destroyed, 1);
    EXPECT_EQ(SessionRunner::Default(), second);
    EXPECT_EQ(second->Game()->VerifiedFrame()->Number(), 2);

    // A shutdown from within a tick: the runner is removed at once, and no further tick runs.
    int ticks = 0;
    SimEventDispatcher::Subscribe<InputPollCallback>(this, [&](InputPollCallback&) {
        ++ticks;
        SessionRunner::ShutdownAll(true);
        EXPECT_EQ(SessionRunner::Default(), nullptr);
    });
    second->Update(0.3);
    EXPECT_EQ(ticks, 1);
    EXPECT_EQ(destroyed, 2);
}

} // namespace
} // namespace lockstep::tests
