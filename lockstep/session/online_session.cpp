#include <algorithm>
#include <utility>

#include "lockstep/frame/sim_log.h"
#include "lockstep/session/local_inputs.h"
#include "lockstep/session/network.h"
#include "lockstep/session/session_clock.h"
#include "lockstep/session/sim_game.h"

// The peer's half of the session protocol (protocol.h).
namespace lockstep {
namespace {

class OnlineSession final : public LockstepSession {
  public:
    OnlineSession(SimGame& game, const LockstepSessionConfig& config, int localPlayers, std::vector<std::byte> setup,
                  int startTimeout, std::unique_ptr<SessionCommunicator> communicator)
        : LockstepSession(game, config),
          m_communicator(std::move(communicator)),
          m_players(localPlayers),
          m_timeout(int64_t(startTimeout) * 1000),
          m_clock(config),
          m_inputs(
              game.Context().Commands(),
              // Of several ticks in one update, only the last is sure to arrive in time: queued data go with it.
              [this](int tick, PlayerSlot player) { return Poll(tick, player, tick == PollsTo()); },
              [this](PlayerSlot player, std::vector<std::byte> data, bool command) {
                  WaitingOf(player).push_back({std::move(data), command});
              }),
          m_received(ReceiveWindow),
          m_predictions(size_t(config.RollbackWindow) + 1),
          m_contiguous(m_verified),
          m_newest(m_verified) {
        m_setup = {uint8_t(config.PlayerCount), uint8_t(config.UpdateRate), uint16_t(config.ChecksumInterval),
                   std::move(setup)};
        m_current.Players.resize(size_t(config.PlayerCount));
        m_game.KeepChecksumFrames(true);
        m_communicator->AddEventListener(
            [this](uint8_t code, std::span<const std::byte> message) { Receive(code, message); });
    }
    ~OnlineSession() override {
        m_communicator->RemoveEventListener();
        m_communicator->OnDestroy();
    }

    bool IsPaused() const override { return Paused || m_state != State::Playing; }
    bool HasStarted() const override { return m_state == State::Playing || m_state == State::AwaitsSnapshot; }
    bool IsRefused() const override { return m_state == State::Refused; }
    bool IsStalling() const override { return IsPaused() || CatchingUp || m_clock.IsHeld(); }
    double TickFraction() const override { return m_clock.TickFraction(); }
    SessionStatistics Statistics() const override {
        const int silence =
            int(m_sinceReceived / 1000); // a lost connection keeps its last round trip, so the silence counts
        return {silence < 500 ? m_communicator->RoundTripTime() : silence, std::max(PredictTo() - m_verified, 0),
                m_rollbacks};
    }

    void Advance(int64_t microseconds) override {
        m_communicator->Service();
        Connect(microseconds);
        if (!HasStarted()) return;
        m_clock.Steer(std::exchange(m_lead, TicksMessage::NoLead), m_verified);
        int head = m_clock.Head();
        m_clock.Advance(microseconds, m_newest);
        if (m_state == State::Playing) m_inputs.PollTo(PollsTo(), m_localPlayers);
        // Also while the clock is held: a relay without messages stops its clock, and the session would never continue.
        m_sinceSent += microseconds;
        if (m_clock.Head() != head || m_sinceSent >= MaxSendInterval) SendInputs();
    }

    const TickInputs* NextVerified() override {
        int tick = m_verified + 1;
        TickInputs& next = m_received[size_t(tick) % ReceiveWindow];
        if (next.Tick != tick) return nullptr;
        m_verified = tick;
        std::swap(m_current, next);
        next.Tick = 0;
        m_current.Decode(m_game.Context().Commands());
        const TickInputs& predicted = m_predictions[size_t(tick) % m_predictions.size()];
        if (predicted.Tick == tick && predicted.Players != m_current.Players) m_isMispredicted = true;
        m_inputs.OnVerified(m_current);
        // Commands are sent again: the prediction applies them in another tick now.
        if (m_inputs.IsRetransmitting(tick)) m_isMispredicted = true;
        return &m_current;
    }

    int PredictTo() const override {
        if (m_state != State::Playing || CatchingUp) return 0;
        return std::min(m_clock.Head(), m_verified + m_config.RollbackWindow);
    }

    // Local players have the inputs that were polled for the tick; all others are predicted to repeat their last one.
    const TickInputs& Predict(int tick) override {
        ASSERT(tick > m_verified && tick <= m_verified + m_config.RollbackWindow, "a tick that can't be predicted");
        TickInputs& inputs = m_predictions[size_t(tick) % m_predictions.size()];
        inputs.Tick = tick;
        inputs.Players.resize(m_current.Players.size());
        inputs.Commands.assign(m_current.Players.size(), {});
        for (size_t i = 0; i < inputs.Players.size(); ++i) inputs.Players[i] = Repeated(m_current.Players[i]);
        const TickInputs* own = m_inputs.At(tick);
        for (size_t i = 0; i < m_localPlayers.size(); ++i) {
            size_t slot = size_t(m_localPlayers[i].Index());
            inputs.Commands[slot] = m_inputs.CommandsAt(tick, m_verified, m_localPlayers[i], i);
            if (!own) continue;
            inputs.Players[slot] = own->Players[i];
            AppendActor(inputs.Players[slot], m_actor);
        }
        return inputs;
    }

