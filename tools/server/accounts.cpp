#include "tools/server/accounts.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>

#include <algorithm>
#include <array>
#include <condition_variable>
#include <mutex>
#include <random>
#include <ranges>
#include <tuple>

#include "common/errors.h"

namespace tools {
namespace {

constexpr int64_t Hour = 3'600'000, AccessLife = 2 * Hour;
constexpr int64_t SignInLife = 180 * 24 * Hour; // of who doesn't come
constexpr int64_t GuestLife = 2 * Hour;         // of who has never played,
constexpr int64_t VisitorLife = 7 * 24 * Hour;  // but has done something else,
constexpr int64_t NamedLife = 30 * 24 * Hour;   // or has a name of his own,
constexpr int64_t LeastLife = 20'000;           // and when there are too many
constexpr size_t MaxFriends = 100, MaxSquad = 20, MaxListedSquads = 50;
constexpr size_t MaxName = 64;    // bytes
constexpr int HashedAtOnce = 3;   // passwords; the server's other threads are for the others
constexpr size_t MostHashed = 32; // that wait for it
constexpr int WrongTries = 5, WrongWhileGuessed = 3;
constexpr size_t MostTries = 50'000; // remembered
constexpr int64_t ClosedFor = 30'000, ClosedLong = 24 * 3'600'000;
constexpr size_t MostPhones = 4; // of a player

Accounts::SignedIn Refused(std::string problem) {
    Accounts::SignedIn refused;
    refused.Problem = std::move(problem);
    return refused;
}

// Those who wait until their passwords are hashed, in two rows that take turns. In each, the next one is he whose last
// turn is the longest ago; when too many wait, the last one goes of whom most do, and by lot among equals.
class HashingQueue {
  public:
    bool Enter(const SignInTurn& whose) { // false: he had to go
        std::unique_lock lock(m_lock);
        Waiting me{whose.Name, m_lots()};
        Row& row = m_rows[whose.HasFought];
        if (row.Waits.size() >= MostHashed / 2) {
            auto share = [&row](const Waiting* each) {
                return std::tuple(std::ranges::count(row.Waits, each->Name, &Waiting::Name), row.LastTurn(each),
                                  each->Lot);
            };
            auto most = std::ranges::max_element(row.Waits, {}, share);
            auto mine = share(&me);
            ++std::get<0>(mine);
            if (share(*most) <= mine) return false;
            (*most)->State = Waiting::Refused;
            row.Waits.erase(most);
        }
        row.Waits.push_back(&me);
        CallNext();
        m_called.wait(lock, [&me] { return me.State != Waiting::Waits; });
        return me.State == Waiting::Goes;
    }
    void Leave() {
        std::lock_guard lock(m_lock);
        ++m_free;
        CallNext();
    }

  private:
    struct Waiting {
        std::string Name;
        uint_fast32_t Lot = 0;
        enum { Waits, Goes, Refused } State = Waits;
    };
    struct Row {
        std::vector<Waiting*> Waits;                    // the oldest first
        std::unordered_map<std::string, int64_t> Turns; // the last one of each
        int64_t Turn = 0;

        // One of some minutes ago counts no longer: else whoever comes from ever new addresses goes before all others.
        int64_t LastTurn(const Waiting* each) const {
            constexpr int64_t Counted = 20'000;
            auto turn = Turns.find(each->Name);
            return turn == Turns.end() ? 0 : std::max<int64_t>(0, turn->second - Turn + Counted);
        }
        void CallNext() {
            constexpr size_t MostTurns = 50'000; // remembered
            if (Turns.size() > MostTurns)
                std::erase_if(Turns, [this](const auto& each) { return each.second <= Turn - int64_t(MostTurns) / 2; });
            auto next = std::ranges::min_element(Waits, {}, [this](const Waiting* each) { return LastTurn(each); });
            (*next)->State = Waiting::Goes;
            Turns[(*next)->Name] = ++Turn;
            Waits.erase(next);
        }
    };
    void CallNext() {
        for (; m_free > 0 && !(m_rows[0].Waits.empty() && m_rows[1].Waits.empty()); --m_free) {
            m_next = !m_next;
            m_rows[m_rows[m_next].Waits.empty() ? !m_next : m_next].CallNext();
        }
        m_called.notify_all();
    }

