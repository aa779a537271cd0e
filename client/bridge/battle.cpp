#include "client/bridge/battle.h"

#include "client/bridge/battle_session.h"
#include "client/framework/game_data.h"
#include "client/net/battle_match_data.h"
#include "client/views/camera_follow.h"
#include "lockstep/session/network.h" // or Start() does not compile: its default argument is deleted here
#include "lockstep/session/runner.h"
#include "sim/actors/player_data.h"
#include "sim/model/commands.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/runtime_config.h"
#include "sim/tables/avatar_config.h"

namespace client::Battle {
using namespace lockstep;
using namespace sim;

static constexpr int32_t FirstUser = 1001;
static std::string s_list;
static EntityHandle s_own;

sim::Frame& Frame() { return static_cast<sim::Frame&>(*SessionRunner::Default()->Game()->VerifiedFrame()); }
EntityHandle Own() { // the views ask in the very tick in which it appears
    if (!Frame().Exists(s_own) && !s_own)
        for (auto [e, link] : Frame().All<InputLink>())
            if (link->UserId == FirstUser) s_own = e;
    return s_own;
}
EntityHandle Followed() { return CameraFollow::GetEntity(false); }

const char* NameOf(EntityHandle who) {
    static const char* const names[] = {"You",     "Brackwater", "Nix",    "Pepperjack", "Old Tom", "Vesna",
                                        "Kestrel", "Mudlark",    "Oona",   "Rook",       "Saffron", "Tulip",
                                        "Gannet",  "Hobb",       "Inkpot", "Jory",       "Marrow",  "Quill",
                                        "Sprat",   "Wren",       "Yarrow", "Zander"};
    const InputLink* link = Frame().TryGet<InputLink>(who);
    return link ? names[size_t(link->UserId - FirstUser) % std::size(names)] : Frame().Has<Npc>(who) ? "Monster" : "";
}

void Start(const std::string& map, int players, int seed, int threads, bool steered) {
    RuntimeConfig config;
    config.Seed = seed;
    SessionStartParameters p;
    p.RuntimeConfig = RuntimeConfig::ToByteArray(config);
    p.GameMode = SessionGameMode::Local;
    p.MapName = map;
    p.SessionConfig.Threads = threads;
    UseBattleRules(p);
    SimGame& game = *SessionRunner::Start("me", std::move(p))->Game();

    s_own = {};
    GameData::SetUserId(FirstUser);
    std::vector<PlayerData> list;
    const auto& avatars = AvatarConfig::AvatarIds();
    for (int i = 0; i < players; ++i) {
        PlayerData player;
        player.UserId = FirstUser + i;
        player.AvatarId = avatars[size_t(i) % avatars.size()];
        player.Flag = i + 1;
        player.Bot = i || !steered ? BotType::GOAP : BotType::None;
        player.BotStrength = 2 + i % 3;
        player.Level = 1;
        list.push_back(player);
        RuntimePlayer join;
        join.UserId = player.UserId;
        join.MainUserId = FirstUser;
        join.TeamNum = 1;
        join.MaxCount = players;
        game.SendPlayerData(PlayerSlot(i), RuntimePlayer::ToByteArray(join));
    }
    s_list.clear();
    PlayerData::Encode(list, s_list);
}

void Stop() { SessionRunner::ShutdownAll(true); }

void Step(double seconds) {
    SessionRunner::UpdateLocalRunners(seconds);
    SimGame& game = *SessionRunner::Default()->Game();
    if (Frame().GameStatus() == GameStatus::Matching) {
        CommandSyncPlayers list;
        list.TimeStamp = 1;
        list.Data = s_list;
        CommandMatchEnd end;
        game.SendCommand(Frame().Global()->TimeStamp < 1 ? static_cast<CommandBase&>(list) : end);
    }
}
} // namespace client::Battle
