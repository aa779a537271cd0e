// Soak test: the whole client plays battles of all modes in the lobby, while other states replace the battle's own:
// earlier ones, ones of other phases, and ones of earlier battles. Fails if anything logs an error.
//     resyncs [SECONDS [SEED [MODE]]]
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <random>

#include "client/bridge/vorlan_tools.h"
#include "client/screens/load_controller.h"
#include "client/screens/ui_watch_control.h"
#include "client/setup/offline_battle_scene.h"
#include "client/tables/game_mode_asset_config.h"
#include "common/content.h"
#include "common/log.h"
#include "engine/app/application.h"
#include "lockstep/session/protocol.h"
#include "lockstep/session/runner.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "tests/client/screens/random_player.h"
#include "tests/content_folder.h"

namespace client {
namespace {

using State = std::vector<std::byte>; // a serialized frame

struct Random {
    std::mt19937 Source;
    int Below(int count) { return int(Source() % uint32_t(count)); }
    bool OneIn(int count) { return Below(count) == 0; }
};

// Verifies ticks late and predicts them until then, like an online session.
class DelayedSession final : public lockstep::LockstepSession {
  public:
    DelayedSession(lockstep::SimGame& game, const lockstep::LockstepSessionConfig& config)
        : LockstepSession(game, config) {
        m_localPlayers.push_back(lockstep::PlayerSlot(0));
        m_game.KeepChecksumFrames(true);
    }
    void SkipTime(int ticks) { m_clock += ticks * m_tickMicroseconds; } // the game has to catch up with these ticks

    void Advance(int64_t microseconds) override {
        if (m_verified != m_game.VerifiedFrame()->Number()) { // a snapshot was loaded
            m_verified = m_game.VerifiedFrame()->Number();
            m_polled.clear();
        }
        for (m_clock += microseconds; m_clock >= m_tickMicroseconds; m_clock -= m_tickMicroseconds) {
            lockstep::TickInputs& inputs = m_polled.emplace_back();
            inputs.Tick = PredictedTo();
            inputs.Players.resize(size_t(m_config.PlayerCount));
            inputs.Players[0] = Poll(inputs.Tick, m_localPlayers[0]);
            for (lockstep::PlayerTickInput& player : inputs.Players) lockstep::AppendActor(player, 1);
            inputs.Decode(m_game.Context().Commands());
        }
    }
    double TickFraction() const override { return double(m_clock) / double(m_tickMicroseconds); }
    const lockstep::TickInputs* NextVerified() override {
        constexpr size_t Delay = 4; // ticks
        if (m_polled.size() <= Delay) return nullptr;
        m_current = std::move(m_polled.front());
        m_polled.pop_front();
        m_verified = m_current.Tick;
        return &m_current;
    }
    int PredictTo() const override { return CatchingUp ? 0 : PredictedTo(); }
    const lockstep::TickInputs& Predict(int tick) override { return m_polled[size_t(tick - m_verified - 1)]; }
    bool TakeMisprediction() override { return m_verified % 8 == 0; } // as if others had changed their inputs

  private:
    int PredictedTo() const { return m_verified + int(m_polled.size()); }
    int64_t m_clock = 0;                       // microseconds since the last poll
    std::deque<lockstep::TickInputs> m_polled; // of the ticks after the verified one
    lockstep::TickInputs m_current;
};

class Soak {
  public:
    Soak(engine::Application& app, uint32_t seed) : m_app(app), m_random{std::mt19937(seed)} {}

