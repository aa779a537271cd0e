#pragma once
#include <map>
#include <memory>
#include <random>

#include "lockstep/frame/core_systems.h"
#include "lockstep/frame/system.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/session.h"
#include "lockstep/session/sim_game.h"

// A minimal game for session tests: players move, collect random numbers, and jump by command.
namespace lockstep::tests {

struct MoveInput {
    int32_t X = 0, Y = 0;
};
struct Scores {
    int32_t Players = 0;
    int32_t Jumps = 0;
    FrameListRef<int32_t> Drawn;
    int32_t Reserved = 0;
    RECORD(Scores, 7, Players, Jumps, Drawn, Reserved)
};
struct MatchGlobals {
    lockstep::SessionRandom Random; // unused; aligns the block
    tests::Scores Scores;
    std::array<MoveInput, 22> Inputs;
};

class CommandJump : public CommandOf<CommandJump, 7> {
  public:
    int32_t Height = 0;
    void Serialize(BitPacker& stream) override { stream.Serialize(Height); }
};

// Raised on predicted and verified frames.
struct EventStep : SimEventBase {
    static constexpr int32_t ID = 0;
    int32_t Value = 0;
    EventStep() : SimEventBase(ID, SimEventFlags::Server | SimEventFlags::Client) {}
    int32_t GetHashCode() const override { return 37 * 31 + Value; }
};
// Raised only on verified frames.
struct EventJump : SimEventBase {
    static constexpr int32_t ID = 1;
    int32_t Value = 0;
    EventJump() : SimEventBase(ID, SimEventFlags::Synced | SimEventFlags::Server | SimEventFlags::Client) {}
    int32_t GetHashCode() const override { return 41 * 31 + Value; }
};

// Counts the work of all frames, until a test resets it.
struct Work {
    int Verified = 0, Predicted = 0, Copies = 0, Resyncs = 0;            // verified and predicted ticks, copied frames
    std::map<const FrameSharedContext*, std::map<int, uint64_t>> States; // checksum at the start of each verified tick
};

class GameFrame : public FrameCore {
  public:
    static inline Work Done;

    explicit GameFrame(FrameSharedContext& context) : FrameCore(context) {}
    MatchGlobals& Globals() const { return *reinterpret_cast<MatchGlobals*>(GameGlobals()); }

    template <class E>
    void RaiseEvent(int32_t value) {
        if (E().Flags == (SimEventFlags::Synced | SimEventFlags::Server | SimEventFlags::Client) && IsPredicted())
            return;
        auto* event = static_cast<E*>(Context().Events().Acquire(E::ID));
        event->Value = value;
        AddEvent(event);
    }

    void OnResync() override { ++Done.Resyncs; }

  protected:
    void SerializeGlobals(StateSerializer& s) override {
        lockstep::Serialize(s, Globals().Scores);
        s.Raw(Globals().Inputs.data(), sizeof Globals().Inputs);
    }
    void DumpGlobals(std::string& out) override { Dump(out, "Scores", Globals().Scores, &Heap()); }
    void CopyGame(const FrameCore&) override { ++Done.Copies; }
    void SetPlayerInput(int player, std::span<const std::byte> input) override {
        MoveInput& to = Globals().Inputs[size_t(player)];
        to = {};
        if (input.empty()) return;
        if (input.size() != sizeof to) throw common::DataError("an input of another length");
        std::memcpy(&to, input.data(), sizeof to);
    }
    void OnTickStart() override {
        ++(IsPredicted() ? Done.Predicted : Done.Verified);
        if (IsVerified()) Done.States[&Context()][Number()] = Checksum();
    }
};

class PlaySystem : public MainThreadSystemOf<GameFrame> {
  public:
    PlaySystem() : MainThreadSystemOf("PlaySystem") {
        Signals.PlayerDataSet = [](FrameCore& frame, PlayerSlot player) {
            for (auto [entity, marker] : frame.All<AvoidanceComponent>())
                if (marker->Priority == player.Index()) return;
            EntityHandle entity = frame.Create();
            frame.Set(entity, AvoidanceComponent{FixedNum(1), player.Index(), 0});
            frame.Set(entity, Pose3D{});
            ++static_cast<GameFrame&>(frame).Globals().Scores.Players;
        };
    }
    void Update(GameFrame& frame) override {
        Scores& scores = frame.Globals().Scores;
        if (!scores.Drawn) frame.Allocate(scores.Drawn);
        auto drawn = frame.Resolve(scores.Drawn);
        for (auto [entity, marker] : frame.All<AvoidanceComponent>()) {
            PlayerSlot player(marker->Priority);
            Pose3D& pose = frame.Get<Pose3D>(entity);
            MoveInput input = frame.Globals().Inputs[size_t(player.Index())];
            pose.Position.X = pose.Position.X + FixedNum(input.X) / 30;
            pose.Position.Z = pose.Position.Z + FixedNum(input.Y) / 30;
            if (input.X == 3) drawn.Add(frame.Rng().Next(0, 1000));
            if (drawn.Count() > 50) drawn.RemoveAt(0);
            for (const auto& command : frame.PlayerCommands(player))
                if (const auto* jump = CommandCast<CommandJump>(command.get())) {
                    pose.Position.Y = pose.Position.Y + jump->Height;
                    ++scores.Jumps;
                    frame.RaiseEvent<EventJump>(jump->Height);
                }
            frame.RaiseEvent<EventStep>(input.X);
        }
    }
};

inline LockstepSessionConfig GameConfig() {
    LockstepSessionConfig config;
    config.PlayerCount = 6;
    return config;
}

inline std::unique_ptr<FrameSharedContext> MakeGameContext(const LockstepSessionConfig& config = GameConfig()) {
    ComponentRegistry::Initialize(nullptr);
    FrameSharedContext::Settings settings;
    settings.Systems.push_back(CreatePlayerConnectionSystem());
    settings.Systems.push_back(std::make_unique<PlaySystem>());
    settings.Session = config;
    settings.Events = {[]() -> std::unique_ptr<SimEventBase> { return std::make_unique<EventStep>(); },
                       []() -> std::unique_ptr<SimEventBase> { return std::make_unique<EventJump>(); }};
    settings.Seed = 5;
    settings.GlobalsBytes = sizeof(MatchGlobals);
    auto context = std::make_unique<FrameSharedContext>(std::move(settings));
    context->Commands().Add(std::make_unique<CommandJump>());
    return context;
}
inline std::unique_ptr<FrameCore> MakeGameFrame(FrameSharedContext& context) {
    return std::make_unique<GameFrame>(context);
}

inline std::vector<std::byte> InputBytes(int x, int y = 0) {
    MoveInput input{x, y};
    auto bytes = std::as_bytes(std::span(&input, 1));
    return {bytes.begin(), bytes.end()};
}

} // namespace lockstep::tests
