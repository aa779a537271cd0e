#pragma once
#include <algorithm>
#include <cstdint>
#include <deque>
#include <memory>
#include <span>
#include <vector>

#include "lockstep/frame/frame.h"

// Decides which ticks are due and with which inputs. A local session asks its own players and verifies every tick at
// once; an online one exchanges inputs with a relay (protocol.h) and lets ticks be predicted until theirs have arrived.
namespace lockstep {

class SessionCommunicator;
class SimGame;

struct SessionStatistics {
    int Ping = 0;      // ms
    int Predicted = 0; // ticks that the prediction is ahead of the last verified one
    int Rollbacks = 0; // predictions started anew because an input was wrong
};

class LockstepSession {
  public:
    LockstepSession(SimGame& game, const LockstepSessionConfig& config);
    virtual ~LockstepSession() = default;

    // Nothing advances: the runner was paused, or the state to start from hasn't come yet.
    virtual bool IsPaused() const { return Paused; }
    virtual bool HasStarted() const { return true; } // online: the server has answered
    virtual bool IsRefused() const { return false; } // and it never will
    // Ticks can't run as the clock wants: too far ahead of the last verified one, or behind and catching up.
    virtual bool IsStalling() const { return false; }
    bool IsVerified(int tick) const { return tick <= m_verified; }
    int VerifiedTick() const { return m_verified; }
    // How far the clock stands between the tick that is due and the next, 0 to 1, for views that move evenly.
    virtual double TickFraction() const { return 0; }
    virtual SessionStatistics Statistics() const { return {}; }
    const std::vector<PlayerSlot>& LocalPlayers() const { return m_localPlayers; }

    // Goes with the next tick's input of a player. Commands are encoded; join data are the game's own bytes.
    void SendData(PlayerSlot player, std::vector<std::byte> data, bool command);

    // The game's side, in this order per update.
    virtual void Advance(int64_t microseconds) = 0;  // receives, moves the clock, polls and sends inputs
    virtual const TickInputs* NextVerified() = 0;    // null: none due; valid until the next call
    virtual int PredictTo() const { return 0; }      // the tick that the predicted frame should reach; 0: none
    virtual const TickInputs& Predict(int tick) = 0; // the likely inputs of a tick after the last verified one
    // Whether a verified tick had other inputs than were predicted since this was last asked.
    virtual bool TakeMisprediction() { return false; }
    virtual void Checked(int /*tick*/, uint64_t /*checksum*/) {}

    bool Paused = false;     // set by the runner
    bool CatchingUp = false; // set by the game: more verified ticks are due than one update may take

  protected:
    // A local player's input for a tick: asks the view, then adds data that wait to be sent.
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
    std::vector<std::deque<Waiting>> m_waiting; // by player
};

std::unique_ptr<LockstepSession> CreateLocalSession(SimGame& game, const LockstepSessionConfig& config,
                                                    int localPlayers);
// Setup: bytes that must be the same for every peer, such as the game's configuration. StartTimeout in ms, 0: none.
std::unique_ptr<LockstepSession> CreateOnlineSession(SimGame& game, const LockstepSessionConfig& config,
                                                     int localPlayers, std::vector<std::byte> setup, int startTimeout,
                                                     std::unique_ptr<SessionCommunicator> communicator);

} // namespace lockstep
