#pragma once
#include <algorithm>
#include <cstdint>
#include <deque>
#include <memory>
#include <span>
#include <vector>

#include "lockstep/frame/frame.h"

// Decides which ticks are due and with which inputs. A local session polls its own players and verifies every tick at
// once. An online one exchanges inputs with a relay (protocol.h), and its ticks are predicted until the confirmed
// inputs arrive.
namespace lockstep {

class SessionCommunicator;
class SimGame;

struct SessionStatistics {
    int Ping = 0;      // ms
    int Predicted = 0; // ticks by which the prediction is ahead of the last verified one
    int Rollbacks = 0; // predictions restarted because of a mispredicted input
};

class LockstepSession {
  public:
    LockstepSession(SimGame& game, const LockstepSessionConfig& config);
    virtual ~LockstepSession() = default;

    // Nothing advances: the runner is paused, or the session waits for the relay or a snapshot.
    virtual bool IsPaused() const { return Paused; }
    virtual bool HasStarted() const { return true; } // online: the relay has answered
    virtual bool IsRefused() const { return false; } // the relay refused this peer, or didn't answer in time
    // Ticks don't run at the clock's pace: the session is paused, catching up, or too far ahead of the relay.
    virtual bool IsStalling() const { return false; }
    bool IsVerified(int tick) const { return tick <= m_verified; }
    int VerifiedTick() const { return m_verified; }
    // The part of the current tick that has passed, 0 to 1, for interpolation in the view.
    virtual double TickFraction() const { return 0; }
    virtual SessionStatistics Statistics() const { return {}; }
    const std::vector<PlayerSlot>& LocalPlayers() const { return m_localPlayers; }

    // Queues data for a player's next tick input: encoded commands, or join data in the game's own format.
    void SendData(PlayerSlot player, std::vector<std::byte> data, bool command);

    // Called by SimGame in each update, in this order.
    virtual void Advance(int64_t microseconds) = 0;  // receives, moves the clock, polls and sends inputs
    virtual const TickInputs* NextVerified() = 0;    // null: none is due; valid until the next call
    virtual int PredictTo() const { return 0; }      // the tick up to which to predict; 0: no prediction
    virtual const TickInputs& Predict(int tick) = 0; // predicted inputs of a tick after the last verified one
    // Whether a misprediction was found since the last call: a verified tick had other inputs than predicted.
    virtual bool TakeMisprediction() { return false; }
    virtual void OnChecksum(int /*tick*/, uint64_t /*checksum*/) {} // of a verified frame

    bool Paused = false;     // set by the runner
    bool CatchingUp = false; // set by the game: more verified ticks are due than one update may take

  protected:
    // Polls a local player's input for a tick from the view, and adds queued data.
    PlayerTickInput Poll(int tick, PlayerSlot player, bool takesWaiting = true);
    virtual bool TakesDataOf(PlayerSlot player) const;
    struct Waiting {
        std::vector<std::byte> Data;
        bool Command;
    };
    std::deque<Waiting>& WaitingOf(PlayerSlot player) { return m_waiting[size_t(player.Index())]; }
    void TakeWaiting(PlayerSlot player, PlayerTickInput& input);

    SimGame& m_game;
    LockstepSessionConfig m_config;
    int64_t m_tickMicroseconds;
    int m_verified; // the last tick handed out as verified
    std::vector<PlayerSlot> m_localPlayers;

  private:
    std::vector<std::deque<Waiting>> m_waiting; // data queued to be sent, by player
};

std::unique_ptr<LockstepSession> CreateLocalSession(SimGame& game, const LockstepSessionConfig& config,
                                                    int localPlayers);
// setup: must be the same for every peer, such as the game's configuration. startTimeout: ms, 0: none.
std::unique_ptr<LockstepSession> CreateOnlineSession(SimGame& game, const LockstepSessionConfig& config,
                                                     int localPlayers, std::vector<std::byte> setup, int startTimeout,
                                                     std::unique_ptr<SessionCommunicator> communicator);

} // namespace lockstep
