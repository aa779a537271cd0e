#include "lockstep/session/local_inputs.h"

#include <algorithm>

namespace lockstep {

void LocalInputs::PollTo(int tick, const std::vector<PlayerSlot>& players) {
    if (tick - m_polled > MaxTicksAhead / 2) Restart(tick - 1);
    while (m_polled < tick) {
        TickInputs inputs;
        inputs.Tick = m_polled + 1;
        // After a hitch, the oldest ticks repeat the last input instead of polling.
        bool late = tick - inputs.Tick >= MaxPolls && !m_inputs.empty();
        for (size_t i = 0; i < players.size(); ++i) {
            inputs.Players.push_back(late ? Repeated(m_inputs.back().Players[i]) : m_poll(inputs.Tick, players[i]));
            const PlayerTickInput& input = inputs.Players.back();
            if (!input.Data.empty())
                m_unconfirmed.push_back(
                    {inputs.Tick, players[i], input.Data, HasFlag(input.Flags, TickInputFlags::Command)});
        }
        inputs.Decode(m_commands);
        m_polled = inputs.Tick;
        // All queued commands go with the first tick that takes any.
        if (m_retransmittedUntil == NotPolled && !m_unconfirmed.empty() && m_unconfirmed.back().Tick == m_polled) {
            m_retransmittedUntil = m_polled;
            std::erase_if(m_retransmitted, [](const Retransmitted& each) { return each.Until == NotPolled; });
        }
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

void LocalInputs::OnVerified(const TickInputs& verified) {
    while (!m_inputs.empty() && m_inputs.front().Tick <= verified.Tick) m_inputs.pop_front();
    std::erase_if(m_retransmitted, [&](const Retransmitted& each) { return each.Until <= verified.Tick; });
    // Not always in order of ticks: after Restart, a tick may have been polled twice.
    for (Unconfirmed& each : m_unconfirmed) {
        if (each.Tick != verified.Tick) continue;
        const std::vector<std::byte>& arrived = verified.Players[size_t(each.Player.Index())].Data;
        // Join data come back with the actor number appended.
        if (each.Command ? arrived == each.Data : !arrived.empty()) continue;
        Retransmit(each);
    }
    std::erase_if(m_unconfirmed, [&](const Unconfirmed& each) { return each.Tick <= verified.Tick; });
}

LocalInputs::Commands LocalInputs::CommandsAt(int tick, int verified, PlayerSlot player, size_t place) const {
    Commands commands;
    if (tick <= m_retransmittedUntil && tick != verified + 1) return commands; // all are predicted in tick verified + 1
    for (const Retransmitted& each : m_retransmitted)
        if (tick == verified + 1 && each.Player == player)
            commands.insert(commands.end(), each.What.begin(), each.What.end());
    const int last = std::max(tick, m_retransmittedUntil);
    for (const TickInputs& inputs : m_inputs)
        if (inputs.Tick >= tick && inputs.Tick <= last)
            commands.insert(commands.end(), inputs.Commands[place].begin(), inputs.Commands[place].end());
    return commands;
}

// The relay may still confirm the next ticks as they were sent, so their data stay in m_unconfirmed. Later ones are
// sent again at once.
bool LocalInputs::Restart(int tick) {
    constexpr int Next = 15; // ticks
    for (Unconfirmed& each : m_unconfirmed) {
        if (each.Tick <= tick) continue;
        if (each.Tick > tick + Next)
            Retransmit(each);
        else if (each.Command)
            m_retransmitted.push_back({each.Player, m_commands.Decode(each.Data), each.Tick});
    }
    std::erase_if(m_unconfirmed, [&](const Unconfirmed& each) { return each.Tick > tick + Next; });
    const bool isBack = tick < m_polled;
    m_inputs.clear();
    m_polled = tick;
    return isBack;
}

void LocalInputs::Retransmit(Unconfirmed& late) {
    if (late.Command) {
        m_retransmitted.push_back({late.Player, m_commands.Decode(late.Data), NotPolled});
        m_retransmittedUntil = NotPolled;
    }
    m_onRetransmit(late.Player, std::move(late.Data), late.Command);
}

void LocalInputs::Clear() {
    m_inputs.clear();
    m_unconfirmed.clear();
    m_retransmitted.clear();
    m_retransmittedUntil = 0;
}

} // namespace lockstep