    bool TakeMisprediction() override {
        m_rollbacks += m_isMispredicted;
        return std::exchange(m_isMispredicted, false);
    }

    void OnChecksum(int tick, uint64_t checksum) override { Send(ChecksumMessage{tick, checksum}, true); }

  private:
    enum class State { Connecting, AwaitsSnapshot, Playing, Refused };

    template <class M>
    void Send(M message, bool reliable) {
        std::vector<std::byte> bytes = EncodeMessage(message);
        m_communicator->RaiseEvent(uint8_t(M::Code), bytes, reliable || bytes.size() > MaxDatagram, {});
    }

    int PollsTo() const { return m_clock.Head() + m_config.InputDelay; }

    void Connect(int64_t microseconds) {
        bool connected = m_communicator->IsConnected();
        const auto counted = std::min<int64_t>(microseconds, 100'000); // after a hitch, answers may be waiting unread
        m_unanswered += counted;
        m_sinceReceived += counted;
        // Without an answer, the peer joins again: a new relay may have taken over before the loss of the old
        // connection is detected.
        if (connected && (!m_wasConnected || m_unanswered >= 2'000'000) && m_state != State::Refused) Join();
        m_wasConnected = connected;
        if (m_state != State::Connecting || m_timeout == 0) return;
        m_waited += microseconds;
        if (m_waited < m_timeout) return;
        SimLog::Error("The session did not start: no answer from the server");
        m_state = State::Refused;
    }

    void Join() {
        m_unanswered = 0;
        Send(JoinMessage{SessionProtocolVersion, uint8_t(m_players), m_epoch, m_contiguous, m_setup}, true);
    }

    void SendInputs() {
        m_sinceSent = 0;
        InputMessage message{m_epoch, m_contiguous, std::max(m_newestReceived, m_contiguous), 1, {}};
        m_inputs.Write(message, m_newest, m_localPlayers);
        std::vector<std::byte> bytes = EncodeMessage(message);
        bool reliable = bytes.size() > MaxDatagram;
        m_communicator->RaiseEvent(uint8_t(InputMessage::Code), bytes, reliable, {});
        if (reliable) m_inputs.OnSentReliably();
    }

    // Invalid messages are logged and dropped; no exception reaches the game's update.
    void Receive(uint8_t code, std::span<const std::byte> message) {
        m_unanswered = m_sinceReceived = 0;
        m_clock.SetRoundTrip(m_communicator->RoundTripTime());
        try {
            switch (SessionMessage(code)) {
            case SessionMessage::Start:
                return OnStart(DecodeMessage<StartMessage>(message));
            case SessionMessage::Ticks:
                return OnTicks(DecodeMessage<TicksMessage>(message));
            case SessionMessage::Snapshot:
                return OnSnapshot(DecodeMessage<SnapshotMessage>(message));
            case SessionMessage::Mismatch:
                return OnMismatch(DecodeMessage<MismatchMessage>(message));
            case SessionMessage::Refused:
                return OnRefused(DecodeMessage<RefusedMessage>(message));
            default:
                SimLog::Warn("A session message of unknown kind {0} is dropped", int(code));
            }
        } catch (const std::exception& error) {
            SimLog::Warn("A session message of kind {0} is dropped: {1}", int(code), error.what());
        }
    }

    void OnStart(const StartMessage& message) {
        if (m_state == State::Refused) return;
        std::vector<PlayerSlot> slots;
        for (uint8_t slot : message.Slots) {
            if (slot >= m_config.PlayerCount) throw common::DataError("a slot that the session doesn't have");
            slots.push_back(PlayerSlot(slot));
        }
        if (slots != m_localPlayers) m_inputs.Clear();
        m_localPlayers = std::move(slots);
        m_actor = message.Actor;
        m_newest = std::max(m_newest, message.Tick);
        if (m_clock.SyncTo(message.Tick) && m_inputs.Restart(m_clock.Head()) && !message.Snapshot) ++m_epoch;
        m_inputs.OnReconnected();
        m_state = message.Snapshot ? State::AwaitsSnapshot : State::Playing;
    }

    void OnTicks(TicksMessage message) {
        if (!HasStarted()) return;
        if (!message.Ticks.empty() && message.Ticks[0].size() != size_t(m_config.PlayerCount))
            throw common::DataError("inputs for another number of players");
        if (message.Newest > m_newest + int(ReceiveWindow))
            throw common::DataError("ticks too far ahead of the newest one known");
        m_newest = std::max(m_newest, message.Newest);
        m_newestReceived = std::max(m_newestReceived, message.First + int(message.Ticks.size()) - 1);
        if (message.Lead != TicksMessage::NoLead) m_lead = message.Lead;
        for (size_t i = 0; i < message.Ticks.size(); ++i) {
            int tick = message.First + int(i);
            if (tick <= m_verified || tick > m_verified + int(ReceiveWindow)) continue;
            TickInputs& slot = m_received[size_t(tick) % ReceiveWindow];
            if (slot.Tick == tick) continue;
            slot.Tick = tick;
            slot.Players = std::move(message.Ticks[i]);
        }
        CountReceived();
        // The snapshot came before the answer to a repeated join.
        if (m_state == State::AwaitsSnapshot && m_contiguous > m_verified) m_state = State::Playing;
    }

    void CountReceived() {
        while (m_received[size_t(m_contiguous + 1) % ReceiveWindow].Tick == m_contiguous + 1) ++m_contiguous;
    }

    void OnSnapshot(const SnapshotMessage& piece) {
        if (piece.Offset == 0) m_snapshot.clear();
        if (size_t(piece.Offset) != m_snapshot.size()) return; // the rest of one that began before a reconnection
        m_snapshot.insert(m_snapshot.end(), piece.Data.begin(), piece.Data.end());
        if (m_snapshot.size() < size_t(piece.Total)) return;
        m_game.KeepChecksumFrames(true);
        try {
            // The snapshot may be newer than the ticks received so far, but not by more than MaxTicksAhead. An old one
            // is fine, as the ticks after it follow.
            m_verified = m_contiguous = m_game.LoadSnapshot(m_snapshot, 1, m_newest + MaxTicksAhead);
        } catch (const std::exception& error) {
            SimLog::Warn("A snapshot can't be loaded: {0}", error.what());
            return Join(); // requests another snapshot
        }
        ++m_epoch;
        CountReceived();
        m_isMispredicted = false;
        m_newest = std::max(m_newest, m_verified);
        m_state = State::Playing;
    }

    // This peer has desynced.
    void OnMismatch(const MismatchMessage& message) {
        SimLog::Error("The checksum of tick {0} is wrong; a snapshot follows", message.Tick);
        m_game.KeepChecksumFrames(false); // keeps the frame of that tick, to log the difference to the right one
    }

    void OnRefused(const RefusedMessage& message) {
        static constexpr const char* Reasons[] = {"", "another protocol version", "the session was set up differently",
                                                  "no place is free", "this peer is ahead of the relay"};
        SimLog::Error("The session refused this peer: {0}", Reasons[int(message.Reason)]);
        m_state = State::Refused;
    }

    static constexpr size_t ReceiveWindow = 1024; // ticks
    // Microseconds between two input messages, even while the clock is held.
    static constexpr int64_t MaxSendInterval = 200'000;

    std::unique_ptr<SessionCommunicator> m_communicator;
    SessionSetup m_setup;
    int m_players;
    State m_state = State::Connecting;
    bool m_wasConnected = false;
    int m_lead = TicksMessage::NoLead; // the newest one only: after a hitch, many messages report the same delay
    int64_t m_timeout, m_waited = 0;   // microseconds, for the relay's first answer
    int64_t m_unanswered = 0;          // microseconds since a message from the relay or the last join
    int64_t m_sinceReceived = 0;       // microseconds since a message from the relay
    int64_t m_sinceSent = 0;           // microseconds since inputs were sent
    int32_t m_actor = 0;

    SessionClock m_clock;
    LocalInputs m_inputs;
    std::vector<std::byte> m_snapshot; // the pieces received so far
    uint8_t m_epoch = 0;               // rises with each snapshot loaded and each jump back of the clock

    std::vector<TickInputs> m_received;    // ring buffer of confirmed ticks that aren't simulated yet
    std::vector<TickInputs> m_predictions; // ring buffer of predicted inputs
    TickInputs m_current;                  // of the last verified tick
    int m_contiguous;                      // all confirmed ticks up to here were received
    int m_newest;                          // newest tick that the relay is known to have confirmed
    int m_newestReceived = 0;
    bool m_isMispredicted = false;
    int m_rollbacks = 0;
};

} // namespace

std::unique_ptr<LockstepSession> CreateOnlineSession(SimGame& game, const LockstepSessionConfig& config,
                                                     int localPlayers, std::vector<std::byte> setup, int startTimeout,
                                                     std::unique_ptr<SessionCommunicator> communicator) {
    return std::make_unique<OnlineSession>(game, config, localPlayers, std::move(setup), startTimeout,
                                           std::move(communicator));
}

} // namespace lockstep
