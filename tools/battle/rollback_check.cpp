#include "tools/battle/rollback_check.h"

#include "common/errors.h"
#include "common/format.h"
#include "lockstep/session/raised_events.h"

namespace tools {

using namespace sim;

RollbackCheck::RollbackCheck(LocalBattle& battle, int ticks)
    : m_battle(battle), m_ticks(ticks), m_again(battle.NewFrame()), m_predicted(battle.NewFrame()) {}

void RollbackCheck::BeforeTick() {
    if (m_spare.empty()) m_spare.push_back(m_battle.NewFrame());
    m_spare.back()->CopyFrom(m_battle.Frame());
    m_past.push_back({std::move(m_spare.back()), {}});
    m_spare.pop_back();
}

void RollbackCheck::AfterTick() {
    m_past.back().Inputs = m_battle.LastInputs();
    if (int(m_past.size()) > m_ticks) {
        m_spare.push_back(std::move(m_past.front().Frame));
        m_past.pop_front();
    }
    m_predicted->CopyFrom(m_battle.Frame());
    TickInputs guess = m_battle.LastInputs();
    for (PlayerTickInput& input : guess.Players) input.Data.clear();
    guess.Commands.clear();
    for (int i = 0; i < m_ticks; ++i) Simulate(*m_predicted, guess, ++guess.Tick, true);
    m_again->CopyFrom(*m_past.front().Frame);
    for (Past& past : m_past) Simulate(*m_again, past.Inputs, past.Inputs.Tick, false);
    if (m_again->Checksum() != m_battle.Frame().Checksum())
        throw common::Error(common::Format("simulating again differs at tick {0}: {1}", m_battle.Frame().Number(),
                                           m_battle.Frame().FirstDifference(*m_again)));
}

void RollbackCheck::Simulate(Frame& frame, TickInputs& inputs, int tick, bool predicted) {
    inputs.Tick = tick;
    predicted ? frame.Simulate(inputs, true) : SimulateVerified(frame, inputs);
    DropEvents(m_battle.Context().Events());
}

} // namespace tools
