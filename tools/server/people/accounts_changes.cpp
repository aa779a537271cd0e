#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>

#include "tools/server/people/accounts.h"

// What a journal of the accounts says: how all that has changed is now.
namespace tools {
namespace {

using Login = Accounts::Login;
template <class Key, class T>
using Now = std::map<Key, std::optional<T>>; // nothing: it has gone

struct Changes {
    int32_t LastUser = 0;
    Now<int32_t, common::JsonText> Accounts;
    Now<int32_t, Squad> Squads;
    Now<std::string, Login> Logins;
    Now<std::string, int32_t> Platforms;
    Now<std::string, Token> Access, Refresh, Connections, Sessions;
    RECORD(Changes, 0, LastUser, Accounts, Squads, Logins, Platforms, Access, Refresh, Connections, Sessions)
};

template <class Keys, class Map, class T>
void Collect(Keys& changed, const Map& all, Now<typename Map::key_type, T>& now) {
    for (const auto& key : std::exchange(changed, {})) {
        auto found = all.find(key);
        now[key] = found == all.end() ? std::nullopt : std::optional<T>(found->second);
    }
}

template <class Map, class T>
void Put(Map& all, Now<typename Map::key_type, T>& now) {
    for (auto& [key, value] : now)
        if (value)
            all[key] = std::move(*value);
        else
            all.erase(key);
}
// The same for a list in the order of its ids.
template <class T, class Id>
void PutOne(std::vector<T>& all, int32_t id, std::optional<T> value, const Id& idOf) {
    auto at = std::ranges::lower_bound(all, id, {}, idOf);
    const bool isThere = at != all.end() && idOf(*at) == id;
    if (value)
        isThere ? void(*at = std::move(*value)) : void(all.insert(at, std::move(*value)));
    else if (isThere)
        all.erase(at);
}

} // namespace

void Accounts::Watch() {
    m_isWatched = true;
    for (TokenBook* tokens : {&m_access, &m_refresh, &m_connections, &m_sessions}) tokens->IsWatched = true;
}
void Accounts::Know(int32_t user) {
    if (!m_isWatched || m_known.contains(user)) return;
    if (const Account* account = Find(user)) m_known[user] = std::hash<std::string>()(common::ToJson(*account));
}
void Accounts::Touch(int32_t user) {
    if (m_isWatched) m_touched.insert(user);
}

std::string Accounts::NextChange() {
    const bool isSame = m_touched.empty() && m_touchedSquads.empty() && m_touchedLogins.empty() &&
                        m_touchedPlatforms.empty() && m_access.Changed.empty() && m_refresh.Changed.empty() &&
                        m_connections.Changed.empty() && m_sessions.Changed.empty();
    if (isSame) return {};
    Changes changes;
    changes.LastUser = m_lastUser;
    for (const int32_t user : std::exchange(m_touched, {})) {
        const Account* account = Find(user);
        if (!account) {
            m_known.erase(user);
            changes.Accounts[user] = std::nullopt;
            continue;
        }
        std::string text = common::ToJson(*account);
        const size_t hash = std::hash<std::string>()(text);
        const auto [known, isNew] = m_known.try_emplace(user, hash);
        if (isNew || std::exchange(known->second, hash) != hash) changes.Accounts[user] = {std::move(text)};
    }
    Collect(m_touchedSquads, m_squads, changes.Squads);
    Collect(m_touchedLogins, m_logins, changes.Logins);
    Collect(m_touchedPlatforms, m_platforms, changes.Platforms);
    Collect(m_access.Changed, m_access.All(), changes.Access);
    Collect(m_refresh.Changed, m_refresh.All(), changes.Refresh);
    Collect(m_connections.Changed, m_connections.All(), changes.Connections);
    Collect(m_sessions.Changed, m_sessions.All(), changes.Sessions);
    const bool isEmpty = changes.Accounts.empty() && changes.Squads.empty() && changes.Logins.empty() &&
                         changes.Platforms.empty() && changes.Access.empty() && changes.Refresh.empty() &&
                         changes.Connections.empty() && changes.Sessions.empty();
    if (isEmpty) return {};
    const int64_t ahead = ServerClock::Unix() - m_clock.Now();
    for (auto* tokens : {&changes.Access, &changes.Refresh, &changes.Connections, &changes.Sessions})
        for (auto& [hash, token] : *tokens)
            if (token) token->Until += ahead;
    return common::ToJson(changes);
}

void Accounts::Stored::Apply(const std::string& change) {
    auto changes = common::FromJson<Changes>(change);
    std::vector<std::pair<int32_t, std::optional<Account>>> accounts;
    for (const auto& [user, text] : changes.Accounts)
        accounts.emplace_back(user, text ? std::optional(common::FromJson<Account>(text->Text)) : std::nullopt);
    LastUser = std::max(LastUser, changes.LastUser);
    for (auto& [user, account] : accounts) {
        if (!account) {
            Gone.insert(user);
            continue;
        }
        Gone.erase(user);
        PutOne(Accounts, user, std::move(account), [](const Account& each) { return each.Data.UserId; });
    }
    for (auto& [id, squad] : changes.Squads)
        PutOne(Squads, id, std::move(squad), [](const Squad& each) { return each.Id; });
    Put(Logins, changes.Logins), Put(Platforms, changes.Platforms);
    Put(Access, changes.Access), Put(Refresh, changes.Refresh);
    Put(Connections, changes.Connections), Put(Sessions, changes.Sessions);
}

} // namespace tools
