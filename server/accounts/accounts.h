#pragma once
#include <algorithm>
#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "common/json_record.h"
#include "server/accounts/tables.h"
#include "server/base/clock.h"
#include "server/base/limits.h"
#include "server/base/names.h"
#include "server/base/tokens.h"

namespace server {

struct TaskProgress {
    int32_t Id = 0, Progress = 0;
    RECORD(TaskProgress, 0, Id, Progress)
};
struct BattleNumbers { // the totals that the result screen counts up from
    int32_t ChestExp = 0;
    int32_t ChestTopExp = 4;
    std::vector<TaskProgress> TaskList;
    int32_t MasteryScore = 0;
    int32_t MasteryMaxScore = 0;
    int32_t Stamina = 0;
    int32_t SeasonLevel = 1;
    RECORD(BattleNumbers, 0, ChestExp, ChestTopExp, TaskList, MasteryScore, MasteryMaxScore, Stamina, SeasonLevel)
};
struct OwnedItem {
    int32_t ItemId = 0, Count = 0;
    RECORD(OwnedItem, 0, ItemId, Count)
    static std::string JsonName(std::string_view field) { return common::LowerFirst(field); }
};
// An item won and the reason for it, such as "Task" and the task's id, or "Season" and the level.
struct Prize {
    std::string Why;
    int32_t Which = 0, ItemId = 0, Count = 0;
    RECORD(Prize, 0, Why, Which, ItemId, Count)
    static std::string JsonName(std::string_view field) { return common::LowerFirst(field); }
};
struct Gear {
    int32_t Id = 0, Level = 0;
    RECORD(Gear, 0, Id, Level)
    static std::string JsonName(std::string_view field) { return common::LowerFirst(field); }
};
struct HeroMastery {
    int32_t HeroId = 0, Score = 0, MaxScore = 0;
    RECORD(HeroMastery, 0, HeroId, Score, MaxScore)
    static std::string JsonName(std::string_view field) { return common::LowerFirst(field); }
};
struct Squad { // a lasting group of players
    int32_t Id = 0, Icon = 0, Leader = 0;
    std::string Name;
    std::vector<int32_t> Members;
    std::string FoldedName = {}; // for comparisons
    RECORD(Squad, 0, Id, Icon, Leader, Name, Members)
};
struct Profile {
    int32_t UserId = 0;
    std::string UserName;
    int32_t AvatarItemId = 0;
    int32_t FrameItemId = 802001; // the default frame
    int32_t HeroLevel = 1;
    int32_t MasteryLevel = 1;
    int32_t TotalStars = 0;
    int32_t AvatarId = 0;
    int32_t SkinId = 0;
    int32_t Gold = 0;
    std::vector<int32_t> Chests;
    std::vector<int32_t> Guide;      // tutorial steps done
    std::vector<int32_t> Challenges; // levels won
    std::vector<int32_t> Friends;
    std::vector<int32_t> Met; // user ids of players met in the last battles, the latest first; no bots
    int32_t SquadId = 0;
    std::vector<OwnedItem> Items; // all items that have no field of their own here
    std::vector<Prize> Won;       // by the last battle or other progress; the client shows them
    // False only in accounts saved when heroes and skins were still free: Accounts::Load gives them all of these.
    bool BuysHeroes = false;
    std::vector<Gear> Equipments;           // worn
    std::vector<int32_t> WeaponSkins;       // chosen ones
    int32_t BoxSkinId = 0;                  // for the box left behind at death; 0: the default
    int32_t KillEffectId = 0;               // shown over players whom this one defeats; 0: none
    std::vector<int32_t> Heroes;            // played in battles
    std::vector<HeroMastery> Mastery;       // of heroes chosen before; Result has that of the current one
    std::vector<TaskProgress> Achievements; // progress by achievement type
    std::vector<std::string> Bought;        // today, of the goods with a daily limit: "Pack 1"
    int32_t Gift = 0;                       // prize id of a daily gift not yet collected; 0: none
    int32_t GiftDays = 0;                   // number of daily gifts so far, with the one not yet collected
    int64_t SeasonStart = 0;                // of the season that the level and stars below belong to; 0: none yet
    int32_t SeasonExp = 0;                  // towards the next season level
    int32_t SeasonStars = 0;
    bool HasFeedback = false; // has sent feedback
    int32_t ChestGems = 0;    // diamonds in chests in place of a new item; 0: they still bring one
    BattleNumbers Result;
    RECORD(Profile, 0, UserId, UserName, AvatarItemId, FrameItemId, HeroLevel, MasteryLevel, TotalStars, AvatarId,
           SkinId, Gold, Chests, Guide, Challenges, Friends, Met, SquadId, Items, Won, BuysHeroes, Equipments,
           WeaponSkins, BoxSkinId, KillEffectId, Heroes, Mastery, Achievements, Bought, Gift, GiftDays, SeasonStart,
           SeasonExp, SeasonStars, HasFeedback, ChestGems, Result)
    static std::string JsonName(std::string_view field) { return common::LowerFirst(field); }
    static constexpr size_t MaxMet = 8;

