#include "lockstep/session/session.h"

#include "lockstep/frame/sim_log.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/protocol.h"
#include "lockstep/session/sim_game.h"

namespace lockstep {

LockstepSession::LockstepSession(SimGame& game, const LockstepSessionConfig& config)
    : m_game(game),
      m_config(config),
      m_tickMicroseconds(1'000'000 / config.UpdateRate),
      m_verified(game.VerifiedFrame()->Number()),
      m_waiting(size_t(config.PlayerCount)) {}

bool LockstepSession::TakesDataOf(PlayerSlot player) const {
    return std::find(m_localPlayers.begin(), m_localPlayers.end(), player) != m_localPlayers.end();
}

void LockstepSession::SendData(PlayerSlot player, std::vector<std::byte> data, bool command) {
    if (data.size() > MaxTickData) throw common::ArgumentError("more data than one tick can carry");
    if (!TakesDataOf(player))
        return SimLog::Warn("Player {0} is not a local one: its data are dropped", player.Index());
    if (!data.empty()) WaitingOf(player).push_back({std::move(data), command});
}

// Join data take a tick of their own; as many commands share one as fit.
void LockstepSession::TakeWaiting(PlayerSlot player, PlayerTickInput& input) {
    auto& waiting = WaitingOf(player);
    while (!waiting.empty()) {
        Waiting& next = waiting.front();
        if (!input.Data.empty() && (!next.Command || input.Data.size() + next.Data.size() > MaxTickData)) return;
        input.Data.insert(input.Data.end(), next.Data.begin(), next.Data.end());
        bool command = next.Command;
        waiting.pop_front();
        if (!command) return;
        input.Flags = input.Flags | TickInputFlags::Command;
    }
}

PlayerTickInput LockstepSession::Poll(int tick, PlayerSlot player, bool takesWaiting) {
    PlayerTickInput input;
    input.Flags = TickInputFlags::None;
    SimEventDispatcher::Deliver(InputPollCallback{m_game, tick, player, input});
    if (input.Input.size() > MaxTickInput) throw common::ArgumentError("an input is longer than a message can carry");
    input.Flags = TickInputFlags(uint8_t(input.Flags) & uint8_t(TickInputFlags::Repeatable));
    input.Data.clear();
    if (takesWaiting) TakeWaiting(player, input);
    return input;
}

namespace {

// All players are local, so every tick is verified as soon as it is due.
class LocalSession final : public LockstepSession {
  public:
    LocalSession(SimGame& game, const LockstepSessionConfig& config, int localPlayers) : LockstepSession(game, config) {
        for (int i = 0; i < std::min(localPlayers, config.PlayerCount); ++i) m_localPlayers.push_back(PlayerSlot(i));
    }

    void Advance(int64_t microseconds) override {
        // After a hitch, only the last few ticks are caught up with.
        m_clock = std::min(m_clock + microseconds, MaxTicksBehind * m_tickMicroseconds);
    }

    double TickFraction() const override { return std::min(double(m_clock) / double(m_tickMicroseconds), 1.0); }

    const TickInputs* NextVerified() override {
        if (m_clock < m_tickMicroseconds) return nullptr;
        m_clock -= m_tickMicroseconds;
        // Follows the frame, as a snapshot may have replaced it.
        m_inputs.Tick = m_verified = m_game.VerifiedFrame()->Number() + 1;
        m_inputs.Players.assign(size_t(m_config.PlayerCount), {});
        for (int i = 0; i < m_config.PlayerCount; ++i) {
            PlayerTickInput& input = m_inputs.Players[size_t(i)];
            if (i < int(m_localPlayers.size()))
                input = Poll(m_verified, PlayerSlot(i));
            else
                TakeWaiting(PlayerSlot(i), input); // bots have join data, too
            AppendActor(input, LocalActor);
        }
        m_inputs.Decode(m_game.Context().Commands());
        return &m_inputs;
    }

    const TickInputs& Predict(int) override { return m_inputs; }

  private:
    static constexpr int64_t MaxTicksBehind = 10;
    static constexpr int32_t LocalActor = 1;
    bool TakesDataOf(PlayerSlot player) const override {
        return uint32_t(player.Index()) < uint32_t(m_config.PlayerCount);
    }

    int64_t m_clock = 0;
    TickInputs m_inputs;
};

} // namespace

std::unique_ptr<LockstepSession> CreateLocalSession(SimGame& game, const LockstepSessionConfig& config,
                                                    int localPlayers) {
    return std::make_unique<LocalSession>(game, config, localPlayers);
}

} // namespace lockstep
