#include <algorithm>
#include <type_traits>
#include <utility>

#include "server/accounts/accounts.h"
#include "server/base/limits.h"

// Storing accounts as rows of JSON.
namespace server {

static std::string TextOf(int32_t id) { return std::to_string(id); }
static std::string TextOf(const std::string& id) { return id; }

void Accounts::Touch(int32_t user) { m_touched.insert(user); }

void Accounts::AddReport(const std::string& kind, std::string text) {
    constexpr size_t MaxReports = 1000;     // of each kind
    if (text.size() > MaxJsonBytes) return; // the game sends no texts of this size
    text = WithoutControls(std::move(text));
    auto& list = m_reports[kind];
    int64_t time = ServerClock::Unix();
    if (!list.empty()) time = std::max<int64_t>(time, std::stoll(list.rbegin()->first) + 1);
    m_changedReports[{kind, std::to_string(time)}] = text;
    list[std::to_string(time)] = std::move(text);
    for (; list.size() > MaxReports; list.erase(list.begin())) m_changedReports[{kind, list.begin()->first}].clear();
}
void Accounts::ClearReports() {
    for (const auto& [kind, list] : std::exchange(m_reports, {}))
        for (const auto& [time, text] : list) m_changedReports[{kind, time}].clear();
}

Accounts::Rows Accounts::NextChanges() {
    Rows rows = std::exchange(m_changedReports, {});
    for (const int32_t user : std::exchange(m_touched, {})) {
        Account* account = Find(user);
        std::string text = account ? common::ToJson(*account) : "";
        const size_t hash = std::hash<std::string>()(text);
        if (account && std::exchange(account->StoredHash, hash) == hash) continue;
        rows[{"Accounts", TextOf(user)}] = std::move(text);
        std::string& progress = rows[{"Progress", TextOf(user)}];
        if (!account) continue;
        const Profile& data = account->Data;
        StoredProgress all{data.Mastery, data.Result.TaskList, data.SeasonStart};
        all.Mastery.push_back({data.AvatarId, data.Result.MasteryScore, data.Result.MasteryMaxScore});
        progress = common::ToJson(all);
    }
    auto add = [&rows, ahead = ServerClock::Unix() - m_clock.Now()](const char* table, auto& changed, const auto& all) {
        for (const auto& id : std::exchange(changed, {})) {
            std::string& text = rows[{table, TextOf(id)}];
            const auto found = all.find(id);
            if (found == all.end()) continue;
            auto value = found->second;
            if constexpr (std::is_same_v<decltype(value), Token>) value.Until += ahead;
            text = common::ToJson(value);
        }
    };
    for (const std::string& hash : m_access.Changed)
        if (!m_access.All().contains(hash)) m_secrets.Erase(hash);
    add("Squads", m_touchedSquads, m_squads);
    add("Logins", m_touchedLogins, m_logins);
    add("Platforms", m_touchedPlatforms, m_platforms);
    add("Access", m_access.Changed, m_access.All());
    add("Refresh", m_refresh.Changed, m_refresh.All());
    add("Sessions", m_sessions.Changed, m_sessions.All());
    return rows;
}

void Accounts::Stored::Put(const std::string& table, const std::string& id, const std::string& text) {
    auto read = [&](auto& value) {
        common::ReadJson(common::JsonDocument::Parse(text, table + " " + id).Root(), value);
    };
    if (table == "Accounts") {
        auto account = std::make_unique<Account>();
        read(*account);
        account->StoredHash = std::hash<std::string>()(text);
        const int32_t user = account->Data.UserId;
        LastUser = std::max(LastUser, user);
        Accounts[user] = std::move(account);
    } else if (table == "Squads") {
        read(Squads[std::stoi(id)]);
    } else if (table == "Logins") {
        read(Logins[id]);
    } else if (table == "Platforms") {
        read(Platforms[id]);
    } else if (table == "Progress") {
        read(Progress[std::stoi(id)]);
    } else if (table == "Access" || table == "Refresh" || table == "Sessions") {
        read((table == "Access" ? Access : table == "Refresh" ? Refresh : Sessions)[id]);
    } else {
        Reports[table][id] = text;
    }
}

} // namespace server
