#include <algorithm>
#include <ranges>

#include "server/accounts/accounts.h"

// Squads: lasting groups of players.
namespace server {

static constexpr size_t MaxSquad = 20, MaxListedSquads = 50;

bool Accounts::CreateSquad(Account& account, const std::string& name, int32_t icon) {
    const std::string look = FoldedName(name);
    auto isTaken = [&look](const auto& entry) { return entry.second.FoldedName == look; };
    if (account.Data.SquadId != 0 || !IsValidName(name) || !m_tables.HasSquadIcon(icon) ||
        std::ranges::any_of(m_squads, isTaken))
        return false;
    const int32_t id = m_squads.empty() ? 1 : m_squads.rbegin()->first + 1, user = account.Data.UserId;
    m_squads[id] = {id, icon, user, name, {user}, look};
    m_touchedSquads.insert(id);
    account.Data.SquadId = id;
    return true;
}
bool Accounts::JoinSquad(Account& account, int32_t id) {
    auto squad = m_squads.find(id);
    if (account.Data.SquadId != 0 || squad == m_squads.end() || squad->second.Members.size() >= MaxSquad) return false;
    squad->second.Members.push_back(account.Data.UserId);
    m_touchedSquads.insert(id);
    account.Data.SquadId = id;
    return true;
}
void Accounts::LeaveSquad(Account& account) {
    auto squad = m_squads.find(std::exchange(account.Data.SquadId, 0));
    if (squad == m_squads.end()) return;
    m_touchedSquads.insert(squad->first);
    std::vector<int32_t>& members = squad->second.Members;
    std::erase(members, account.Data.UserId);
    if (members.empty())
        m_squads.erase(squad);
    else if (squad->second.Leader == account.Data.UserId)
        squad->second.Leader = members.front();
}
std::vector<const Squad*> Accounts::SquadsFor(const Account& account) {
    if (const auto own = m_squads.find(account.Data.SquadId); own != m_squads.end()) return {&own->second};
    std::vector<const Squad*> found;
    auto add = [&](const Squad& squad) {
        if (squad.Members.size() < MaxSquad && std::ranges::count(found, &squad) == 0) found.push_back(&squad);
    };
    for (int32_t friendly : account.Data.Friends)
        if (const Account* other = Find(friendly))
            if (const auto squad = m_squads.find(other->Data.SquadId); squad != m_squads.end()) add(squad->second);
    int looksAt = 500; // the newest squads mostly have free places
    for (const auto& [id, squad] : std::views::reverse(m_squads)) {
        if (found.size() >= MaxListedSquads || looksAt-- == 0) break;
        add(squad);
    }
    return found;
}

} // namespace server
