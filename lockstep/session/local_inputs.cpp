#include "lockstep/session/local_inputs.h"

#include <algorithm>

namespace lockstep {

void LocalInputs::PollTo(int tick, const std::vector<PlayerSlot>& players) {
    if (tick - m_polled > MaxTicksAhead / 2) Restart(tick - 1);
    while (m_polled < tick) {
        TickInputs inputs;
        inputs.Tick = m_polled + 1;
        // After a hitch the time of the oldest ticks has gone by: nobody is asked for them.
        bool late = tick - inputs.Tick >= MaxPolls && !m_inputs.empty();
        for (size_t i = 0; i < players.size(); ++i) {
            inputs.Players.push_back(late ? Repeated(m_inputs.back().Players[i]) : m_poll(inputs.Tick, players[i]));
            const PlayerTickInput& input = inputs.Players.back();
            if (!input.Data.empty())
                m_unsettled.push_back(
                    {inputs.Tick, players[i], input.Data, HasFlag(input.Flags, TickInputFlags::Command)});
        }
        inputs.Decode(m_commands);
        m_polled = inputs.Tick;
        m_inputs.push_back(std::move(inputs));
        if (m_inputs.size() > MaxTicksAhead) m_inputs.pop_front();
    }
}

const TickInputs* LocalInputs::At(int tick) const {
    if (m_inputs.empty() || tick < m_inputs.front().Tick || tick > m_inputs.back().Tick) return nullptr;
    return &m_inputs[size_t(tick - m_inputs.front().Tick)];
}

void LocalInputs::Write(InputMessage& message, int newest, const std::vector<PlayerSlot>& players) const {
    message.First = std::max(newest, m_sentReliably) + 1;
    if (!m_inputs.empty()) message.First = std::max(message.First, m_inputs.front().Tick);
    for (size_t i = 0; i < players.size(); ++i) {
        message.Players.push_back({uint8_t(players[i].Index()), {}});
        for (int tick = message.First; const TickInputs* inputs = At(tick); ++tick)
            message.Players[i].Ticks.push_back(inputs->Players[i]);
    }
}

void LocalInputs::Settle(const TickInputs& verified) {
    while (!m_inputs.empty() && m_inputs.front().Tick <= verified.Tick) m_inputs.pop_front();
    for (; !m_unsettled.empty() && m_unsettled.front().Tick <= verified.Tick; m_unsettled.pop_front()) {
        Unsettled& each = m_unsettled.front();
        if (each.Tick == verified.Tick && verified.Players[size_t(each.Player.Index())].Data.empty())
            m_giveBack(each.Player, std::move(each.Data), each.Command);
    }
}

void LocalInputs::Restart(int tick) {
    m_inputs.clear();
    m_polled = tick;
}

void LocalInputs::Forget() {
    m_inputs.clear();
    m_unsettled.clear();
}

} // namespace lockstep
