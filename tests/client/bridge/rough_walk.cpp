#include "tests/client/bridge/rough_walk.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "client/bridge/camera_follow.h"
#include "client/bridge/duv_entity_view.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/framework/game_data.h"
#include "client/net/match_manager.h"
#include "common/content.h"
#include "engine/scene/scene.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/runner.h"
#include "sim/actors/movement_main_system.h"
#include "sim/commands/match_end.h"
#include "sim/commands/sync_players.h"
#include "sim/model/components.h"
#include "sim/setup/offline_battle.h"
#include "sim/tables/movable_config.h"
#include "tests/content_folder.h"
#include "tests/relay/room.h"

namespace tests {

using namespace sim;
using client::LocalInput, client::CameraFollow;

const std::vector<RoughWalk::Push> RoughWalk::Pushes = {{1.5, 90}, {10.5, 90}, {12.5, 90}, {27, 90}};
const std::vector<RoughWalk::Push> RoughWalk::Turns = {{1.5, 90}, {6, 180}, {7, 45}, {8, -90}};

namespace {

constexpr int FirstUser = 1001;
constexpr int Lead = 15;       // ticks from the start of the fight to second 0 of the walk
constexpr double Placed = 0.3; // second at which the characters are placed

EntityHandle HeroOf(sim::Frame& frame, int user) {
    for (auto [entity, link] : frame.All<InputLink>())
        if (link->UserId == user) return entity;
    return {};
}

// Places the characters in open space, and knocks the player's one back, which no prediction expects.
class StagedFrame : public sim::Frame {
  public:
    explicit StagedFrame(FrameSharedContext& context) : Frame(static_cast<FrameContextUser&>(context)) {}

  protected:
    void OnTickStart() override {
        if (GameStatus() != GameStatus::Gaming) return;
        const int tick = Number() - Global()->GameStartTick - Lead;
        auto at = [&](double second) { return tick == int(second * 30); };
        if (at(Placed)) {
            Put(FirstUser, {-17, 14});
            Put(FirstUser + 1, {-15, -14});
            Put(FirstUser + 2, {18, 18});
        }
        if (IsVerified() && (at(RoughWalk::KnockStanding) || at(RoughWalk::KnockRunning)))
            MovementMainSystem::Repel(*this, HeroOf(*this, FirstUser), {0, -1}, 2500, 6);
    }

  private:
    void Put(int user, FixedVector2 place) {
        if (Pose3D* pose = TryGet<Pose3D>(HeroOf(*this, user))) {
            pose->Position.X = place.X;
            pose->Position.Z = place.Y;
        }
    }
};

glm::vec2 HeroStick(double t) {
    auto in = [t](double from, double to) { return t >= from && t < to; };
    if (in(1.5, 6)) return {1, 0};
    if (in(6, 7)) return {0, -1};
    if (in(7, 8)) return {0.7071f, 0.7071f};
    if (in(8, 9)) return {-1, 0};
    if (in(10.5, 10.6) || in(11.5, 11.55)) return {1, 0}; // taps
    if (in(12.5, 16.5)) return {std::cos((t - 12.5) * 1.5), std::sin((t - 12.5) * 1.5)};
    if (in(18, 21)) return {-0.6f, 0.8f}; // into the wall and along it
    if (in(21, 23)) return {0, 1};        // straight into it
    if (in(27, 30)) return {1, 0};
    return {0, 0};
}
glm::vec2 OtherStick(double t) {
    const double phase = std::fmod(t, 12);
    if (t < 1.5) return {0, 0};
    return {phase >= 1.5 && phase < 6 ? 1 : phase >= 7 && phase < 11.5 ? -1 : 0, 0};
}

} // namespace

struct RoughWalk::Battle {
    OfflineBattle Setup;
    RelayRoom Room;
    std::unique_ptr<SimGame> Others[2];
    SimGame* Own = nullptr;
    int AskedAt[3] = {-30, -30, -30};
    int64_t OtherTimes[2] = {0, 0};
    std::vector<std::unique_ptr<SimpleFrameBuffer>> NoRings;
    std::mt19937 Random;
    engine::Ref<engine::Object> Scene, Camera;
    double Now = 0, Start = -1;
    int Count = 0;

