#include "sim/setup/offline_battle.h"

#include <filesystem>

#include "lockstep/assets/map.h"
#include "lockstep/session/protocol.h"
#include "sim/actors/player_data.h"
#include "sim/commands/match_end.h"
#include "sim/commands/sync_players.h"
#include "sim/model/avatar.h"
#include "sim/model/input_link.h"
#include "sim/model/register_components.h"
#include "sim/setup/system_setup.h"
#include "sim/tables/ai_level_config.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/config_utils.h"

namespace sim {
namespace {

constexpr int32_t FirstUser = 1001;

struct Mode {
    std::string_view Name, SampleMap;
    GameModel Model;
};
constexpr Mode Modes[] = {{"battle", "Harbour", GameModel::Battle},
                          {"reward", "Quarry", GameModel::Reward},
                          {"versus", "Orchard", GameModel::Versus},
                          {"challenge", "Yard", GameModel::Challenge}};

// Assigns a hero to each player. The counts of the heroes differ by at most one.
std::vector<int32_t> AssignHeroes(const BattleOptions& options) {
    std::vector<int32_t> heroes = AvatarConfig::AvatarIds();
    if (heroes.empty()) throw common::DataError("the content has no avatars");
    const size_t count = heroes.size(), players = size_t(options.Players);
    std::vector<int32_t> dealt;
    if (!options.ShuffleHeroes) {
        // Each round starts with the next hero, so that every bot level gets all heroes.
        for (size_t i = 0; i < players; ++i) dealt.push_back(heroes[(i + i / count) % count]);
        return dealt;
    }
    // Uses its own generator: with the frame's draws, heroes and spawn points would correlate.
    SessionRandom random = SessionRandom::FromSeed(~options.Seed);
    auto shuffle = [&random](std::vector<int32_t>& cards) {
        for (size_t i = cards.size(); i > 1; --i) std::swap(cards[i - 1], cards[random.NextBounded(uint32_t(i))]);
    };
    shuffle(heroes); // decides which heroes occur once more than the others
    for (size_t i = 0; i < players; ++i) dealt.push_back(heroes[i % count]);
    shuffle(dealt);
    return dealt;
}

const Mode* ModeOf(std::string_view name) {
    for (const Mode& mode : Modes)
        if (mode.Name == name) return &mode;
    return nullptr;
}

} // namespace

const std::shared_ptr<AssetRegistry>& SharedAssets() {
    static const auto assets = std::make_shared<AssetRegistry>();
    return assets;
}

const std::vector<std::string> BattleModes = {"battle", "reward", "versus", "challenge"};

std::string SampleMaps() {
    std::string names;
    for (const Mode& mode : Modes) names.append(names.empty() ? "" : ", ").append(mode.SampleMap);
    return names;
}

OfflineBattle::OfflineBattle(const BattleOptions& options) : m_options(options), m_map(options.Map) {
    const Mode* mode = options.Mode.empty() ? nullptr : ModeOf(options.Mode);
    if (!options.Mode.empty() && !mode) throw common::ArgumentError("unknown mode " + options.Mode);
    if (m_map.empty()) m_map = mode ? mode->SampleMap : Modes[0].SampleMap;
    if (options.Players < 2 || options.Players > Frame::MaxPlayers)
        throw common::ArgumentError("a battle has 2 to 22 players");
    if (options.Team < 1 || options.Team > 5) throw common::ArgumentError("a team has 1 to 5 players");

    ComponentRegistry::Initialize(&RegisterComponents); // templates refer to components by name
    if (!std::filesystem::exists(ContentFile("Maps/" + m_map)))
        throw common::ArgumentError("there is no map " + m_map + "; the modes' maps are " + SampleMaps());
    m_simMap = dynamic_cast<SimMap*>(SharedAssets()->Find("Maps/" + m_map));
    if (!m_simMap) throw common::ArgumentError(m_map + " is no map");
    const auto* settings = SharedAssets()->Find<SimulationSettings>("Settings");
    if (!settings) throw common::DataError("the content has no settings");
    m_settings = std::make_unique<SimulationSettings>(*settings);
    m_settings->MapName = m_map;
    m_context = MakeContext(options.Threads);
    m_frame = NewFrame();
    ConfigUtils::InitConfig(*m_frame);
    if (mode && BirthConfig::GameModel1 != mode->Model)
        throw common::ArgumentError("map " + m_map + " is not for mode " + options.Mode);
    if (BirthConfig::GameModel1 == GameModel::Versus) // each side is one team
        m_options.Team = std::max(options.Team, (options.Players + 1) / 2);
    if (BirthConfig::GameModel1 == GameModel::Reward && options.Players <= options.Team)
        throw common::ArgumentError("without a second team a reward battle doesn't end");
    for (const Mode& each : Modes)
        if (each.Model == BirthConfig::GameModel1) m_mode = each.Name;

    std::vector<PlayerData> players;
    const std::vector<int32_t> heroes = AssignHeroes(options);
    for (int level : options.Levels) AILevelConfig::GetAILevelDataById(level); // throws if the level is missing
    for (int i = 0; i < options.Players; ++i) {
        PlayerData player;
        player.UserId = FirstUser + i;
        player.AvatarId = heroes[size_t(i)];
        if (size_t(i) < options.Heroes.size() && options.Heroes[size_t(i)] != 0)
            // Throws if the hero is missing.
            player.AvatarId = AvatarConfig::GetAvatarData(options.Heroes[size_t(i)]).Id;
        player.SkinId = player.AvatarId * 100 + 1;
        player.Flag = i / m_options.Team + 1;
        player.Bot = i >= options.Humans ? BotType::GOAP : options.AreAgents ? BotType::Training : BotType::None;
        player.BotStrength = LevelOf(player.UserId);
        player.Level = 1;
        players.push_back(player);
    }
    PlayerData::Encode(players, m_playerList);
    m_frame->Start();
}

OfflineBattle::~OfflineBattle() = default;

int OfflineBattle::LevelOf(int32_t userId) const {
    size_t team = size_t(userId - FirstUser) / size_t(m_options.Team);
    return m_options.Levels[team % m_options.Levels.size()];
}

std::unique_ptr<FrameContextUser> OfflineBattle::MakeContext(int threads) const {
    FrameSharedContext::Settings settings;
    settings.Systems = SystemSetup::CreateSystems();
    settings.Assets = SharedAssets();
    settings.Map = m_simMap;
    settings.Simulation = m_settings.get();
    settings.Session.Threads = threads;
    settings.Session.MinParallelMicros = m_options.MinParallelMicros;
    settings.Seed = m_options.Seed;
    auto context = std::make_unique<FrameContextUser>(std::move(settings));
    context->IsLocal = true;
    // Peers that join later start from a snapshot and don't load the scene's tables.
    if (m_context) context->Scene = m_context->Scene;
    return context;
}

std::unique_ptr<Frame> OfflineBattle::NewFrame() const { return std::make_unique<sim::Frame>(*m_context); }

RuntimePlayer OfflineBattle::JoinDataOf(int player) const {
    RuntimePlayer data;
    data.UserId = FirstUser + player;
    data.MainUserId = FirstUser;
    data.TeamNum = m_options.Team;
    data.MaxCount = m_options.Players;
    return data;
}

// In the first tick, every player sends their join data. Then the first player sends the player list until it is
// accepted, and ends matchmaking.
void OfflineBattle::FillInputs(TickInputs& inputs) const {
    bool isFirst = inputs.Tick == 0;
    inputs.Tick = m_frame->Number() + 1;
    inputs.Players.assign(size_t(Frame::MaxPlayers), {});
    for (int i = 0; i < m_options.Players; ++i) {
        PlayerTickInput& input = inputs.Players[size_t(i)];
        input.Flags = TickInputFlags::Repeatable;
        if (!isFirst) continue;
        input.Data = RuntimePlayer::ToByteArray(JoinDataOf(i));
        BitPacker actor;
        int32_t number = 1;
        actor.Serialize(number);
        input.Data.insert(input.Data.end(), actor.Bytes().begin(), actor.Bytes().end());
    }
    if (!isFirst && m_frame->GameStatus() == GameStatus::Matching) {
        CommandSyncPlayers list;
        list.TimeStamp = 1;
        list.Data = m_playerList;
        CommandMatchEnd end;
        CommandBase* command = m_frame->Global()->TimeStamp < 1 ? static_cast<CommandBase*>(&list) : &end;
        AddCommand(inputs, 0, *command);
    }
}

void OfflineBattle::SetInput(TickInputs& inputs, int player, const Input& input) const {
    inputs.Players.at(size_t(player)).Input = input.ToByteArray();
}

bool OfflineBattle::AddCommand(TickInputs& inputs, int player, CommandBase& command) const {
    PlayerTickInput& tick = inputs.Players.at(size_t(player));
    if (!tick.Data.empty() && !HasFlag(tick.Flags, TickInputFlags::Command)) return false;
    CommandBase* const commands[] = {&command};
    const std::vector<std::byte> data = m_context->Commands().Encode(commands);
    if (tick.Data.size() + data.size() > MaxTickData) return false;
    tick.Flags = tick.Flags | TickInputFlags::Command;
    tick.Data.insert(tick.Data.end(), data.begin(), data.end());
    return true;
}

EntityHandle OfflineBattle::AvatarOf(int player) const {
    for (auto [entity, link] : m_frame->All<InputLink>())
        if (link->UserId == FirstUser + player && m_frame->Has<Avatar>(entity)) return entity;
    return {};
}

} // namespace sim
