#include "tools/battle/local_battle.h"

#include "lockstep/session/raised_events.h"
#include "sim/model/events.h"

namespace tools {

using namespace sim;

void SimulateVerified(Frame& frame, const TickInputs& inputs) {
    frame.Simulate(inputs, false);
    if (frame.Number() % frame.Context().Config().Session.ChecksumInterval == 0) frame.CalculateChecksum();
}

void LocalBattle::Tick(const std::function<void(SimEventBase&)>& onEvent) {
    bool isFirst = m_inputs.Tick == 0;
    FillInputs(m_inputs);
    if (Steer && !isFirst) Steer(m_inputs);
    m_inputs.Decode(Context().Commands());
    SimulateVerified(Frame(), m_inputs);
    DispatchEvents(Context().Events(), [&](SimEventBase& event) {
        if (event.Id == EventOnChallengeFinish::ID) m_challengeOver = true;
        if (onEvent) onEvent(event);
    });
}

bool LocalBattle::IsOver() const { return m_challengeOver || Frame().GameStatus() == GameStatus::End; }

std::string_view LocalBattle::Status() const {
    if (m_challengeOver) return "Finished";
    switch (Frame().GameStatus()) {
    case GameStatus::UnInit:
        return "UnInit";
    case GameStatus::Matching:
        return "Matching";
    case GameStatus::Waiting:
        return "Waiting";
    case GameStatus::BanInteracting:
        return "BanInteracting";
    case GameStatus::Gaming:
        return "Gaming";
    case GameStatus::End:
        return "End";
    }
    return "";
}

LocalBattle::Peer::Peer(const LocalBattle& host, std::span<const std::byte> snapshot)
    : m_context(host.MakeContext(1)), m_frame(std::make_unique<sim::Frame>(*m_context)) {
    m_frame->Deserialize(snapshot);
}
LocalBattle::Peer::~Peer() = default;

void LocalBattle::Peer::Tick(const TickInputs& inputs) {
    SimulateVerified(*m_frame, inputs);
    DropEvents(m_context->Events());
}

} // namespace tools
