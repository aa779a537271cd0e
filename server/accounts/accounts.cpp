#include "server/accounts/accounts.h"

#include <algorithm>

#include "wire/quic.h"

namespace server {
namespace {

constexpr int64_t Hour = 3'600'000, AccessLifetime = 2 * Hour;
constexpr int64_t SignInLifetime = 180 * 24 * Hour; // of an unused refresh token; session tokens don't expire
// Inactivity after which accounts of visitors may be deleted.
constexpr int64_t GuestLifetime = 2 * Hour;         // guests without any progress
constexpr int64_t VisitorLifetime = 30 * 24 * Hour; // all others
constexpr size_t MaxFriends = 100;
constexpr size_t MaxName = 64; // bytes

} // namespace

void Accounts::AddName(const Account& account) {
    for (const std::string& name : {account.Data.UserName, account.Login})
        if (!name.empty()) m_names.emplace(FoldedName(name), account.Data.UserId);
}
void Accounts::RemoveName(const Account& account) {
    for (const std::string& name : {account.Data.UserName, account.Login})
        m_names.erase({FoldedName(name), account.Data.UserId});
}

Account& Accounts::Create(std::string name) {
    auto account = std::make_unique<Account>();
    Profile& data = account->Data;
    do ++m_lastUser;
    while (IsNameTaken(GuestName(m_lastUser), 0)); // a player has chosen this name
    data.UserId = m_lastUser;
    data.UserName = name.empty() ? GuestName(data.UserId) : std::move(name);
    data.AvatarId = m_tables.Avatars.front().Id;
    data.SkinId = data.AvatarId * 100 + 1;
    data.BuysHeroes = true;
    account->OfflineSince = ServerClock::Unix() + m_clock.Skipped;
    AddName(*account);
    Touch(data.UserId);
    return *(m_accounts[data.UserId] = std::move(account));
}

std::string Accounts::IssueToken(TokenBook& book, int64_t life, Token token) {
    constexpr size_t MaxTokens = 8; // tokens of each kind per player
    const int32_t user = token.User;
    std::string gone;
    const std::string text = book.Issue(m_clock.Now(), life, std::move(token), MaxTokens, &gone);
    if (&book == &m_access) FindAccess(text);
    // Tokens of a discarded session couldn't be revoked by signing out any more.
    if (&book == &m_sessions && !gone.empty())
        for (TokenBook* tokens : {&m_access, &m_refresh}) tokens->RevokeSignIn(user, gone);
    return text;
}
Accounts::SignedIn Accounts::StartSession(Account& account, bool isNew, const std::string& device) {
    SignedIn in;
    in.Account = &account;
    in.IsNew = isNew;
    const std::string hash = device.empty() ? "" : HashOf(device);
    in.SessionToken = IssueToken(m_sessions, SignInLifetime, {.User = account.Data.UserId, .Phone = hash});
    in.AccessToken = NewAccessToken(account, HashOf(in.SessionToken));
    return in;
}

bool Accounts::IsKnown(const std::string& sessionToken) {
    return m_sessions.Find(HashOf(sessionToken), m_clock.Now()) != nullptr;
}
Accounts::SignedIn Accounts::ResumeSession(const std::string& sessionToken) {
    const std::string hash = HashOf(sessionToken);
    Token* found = m_sessions.Find(hash, m_clock.Now());
    if (!found) return StartSession(Create({}), true);
    found->Until = m_clock.Now() + SignInLifetime;
    m_sessions.Changed.push_back(hash);
    SignedIn in;
    in.Account = Find(found->User);
    in.AccessToken = NewAccessToken(*in.Account, hash);
    in.SessionToken = sessionToken;
    return in;
}
Token Accounts::EndSession(const std::string& sessionToken, bool stays) {
    const std::string hash = HashOf(sessionToken);
    const Token* found = m_sessions.Find(hash, m_clock.Now());
    if (!found) return {};
    const int32_t user = found->User;
    for (TokenBook* tokens : {&m_access, &m_refresh}) tokens->RevokeSignIn(user, hash);
    if (!stays) m_sessions.Erase(hash);
    return {.User = user, .SignIn = hash};
}

std::vector<int32_t> Accounts::FindByName(const std::string& name) const {
    std::vector<int32_t> users;
    const std::string look = FoldedName(name);
    for (auto each = m_names.lower_bound({look, INT32_MIN}); each != m_names.end() && each->first == look; ++each) {
        if (m_accounts.at(each->second)->Data.UserName == name) return {each->second};
        users.push_back(each->second);
    }
    return users;
}
bool Accounts::IsNameTaken(const std::string& name, int32_t user) const {
    return std::ranges::any_of(FindByName(name), [user](int32_t each) { return each != user; });
}
std::string Accounts::LoginOf(const std::string& name) const {
    if (!m_logins.contains(name))
        for (const int32_t user : FindByName(name))
            if (const std::string& login = m_accounts.at(user)->Login; !login.empty()) return login;
    return name;
}
const char* Accounts::Rename(Account& account, const std::string& wanted) {
    std::string name = NormalizeName(wanted);
    if (!IsValidName(name)) return BadName;
    if (IsNameTaken(name, account.Data.UserId)) return TakenName;
    RemoveName(account);
    account.Data.UserName = std::move(name);
    AddName(account);
    Touch(account.Data.UserId);
    return nullptr;
}
Accounts::SignedIn Accounts::SignInWithPlatform(const std::string& kind, const std::string& code) {
    if ((kind != "games" && kind != "apple") || !IsValidName(code)) return Refused("The platform doesn't know you.");
    const std::string key = kind + " " + code;
    int32_t& user = m_platforms[key];
    if (user != 0) return StartSession(*Find(user), false);
    Account& account = Create(IsNameTaken(code, 0) ? std::string() : code);
    user = account.Data.UserId;
    account.Platform = key;
    m_touchedPlatforms.insert(key);
    return StartSession(account, true);
}

void Accounts::Use(Token& token) {
    if (!token.Replaces.empty()) m_refresh.Erase(std::exchange(token.Replaces, {}));
}
std::string Accounts::NewAccessToken(const Account& account, const std::string& signIn) {
    m_lastSignIn = std::max(ServerClock::Unix(), m_lastSignIn + 1); // increases even if the system clock was set back
    return IssueToken(m_access, AccessLifetime, {.User = account.Data.UserId, .SignIn = signIn, .Since = m_lastSignIn});
}
// The secret is derived from the token itself, which isn't stored. After a restart the token comes with the client's
// next HTTP request, which precedes any new UDP connection.
Token* Accounts::FindAccess(std::string_view accessToken) {
    const std::string hash = HashOf(accessToken);
    Token* found = m_access.Find(hash, m_clock.Now());
    if (found && m_secrets.Find(hash).empty()) m_secrets.Set(hash, wire::PresharedKey(accessToken).Secret);
    return found;
}
Account* Accounts::ByToken(std::string_view accessToken, std::string* signIn) {
    Token* found = FindAccess(accessToken);
    if (!found) return nullptr;
    Use(*found);
    if (signIn) *signIn = found->SignIn;
    return Find(found->User);
}
const Token* Accounts::ByIdentity(const std::string& identity) {
    Token* found = m_access.Find(identity, m_clock.Now());
    if (found) Use(*found);
    return found;
}
std::string Accounts::NewRefreshToken(std::string_view accessToken) {
    const Token* found = m_access.Find(HashOf(accessToken), m_clock.Now());
    if (!found) return {};
    return IssueToken(m_refresh, SignInLifetime, {.User = found->User, .SignIn = found->SignIn, .Since = found->Since});
}
Accounts::Keys Accounts::RefreshTokens(std::string_view refreshToken) {
    const std::string old = HashOf(refreshToken);
    Token* found = m_refresh.Find(old, m_clock.Now());
    if (!found) return {};
    Use(*found);
    const Token next{.User = found->User, .Replaces = old, .SignIn = found->SignIn, .Since = found->Since};
    return {IssueToken(m_access, AccessLifetime, next), IssueToken(m_refresh, SignInLifetime, next)};
}

Account* Accounts::Find(int32_t user) {
    auto found = m_accounts.find(user);
    return found == m_accounts.end() ? nullptr : found->second.get();
}
void Accounts::RequestFriendship(int32_t user, Account& account) {
    std::vector<int32_t>& requests = account.FriendRequests;
    const bool hasAsked = std::ranges::count(requests, user) + std::ranges::count(account.Data.Friends, user) > 0;
    if (hasAsked || user == account.Data.UserId) return;
    Touch(account.Data.UserId);
    requests.push_back(user);
    if (requests.size() <= MaxFriends) return;
    auto isStranger = [&account](int32_t each) { return std::ranges::count(account.Data.Met, each) == 0; };
    const auto stranger = std::ranges::find_if(requests, isStranger); // the oldest from a player not met in battle
    requests.erase(stranger == requests.end() ? requests.begin() : stranger);
}
bool Accounts::AcceptFriendship(Account& account, int32_t other) {
    if (std::ranges::count(account.Data.Friends, other) > 0) return true;
    Account* friendly = Find(other);
    if (!friendly || std::erase(account.FriendRequests, other) == 0) return false;
    Touch(other);
    std::vector<int32_t>&ownFriends = account.Data.Friends, &otherFriends = friendly->Data.Friends;
    if (ownFriends.size() >= MaxFriends || otherFriends.size() >= MaxFriends) return false;
    ownFriends.push_back(other);
    otherFriends.push_back(account.Data.UserId);
    std::erase(friendly->FriendRequests, account.Data.UserId); // they may have sent requests to each other
    return true;
}
void Accounts::RecordEncounter(Account& account, int32_t other) {
    std::vector<int32_t>& met = account.Data.Met;
    std::erase(met, other);
    met.insert(met.begin(), other);
    if (met.size() > Profile::MaxMet) met.pop_back();
}
void Accounts::EndFriendship(Account& account, int32_t other) {
    std::erase(account.Data.Friends, other);
    if (Account* friendly = Find(other)) std::erase(friendly->Data.Friends, account.Data.UserId);
    Touch(other);
}
void Accounts::Remove(int32_t user) {
    Account* account = Find(user);
    if (!account) return;
    LeaveSquad(*account);
    // The friends' accounts aren't marked as changed: they may be a hundred each, and many accounts are removed at
    // once. Load drops removed friends when it loads the accounts.
    for (int32_t other : account->Data.Friends)
        if (Account* friendly = Find(other)) std::erase(friendly->Data.Friends, user);
    for (TokenBook* tokens : {&m_access, &m_refresh, &m_sessions}) tokens->RevokeAll(user);
    if (m_logins.erase(account->Login) > 0) m_touchedLogins.insert(account->Login);
    if (m_platforms.erase(account->Platform) > 0) m_touchedPlatforms.insert(account->Platform);
    RemoveName(*account);
    m_accounts.erase(user);
    Touch(user);
}

static bool HasProgress(const Account& account) {
    const Profile& data = account.Data;
    return account.PassExp > 0 || data.Gold > 0 || !data.Chests.empty() || !data.Items.empty() || !data.Guide.empty() ||
           !data.Challenges.empty() || !data.Friends.empty() || data.SquadId != 0;
}
std::vector<int32_t> Accounts::NextInactive(size_t looksAt) {
    std::vector<int32_t> users;
    if (m_accounts.size() <= CleanupThreshold) return users;
    // The earlier time: the system clock may have jumped ahead since the start, or have been ahead then.
    const int64_t now = std::min(m_begun + m_clock.Now(), ServerClock::Unix() + m_clock.Skipped);
    auto next = m_accounts.upper_bound(m_lastChecked);
    for (; next != m_accounts.end() && looksAt > 0; ++next, --looksAt) {
        m_lastChecked = next->first;
        const Account& account = *next->second;
        const int64_t life = account.IsGuest() && !HasProgress(account) ? GuestLifetime : VisitorLifetime;
        if (IsVisitor(account) && account.OfflineSince < now - life) users.push_back(next->first);
    }
    if (next == m_accounts.end()) m_lastChecked = 0;
    return users;
}

// For an account saved by an older server, for which all heroes share one mastery.
static void RestoreProgress(const ServerTables& tables, Account& account, const StoredProgress& before) {
    Profile& profile = account.Data;
    BattleNumbers& numbers = profile.Result;
    const HeroMastery shared{0, numbers.MasteryScore, numbers.MasteryMaxScore};
    profile.Mastery = before.Mastery;
    const auto chosen = std::ranges::find(profile.Mastery, profile.AvatarId, &HeroMastery::HeroId);
    if (chosen != profile.Mastery.end()) {
        numbers.MasteryScore = std::max(shared.Score, chosen->Score);
        numbers.MasteryMaxScore = std::max(shared.MaxScore, chosen->MaxScore);
        profile.Mastery.erase(chosen);
    }
    for (const int32_t hero : profile.Heroes)
        if (hero != profile.AvatarId && std::ranges::count(profile.Mastery, hero, &HeroMastery::HeroId) == 0)
            profile.Mastery.push_back({hero, shared.Score, shared.MaxScore});
    ptrdiff_t ofSeason = 0; // come first, as that server has replaced them
    for (const TaskProgress& task : before.Tasks) {
        std::vector<TaskProgress>& tasks = numbers.TaskList;
        if (std::ranges::count(tasks, task.Id, &TaskProgress::Id) > 0) continue;
        tasks.insert(tables.IsSeasonTask(task.Id) ? tasks.begin() + ofSeason++ : tasks.end(), task);
    }
    profile.GiftDays = account.DaysBack;
    profile.SeasonStart = before.SeasonStart;
}

void Accounts::Load(Stored stored) {
    for (auto& [user, account] : stored.Accounts) {
        Profile& data = account->Data;
        if (data.UserName.size() > MaxName || !IsUtf8(data.UserName)) // saved before names were limited
            data.UserName = GuestName(data.UserId);
        if (!m_tables.HasSkin(data.AvatarId, data.SkinId)) { // the content has other heroes now
            if (!m_tables.HasHero(data.AvatarId)) data.AvatarId = m_tables.Avatars.front().Id;
            data.SkinId = data.AvatarId * 100 + 1;
        }
        if (!m_tables.HasKillSign(data.KillEffectId)) data.KillEffectId = 0;
        if (data.SeasonStart == 0) RestoreProgress(m_tables, *account, stored.Progress[user]);
        if (!std::exchange(data.BuysHeroes, true)) // saved when heroes and skins were free: the player keeps them
            for (const ItemRow& item : m_tables.Items)
                if (item.Type == "HERO" || (item.Type == "SKIN" && item.Source != "Pay"))
                    data.Items.push_back({item.Id, 1});
    }
    m_accounts = std::move(stored.Accounts);
    m_secrets.Clear();
    m_reports = std::move(stored.Reports);
    auto hasNoAccount = [this](const auto& entry) { return !m_accounts.contains(entry.second.User); };
    const int64_t now = ServerClock::Unix();
    int64_t last = 0; // the latest sign-in
    for (const auto& [hash, session] : stored.Sessions) last = std::max(last, session.Until - SignInLifetime);
    // Nobody could sign in and renew tokens, so they and inactive accounts live longer.
    const bool wasOff = last > 0 && now - last > 24 * Hour;
    for (auto& [user, account] : m_accounts) {
        if (!wasOff || !IsVisitor(*account)) continue;
        account->OfflineSince += now - last;
        Touch(user);
    }
    for (auto [tokens, book] :
         {std::pair(&stored.Access, &m_access), {&stored.Refresh, &m_refresh}, {&stored.Sessions, &m_sessions}}) {
        std::erase_if(*tokens, hasNoAccount);
        for (auto& [hash, token] : *tokens) {
            token.Until += m_clock.Now() - (wasOff ? last : now);
            m_lastSignIn = std::max(m_lastSignIn, token.Since);
            if (wasOff) book->Changed.push_back(hash);
        }
        book->Set(std::move(*tokens));
    }
    std::erase_if(stored.Logins, hasNoAccount);
    std::erase_if(stored.Platforms, [&](const auto& entry) { return !m_accounts.contains(entry.second); });
    m_lastUser = std::max(m_lastUser, stored.LastUser);
    for (const auto& [name, login] : stored.Logins) m_accounts[login.User]->Login = name;
    for (const auto& [code, user] : stored.Platforms) m_accounts[user]->Platform = code;
    m_names.clear();
    for (auto& [user, account] : m_accounts) {
        AddName(*account);
        std::erase_if(account->Data.Friends, [this](int32_t other) { return !m_accounts.contains(other); });
    }
    m_squads = std::move(stored.Squads);
    for (auto& [id, squad] : m_squads) {
        squad.FoldedName = FoldedName(squad.Name);
        if (!m_tables.HasSquadIcon(squad.Icon)) squad.Icon = 0;
    }
    m_logins = std::move(stored.Logins);
    m_platforms = std::move(stored.Platforms);
}

} // namespace server