    // The picture that others see: the chosen one, or the hero's, whose item id is the hero's id times 100.
    int32_t PictureItemId() const { return AvatarItemId != 0 ? AvatarItemId : AvatarId * 100; }
};

// The stored answer to a request that changed the account. The client may have missed it and repeats the request with
// the same idempotency key.
struct StoredAnswer {
    std::string Number, Asked; // idempotency key, hash of the request
    // The answer's text around the profile. When it is repeated, the current profile is put in between.
    std::string Before, Behind;
    bool HasProfile = false;
    RECORD(StoredAnswer, 0, Number, Asked, Before, Behind, HasProfile)
};

// What a new season resets.
struct SeasonProgress {
    int64_t Start = 0; // 0: none
    int32_t Level = 1, Exp = 0, Stars = 0;
    std::vector<OwnedItem> Passes = {};
    std::vector<TaskProgress> Tasks = {};
    RECORD(SeasonProgress, 0, Start, Level, Exp, Stars, Passes, Tasks)
};

// Progress that older servers drop when they save an account. It is also stored in a table of its own, so that it
// survives if one takes over for a while.
struct StoredProgress {
    std::vector<HeroMastery> Mastery; // of all heroes
    std::vector<TaskProgress> Tasks;
    int64_t SeasonStart = 0;
    RECORD(StoredProgress, 0, Mastery, Tasks, SeasonStart)
};

struct Account {
    Profile Data;
    bool AllowFriendRequests = true, AllowTeamInvitations = true;
    std::vector<int32_t> FriendRequests;   // user ids of the senders
    std::map<std::string, int32_t> Scores; // today's score by ranking list
    int32_t PassExp = 0;                   // season experience from all battles, over all seasons
    int32_t Fights = 0;                    // battles in which the player wasn't idle
    int32_t BotStrength = 100;             // strength of the bots that the player meets, see BotStrength
    // BotStrength for battles between two sides; below 100 the bots on the player's own side are stronger.
    int32_t SideStrength = 100;
    int64_t TaskDay = 0;               // number of the current day, see Services::Today
    int64_t LaterDay = 0;              // has begun already, before the system clock was set back
    SeasonProgress OtherSeason;        // former or next season; goes on when the system clock is in it
    int32_t DaysBack = 0;              // counts days with a visit after the first; selects the daily gift
    int64_t OfflineSince = 0;          // ms since 1970
    std::vector<StoredAnswer> Answers; // the latest ones, the oldest first
    std::string Login, Platform;       // keys of the account's entries in Logins and Platforms; empty: none
    size_t StoredHash = 0;             // hash of the JSON last written to the file
    int64_t LastChange = 0;            // responses to this player wait until it is stored; see Services::SaveChanges
    RECORD(Account, 0, Data, AllowFriendRequests, AllowTeamInvitations, FriendRequests, Scores, PassExp, Fights,
           BotStrength, SideStrength, TaskDay, LaterDay, OtherSeason, DaysBack, OfflineSince, Answers)

