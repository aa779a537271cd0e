#pragma once
#include <deque>
#include <functional>

#include "lockstep/session/protocol.h"
#include "lockstep/session/session.h"

// What the players at this peer do, from the poll until it comes back confirmed. Each tick is polled once, in order; it
// goes out with every message until the relay has confirmed it.
namespace lockstep {

class LocalInputs {
  public:
    // Takes a player's input for a tick from the view and what waits to be sent.
    using PollInput = std::function<PlayerTickInput(int tick, PlayerSlot player)>;
    // Takes back data that didn't get through.
    using GiveBack = std::function<void(PlayerSlot player, std::vector<std::byte> data, bool command)>;

    LocalInputs(const CommandFactories& commands, PollInput poll, GiveBack giveBack)
        : m_commands(commands), m_poll(std::move(poll)), m_giveBack(std::move(giveBack)) {}

    // Polls the ticks up to the given one.
    void PollTo(int tick, const std::vector<PlayerSlot>& players);
    const TickInputs* At(int tick) const; // by local player; null: not polled, or forgotten
    // All that was polled after the newest confirmed tick.
    void Write(InputMessage& message, int newest, const std::vector<PlayerSlot>& players) const;
    // The last message needs no repeating, as long as its connection lasts.
    void SentReliably() { m_sentReliably = m_polled; }
    void Reconnected() { m_sentReliably = 0; }

    // A verified tick. The relay takes a player's tick whole or not at all: data that came too late go again with a
    // later one.
    void Settle(const TickInputs& verified);
    // What a prediction takes for a player's commands in a tick. Those that go again stand right behind the last
    // verified tick until they are answered, so what they have begun goes on instead of ending and beginning anew.
    using Commands = std::vector<std::shared_ptr<const CommandBase>>;
    Commands CommandsAt(int tick, int verified, PlayerSlot player, size_t place) const; // place: among those here
    bool SendsAgain(int verified) const { return verified < m_againUntil; }

    bool Restart(int tick); // polling goes on behind this tick; true: ticks that have gone out are polled anew
    void Forget();          // other players sit here now

  private:
    // Commands or join data, until the tick they were meant for comes back confirmed.
    struct Unsettled {
        int Tick;
        PlayerSlot Player;
        std::vector<std::byte> Data;
        bool Command;
    };
    void SendAgain(Unsettled& late);
    static constexpr int MaxPolls = 8; // at a time

    const CommandFactories& m_commands;
    PollInput m_poll;
    GiveBack m_giveBack;
    std::deque<TickInputs> m_inputs; // without gaps; the last is that of m_polled
    std::deque<Unsettled> m_unsettled;
    struct Again {
        PlayerSlot Player;
        Commands What;
        int Until; // that tick tells whether they got through
    };
    static constexpr int NotPolled = INT32_MAX;
    std::vector<Again> m_again; // commands that no polled tick has any more, or not yet again
    int m_againUntil = 0;       // the last tick with commands that were sent again
    int m_polled = 0;
    int m_sentReliably = 0;
};

} // namespace lockstep
