#include "tools/arena/arena.h"

#include <cmath>

#include "lockstep/assets/map.h"
#include "lockstep/physics/physics.h"
#include "lockstep/session/protocol.h"
#include "sim/match/squad_utils.h"
#include "sim/match/versus_system.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/input_link.h"
#include "sim/model/movable.h"
#include "sim/model/qrandom.h"
#include "sim/model/versus.h"
#include "sim/tables/birth_config.h"

namespace training {

using namespace sim;
using lockstep::FromFloat, lockstep::ToFloat;

// A character with its agent.
class Arena::Player : public Body {
  public:
    Player(Arena& arena, int index, learning::Behaviour& behaviour, const AgentSettings& settings)
        : m_arena(arena), m_index(index), Mind(behaviour, *this, settings, &arena.m_scene) {}

    sim::Frame* Frame() const override { return &m_arena.m_battle->Frame(); }
    EntityHandle Entity() const override { return m_arena.m_characters[size_t(m_index)]; }
    void Hold(const Sticks& sticks) override { m_held = {sticks.Type, ToSim(sticks.Attack), ToSim(sticks.Move)}; }
    bool Send(CommandBase& command) override {
        CommandBase* const list[] = {&command};
        const std::vector<std::byte> bytes = m_arena.m_battle->Context().Commands().Encode(list);
        if (m_commands.size() + bytes.size() > lockstep::MaxTickData) return false;
        m_commands.insert(m_commands.end(), bytes.begin(), bytes.end());
        return true;
    }
    // The inputs of the bot that plays this character, if the agent only watches.
    Controls Pressed() const override {
        Controls pressed;
        const Movable* movable = Frame()->TryGet<Movable>(Entity());
        const Avatar* avatar = Frame()->TryGet<Avatar>(Entity());
        const InputLink* link = Frame()->TryGet<InputLink>(Entity());
        if (!m_arena.m_options.Watches || !movable || !avatar || !link) return pressed;
        auto toFloats = [](FixedVector2 v) { return Vec2{ToFloat(v.X), ToFloat(v.Y)}; };
        pressed.Move = toFloats(movable->Move);
        (link->Type == InputType::Ability ? pressed.Spell
         : link->Type == InputType::Prop  ? pressed.Throw
                                          : pressed.Attack) = toFloats(avatar->Act);
        return pressed;
    }
    void Restart() override { m_arena.m_wantsRestart = true; }
    double Now() const override { return m_arena.m_now; }
    float StepSeconds() const override { return ToFloat(Frame()->DeltaTime()); }
    float Random() override { return std::uniform_real_distribution<float>()(m_arena.m_random); }

    void AddTo(PlayerTickInput& input) {
        if (!m_arena.m_options.Watches) input.Input = m_held.ToByteArray();
        if (m_commands.empty()) return;
        input.Data.insert(input.Data.end(), m_commands.begin(), m_commands.end());
        input.Flags = input.Flags | TickInputFlags::Command;
        m_commands.clear();
    }
    void Begin() {
        m_held = {};
        m_commands.clear();
        Mind.OnNewBattle();
    }

  private:
    Arena& m_arena;
    const int m_index;
    Input m_held;
    std::vector<std::byte> m_commands; // encoded, sent with the next tick

