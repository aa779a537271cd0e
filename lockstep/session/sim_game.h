#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "lockstep/frame/frame.h"
#include "lockstep/session/heard_guesses.h"
#include "lockstep/session/session.h"

// One running simulation: its frames, the session that feeds them and the delivery of their events. Each tick is
// simulated once on the verified frame. The predicted frame runs ahead of it and starts again from a copy when an input
// was other than expected.
namespace lockstep {

class SimGame {
  public:
    using FrameFactory = std::function<std::unique_ptr<FrameCore>(FrameSharedContext&)>;
    // Starts the systems; a snapshot, when there is one, then takes the place of what they made.
    SimGame(std::unique_ptr<FrameSharedContext> context, FrameFactory makeFrame,
            std::span<const std::byte> snapshot = {});
    ~SimGame();
    SimGame(const SimGame&) = delete;
    SimGame& operator=(const SimGame&) = delete;

    // Readable until the next update.
    FrameCore* VerifiedFrame() const { return m_verified.get(); }
    FrameCore* PredictedFrame() const { return m_isPredicting ? m_predicted.get() : nullptr; } // null: none
    LockstepSession* Session() const { return m_session.get(); }
    FrameSharedContext& Context() const { return *m_context; }
    const std::vector<PlayerSlot>& LocalPlayers() const { return m_session->LocalPlayers(); }
    // How far it is into the next tick, 0 to 1. Online the verified frame lags behind by the way to the relay; what
    // moves evenly there is this and the tick that was polled last.
    double TickFraction() const { return m_session->TickFraction(); }
    FixedNum DeltaTime() const { return m_verified->DeltaTime(); } // seconds per tick

    // Serialized before they return, so the caller may use the command again.
    void SendCommand(CommandBase& command); // of the first local player
    void SendCommand(PlayerSlot player, CommandBase& command);
    void SendPlayerData(PlayerSlot player, std::span<const std::byte> data); // join data
    void SetPredictionArea(FixedVector3 center, FixedNum radius);

    // The runner's side.
    void SetFirstAnswer(FirstAnswer answer) { m_firstAnswer = std::move(answer); }
    void SetForesight(Foresight foresight) { m_foresight = std::move(foresight); }
    void SetSession(std::unique_ptr<LockstepSession> session) { m_session = std::move(session); }
    void Update(int64_t microseconds);
    void Stop() { m_stopped = true; } // no further tick, also from inside one

    // The online session's side.
    // Of the frame kept from that tick's checksum when it is still there, else of the verified frame.
    std::vector<std::byte> TakeSnapshot(int tick);
    // Jumps to a snapshot of one of the ticks from first to last, and returns which. Logs the first field in which this
    // peer's frame of the same tick differs. An error leaves the game as it was.
    int LoadSnapshot(std::span<const std::byte> snapshot, int first = 1, int last = MaxTick);
    // Whether the frame of each checksum tick replaces the one kept for the two above.
    void KeepChecked(bool on) { m_keepsChecked = on; }

  private:
    struct EventKey {
        int32_t Id, Hash;
        bool operator==(const EventKey&) const = default;
    };
    void SimulateVerified(const TickInputs& inputs);
    void DeliverEvents();
    bool IsDue(const SimEventBase& event); // and notes what the view hears
    void DropEvents();
    void Predict();
    bool IsNew(const SimEventBase& event); // and notes it

    // In an update, while catching up: the more the longer it lasts, or slow frames would never get there.
    static constexpr int FewTicks = 30, MostTicks = 240;

    std::unique_ptr<FrameSharedContext> m_context;
    FrameFactory m_makeFrame;
    std::unique_ptr<LockstepSession> m_session;
    std::unique_ptr<FrameCore> m_verified, m_predicted, m_checked;
    bool m_isPredicting = false;
    bool m_keepsChecked = false;
    bool m_stopped = false;
    bool m_isAnnounced = false; // the view was told of the start
    bool m_hasJumped = false;   // and must be told of a snapshot
    int m_predictedFrom = 0;    // the verified tick that the prediction was copied from
    int m_mostTicks = FewTicks;
    FirstAnswer m_firstAnswer; // none: no guess is heard but where all are
    Foresight m_foresight;     // none: the rules alone make a guess
    HeardGuesses m_guesses;
    int m_firstKeyTick = 0;
    std::deque<std::vector<EventKey>> m_keys; // delivered events of ticks not verified yet, from m_firstKeyTick on
};

} // namespace lockstep