    std::mutex m_lock;
    std::condition_variable m_called;
    std::array<Row, 2> m_rows; // who has fought has the second
    bool m_next = false;
    std::minstd_rand m_lots{std::random_device{}()};
    int m_free = HashedAtOnce;
};

} // namespace

std::optional<std::string> HashPassword(const std::string& password, const std::string& salt, const SignInTurn& whose) {
    static HashingQueue queue;
    if (!queue.Enter(whose)) return {};
    unsigned char hash[32];
    PKCS5_PBKDF2_HMAC(password.data(), int(password.size()), reinterpret_cast<const unsigned char*>(salt.data()),
                      int(salt.size()), 100'000, EVP_sha256(), sizeof hash, hash);
    queue.Leave();
    return Hex(hash, sizeof hash);
}

void Accounts::AddName(const Account& account) {
    m_names.emplace(account.Data.UserName, account.Data.UserId);
    m_looks.emplace(LookOf(account.Data.UserName), account.Data.UserId);
}
void Accounts::RemoveName(const Account& account) {
    m_names.erase({account.Data.UserName, account.Data.UserId});
    m_looks.erase({LookOf(account.Data.UserName), account.Data.UserId});
}

Account& Accounts::Create(std::string name) {
    auto account = std::make_unique<Account>();
    Profile& data = account->Data;
    data.UserId = ++m_lastUser;
    data.UserName = name.empty() ? GuestName(data.UserId) : std::move(name);
    data.AvatarId = m_tables.Avatars.front().Id;
    data.SkinId = data.AvatarId * 100 + 1;
    for (const TaskRow& task : m_tables.Tasks) data.Result.TaskList.push_back({task.Id, 0});
    data.Season = m_tables.Index;
    data.BuysHeroes = true;
    account->OfflineSince = ServerClock::Unix() + m_clock.Skipped;
    account->Since = m_clock.Now();
    AddName(*account);
    Touch(data.UserId);
    return *(m_accounts[data.UserId] = std::move(account));
}

std::string Accounts::Give(TokenBook& book, int64_t life, Token token) {
    constexpr size_t Most = 8, MostOfNewcomer = 3; // who may be one of very many
    const int32_t user = token.User;
    const Account* account = Find(user);
    std::string gone;
    const std::string text =
        book.Give(m_clock.Now(), life, std::move(token), account && HasFought(*account) ? Most : MostOfNewcomer, &gone);
    // He couldn't sign out there any more.
    if (&book == &m_sessions && !gone.empty())
        for (TokenBook* tokens : {&m_access, &m_refresh, &m_connections}) tokens->EndSignIn(user, gone);
    return text;
}
Accounts::SignedIn Accounts::Enter(Account& account, bool isNew) {
    SignedIn in;
    in.Who = &account;
    in.IsNew = isNew;
    in.SessionToken = Give(m_sessions, SignInLife, {.User = account.Data.UserId});
    in.AccessToken = NewAccessToken(account, HashOf(in.SessionToken));
    return in;
}

bool Accounts::IsKnown(const std::string& sessionToken) {
    return m_sessions.Find(HashOf(sessionToken), m_clock.Now()) != nullptr;
}
Accounts::SignedIn Accounts::Resume(const std::string& sessionToken) {
    const std::string hash = HashOf(sessionToken);
    Token* found = m_sessions.Find(hash, m_clock.Now());
    if (!found) {
        Account& guest = Create({});
        guest.IsGuest = true;
        return Enter(guest, true);
    }
    found->Until = m_clock.Now() + SignInLife;
    SignedIn in;
    in.Who = Find(found->User);
    in.AccessToken = NewAccessToken(*in.Who, hash);
    in.SessionToken = sessionToken;
    return in;
}
Token Accounts::EndSession(const std::string& sessionToken, bool stays) {
    const std::string hash = HashOf(sessionToken);
    const Token* found = m_sessions.Find(hash, m_clock.Now());
    if (!found) return {};
    const int32_t user = found->User;
    for (TokenBook* tokens : {&m_access, &m_refresh, &m_connections}) tokens->EndSignIn(user, hash);
    if (!stays) m_sessions.Erase(hash);
    return {.User = user, .SignIn = hash};
}

std::string Accounts::SaltOf(const std::string& name) const {
    auto found = m_logins.find(name);
    return found == m_logins.end() ? RandomToken() : found->second.Salt;
}
bool Accounts::IsTaken(const std::string& name, int32_t user) const {
    auto login = m_logins.find(name);
    if (login != m_logins.end() && login->second.User != user) return true;
    const std::string look = LookOf(name);
    if (LooksLikeGuest(look) && look != LookOf(GuestName(user)) && !m_looks.contains({look, user})) return true;
    auto each = m_looks.lower_bound({look, INT32_MIN});
    if (each != m_looks.end() && each->first == look && each->second == user) ++each;
    return each != m_looks.end() && each->first == look;
}
std::vector<int32_t> Accounts::Called(const std::string& name) const {
    std::vector<int32_t> users;
    for (auto each = m_names.lower_bound({name, INT32_MIN}); each != m_names.end() && each->first == name; ++each)
        users.push_back(each->second);
    return users;
}
void Accounts::Rename(Account& account, const std::string& name) {
    RemoveName(account);
    account.Data.UserName = name;
    AddName(account);
    Touch(account.Data.UserId);
}
Accounts::Place Accounts::PlaceOf(const std::string& name, const Origin& from) const {
    auto login = m_logins.find(name);
    const std::string phone = HashOf(from.Phone);
    if (login != m_logins.end() && std::ranges::count(login->second.Phones, phone) > 0) return {phone, true};
    return {from.Address, false};
}
SignInTurn Accounts::TurnOf(const std::string& name, const Origin& from) const {
    auto login = m_logins.find(name);
    if (login == m_logins.end() || !PlaceOf(name, from).IsKnown) return {from.Address, false};
    auto account = m_accounts.find(login->second.User);
    const bool hasFought = account != m_accounts.end() && HasFought(*account->second);
    return {hasFought ? name : from.Address, hasFought};
}
void Accounts::KeepPhone(const std::string& name, const std::string& phone) {
    std::vector<std::string>& his = m_logins[name].Phones;
    const std::string hash = HashOf(phone);
    if (phone.size() < 32 || (!his.empty() && his.front() == hash)) return;
    std::erase(his, hash);
    his.insert(his.begin(), hash);
    if (his.size() > MostPhones) his.pop_back();
    if (m_isWatched) m_touchedLogins.insert(name);
}
// Anybody can ask from any number of places. Once many have been wrong about a name, each place where it has never
// signed in has a few tries a day; its owner's phones notice nothing. Nor can one usual password be tried for all
// names.
bool Accounts::IsGuessed(const std::string& name, const Place& from) const {
    return !from.IsKnown && !m_wrongOfName.Has(name, 1, m_clock.Now() * 1000);
}
static int32_t NumberOf(const std::string& address) { return std::stoi(HashOf(address).substr(0, 7), nullptr, 16); }
bool Accounts::IsHome(const std::string& name, const Origin& origin) const {
    auto login = m_logins.find(name);
    auto account = login == m_logins.end() ? m_accounts.end() : m_accounts.find(login->second.User);
    return account != m_accounts.end() && account->second->From == NumberOf(origin.Address);
}
const char* Accounts::WhyNot(const std::string& name, const Origin& origin) {
    const Place from = PlaceOf(name, origin);
    const int64_t now = m_clock.Now();
    auto tries = m_tries.find({name, from.Name});
    const bool isGuessed = IsGuessed(name, from);
    if (!from.IsKnown && !IsHome(name, origin) && !m_wrongOfAll.Has(HashOf(m_pepper + origin.Password), 1, now * 1000))
        return OthersGuess;
    if (tries != m_tries.end() && tries->second.Until > now &&
        tries->second.Count >= (isGuessed ? WrongWhileGuessed : WrongTries))
        return isGuessed ? OthersGuess : TooManyWrong;
    return m_wrong.Has(from.Name, 1, now * 1000) ? nullptr : TooManyWrong;
}
Accounts::SignedIn Accounts::WithPassword(bool isLogin, const std::string& name, const std::string& salt,
                                          const std::string& hash, const Origin& origin) {
    auto found = m_logins.find(name);
    if (!isLogin) {
        if (!IsGoodName(name)) return Refused(BadName);
        if (IsTaken(name, 0)) return Refused(TakenName);
        Account& account = Create(name);
        account.Login = name;
        m_logins[name] = {account.Data.UserId, salt, hash, {}};
        if (m_isWatched) m_touchedLogins.insert(name);
        KeepPhone(name, origin.Phone);
        return Enter(account, true);
    }
    if (const char* why = WhyNot(name, origin)) return Refused(why);
    const Place from = PlaceOf(name, origin);
    const std::string* right = found == m_logins.end() ? nullptr : &found->second.Hash;
    if (!right || hash.size() != right->size() || CRYPTO_memcmp(hash.data(), right->data(), hash.size()) != 0) {
        const int64_t now = m_clock.Now();
        m_wrong.Take(from.Name, 1, now * 1000);
        if (right) {
            if (!from.IsKnown) {
                m_wrongOfName.Take(name, 1, now * 1000);
                m_wrongOfAll.Take(HashOf(m_pepper + origin.Password), 1, now * 1000);
            }
            if (m_tries.size() >= m_tidyTriesAt) {
                std::erase_if(m_tries, [now](const auto& entry) { return entry.second.Until <= now; });
                if (m_tries.size() > MostTries) m_tries.clear(); // what is counted for names and addresses stays
                m_tidyTriesAt = std::max<size_t>(1000, m_tries.size() * 2);
            }
            Tries& tries = m_tries[{name, from.Name}];
            if (tries.Until <= now) tries.Count = 0;
            ++tries.Count, tries.Until = now + (IsGuessed(name, from) ? ClosedLong : ClosedFor);
        }
        return Refused("Wrong name or password.");
    }
    m_tries.erase({name, from.Name});
    KeepPhone(name, origin.Phone);
    return Enter(*Find(found->second.User), false);
}

Accounts::SignedIn Accounts::WithPlatform(const std::string& kind, const std::string& code) {
    if ((kind != "games" && kind != "apple") || !IsGoodName(code)) return Refused("The platform doesn't know you.");
    const std::string key = kind + " " + code;
    int32_t& user = m_platforms[key];
    if (user != 0) return Enter(*Find(user), false);
    Account& account = Create(IsTaken(code, 0) ? std::string() : code);
    user = account.Data.UserId;
    account.Platform = key;
    if (m_isWatched) m_touchedPlatforms.insert(key);
    return Enter(account, true);
}

void Accounts::Use(Token& token) {
    if (!token.Replaces.empty()) m_refresh.Erase(std::exchange(token.Replaces, {}));
}
std::string Accounts::NewAccessToken(const Account& account, const std::string& signIn) {
    return Give(m_access, AccessLife, {.User = account.Data.UserId, .SignIn = signIn});
}
Account* Accounts::ByToken(std::string_view accessToken, std::string* signIn) {
    Token* found = m_access.Find(HashOf(accessToken), m_clock.Now());
    if (!found) return nullptr;
    Use(*found);
    if (signIn) *signIn = found->SignIn;
    return Find(found->User);
}
const Token* Accounts::ByKey(std::string_view connectionKey) {
    return m_connections.Find(HashOf(connectionKey), m_clock.Now());
}
Accounts::Keys Accounts::NewKeys(std::string accessToken) {
    const Token* found = m_access.Find(HashOf(accessToken), m_clock.Now());
    if (!found) return {};
    const Token next{.User = found->User, .SignIn = found->SignIn};
    return {std::move(accessToken), Give(m_refresh, SignInLife, next), Give(m_connections, AccessLife, next)};
}
Accounts::Keys Accounts::Renew(std::string_view refreshToken) {
    const std::string old = HashOf(refreshToken);
    Token* found = m_refresh.Find(old, m_clock.Now());
    if (!found) return {};
    Use(*found);
    const Token next{.User = found->User, .Replaces = old, .SignIn = found->SignIn};
    return {Give(m_access, AccessLife, next), Give(m_refresh, SignInLife, next),
            Give(m_connections, AccessLife, {.User = next.User, .SignIn = next.SignIn})};
}

Account* Accounts::Find(int32_t user) {
    auto found = m_accounts.find(user);
    return found == m_accounts.end() ? nullptr : found->second.get();
}
void Accounts::AskToBeFriends(int32_t user, Account& whom) {
    std::vector<int32_t>& requests = whom.FriendRequests;
    const bool hasAsked = std::ranges::count(requests, user) + std::ranges::count(whom.Data.Friends, user) > 0;
    if (hasAsked || user == whom.Data.UserId) return; // he may ask again and again
    Touch(whom.Data.UserId);
    requests.push_back(user);
    if (requests.size() <= MaxFriends) return;
    auto isStranger = [&whom](int32_t each) { return std::ranges::count(whom.Data.Met, each) == 0; };
    const auto stranger = std::ranges::find_if(requests, isStranger); // the oldest one
    requests.erase(stranger == requests.end() ? requests.begin() : stranger);
}
bool Accounts::BecomeFriends(Account& who, int32_t other) {
    Account* friendly = Find(other);
    if (!friendly || std::erase(who.FriendRequests, other) == 0) return false;
    Touch(other);
    std::vector<int32_t>&his = who.Data.Friends, &others = friendly->Data.Friends;
    if (std::ranges::count(his, other) > 0) return true;
    if (his.size() >= MaxFriends || others.size() >= MaxFriends) return false;
    his.push_back(other);
    others.push_back(who.Data.UserId);
    std::erase(friendly->FriendRequests, who.Data.UserId); // both may have asked
    return true;
}
void Accounts::Meet(Account& who, int32_t other) {
    std::vector<int32_t>& met = who.Data.Met;
    std::erase(met, other);
    met.insert(met.begin(), other);
    if (met.size() > Profile::MaxMet) met.pop_back();
}
void Accounts::PartFriends(Account& who, int32_t other) {
    std::erase(who.Data.Friends, other);
    if (Account* friendly = Find(other)) std::erase(friendly->Data.Friends, who.Data.UserId);
    Touch(other);
}
bool Accounts::FoundSquad(Account& who, const std::string& name, int32_t icon) {
    const std::string look = LookOf(name);
    auto isTaken = [&look](const auto& entry) { return entry.second.Look == look; };
    if (who.Data.SquadId != 0 || !IsGoodName(name) || !m_tables.HasSquadIcon(icon) ||
        std::ranges::any_of(m_squads, isTaken))
        return false;
    if (m_squads.size() >= MostSquads && !EndSquad()) return false;
    const int32_t id = m_squads.empty() ? 1 : m_squads.rbegin()->first + 1, user = who.Data.UserId;
    m_squads[id] = {id, icon, user, name, {user}, look};
    if (m_isWatched) m_touchedSquads.insert(id);
    who.Data.SquadId = id;
    return true;
}
// Of somebody who has hardly fought and is alone in it: the one who went longest ago.
bool Accounts::EndSquad() {
    Account* gone = nullptr;
    for (const auto& [id, squad] : m_squads) {
        Account* leader = squad.Members.size() == 1 ? Find(squad.Leader) : nullptr;
        if (leader && leader->Fights < Account::Novice && (!gone || leader->OfflineSince < gone->OfflineSince))
            gone = leader;
    }
    if (!gone) return false;
    Touch(gone->Data.UserId);
    LeaveSquad(*gone);
    return true;
}
bool Accounts::JoinSquad(Account& who, int32_t id) {
    auto squad = m_squads.find(id);
    if (who.Data.SquadId != 0 || squad == m_squads.end() || squad->second.Members.size() >= MaxSquad) return false;
    squad->second.Members.push_back(who.Data.UserId);
    if (m_isWatched) m_touchedSquads.insert(id);
    who.Data.SquadId = id;
    return true;
}
void Accounts::LeaveSquad(Account& who) {
    auto squad = m_squads.find(std::exchange(who.Data.SquadId, 0));
    if (squad == m_squads.end()) return;
    if (m_isWatched) m_touchedSquads.insert(squad->first);
    std::vector<int32_t>& members = squad->second.Members;
    std::erase(members, who.Data.UserId);
    if (members.empty())
        m_squads.erase(squad);
    else if (squad->second.Leader == who.Data.UserId)
        squad->second.Leader = members.front();
}
std::vector<const Squad*> Accounts::SquadsFor(const Account& who) {
    if (const auto own = m_squads.find(who.Data.SquadId); own != m_squads.end()) return {&own->second};
    std::vector<const Squad*> found;
    auto add = [&](const Squad& squad) {
        if (squad.Members.size() < MaxSquad && std::ranges::count(found, &squad) == 0) found.push_back(&squad);
    };
    for (int32_t friendly : who.Data.Friends)
        if (const Account* account = Find(friendly))
            if (const auto his = m_squads.find(account->Data.SquadId); his != m_squads.end()) add(his->second);
    int looksAt = 500; // the newest mostly have room
    for (const auto& [id, squad] : std::views::reverse(m_squads)) {
        if (found.size() >= MaxListedSquads || looksAt-- == 0) break;
        add(squad);
    }
    return found;
}
void Accounts::Remove(int32_t user) {
    Account* account = Find(user);
    if (!account) return;
    LeaveSquad(*account);
    // They may be a hundred, and many accounts go at once. So the file isn't told: Take() leaves out friends who are
    // gone.
    for (int32_t other : account->Data.Friends)
        if (Account* friendly = Find(other)) std::erase(friendly->Data.Friends, user);
    for (TokenBook* tokens : {&m_access, &m_refresh, &m_connections, &m_sessions}) tokens->Forget(user);
    if (!account->IsGuest) { // whoever reads that they are nobody's forgets them, too
        m_logins.erase(account->Login);
        m_platforms.erase(account->Platform);
    }
    RemoveName(*account);
    m_newcomers.Remove(account->From, user);
    m_accounts.erase(user);
    Touch(user);
}

static bool HasLookedAround(const Account& account) {
    const Profile& data = account.Data;
    return account.PassExp > 0 || !data.Guide.empty() || !data.Challenges.empty() || !data.Friends.empty() ||
           data.SquadId != 0 || !data.Items.empty();
}
bool Accounts::IsUnused(int32_t user) const {
    auto found = m_accounts.find(user);
    if (found == m_accounts.end()) return false;
    const Account& account = *found->second;
    return account.IsGuest && account.Data.Gold == 0 && !HasFought(account) && !HasLookedAround(account);
}
void Accounts::KnowFrom(Account& newcomer, const std::string& address) {
    newcomer.From = NumberOf(address);
    m_newcomers.Add(newcomer.From, newcomer.Data.UserId);
}
int32_t Accounts::NextToGo(const std::function<bool(int32_t)>& mayGo) {
    if (m_newcomers.Count() <= MostNewcomers) return 0;
    const int64_t now = ServerClock::Unix() + m_clock.Skipped;
    for (int some = 100; !m_busy.empty() && m_busy.front().first < now && some > 0; m_busy.pop_front(), --some)
        if (const Account* account = Find(m_busy.front().second))
            HasFought(*account) ? m_newcomers.Remove(account->From, account->Data.UserId)
                                : m_newcomers.Add(account->From, account->Data.UserId);
    for (int looks = 50; looks > 0; --looks) {
        const int32_t user = m_newcomers.First(m_newcomers.Count() > MostNewcomers * 3 / 2);
        const Account* account = Find(user);
        if (!account) return 0;
        if (HasFought(*account)) {
            m_newcomers.Remove(account->From, user); // since he came
            continue;
        }
        if (account->OfflineSince < now - LeastLife && mayGo(user)) return user;
        m_newcomers.SetBusy(account->From, user);
        m_busy.emplace_back(now + LeastLife, user);
    }
    return 0;
}
std::vector<int32_t> Accounts::NextForgotten(size_t looksAt) {
    std::vector<int32_t> users;
    if (m_accounts.size() <= Spare) return users;
    const int64_t now = ServerClock::Unix() + m_clock.Skipped;
    auto next = m_accounts.upper_bound(m_looked);
    for (; next != m_accounts.end() && looksAt > 0; ++next, --looksAt) {
        m_looked = next->first;
        const Account& account = *next->second;
        const int64_t life = !account.IsGuest ? NamedLife : HasLookedAround(account) ? VisitorLife : GuestLife;
        if (!HasFought(account) && account.OfflineSince < now - life) users.push_back(next->first);
    }
    if (next == m_accounts.end()) m_looked = 0;
    return users;
}

template <class Map, class Change>
static bool CopyNext(const Map& from, Map& to, size_t& most, const Change& change) {
    auto next = to.empty() ? from.begin() : from.upper_bound(to.rbegin()->first);
    for (; next != from.end() && most > 0; ++next, --most) change(to.emplace_hint(to.end(), *next)->second);
    return next == from.end();
}
bool Accounts::CopyTo(Stored& stored, size_t most) const {
    if (stored.Accounts.empty()) stored.Accounts.reserve(m_accounts.size()), stored.LastUser = m_lastUser;
    auto next =
        stored.Accounts.empty() ? m_accounts.begin() : m_accounts.upper_bound(stored.Accounts.back().Data.UserId);
    // Who comes meanwhile stands in the journal. A longer list would have to move, while all battles wait.
    const auto end = m_accounts.upper_bound(stored.LastUser);
    for (; next != end && most > 0; ++next, --most) stored.Accounts.push_back(*next->second);
    if (next != end) return false;
    auto plain = [](const auto&) {};
    auto byDay = [ahead = ServerClock::Unix() - m_clock.Now()](Token& token) { token.Until += ahead; };
    if (!CopyNext(m_logins, stored.Logins, most, plain) || !CopyNext(m_platforms, stored.Platforms, most, plain) ||
        !CopyNext(m_access.All(), stored.Access, most, byDay) ||
        !CopyNext(m_refresh.All(), stored.Refresh, most, byDay) ||
        !CopyNext(m_connections.All(), stored.Connections, most, byDay) ||
        !CopyNext(m_sessions.All(), stored.Sessions, most, byDay))
        return false;
    for (const auto& [id, squad] : m_squads) stored.Squads.push_back(squad);
    return true;
}
std::string Accounts::ToText() const {
    Stored stored;
    CopyTo(stored, SIZE_MAX);
    return common::ToJson(stored);
}

void Accounts::Read(const std::string& text) { Take(common::FromJson<Stored>(text)); }
void Accounts::Take(Stored stored) {
    std::map<int32_t, std::unique_ptr<Account>> accounts;
    for (Account& account : stored.Accounts) {
        Profile& data = account.Data;
        if (stored.Gone.contains(data.UserId)) continue;
        stored.LastUser = std::max(stored.LastUser, data.UserId);
        if (data.UserName.size() > MaxName || !IsUtf8(data.UserName)) // from when any was good
            data.UserName = GuestName(data.UserId);
        if (!m_tables.HasSkin(data.AvatarId, data.SkinId)) { // there are other heroes now
            if (!m_tables.HasHero(data.AvatarId)) data.AvatarId = m_tables.Avatars.front().Id;
            data.SkinId = data.AvatarId * 100 + 1;
        }
        if (!m_tables.HasKillSign(data.KillEffectId)) data.KillEffectId = 0;
        if (!std::exchange(data.BuysHeroes, true)) // what he could choose is his
            for (const ItemRow& item : m_tables.Items)
                if (item.Type == "HERO" || item.Type == "SKIN") data.Items.push_back({item.Id, 1});
        accounts[data.UserId] = std::make_unique<Account>(std::move(account));
    }
    auto isNobodys = [&](const auto& entry) { return !accounts.contains(entry.second.User); };
    for (Tokens* tokens : {&stored.Access, &stored.Refresh, &stored.Connections, &stored.Sessions}) {
        std::erase_if(*tokens, isNobodys);
        for (auto& [hash, token] : *tokens) token.Until += m_clock.Now() - ServerClock::Unix();
    }
    std::erase_if(stored.Logins, isNobodys);
    std::erase_if(stored.Platforms, [&](const auto& entry) { return !accounts.contains(entry.second); });
    m_lastUser = stored.LastUser;
    m_accounts = std::move(accounts);
    m_names.clear(), m_looks.clear(), m_known.clear(), m_newcomers = {}, m_busy.clear();
    for (auto& [user, account] : m_accounts) {
        AddName(*account);
        if (account->From != 0 && !HasFought(*account)) m_newcomers.Add(account->From, user);
        std::erase_if(account->Data.Friends, [this](int32_t other) { return !m_accounts.contains(other); });
        account->IsGuest = true;
    }
    for (const auto& [name, login] : stored.Logins)
        m_accounts[login.User]->Login = name, m_accounts[login.User]->IsGuest = false;
    for (const auto& [code, user] : stored.Platforms)
        m_accounts[user]->Platform = code, m_accounts[user]->IsGuest = false;
    m_squads.clear();
    for (Squad& squad : stored.Squads) {
        squad.Look = LookOf(squad.Name);
        if (!m_tables.HasSquadIcon(squad.Icon)) squad.Icon = 0;
        m_squads[squad.Id] = std::move(squad);
    }
    for (auto& [user, account] : m_accounts) { // he may have joined or left while all was copied
        auto squad = m_squads.find(account->Data.SquadId);
        if (squad != m_squads.end() && std::ranges::count(squad->second.Members, user) == 0) account->Data.SquadId = 0;
    }
    m_logins = std::move(stored.Logins);
    m_platforms = std::move(stored.Platforms);
    m_access.Set(std::move(stored.Access)), m_refresh.Set(std::move(stored.Refresh));
    m_connections.Set(std::move(stored.Connections)), m_sessions.Set(std::move(stored.Sessions));
}

} // namespace tools
