#include "lockstep/session/runner.h"

#include <algorithm>

#include "lockstep/session/dispatcher.h"
#include "lockstep/session/network.h"

namespace lockstep {
namespace {

struct Runners {
    std::vector<std::shared_ptr<SessionRunner>> All;
    SessionRunner* Default = nullptr;
};
Runners& TheRunners() {
    static Runners& runners = *new Runners; // never destroyed, as the destructors of static objects may use it
    return runners;
}

} // namespace

SessionRunner::SessionRunner(std::string clientId, SessionStartParameters parameters)
    : m_clientId(std::move(clientId)), m_parameters(std::move(parameters)) {}

SessionRunner::~SessionRunner() = default;

SessionRunner* SessionRunner::Default() { return TheRunners().Default; }

SessionRunner* SessionRunner::Start(std::string clientId, SessionStartParameters parameters,
                                    std::unique_ptr<SessionCommunicator> communicator) {
    parameters.SessionConfig.PlayerCount = parameters.PlayerCount;
    std::shared_ptr<SessionRunner> runner(new SessionRunner(std::move(clientId), std::move(parameters)));
    const SessionStartParameters& p = runner->m_parameters;
    runner->m_game = std::make_unique<SimGame>(p.MakeContext(p), p.MakeFrame, p.FrameData);
    SimGame& game = *runner->m_game;
    game.SetFeedbackKey(p.FeedbackKey);
    game.SetPredictionHook(p.PredictionHook);
    if (p.InitialFrame > 0 && !p.FrameData.empty() && game.VerifiedFrame()->Number() != p.InitialFrame)
        throw common::DataError("the snapshot to start from is of another tick");
    if (runner->IsLocal()) {
        game.SetSession(CreateLocalSession(game, p.SessionConfig, p.LocalPlayerCount));
    } else {
        if (!communicator) throw common::ArgumentNullError("communicator");
        game.SetSession(CreateOnlineSession(game, p.SessionConfig, p.LocalPlayerCount, p.RuntimeConfig, p.StartTimeout,
                                            std::move(communicator)));
    }
    TheRunners().All.push_back(runner);
    TheRunners().Default = runner.get();
    return runner.get();
}

void SessionRunner::ShutdownAll(bool immediate) {
    for (const auto& runner : std::vector(TheRunners().All))
        immediate ? runner->Shutdown() : void(runner->m_endsNextUpdate = true);
}

void SessionRunner::UpdateLocalRunners(double deltaSeconds) {
    for (const auto& runner : std::vector(TheRunners().All))
        if (runner->IsLocal()) runner->Update(deltaSeconds);
}

void SessionRunner::SetUpdateTimeMode(UpdateTimeMode mode) {
    if (m_game) m_game->Session()->Paused = mode == UpdateTimeMode::Paused;
}

void SessionRunner::UpdateMicroseconds(int64_t delta) {
    auto self = shared_from_this(); // a handler may end the runner
    if (m_isUpdating || m_isShutDown) return;
    if (m_endsNextUpdate) return Shutdown();
    m_isUpdating = true;
    if (m_game->Session()->Paused) {
        SimEventDispatcher::Deliver(UpdateViewCallback{*m_game});
    } else {
        m_game->Update(std::max<int64_t>(delta, 0));
        m_smoothUpdates = m_game->Session()->IsStalling() ? 0 : std::min(m_smoothUpdates + 1, 1000);
    }
    m_isUpdating = false;
    if (m_isShutDown) Close();
}

// Within an update, the frames are destroyed only at its end, but the runner is removed from the list at once.
void SessionRunner::Shutdown() {
    if (m_isShutDown) return;
    m_isShutDown = true;
    m_game->Stop();
    auto self = shared_from_this();
    std::erase(TheRunners().All, self);
    if (TheRunners().Default == this) TheRunners().Default = nullptr;
    if (!m_isUpdating) Close();
}

void SessionRunner::Close() {
    SimEventDispatcher::Deliver(GameDestroyedCallback{*m_game});
    m_game.reset();
    SessionNetworkClient* client = m_parameters.NetworkClient;
    if (client && client->InRoom() && m_parameters.QuitBehaviour == SessionQuitBehaviour::LeaveRoom)
        client->OpLeaveRoom(false, false);
}

} // namespace lockstep
