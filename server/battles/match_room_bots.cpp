#include <algorithm>

#include "server/battles/match_room.h"
#include "server/prizes/bot_strength.h"

namespace server {

using namespace wire;

namespace {

constexpr const char* BotNames[] = {"Ada",  "Bruno",  "Cleo",  "Dario", "Elsa", "Finn",  "Greta", "Hugo",
                                    "Iris", "Jonas",  "Kira",  "Leo",   "Mina", "Nils",  "Olga",  "Pavel",
                                    "Rosa", "Stefan", "Tilda", "Udo",   "Vera", "Willa", "Yuri",  "Zoe"};

} // namespace

std::array<int32_t, 2> MatchRoom::SetBotStrength(const std::vector<Seat>& seats) {
    const bool hasSides = m_mode.HasSides();
    std::array<std::vector<const Account*>, 2> people; // without sides, all players are in both lists
    for (const Seat& seat : seats)
        if (const Account* account = m_services.Accounts.Find(seat.User))
            for (const int side : {0, 1})
                if (!hasSides || seat.Team % 2 == side) people[size_t(side)].push_back(account);
    const std::array suits{BotStrength::ForPlayers(people[0], hasSides), BotStrength::ForPlayers(people[1], hasSides)};
    m_botStrength = {BotStrength::ForSide(suits[0], suits[1]), BotStrength::ForSide(suits[1], suits[0])};
    // With players on both sides, neither side's bots decide the battle.
    if (hasSides && !people[0].empty() && !people[1].empty()) {
        const int32_t limit = std::ranges::min(m_botStrength) + BotStrength::OneLevel;
        for (int32_t& each : m_botStrength) each = std::min(each, limit);
    }
    m_packet.BotWeights = BotStrength::Weights(m_botStrength[0]) + "," + BotStrength::Weights(m_botStrength[1]);
    return suits;
}

void MatchRoom::MakeBot(MatchPlayerPacket& player) {
    auto heroes = m_services.Tables.Avatars;
    int32_t team = player.TeamId;
    const int32_t strength = BotStrength::Level(m_botStrength[size_t(team % 2)], m_services.RandomInt(0, 99));
    player = {};
    player.TeamId = team;
    std::erase_if(heroes, [&](const auto& hero) { // different heroes in a team, as long as there are enough
        return std::ranges::any_of(m_packet.Players, [&](const MatchPlayerPacket& other) {
            return other.TeamId == team && other.HeroId == hero.Id;
        });
    });
    if (heroes.empty()) heroes = m_services.Tables.Avatars;
    std::vector<std::string> names(std::begin(BotNames), std::end(BotNames)); // more names than a battle has players
    std::erase_if(names, [this](const std::string& name) {
        return std::ranges::count(m_packet.Players, name, &MatchPlayerPacket::NickName) > 0;
    });
    player.NickName = names.at(size_t(m_services.RandomInt(0, int32_t(names.size()) - 1)));
    player.Art = true;
    player.Strength = m_services.Tables.HasStrength(strength) ? strength : 1;
    player.HeroId = heroes[size_t(m_services.RandomInt(0, int32_t(heroes.size()) - 1))].Id;
    player.HeroSkinId = player.HeroId * 100 + 1;
    player.HeroLevel = 1;
    player.Id = player.HeroId * BotsOfHero + m_bots++;
}

} // namespace server