  public:
    DUVAgent Mind;
};

Arena::Arena(learning::Behaviour& behaviour, const ArenaOptions& options)
    : m_options(options), m_random(uint32_t(options.Seed)) {
    if (options.Agents < 1 || options.Agents > options.Players)
        throw common::ArgumentError("the number of agents must be from 1 to the number of players");
    tools::BattleOptions battle;
    battle.Map = options.Map;
    battle.Players = options.Players;
    battle.Team = options.Team;
    battle.Humans = options.Watches ? 0 : options.Agents;
    battle.AreAgents = true;
    battle.Levels = {options.Level};
    battle.Seed = options.Seed;
    m_battle = std::make_unique<tools::LocalBattle>(battle);
    sim::Frame& frame = m_battle->Frame();
    constexpr int MaxWait = 10000; // ticks
    while (frame.GameStatus() != GameStatus::Gaming) {
        if (frame.Number() > MaxWait) throw common::DataError("the battle on " + options.Map + " doesn't start");
        m_battle->Tick();
    }
    m_isVersus = BirthConfig::GameModel1 == GameModel::Versus;
    if (m_isVersus && (options.Players <= options.Team || options.Players > 2 * options.Team))
        throw common::ArgumentError("the mode of " + options.Map + " needs exactly two teams");
    // Skips the first two minutes: bots don't attack players in the first, and seek them after the second.
    if (!m_isVersus) frame.Core().Number += 2 * 60 * frame.UpdateRate();
    for (int i = 0; i < options.Players; ++i) m_characters.push_back(m_battle->AvatarOf(i));
    m_hasSides = options.Players > options.Team;

    m_battle->Steer = [this](TickInputs& inputs) {
        for (size_t i = 0; i < m_players.size(); ++i) m_players[i]->AddTo(inputs.Players[i]);
    };
    const AgentSettings settings = AgentSettings::Load(options.Agent);
    for (int i = 0; i < options.Agents; ++i) {
        m_players.push_back(std::make_unique<Player>(*this, i, behaviour, settings));
        m_players.back()->Mind.UpdateTeam();
        m_players.back()->Mind.Enable();
        m_players.back()->Mind.AskForRays(); // the copied start frame keeps this request for all episodes
    }
    for (int i = 0; i < 3; ++i)
        m_battle->Tick([this](SimEventBase& event) {
            for (auto& player : m_players) player->Mind.OnEvent(event);
        });
    m_start = m_battle->NewFrame();
    m_start->CopyFrom(frame);
    Restart();
}
Arena::~Arena() = default;

DUVAgent& Arena::Agent(int index) { return m_players.at(size_t(index))->Mind; }

void Arena::Restart() {
    sim::Frame& frame = m_battle->Frame();
    frame.CopyFrom(*m_start);
    frame.Rng() = SessionRandom::FromSeed(int32_t(m_random()));
    for (auto [entity, random] : frame.All<QRandom>()) random->Init(int32_t(m_random()));
    Scatter();
    for (auto& player : m_players) player->Begin();
    m_ticks = 0;
    m_now = 0;
    m_wantsRestart = false;
}

void Arena::Scatter() {
    sim::Frame& frame = m_battle->Frame();
    const SimMap& map = *frame.Map();
    const int walls = map.LayerMask("Fov") | map.LayerMask("Obstacle");
    constexpr float Nearest = 5, Farthest = 12, Margin = 3;
    auto draw = [&](float from, float to) { return std::uniform_real_distribution<float>(from, to)(m_random); };
    auto isFree = [&](Vec2 at) {
        if (at.X < ToFloat(map.Min.X) + Margin || at.X > ToFloat(map.Max.X) - Margin ||
            at.Y < ToFloat(map.Min.Z) + Margin || at.Y > ToFloat(map.Max.Z) - Margin)
            return false;
        HitList3D hits;
        frame.Context().Physics().Overlap(frame, Shape3D::Sphere(FromFloat(0.7f)), FromXZ(ToSim(at), 1),
                                          FixedQuaternion{}, hits, walls, QueryHitOptions::Statics);
        return hits.Count() == 0;
    };
    std::vector<Vec2> places, trees; // agents start near a fruit tree, so that they soon earn rewards
    for (auto [entity, generator] : frame.All<FruitGenerator>()) {
        const Vec3 at = ToFloats(frame.Get<Pose3D>(entity).Position);
        trees.push_back({at.X, at.Z});
    }
    while (places.size() < m_characters.size()) {
        Vec2 at{draw(ToFloat(map.Min.X), ToFloat(map.Max.X)), draw(ToFloat(map.Min.Z), ToFloat(map.Max.Z))};
        const std::vector<Vec2>& near = trees.empty() ? places : trees;
        if (!near.empty()) {
            const Vec2 from = near[size_t(draw(0, float(near.size()) - 0.01f))];
            const float angle = draw(0, 6.2831853f), distance = draw(Nearest, Farthest);
            at = {from.X + distance * std::cos(angle), from.Y + distance * std::sin(angle)};
        }
        if (isFree(at)) places.push_back(at);
    }
    for (size_t i = 0; i < places.size(); ++i)
        if (Pose3D* pose = frame.TryGet<Pose3D>(m_characters[i]))
            pose->Position = FromXZ(ToSim(places[i]), pose->Position.Y);
}

void Arena::Tick() {
    m_battle->Tick([this](SimEventBase& event) {
        for (auto& player : m_players) player->Mind.OnEvent(event);
    });
    ++m_ticks;
    m_now += ToFloat(m_battle->Frame().DeltaTime());
    m_scene.Step();
    if (IsOver()) return Restart();
    for (auto& player : m_players) player->Mind.Step();
}

bool Arena::IsDown(EntityHandle character) const {
    const CombatFsm* fsm = m_battle->Frame().TryGet<CombatFsm>(character);
    return !fsm || fsm->State == CombatState::Death || fsm->State == CombatState::Fall;
}

// An episode ends for all agents at once: dead ones share their team's result.
bool Arena::IsOver() {
    sim::Frame& frame = m_battle->Frame();
    const bool isLate = m_ticks >= int(m_options.Seconds * float(frame.UpdateRate())) || m_wantsRestart;
    int left = 0; // the team that has won, or the last one alive; 0: none; -1: several are left
    bool hasAgent = true;
    if (m_isVersus) {
        const VersusSystem::Scores scores = VersusSystem::CalcScore(frame);
        left = !isLate || scores.Odd == scores.Even ? -1 : scores.Odd > scores.Even ? 1 : 2;
    } else {
        for (EntityHandle character : m_characters)
            if (const int side = SquadUtils::Flag(frame, character); !IsDown(character) && side != left)
                left = left ? -1 : side;
        if (!m_hasSides) left = -1;
        hasAgent = std::any_of(m_players.begin(), m_players.end(),
                               [&](const auto& player) { return !IsDown(player->Entity()); });
    }
    if (left < 0 && hasAgent && !isLate) return false;
    const bool isCut = left < 0 && hasAgent;
    for (size_t i = 0; OnEnd && i < m_players.size(); ++i)
        OnEnd(int(i), isCut ? Outcome::Cut : m_players[i]->Mind.TeamId() == left ? Outcome::Won : Outcome::Lost);
    if (m_players[0]->Mind.Settings().agentMode == AgentMode::GetProp) { // there are no opponents
        for (auto& player : m_players) player->Mind.OnTrainReset();
        return true;
    }
    m_scene.UpdateTeamScore(left, 1);
    m_scene.EndRound(isCut ? 0 : left ? left : -1);
    return true;
}

void Arena::Advance() {
    auto mustGoOn = [this] {
        return std::any_of(m_players.begin(), m_players.end(), [this](const auto& player) {
            return !IsDown(player->Entity()) && !player->Mind.IsAsking();
        });
    };
    do Tick();
    while (mustGoOn());
}

} // namespace training