    static BattleOptions Options(int seed) {
        BattleOptions options;
        options.Map = "Drill";
        options.Humans = options.Players = 3;
        options.Seed = seed;
        return options;
    }
    std::unique_ptr<FrameContextUser> MakeContext() const {
        auto context = Setup.MakeContext(1);
        context->IsLocal = false;
        return context;
    }
    static std::unique_ptr<FrameCore> MakeFrame(FrameSharedContext& context) {
        return std::make_unique<StagedFrame>(context);
    }
    static sim::Frame& FrameOf(SimGame& game) { return static_cast<sim::Frame&>(*game.VerifiedFrame()); }
    double Time() const { return Start < 0 ? -1 : Now - Start; }

    Battle(RoughNetwork network, int seed) : Setup(Options(seed)), Random(uint32_t(seed) * 77u) {
        const LockstepSessionConfig config = Setup.Context().Config().Session;
        for (int i = 0; i < 2; ++i) {
            Others[i] = std::make_unique<SimGame>(MakeContext(), MakeFrame);
            Others[i]->SetSession(CreateOnlineSession(*Others[i], config, 1, {}, 0,
                                                      Room.Connect("user" + std::to_string(i + 1), {30, 10, 0})));
        }
        SessionStartParameters parameters;
        parameters.SessionConfig = config;
        parameters.PlayerCount = config.PlayerCount;
        parameters.MakeContext = [this](const SessionStartParameters&) { return MakeContext(); };
        parameters.MakeFrame = MakeFrame;
        client::GameData::SetUserId(FirstUser);
        client::MatchManager::Instance().SetEnabled(false); // it would advance the session, too
        LocalInput::Show();
        Own = SessionRunner::Start("user0", std::move(parameters),
                                   Room.Connect("user0", {network.RoundTrip / 2, network.Jitter, network.Loss}))
                  ->Game();
        SimEventDispatcher::Subscribe<InputPollCallback>(this, [this](InputPollCallback& poll) {
            if (&poll.Game == Own) return;
            Input input;
            if (&poll.Game == Others[0].get()) input.MDirection = client::ToSim(OtherStick(Time()));
            poll.SetInput(input.ToByteArray(), TickInputFlags::Repeatable);
        });

        Scene = &engine::NewObject("Battle");
        Scene->Add<client::EntityViewUpdaterPool>().ViewParent = Scene;
        Camera = &engine::NewObject("Camera");
        Scene->Add<CameraFollow>().Init(*Camera);
    }
    ~Battle() {
        SimEventDispatcher::UnsubscribeAll(this);
        SessionRunner::ShutdownAll(true);
        LocalInput::Hide();
        client::MatchManager::Instance().SetEnabled(true);
        Scene->Destroy();
        Camera->Destroy();
        engine::Scene::Step(0.001f);
        SimpleFrameUtils::Reset();
    }

    void Join(SimGame& game, int player) {
        if (game.Session()->IsPaused() || game.LocalPlayers().empty()) return;
        sim::Frame& frame = FrameOf(game);
        const PlayerSlot self = game.LocalPlayers()[0];
        if (!frame.PlayerData().contains(self.Index())) {
            if (frame.Number() < AskedAt[player] + 30) return;
            AskedAt[player] = frame.Number();
            game.SendPlayerData(self, RuntimePlayer::ToByteArray(Setup.JoinDataOf(player)));
        } else if (frame.GameStatus() == GameStatus::Matching && player == 0) {
            CommandSyncPlayers list;
            list.TimeStamp = 1;
            list.Data = Setup.PlayerList();
            CommandMatchEnd end;
            game.SendCommand(frame.Global()->TimeStamp < 1 ? static_cast<CommandBase&>(list) : end);
        }
    }