    // Plays one battle. Returns the number of states that were loaded.
    int Play(int mode) {
        OfflineBattleScene scene({.Players = 0,
                                  .Seed = m_random.Below(1000),
                                  .Steered = !m_random.OneIn(4),
                                  .Hero = m_random.Below(9),
                                  .Mode = mode});
        m_app.Frame(TickSeconds); // the first tick takes the players' join data
        lockstep::SimGame& game = *lockstep::SessionRunner::Default()->Game();
        auto owned = std::make_unique<DelayedSession>(game, game.Context().Config().Session);
        DelayedSession& session = *owned;
        game.SetSession(std::move(owned));

        RandomPlayer player(m_random.Source());
        std::vector<State>& states = m_states[mode];
        int loaded = 0;
        const int length = 30 * (60 + m_random.Below(120));
        for (int i = 0, next = 0; i < length && VorlanTools::GetFrameVerified(); ++i) {
            sim::Frame& frame = *VorlanTools::GetFrameVerified();
            if (i % 150 == 0 && frame.GameStatus() == sim::GameStatus::Gaming)
                m_random.OneIn(8) ? frame.GameEnd() : DefeatSome(frame); // else both would be rare in so short a time
            if (i % 30 == 0) Store(states, frame.Serialize());
            if (i >= next) {
                next = i + 1 + m_random.Below(m_random.OneIn(4) ? 5 : 150);
                game.LoadSnapshot(m_random.OneIn(3) ? frame.Serialize()
                                                    : states[size_t(m_random.Below(int(states.size())))]);
                if (m_random.OneIn(4)) session.SkipTime(m_random.Below(300));
                ++loaded;
            }
            // On the panel for spectators, most touches leave the battle.
            const int pause = UIWatchControl::IsShow ? 300 : 7;
            if (i % pause == 0 && !LoadController::Instance().IsLoading()) player.Act();
            m_app.Frame(TickSeconds);
        }
        return loaded;
    }

  private:
    static constexpr double TickSeconds = 1 / 30.;

    void DefeatSome(sim::Frame& frame) {
        std::vector<lockstep::EntityHandle> heroes;
        for (auto [entity, avatar] : frame.All<sim::Avatar>()) heroes.push_back(entity);
        for (size_t i = 1; i < heroes.size(); ++i)
            if (m_random.OneIn(5))
                sim::CombatUtils::ReceiveDamage(frame, heroes[i - 1],
                                                {sim::HarmSource::Weapon, 99999, false, {}, heroes[i]}, 0, 0, true);
    }

    void Store(std::vector<State>& states, State state) {
        constexpr size_t MaxStates = 60;
        if (states.size() < MaxStates) return states.push_back(std::move(state));
        states[size_t(m_random.Below(int(MaxStates)))] = std::move(state);
    }

    engine::Application& m_app;
    Random m_random;
    std::map<int, std::vector<State>> m_states; // by mode
};

} // namespace
} // namespace client

int main(int count, char** texts) {
    const double seconds = count > 1 ? std::atof(texts[1]) : 60;
    const uint32_t seed = count > 2 ? uint32_t(std::atoi(texts[2])) : 1;
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    setenv("SDL_AUDIODRIVER", "dummy", 0);
    common::SetContentFolder(SourceContentFolder);

    std::map<std::string, int> errors; // by line without its digits
    auto onError = [&](std::string_view line) {
        if (line.find("The state of tick") != line.npos) return; // expected: states differ
        std::string kind(line.substr(0, 400));
        std::erase_if(kind, [](char c) { return c >= '0' && c <= '9'; });
        if (errors[kind]++ == 0) {
            std::printf("%.*s\n", int(line.size()), line.data());
            std::fflush(stdout);
        }
    };
    common::SimLog::Init({}, {}, onError, onError);

    engine::Application app({.Headless = true});
    std::vector<int> modes;
    for (const client::GameModeData& mode : client::GameModeAssetConfig::Instance().modes) modes.push_back(mode.id);
    if (count > 3) modes = {std::atoi(texts[3])};
    client::Soak soak(app, seed);
    int battles = 0, loaded = 0;
    using Clock = std::chrono::steady_clock;
    for (const auto start = Clock::now(); std::chrono::duration<double>(Clock::now() - start).count() < seconds;) {
        const int mode = modes[size_t(battles) % modes.size()];
        const int states = soak.Play(mode);
        loaded += states;
        std::printf("battle %d, mode %d: %d states loaded\n", ++battles, mode, states);
        std::fflush(stdout);
    }
    for (const auto& [kind, number] : errors) std::printf("%6d %s\n", number, kind.c_str());
    std::printf("%d battles, %d states loaded, %zu kinds of errors\n", battles, loaded, errors.size());
    return errors.empty() ? 0 : 1;
}
