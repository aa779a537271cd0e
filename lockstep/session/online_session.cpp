#include <utility>

#include "common/log.h"
#include "lockstep/session/network.h"
#include "lockstep/session/protocol.h"
#include "lockstep/session/session.h"
#include "lockstep/session/sim_game.h"

// The peer's half of the protocol.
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
          m_received(ReceiveWindow),
          m_predictions(size_t(config.RollbackWindow) + 1),
          m_contiguous(m_verified),
          m_newest(m_verified) {
        m_setup = {uint8_t(config.PlayerCount), uint8_t(config.UpdateRate), uint16_t(config.ChecksumInterval),
                   std::move(setup)};
        m_current.Players.resize(size_t(config.PlayerCount));
        m_game.KeepChecked(true);
        m_communicator->AddEventListener(
            [this](uint8_t code, std::span<const std::byte> message) { Receive(code, message); });
    }
    ~OnlineSession() override {
        m_communicator->RemoveEventListener();
        m_communicator->OnDestroy();
    }

    bool IsPaused() const override { return Paused || m_state != State::Playing; }
    bool HasStarted() const override { return m_state == State::Playing || m_state == State::AwaitsSnapshot; }
    bool IsStalling() const override { return IsPaused() || CatchingUp || m_isHeld; }
    double TickFraction() const override {
        return m_isHeld ? 1 : double(m_clock) / double(m_tickMicroseconds); // held, the clock stands at the end
    }
    SessionStatistics Statistics() const override {
        return {m_communicator->RoundTripTime(), std::max(PredictTo() - m_verified, 0), m_rollbacks};
    }

    void Advance(int64_t microseconds) override {
        m_communicator->Service();
        Connect(microseconds);
        if (!HasStarted()) return;
        int head = m_head;
        MoveClock(microseconds);
        if (m_state == State::Playing) PollInputs();
        // Held, too: a relay that hears from nobody stops its clock, and then nobody would ever speak again.
        m_unheard += microseconds;
        if (m_head != head || m_unheard >= 200'000) SendInputs();
        SendSnapshots();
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
        Settle(tick);
        return &m_current;
    }

    int PredictTo() const override {
        if (m_state != State::Playing || CatchingUp) return 0;
        return std::min(m_head, m_verified + m_config.RollbackWindow);
    }

    const TickInputs& Predict(int tick) override {
        TickInputs& inputs = m_predictions[size_t(tick) % m_predictions.size()];
        inputs.Tick = tick;
        inputs.Players.resize(m_current.Players.size());
        inputs.Commands.assign(m_current.Players.size(), {});
        for (size_t i = 0; i < inputs.Players.size(); ++i) inputs.Players[i] = Repeated(m_current.Players[i]);
        const TickInputs* sent = SentAt(tick);
        for (size_t i = 0; sent && i < m_localPlayers.size(); ++i) {
            size_t slot = size_t(m_localPlayers[i].Index());
            inputs.Players[slot] = sent->Players[i];
            AppendActor(inputs.Players[slot], m_actor);
            inputs.Commands[slot] = sent->Commands[i];
        }
        return inputs;
    }

    bool TakeMisprediction() override {
        m_rollbacks += m_isMispredicted;
        return std::exchange(m_isMispredicted, false);
    }

    void Checked(int tick, uint64_t checksum) override { Send(ChecksumMessage{tick, checksum}, true); }

  private:
    enum class State { Connecting, AwaitsSnapshot, Playing, Refused };
    // Commands or join data on their way, until the tick they were meant for comes back confirmed.
    struct Unsettled {
        int Tick;
        PlayerSlot Player;
        Waiting Sent;
    };
    struct Transfer {
        uint32_t Id;
        std::vector<std::byte> Data;
        size_t Offset = 0;
    };

    template <class M>
    void Send(M message, bool reliable) {
        std::vector<std::byte> bytes = EncodeMessage(message);
        m_communicator->RaiseEvent(uint8_t(M::Code), bytes, reliable || bytes.size() > MaxDatagram, {});
    }

    void Connect(int64_t microseconds) {
        bool connected = m_communicator->IsConnected();
        if (connected && !m_wasConnected && m_state != State::Refused) Join();
        m_wasConnected = connected;
        if (m_state != State::Connecting || m_timeout == 0) return;
        m_waited += microseconds;
        if (m_waited < m_timeout) return;
        common::SimLog::Error("The session did not start: no answer from the server");
        m_state = State::Refused;
    }

    void Join() { Send(JoinMessage{SessionProtocolVersion, uint8_t(m_players), m_epoch, m_contiguous, m_setup}, true); }

    void MoveClock(int64_t microseconds) {
        // Corrections are spread, so that the prediction neither jumps nor stands.
        int64_t correction = std::clamp(m_correction, -microseconds / 8, microseconds / 8);
        m_correction -= correction;
        m_clock += microseconds + correction;
        m_head += int(std::min<int64_t>(m_clock / m_tickMicroseconds, 1 << 20));
        m_clock %= m_tickMicroseconds;
        int limit = m_newest + std::max(m_config.RollbackWindow, m_config.UpdateRate);
        m_isHeld = m_head > limit;
        m_head = std::min(m_head, limit);
        if (m_head + m_config.InputDelay <= m_newest) m_head = HeadFor(m_newest);
    }

    // Where to stand when the relay is known to be at a tick: the news took half a round trip, the inputs will take the
    // rest.
    int HeadFor(int relayTick) const {
        int way = m_communicator->RoundTripTime() * 1000 / int(m_tickMicroseconds);
        return relayTick + std::max(way + 1 + TargetLead - m_config.InputDelay, 0);
    }

    // Keeps this peer's inputs just early enough at the relay. Lead: by how many ticks the last ones were.
    void Steer(int lead) {
        if (lead == TicksMessage::NoLead) return;
        if (m_leadsToSkip > 0) { // sent before the last correction could show
            --m_leadsToSkip;
            return;
        }
        m_leastLead = std::min(m_leastLead, lead);
        if (++m_leadSamples < m_config.UpdateRate && lead >= 0) return;
        int error = TargetLead - m_leastLead;
        m_leastLead = INT32_MAX;
        m_leadSamples = 0;
        if (error == 0 || error == -1) return;
        int wait = m_communicator->RoundTripTime() * 1000 / int(m_tickMicroseconds) + 2;
        if (std::abs(error) > MaxSmoothTicks) {
            m_head = std::max(m_head + error, m_verified);
            m_correction = 0;
        } else {
            m_correction = error * m_tickMicroseconds;
            wait += std::abs(error) * 8;
        }
        m_leadsToSkip = wait;
    }

    void PollInputs() {
        int last = m_head + m_config.InputDelay;
        if (last - m_polled > MaxTicksAhead / 2) {
            m_sent.clear();
            m_polled = last - 1;
        }
        while (m_polled < last) {
            TickInputs inputs; // by local player
            inputs.Tick = ++m_polled;
            // After a hitch the time of the oldest ticks has gone by: nobody is asked for them.
            bool late = last - m_polled >= MaxPolls && !m_sent.empty();
            for (size_t i = 0; i < m_localPlayers.size(); ++i) {
                inputs.Players.push_back(late ? Repeated(m_sent.back().Players[i]) : Poll(m_polled, m_localPlayers[i]));
                const PlayerTickInput& input = inputs.Players.back();
                if (!input.Data.empty())
                    m_unsettled.push_back(
                        {m_polled, m_localPlayers[i], {input.Data, HasFlag(input.Flags, TickInputFlags::Command)}});
            }
            inputs.Decode(m_game.Context().Commands());
            m_sent.push_back(std::move(inputs));
            if (m_sent.size() > MaxTicksAhead) m_sent.pop_front();
        }
    }

    const TickInputs* SentAt(int tick) const {
        if (m_sent.empty() || tick < m_sent.front().Tick || tick > m_sent.back().Tick) return nullptr;
        return &m_sent[size_t(tick - m_sent.front().Tick)];
    }

    void SendInputs() {
        m_unheard = 0;
        InputMessage message{m_epoch, m_contiguous, std::max(m_newestReceived, m_contiguous), 1, {}};
        int first = std::max(m_newest, m_sentReliably) + 1; // what is confirmed needs no input any more
        if (!m_sent.empty()) first = std::max(first, m_sent.front().Tick);
        message.First = first;
        for (size_t i = 0; i < m_localPlayers.size(); ++i) {
            message.Players.push_back({uint8_t(m_localPlayers[i].Index()), {}});
            for (int tick = first; const TickInputs* sent = SentAt(tick); ++tick)
                message.Players[i].Ticks.push_back(sent->Players[i]);
        }
        std::vector<std::byte> bytes = EncodeMessage(message);
        bool reliable = bytes.size() > MaxDatagram;
        m_communicator->RaiseEvent(uint8_t(InputMessage::Code), bytes, reliable, {});
        if (reliable && !m_sent.empty()) m_sentReliably = m_sent.back().Tick;
    }

    // The relay takes a player's tick whole or not at all. Data that came too late go again with a later tick.
    void Settle(int tick) {
        while (!m_sent.empty() && m_sent.front().Tick <= tick) m_sent.pop_front();
        for (; !m_unsettled.empty() && m_unsettled.front().Tick <= tick; m_unsettled.pop_front()) {
            Unsettled& each = m_unsettled.front();
            if (each.Tick == tick && m_current.Players[size_t(each.Player.Index())].Data.empty())
                WaitingOf(each.Player).push_back(std::move(each.Sent));
        }
    }

    void SendSnapshots() {
        if (m_transfers.empty()) return;
        Transfer& transfer = m_transfers.front();
        for (int i = 0; i < PiecesPerUpdate && transfer.Offset < transfer.Data.size(); ++i) {
            size_t size = std::min(SnapshotPiece, transfer.Data.size() - transfer.Offset);
            auto from = transfer.Data.begin() + ptrdiff_t(transfer.Offset);
            Send(SnapshotMessage{transfer.Id,
                                 int32_t(transfer.Data.size()),
                                 int32_t(transfer.Offset),
                                 {from, from + ptrdiff_t(size)}},
                 true);
            transfer.Offset += size;
        }
        if (transfer.Offset == transfer.Data.size()) m_transfers.pop_front();
    }

    void Receive(uint8_t code, std::span<const std::byte> message) {
        try {
            switch (SessionMessage(code)) {
            case SessionMessage::Start:
                return OnStart(DecodeMessage<StartMessage>(message));
            case SessionMessage::Ticks:
                return OnTicks(DecodeMessage<TicksMessage>(message));
            case SessionMessage::Snapshot:
                return OnSnapshot(DecodeMessage<SnapshotMessage>(message));
            case SessionMessage::Wanted:
                return OnWanted(DecodeMessage<WantedMessage>(message));
            case SessionMessage::Mismatch:
                return OnMismatch(DecodeMessage<MismatchMessage>(message));
            case SessionMessage::Refused:
                return OnRefused(DecodeMessage<RefusedMessage>(message));
            default:
                common::SimLog::Warn("A session message of unknown kind {0} is dropped", int(code));
            }
        } catch (const common::DataError& error) {
            common::SimLog::Warn("A session message of kind {0} is dropped: {1}", int(code), error.what());
        }
    }

    void OnStart(const StartMessage& message) {
        if (m_state == State::Refused) return;
        std::vector<PlayerSlot> slots;
        for (uint8_t slot : message.Slots) {
            if (slot >= m_config.PlayerCount) throw common::DataError("a slot that the session doesn't have");
            slots.push_back(PlayerSlot(slot));
        }
        if (slots != m_localPlayers) m_sent.clear(), m_unsettled.clear();
        m_localPlayers = std::move(slots);
        m_actor = message.Actor;
        m_newest = std::max(m_newest, message.Tick);
        int head = HeadFor(message.Tick);
        if (m_state == State::Connecting || std::abs(head - m_head) > MaxSmoothTicks) {
            m_head = m_polled = head;
            m_sent.clear(); // it has no gaps
        }
        m_state = message.Snapshot ? State::AwaitsSnapshot : State::Playing;
    }

    void OnTicks(TicksMessage message) {
        if (!HasStarted()) return;
        if (!message.Ticks.empty() && message.Ticks[0].size() != size_t(m_config.PlayerCount))
            throw common::DataError("inputs of another session");
        m_newest = std::max(m_newest, message.Newest);
        m_newestReceived = std::max(m_newestReceived, message.First + int(message.Ticks.size()) - 1);
        Steer(message.Lead);
        for (size_t i = 0; i < message.Ticks.size(); ++i) {
            int tick = message.First + int(i);
            if (tick <= m_verified || tick > m_verified + int(ReceiveWindow)) continue;
            TickInputs& slot = m_received[size_t(tick) % ReceiveWindow];
            if (slot.Tick == tick) continue;
            slot.Tick = tick;
            slot.Players = std::move(message.Ticks[i]);
        }
        CountReceived();
        // Without another peer to ask, the relay sends all ticks instead of a snapshot.
        if (m_state == State::AwaitsSnapshot && m_contiguous > m_verified) m_state = State::Playing;
    }

    void CountReceived() {
        while (m_received[size_t(m_contiguous + 1) % ReceiveWindow].Tick == m_contiguous + 1) ++m_contiguous;
    }

    void OnSnapshot(const SnapshotMessage& message) {
        if (message.Offset == 0) {
            m_snapshotTransfer = message.Transfer;
            m_snapshot.clear();
        }
        if (message.Transfer != m_snapshotTransfer || size_t(message.Offset) != m_snapshot.size()) return;
        m_snapshot.insert(m_snapshot.end(), message.Data.begin(), message.Data.end());
        if (m_snapshot.size() < size_t(message.Total)) return;
        std::vector<std::byte> snapshot = std::exchange(m_snapshot, {});
        m_game.KeepChecked(true);
        try {
            m_verified = m_contiguous = m_game.LoadSnapshot(snapshot);
        } catch (const std::exception& error) {
            common::SimLog::Warn("A snapshot can't be taken: {0}", error.what());
            return Join(); // asks for another
        }
        ++m_epoch;
        CountReceived();
        m_isMispredicted = false;
        m_newest = std::max(m_newest, m_verified);
        m_state = State::Playing;
    }

    void OnWanted(const WantedMessage& message) {
        if (m_state != State::Playing || m_transfers.size() >= MaxTransfers)
            return Send(SnapshotMessage{message.Transfer, 0, 0, {}}, true);
        m_transfers.push_back({message.Transfer, m_game.TakeSnapshot(message.Tick)});
    }

    void OnMismatch(const MismatchMessage& message) {
        common::SimLog::Error("The checksum of tick {0} differs from the other peers'; a snapshot follows",
                              message.Tick);
        m_game.KeepChecked(false); // the frame of that tick tells what differs when theirs is here
    }

    void OnRefused(const RefusedMessage& message) {
        static constexpr const char* Reasons[] = {"", "another protocol version", "the session was set up differently",
                                                  "no place is free", "nobody can tell its state"};
        common::SimLog::Error("The session refused this peer: {0}", Reasons[int(message.Reason)]);
        m_state = State::Refused;
    }

    static constexpr size_t ReceiveWindow = 1024; // ticks
    static constexpr int TargetLead = 1;
    static constexpr int MaxSmoothTicks = 8;
    static constexpr int MaxPolls = 8;
    static constexpr int PiecesPerUpdate = 16;
    static constexpr size_t MaxTransfers = 4;

    std::unique_ptr<SessionCommunicator> m_communicator;
    SessionSetup m_setup;
    int m_players;
    State m_state = State::Connecting;
    bool m_wasConnected = false;
    int64_t m_timeout, m_waited = 0;
    int32_t m_actor = 0;
    uint8_t m_epoch = 0;

    std::vector<TickInputs> m_received;    // confirmed ticks that weren't simulated yet, by tick
    std::vector<TickInputs> m_predictions; // by tick
    TickInputs m_current;                  // of the last verified tick
    int m_contiguous;                      // all confirmed ticks up to here were received
    int m_newest;                          // the last one that the relay confirmed, as far as known
    int m_newestReceived = 0;
    bool m_isMispredicted = false;
    int m_rollbacks = 0;

    int m_head = 0;                        // the tick that the clock stands at, ahead of the relay's
    int64_t m_clock = 0, m_correction = 0; // microseconds
    bool m_isHeld = false;
    int64_t m_unheard = 0; // microseconds since inputs were sent
    int m_leastLead = INT32_MAX, m_leadSamples = 0, m_leadsToSkip = 0;

    std::deque<TickInputs> m_sent; // by local player; one per tick without gaps, until it comes back confirmed
    std::deque<Unsettled> m_unsettled;
    int m_polled = 0;
    int m_sentReliably = 0;

    std::deque<Transfer> m_transfers; // snapshots that others asked for
    std::vector<std::byte> m_snapshot;
    uint32_t m_snapshotTransfer = 0;
};

} // namespace

std::unique_ptr<LockstepSession> CreateOnlineSession(SimGame& game, const LockstepSessionConfig& config,
                                                     int localPlayers, std::vector<std::byte> setup, int startTimeout,
                                                     std::unique_ptr<SessionCommunicator> communicator) {
    return std::make_unique<OnlineSession>(game, config, localPlayers, std::move(setup), startTimeout,
                                           std::move(communicator));
}

} // namespace lockstep