    bool IsGuest() const { return Login.empty() && Platform.empty(); } // can come back only with a session token
};

inline bool IsVisitor(const Account& account) { // has neither fought online nor come back on another day
    constexpr int32_t SomeBattles = 200;        // season experience; for accounts saved before Fights was counted
    return account.Fights == 0 && account.PassExp < SomeBattles && account.DaysBack == 0;
}

// All accounts, with sign-in, tokens, friends and squads. Not thread-safe.
class Accounts {
  public:
    Accounts(const ServerClock& clock, const ServerTables& tables) : m_clock(clock), m_tables(tables) {}

    struct SignedIn {
        server::Account* Account = nullptr; // null: refused, see Problem
        std::string AccessToken, SessionToken, Problem;
        bool IsNew = false;
    };
    bool IsKnown(const std::string& sessionToken);
    const Tokens& Sessions() const { return m_sessions.All(); }
    SignedIn ResumeSession(const std::string& sessionToken); // an unknown or empty token creates a new account
    // Failed attempts are limited per name and origin: per device if the player has signed in there before, else per
    // address. So failures elsewhere never lock a player out.
    struct Origin {
        std::string Address, Device; // Device: a secret that the game stores there
    };
    bool MayTrySignIn(const std::string& name, const Origin& from) const;  // checked both before and after hashing
    bool IsKnownDevice(const std::string& name, const Origin& from) const; // the player has signed in there before
    // Password hashing is slow on purpose. The caller does it between SaltOf and SignInWithPassword, outside the main
    // thread.
    std::string SaltOf(const std::string& name, const Origin& from) const; // a new one for an unknown name
    SignedIn SignInWithPassword(bool isLogin, const std::string& name, const std::string& salt, const std::string& hash,
                                const Origin& from = {});
    // Users with this name: an exact match, else all names that differ only in case or spaces (see FoldedName). After a
    // rename the old login name still leads to the account, and stays reserved.
    std::vector<int32_t> FindByName(const std::string& name) const;
    bool IsNameTaken(const std::string& name, int32_t user) const; // by another user
    // The login name of the account that has this user name or login name; without one, the name itself.
    std::string LoginOf(const std::string& name) const;
    const char* Rename(Account& account, const std::string& wanted); // null: done; else the problem
    SignedIn SignInWithPlatform(const std::string& kind, const std::string& code);
    // Revokes all tokens of this sign-in. The session token itself may stay valid, to sign in with again. Returns the
    // revoked session; User is 0 if it was unknown.
    Token EndSession(const std::string& sessionToken, bool stays = false);

    Account* ByToken(std::string_view accessToken, std::string* signIn = nullptr); // null: unknown or expired
    // Over UDP an access token is proved by its pre-shared key, whose identity is the token's hash.
    const Token* ByIdentity(const std::string& identity); // null: unknown or expired
    // Empty: unknown, or not used over HTTP since a restart. Thread-safe, and may know revoked ones: see ByIdentity.
    std::string SecretOf(const std::string& identity) const { return m_secrets.Find(identity); }
    std::string NewRefreshToken(std::string_view accessToken); // empty: not signed in any more
    struct Keys {
        std::string AccessToken, RefreshToken; // empty: not signed in any more
    };
    // The old refresh token stays valid until one of the new tokens is used, since the answer with them may get lost.
    Keys RefreshTokens(std::string_view refreshToken);
    std::string NewAccessToken(const Account& account, const std::string& signIn = {});

