#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "lockstep/frame/frame.h"
#include "lockstep/session/network.h"
#include "lockstep/session/sim_game.h"

// Starts, advances and ends sessions. The newest runner is the default one, through which the client finds the running
// game. Everything here runs on the thread that advances the session.
namespace lockstep {

class ReplayProvider;
class ResourceManagerOverride;

enum class SessionGameMode : int32_t { Multiplayer = 0, Local = 1 };
enum class SessionQuitBehaviour : int32_t { LeaveRoom = 0, None = 1 };
enum class UpdateTimeMode : int32_t { EngineTime = 0, Paused = 1 };

struct ReplaySnapshotSettings {
    int32_t TicksBetween = 0;
    int32_t MaxSnapshots = 0;
    static constexpr ReplaySnapshotSettings Default() { return {300, 120}; }
    bool operator==(const ReplaySnapshotSettings&) const = default;
};

struct SessionStartParameters {
    std::vector<std::byte> RuntimeConfig; // serialized by the game; the same for all peers of a session
    LockstepSessionConfig SessionConfig;
    SessionGameMode GameMode = SessionGameMode::Multiplayer;
    int InitialFrame = 0;             // the expected tick of FrameData; 0: any
    std::vector<std::byte> FrameData; // the snapshot to start from; empty: none
    std::string RunnerId;
    SessionQuitBehaviour QuitBehaviour = SessionQuitBehaviour::LeaveRoom;
    int PlayerCount = 22; // replaces the one in SessionConfig
    int LocalPlayerCount = 1;
    SessionNetworkClient* NetworkClient = nullptr;
    int StartTimeout = 0; // ms; 0: none
    std::string MapName;

    // For tools that record and replay; sessions ignore these.
    ReplayProvider* Replay = nullptr;
    ResourceManagerOverride* Resources = nullptr;
    int RecordingFlags = 0;
    ReplaySnapshotSettings ReplaySettings;
    int HeapExtraCount = 0;
    std::shared_ptr<AssetRegistry> InitialDynamicAssets;
    bool IsRejoin = false;
    bool IsInterpolated = false;

    // Provided by the game: the context with its systems, and a factory for frames of it.
    std::function<std::unique_ptr<FrameSharedContext>(const SessionStartParameters&)> MakeContext;
    SimGame::FrameFactory MakeFrame;
    // Optional, see predicted_events.h. Without DeliversPredictions, predicted ticks deliver only events with a
    // FeedbackKey.
    lockstep::FeedbackKey FeedbackKey;
    lockstep::PredictionHook PredictionHook;
};

class SessionRunner : public std::enable_shared_from_this<SessionRunner> {
  public:
    // Null: none runs. The pointer is valid until the next update.
    static SessionRunner* Default();
    // The new runner becomes the default one. Only online sessions need a communicator.
    static SessionRunner* Start(std::string clientId, SessionStartParameters parameters,
                                std::unique_ptr<SessionCommunicator> communicator = nullptr);
    // Ends all current runners, at once or at their next update.
    static void ShutdownAll(bool immediate);
    // Called by the engine in each rendered frame. Online runners are updated by the owner of their connection.
    static void UpdateLocalRunners(double deltaSeconds);

    ~SessionRunner();
    // Runs the ticks that are due. The runner may be destroyed when this returns.
    void Update(double deltaSeconds) { UpdateMicroseconds(int64_t(deltaSeconds * 1e6)); }
    void UpdateMicroseconds(int64_t delta);

    SimGame* Game() const { return m_game.get(); }
    bool IsLocal() const { return m_parameters.GameMode == SessionGameMode::Local; }
    // False after more than 20 updates in a row without a stall of the session.
    bool IsStalling() const { return m_smoothUpdates <= 20; }
    // Pauses or resumes the session, even in the middle of an update.
    void SetUpdateTimeMode(UpdateTimeMode mode);
    const SessionStartParameters& Parameters() const { return m_parameters; }
    const std::string& ClientId() const { return m_clientId; }

    bool IsEnd = false; // set by the client when the local battle is over

  private:
    SessionRunner(std::string clientId, SessionStartParameters parameters);
    void Shutdown();
    void Close();

    std::string m_clientId;
    SessionStartParameters m_parameters;
    std::unique_ptr<SimGame> m_game;
    int m_smoothUpdates = 0;
    bool m_isUpdating = false;
    bool m_endsNextUpdate = false;
    bool m_isShutDown = false;
};

} // namespace lockstep
