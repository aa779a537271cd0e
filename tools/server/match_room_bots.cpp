#include <algorithm>

#include "common/json_record.h"
#include "tools/server/match_room.h"

namespace tools {

using namespace client;

namespace {

constexpr const char* BotNames[] = {"Ada",  "Bruno",  "Cleo",  "Dario", "Elsa", "Finn",  "Greta", "Hugo",
                                    "Iris", "Jonas",  "Kira",  "Leo",   "Mina", "Nils",  "Olga",  "Pavel",
                                    "Rosa", "Stefan", "Tilda", "Udo",   "Vera", "Willa", "Yuri",  "Zoe"};
constexpr int32_t FirstBot = 900000001;

} // namespace

void MatchRoom::MakeBot(MatchPlayerPacket& player) {
    const auto weights = common::FromJson<std::vector<int32_t>>("[" + m_packet.BotWeights + "]");
    int32_t total = 0, strength = 0;
    for (size_t i = 0; i < weights.size(); i += 2) total += weights[i + 1];
    int32_t drawn = m_services.Draw(1, total);
    for (size_t i = 0; i < weights.size() && drawn > 0; i += 2) strength = weights[i], drawn -= weights[i + 1];
    auto heroes = m_services.Tables.Avatars;
    int32_t team = player.TeamId;
    player = {};
    player.TeamId = team;
    player.Id = FirstBot + m_bots++;
    std::erase_if(heroes, [&](const auto& hero) { // a team has somebody of each, as long as there are enough
        return std::ranges::any_of(m_packet.Players, [&](const MatchPlayerPacket& other) {
            return other.TeamId == team && other.HeroId == hero.Id;
        });
    });
    if (heroes.empty()) heroes = m_services.Tables.Avatars;
    std::vector<std::string> names(std::begin(BotNames), std::end(BotNames)); // more than a battle has players
    std::erase_if(names, [this](const std::string& name) {
        return std::ranges::count(m_packet.Players, name, &MatchPlayerPacket::NickName) > 0;
    });
    player.NickName = names.at(size_t(m_services.Draw(0, int32_t(names.size()) - 1)));
    player.Art = true;
    player.Strength = m_services.Tables.HasStrength(strength) ? strength : 1;
    player.HeroId = heroes[size_t(m_services.Draw(0, int32_t(heroes.size()) - 1))].Id;
    player.HeroSkinId = player.HeroId * 100 + 1;
    player.HeroLevel = 1;
}

} // namespace tools