    // The other players' poses must not reach the buffers of the client's views.
    void StepOthers() {
        std::swap(NoRings, SimpleFrameUtils::SimpleFrameBuffers);
        for (int i = 0; i < 2; ++i) {
            if (Room.Now - OtherTimes[i] < 16'000) continue;
            Others[i]->Update(Room.Now - OtherTimes[i]);
            Join(*Others[i], i + 1);
            OtherTimes[i] = Room.Now;
        }
        std::swap(NoRings, SimpleFrameUtils::SimpleFrameBuffers);
    }

    void Step(RoughWalk& walk) {
        int64_t micros = int64_t(1e6 / 60 * (0.7 + 0.6 * double(Random() % 1000) / 1000));
        const bool isHitch = ++Count % 420 == 0;
        if (isHitch) micros += 60'000;
        const double seconds = double(micros) / 1e6;
        Now += seconds;
        Room.Advance(micros);
        StepOthers();

        const glm::vec2 stick = HeroStick(Time());
        LocalInput::SetMoveAxis(Own->LocalPlayers().empty() ? -1 : Own->LocalPlayers()[0].Index(), stick.x, stick.y);
        engine::Scene::BeginFrame(float(seconds));
        SessionRunner::Default()->UpdateMicroseconds(micros);
        Join(*Own, 0);
        engine::Scene::Step(float(seconds));

        sim::Frame& frame = FrameOf(*Own);
        if (Start < 0 && frame.GameStatus() == GameStatus::Gaming &&
            frame.Number() >= frame.Global()->GameStartTick + Lead)
            Start = Now;
        const EntityHandle own = HeroOf(frame, FirstUser);
        if (const Pose3D* pose = frame.TryGet<Pose3D>(own))
            walk.Verified[frame.Number()] = client::ToScene(pose->Position);
        const auto* view = static_cast<client::DUVEntityView*>(client::EntityViewUpdaterPool::ViewOf(own));
        const auto* other = client::EntityViewUpdaterPool::ViewOf(HeroOf(frame, FirstUser + 1));
        if (Start < 0 || !view || !other) return;
        const glm::vec3 ahead = view->Owner().Forward();
        walk.Frames.push_back({Time(), seconds, view->Owner().Position, other->Owner().Position,
                               glm::degrees(std::atan2(ahead.x, ahead.z)), view->ShownTime(), isHitch});
    }
};

RoughWalk::RoughWalk(RoughNetwork network, int seed) {
    common::SetContentFolder(SourceContentFolder);
    m_battle = std::make_unique<Battle>(network, seed);
}
RoughWalk::~RoughWalk() = default;

void RoughWalk::Run(double seconds) {
    while (m_battle->Time() < seconds && m_battle->Now < seconds + 60) m_battle->Step(*this);
}

static size_t At(const std::vector<RoughWalk::Frame>& frames, double time) {
    auto found = std::find_if(frames.begin(), frames.end(), [time](auto& frame) { return frame.Time >= time; });
    return size_t(std::clamp<int64_t>(found - frames.begin(), 1, std::max<int64_t>(1, int64_t(frames.size()) - 1)));
}

double RoughWalk::AnswerMs(double push) const {
    const size_t first = At(Frames, push);
    for (size_t i = first; i < Frames.size(); ++i)
        if (glm::distance(Frames[i].Own, Frames[first - 1].Own) > 0.01f) return (Frames[i].Time - push) * 1000;
    return 1e9;
}

double RoughWalk::TurnMs(const Push& push) const {
    auto off = [&](size_t i) { return std::abs(std::remainder(Frames[i].Yaw - push.Yaw, 360.f)); };
    const size_t first = At(Frames, push.Time);
    for (size_t i = first; i < Frames.size(); ++i)
        if (off(i) <= off(first - 1) / 2) return (Frames[i].Time - push.Time) * 1000;
    return 1e9;
}

int RoughWalk::Jumps(double from, double to, bool isOwn) const {
    int count = 0;
    const float speed = client::ToFloat(MovableConfig::GetData(isOwn ? 1 : 2).MoveSpeed);
    for (size_t i = At(Frames, from); i < At(Frames, to); ++i) {
        const float step = isOwn ? glm::distance(Frames[i].Own, Frames[i - 1].Own)
                                 : glm::distance(Frames[i].Other, Frames[i - 1].Other);
        const bool isHitch = Frames[i].IsHitch || Frames[i - 1].IsHitch;
        count += !isHitch && step > 1.5f * speed * float(Frames[i].Seconds) + 0.01f;
    }
    return count;
}

float RoughWalk::LargestStep(double from, double to) const {
    float largest = 0;
    for (size_t i = At(Frames, from); i < At(Frames, to); ++i)
        largest = std::max(largest, glm::distance(Frames[i].Own, Frames[i - 1].Own));
    return largest;
}

float RoughWalk::Distance(double from, double to) const {
    float distance = 0;
    for (size_t i = At(Frames, from); i < At(Frames, to); ++i)
        distance += glm::distance(Frames[i].Own, Frames[i - 1].Own);
    return distance;
}

float RoughWalk::Error(double from, double to) const {
    float largest = 0;
    for (size_t i = At(Frames, from); i < At(Frames, to); ++i) {
        const int tick = int(Frames[i].ShownTick);
        auto a = Verified.find(tick), b = Verified.find(tick + 1);
        if (a == Verified.end() || b == Verified.end()) continue;
        const glm::vec3 truth = glm::mix(a->second, b->second, float(Frames[i].ShownTick - tick));
        largest = std::max(largest, glm::distance(Frames[i].Own, truth));
    }
    return largest;
}

} // namespace tests
