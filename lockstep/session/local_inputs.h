#pragma once
#include <deque>
#include <functional>

#include "lockstep/session/protocol.h"
#include "lockstep/session/session.h"

// The inputs of the local players, from polling until the relay has confirmed their tick. Each tick is polled once, in
// order, and sent with every message until it is confirmed.
namespace lockstep {

class LocalInputs {
  public:
    // Polls a player's input for a tick from the view, and adds commands and join data that are queued.
    using PollInput = std::function<PlayerTickInput(int tick, PlayerSlot player)>;
    // Queues data for retransmission that didn't reach the relay in time.
    using OnRetransmit = std::function<void(PlayerSlot player, std::vector<std::byte> data, bool command)>;

    LocalInputs(const CommandFactories& commands, PollInput poll, OnRetransmit onRetransmit)
        : m_commands(commands), m_poll(std::move(poll)), m_onRetransmit(std::move(onRetransmit)) {}

    // Polls the ticks up to the given one.
    void PollTo(int tick, const std::vector<PlayerSlot>& players);
    const TickInputs* At(int tick) const; // inputs by local player; null: not polled, or confirmed
    // Adds all inputs that were polled after the newest confirmed tick.
    void Write(InputMessage& message, int newest, const std::vector<PlayerSlot>& players) const;
    // The last message was sent reliably: its inputs needn't be repeated on the same connection.
    void OnSentReliably() { m_sentReliably = m_polled; }
    void OnReconnected() { m_sentReliably = 0; }

    // Data that are missing in the verified tick arrived too late: they are retransmitted with a later tick. The relay
    // takes a player's data of a tick whole or not at all.
    void OnVerified(const TickInputs& verified);
    // The commands of a player that a prediction applies in a tick; place: index among the local players. Retransmitted
    // commands are predicted in the first tick after the verified one until they are confirmed, so that what they
    // started continues instead of ending and starting again.
    using Commands = std::vector<std::shared_ptr<const CommandBase>>;
    Commands CommandsAt(int tick, int verified, PlayerSlot player, size_t place) const;
    bool IsRetransmitting(int verified) const { return verified < m_retransmittedUntil; }

    bool Restart(int tick); // continues polling after this tick; true: ticks that were already sent are polled again
    void Clear();           // call when the peer gets other slots

  private:
    // Commands or join data that were sent and whose tick isn't confirmed yet.
    struct Unconfirmed {
        int Tick;
        PlayerSlot Player;
        std::vector<std::byte> Data;
        bool Command;
    };
    void Retransmit(Unconfirmed& late);
    static constexpr int MaxPolls = 8; // ticks polled in one update

    const CommandFactories& m_commands;
    PollInput m_poll;
    OnRetransmit m_onRetransmit;
    std::deque<TickInputs> m_inputs; // one for each tick up to m_polled
    std::deque<Unconfirmed> m_unconfirmed;
    struct Retransmitted {
        PlayerSlot Player;
        Commands What;
        int Until; // the tick in which they were sent
    };
    static constexpr int NotPolled = INT32_MAX; // queued, but not sent yet
    // Commands that predictions need although m_inputs lacks them: sent before a Restart, or to be retransmitted.
    std::vector<Retransmitted> m_retransmitted;
    int m_retransmittedUntil = 0; // the last tick with retransmitted commands
    int m_polled = 0;
    int m_sentReliably = 0;
};

} // namespace lockstep