    Account* Find(int32_t user);
    void RequestFriendship(int32_t user, Account& account);
    bool AcceptFriendship(Account& account, int32_t other); // false: there is no request, or a friend list is full
    void EndFriendship(Account& account, int32_t other);
    static void RecordEncounter(Account& account, int32_t other); // in a battle
    void Remove(int32_t user);
    size_t CleanupThreshold = 50'000; // accounts, up to which none are deleted
    // Finds inactive accounts of visitors to delete, once there are more than CleanupThreshold. Each call looks at the
    // next `looksAt` accounts.
    std::vector<int32_t> NextInactive(size_t looksAt);
    // False: already in a squad, an invalid or taken name, or an unknown icon.
    bool CreateSquad(Account& account, const std::string& name, int32_t icon);
    bool JoinSquad(Account& account, int32_t id);
    void LeaveSquad(Account& account);
    const std::map<int32_t, Squad>& Squads() const { return m_squads; }
    // The player's own squad; without one, those of friends, then others, if they have free places.
    std::vector<const Squad*> SquadsFor(const Account& account);
    struct Login {
        int32_t User = 0;
        std::string Salt, Hash;
        // Hashes of the secrets of devices with a successful sign-in, the latest first. Stored under this older name.
        std::vector<std::string> Phones;
        RECORD(Login, 0, User, Salt, Hash, Phones)
    };
    // The latest texts that games and their players have sent, as JSON by kind and time (ms since 1970).
    using ReportLists = std::map<std::string, std::map<std::string, std::string>>;
    const ReportLists& Reports() const { return m_reports; }
    void AddReport(const std::string& kind, std::string text); // kind: one of AccountFile's tables
    void ClearReports();
    // The changes to persist: JSON by table and id, an empty text for a deleted row. Secrets are stored as hashes only.
    // Code that changes an account must call Touch; all other changes are tracked here.
    using Rows = std::map<std::pair<std::string, std::string>, std::string>;
    void Touch(int32_t user);
    Rows NextChanges(); // since the last call; at the first call all
    struct Stored {
        int32_t LastUser = 100000;
        std::map<int32_t, std::unique_ptr<Account>> Accounts;
        std::map<int32_t, Squad> Squads;
        std::map<std::string, Login, std::less<>> Logins;
        std::map<std::string, int32_t, std::less<>> Platforms;
        Tokens Access, Refresh, Sessions;           // expiry times by the system clock
        std::map<int32_t, StoredProgress> Progress; // by user
        ReportLists Reports;
        void Put(const std::string& table, const std::string& id, const std::string& text); // DataError: invalid JSON
    };
    void Load(Stored stored); // replaces all accounts
    const std::map<int32_t, std::unique_ptr<Account>>& All() const { return m_accounts; }

  private:
    std::string AttemptKey(const std::string& name, const Origin& from) const; // key for counting failed sign-ins
    void RememberDevice(const std::string& name, const std::string& device);
    Token* FindAccess(std::string_view accessToken);
    void Use(Token& token);
    Account& Create(std::string name);
    void AddName(const Account& account);
    void RemoveName(const Account& account);
    SignedIn StartSession(Account& account, bool isNew, const std::string& device = {});
    static SignedIn Refused(std::string problem) { return {nullptr, {}, {}, std::move(problem)}; }
    std::string IssueToken(TokenBook& book, int64_t life, Token token);

    const ServerClock& m_clock;
    const ServerTables& m_tables;
    std::map<int32_t, std::unique_ptr<Account>> m_accounts;
    std::map<int32_t, Squad> m_squads;
    std::map<std::string, Login, std::less<>> m_logins;      // by login name
    std::map<std::string, int32_t, std::less<>> m_platforms; // by platform and user code
    RateLimiter m_failedSignIns{10, 1 / 60.};                // failed passwords, by AttemptKey
    std::set<std::pair<std::string, int32_t>> m_names;       // of all players, folded, with the user id
    TokenBook m_access, m_refresh;
    SecretBook m_secrets;       // of access tokens
    TokenBook m_sessions{true}; // they don't expire, as guests have no other way back
    ReportLists m_reports;
    Rows m_changedReports;
    std::set<int32_t> m_touched, m_touchedSquads;
    std::set<std::string> m_touchedLogins, m_touchedPlatforms;
    int64_t m_lastSignIn = 0; // ms since 1970, strictly increasing
    // At each start, new ids continue from the seconds since 2026. Clients store settings by address and user id, so
    // servers with different accounts at the same address must not give the same ids.
    int32_t m_lastUser = std::max(100'000, int32_t(ServerClock::Unix() / 1000 - 1'767'225'600));
    int32_t m_lastChecked = 0; // by NextInactive
    // Unix time at which m_clock was 0, in ms. A jump of the system clock must not make accounts inactive.
    int64_t m_begun = ServerClock::Unix() - ServerClock::Steady() / 1000;
};

} // namespace server
