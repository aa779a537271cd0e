#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "lockstep/frame/frame.h"
#include "lockstep/session/predicted_events.h"
#include "lockstep/session/session.h"

// One running simulation: its frames, its session and the delivery of its events. Each tick is simulated once on the
// verified frame. The predicted frame runs ahead of it, and restarts from a copy of it after a misprediction (a
// rollback).
namespace lockstep {

class SimGame {
  public:
    using FrameFactory = std::function<std::unique_ptr<FrameCore>(FrameSharedContext&)>;
    // Starts the systems. A snapshot, if given, then replaces the state that they created.
    SimGame(std::unique_ptr<FrameSharedContext> context, FrameFactory makeFrame,
            std::span<const std::byte> snapshot = {});
    ~SimGame();
    SimGame(const SimGame&) = delete;
    SimGame& operator=(const SimGame&) = delete;

    // Frames are valid until the next update.
    FrameCore* VerifiedFrame() const { return m_verified.get(); }
    FrameCore* PredictedFrame() const { return m_isPredicting ? m_predicted.get() : nullptr; } // null: none
    LockstepSession* Session() const { return m_session.get(); }
    FrameSharedContext& Context() const { return *m_context; }
    const std::vector<PlayerSlot>& LocalPlayers() const { return m_session->LocalPlayers(); }
    // The part of the session clock's current tick that has passed, 0 to 1. Online this clock is about a round trip
    // ahead of the verified frame, so interpolation also needs the tick that was polled last.
    double TickFraction() const { return m_session->TickFraction(); }
    FixedNum DeltaTime() const { return m_verified->DeltaTime(); } // seconds per tick

    // These serialize at once, so the caller may reuse the command.
    void SendCommand(CommandBase& command); // for the first local player
    void SendCommand(PlayerSlot player, CommandBase& command);
    void SendPlayerData(PlayerSlot player, std::span<const std::byte> data); // join data
    void SetPredictionArea(FixedVector3 center, FixedNum radius);

    // Called by the runner.
    void SetFeedbackKey(FeedbackKey key) { m_feedbackKey = std::move(key); }
    void SetPredictionHook(PredictionHook hook) { m_predictionHook = std::move(hook); }
    void SetSession(std::unique_ptr<LockstepSession> session) { m_session = std::move(session); }
    void Update(int64_t microseconds);
    void Stop() { m_stopped = true; } // no further tick runs; may be called within a tick

    // Called by the online session.
    // Replaces the verified frame by a snapshot, whose tick must be from first to last, and returns its tick. An
    // exception leaves the game unchanged.
    int LoadSnapshot(std::span<const std::byte> snapshot, int first = 1, int last = MaxTick);
    // Whether to keep a copy of the verified frame at each checksum tick. When a snapshot leads to the same tick again,
    // the first field that differs is logged.
    void KeepChecksumFrames(bool on) { m_keepsChecksumFrames = on; }

  private:
    struct EventKey {
        int32_t Id, Hash;
        bool operator==(const EventKey&) const = default;
    };
    void SimulateVerified(const TickInputs& inputs);
    void LogDifference(FrameCore& right);
    void DeliverEvents();
    bool IsDue(const SimEventBase& event); // whether to deliver it now; records it as delivered
    void DropEvents();
    void Predict();
    bool IsNew(const SimEventBase& event); // not delivered yet in its tick; records it

    // Most verified ticks per update. While catching up, the limit doubles with each update up to MaxTicksPerUpdate, or
    // slow devices would never catch up.
    static constexpr int MinTicksPerUpdate = 30, MaxTicksPerUpdate = 240;

    std::unique_ptr<FrameSharedContext> m_context;
    FrameFactory m_makeFrame;
    std::unique_ptr<LockstepSession> m_session;
    std::unique_ptr<FrameCore> m_verified, m_predicted, m_checksumFrame;
    bool m_isPredicting = false;
    bool m_keepsChecksumFrames = false;
    bool m_stopped = false;
    bool m_isAnnounced = false; // GameStartCallback was delivered
    bool m_hasJumped = false;   // GameResyncCallback is due
    int m_predictedFrom = 0;    // the verified tick that the prediction was copied from
    int m_ticksPerUpdate = MinTicksPerUpdate;
    FeedbackKey m_feedbackKey;       // none: the session's settings alone decide whether predicted events are delivered
    PredictionHook m_predictionHook; // none: the systems alone make the prediction
    PredictedEvents m_predictedEvents;
    int m_firstKeyTick = 0;
    std::deque<std::vector<EventKey>> m_keys; // delivered events of unverified ticks, by tick from m_firstKeyTick on
};

} // namespace lockstep
