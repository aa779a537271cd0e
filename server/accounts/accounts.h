#pragma once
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
#include "server/base/names.h"
#include "server/base/rate_limiter.h"
#include "server/base/tokens.h"

namespace server {

struct TaskProgress {
    int32_t Id = 0, Progress = 0;
    RECORD(TaskProgress, 0, Id, Progress)
};
struct BattleNumbers { // what the result screen starts from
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
struct Prize { // and what it was for: "Task" 3, "Season" 2 for a level, "Battle"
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
struct Squad { // players who belong together for longer than a battle
    int32_t Id = 0, Icon = 0, Leader = 0;
    std::string Name;
    std::vector<int32_t> Members;
    std::string Look = {}; // of the name
    RECORD(Squad, 0, Id, Icon, Leader, Name, Members)
};
struct Profile {
    int32_t UserId = 0;
    std::string UserName;
    int32_t AvatarItemId = 0;
    int32_t FrameItemId = 802001; // the plain one
    int32_t HeroLevel = 1;
    int32_t MasteryLevel = 1;
    int32_t TotalStars = 0;
    int32_t AvatarId = 0;
    int32_t SkinId = 0;
    int32_t Gold = 0;
    std::vector<int32_t> Chests;
    std::vector<int32_t> Guide;      // steps done
    std::vector<int32_t> Challenges; // levels done
    std::vector<int32_t> Friends;
    std::vector<int32_t> Met; // in the last battles, the latest first; bots don't count
    int32_t SquadId = 0;
    std::vector<OwnedItem> Items;           // all else that he has won
    std::vector<Prize> Won;                 // by the last battle or deed, to be shown to him
    bool BuysHeroes = false;                // false: from the time when all heroes and skins were everybody's
    std::vector<Gear> Equipments;           // that he wears
    std::vector<int32_t> WeaponSkins;       // that he has chosen
    int32_t BoxSkinId = 0;                  // of what he leaves behind; 0: the plain one
    int32_t KillEffectId = 0;               // over whom he takes out
    std::vector<int32_t> Heroes;            // that he has fought with
    std::vector<TaskProgress> Achievements; // by type
    std::vector<std::string> Bought;        // today, of what is sold a few times a day: "Pack 1"
    int32_t Gift = 0;                       // a prize that waits for him: a new day's
    int32_t Season = 0;                     // to which his level belongs
    int32_t SeasonExp = 0;                  // towards the next level
    int32_t SeasonStars = 0;
    bool HasFeedback = false; // has written what he thinks of the game
    BattleNumbers Result;
    RECORD(Profile, 0, UserId, UserName, AvatarItemId, FrameItemId, HeroLevel, MasteryLevel, TotalStars, AvatarId,
           SkinId, Gold, Chests, Guide, Challenges, Friends, Met, SquadId, Items, Won, BuysHeroes, Equipments,
           WeaponSkins, BoxSkinId, KillEffectId, Heroes, Achievements, Bought, Gift, Season, SeasonExp, SeasonStars,
           HasFeedback, Result)
    static std::string JsonName(std::string_view field) { return common::LowerFirst(field); }
    static constexpr size_t MaxMet = 8;

    // What others see: the chosen portrait, or the hero's, whose item is called so.
    int32_t PictureItemId() const { return AvatarItemId != 0 ? AvatarItemId : AvatarId * 100; }
};

// What a player was answered when something of his has changed. He may never have got it: then his game asks again,
// under the same number.
struct GivenAnswer {
    std::string Number, Asked;  // Asked: a hash of the request
    std::string Before, Behind; // of his profile, which he gets as it then stands
    bool HasProfile = false;
    RECORD(GivenAnswer, 0, Number, Asked, Before, Behind, HasProfile)
};

struct Account {
    Profile Data;
    bool AllowFriendRequests = true, AllowTeamInvitations = true;
    std::vector<int32_t> FriendRequests;   // who has asked him
    std::map<std::string, int32_t> Scores; // of the day, by the ranking
    int32_t PassExp = 0;                   // of all battles
    int32_t Fights = 0;                    // battles in which he has done something
    int32_t BotStrength = 100;             // of the bots that he meets, in hundredths of a level
    int32_t SideStrength = 100;            // the same in battles of two sides; below 100 his own side's are stronger
    int64_t TaskDay = 0;                   // of the tasks that he has
    int32_t DaysBack = 0;                  // on which he came again
    int64_t OfflineSince = 0;              // ms since 1970
    std::vector<GivenAnswer> Answers;      // the last ones
    std::string Login, Platform;           // under which its entries stand, if there are any
    size_t Kept = 0;                       // a hash of its text, as it was last written down
    RECORD(Account, 0, Data, AllowFriendRequests, AllowTeamInvitations, FriendRequests, Scores, PassExp, Fights,
           BotStrength, SideStrength, TaskDay, DaysBack, OfflineSince, Answers)

    bool IsGuest() const { return Login.empty() && Platform.empty(); } // he has no name or platform to come back with
};

// The server has seen it; whatever else he has done can be had by his own word.
inline bool HasFought(const Account& account) {
    constexpr int32_t SomeBattles = 200; // from when nobody looked whether somebody only stands there
    return account.Fights > 0 || account.PassExp >= SomeBattles;
}

// Who is who.
class Accounts {
  public:
    Accounts(const ServerClock& clock, const ServerTables& tables) : m_clock(clock), m_tables(tables) {}

    struct SignedIn {
        Account* Who = nullptr; // null: Problem tells why not
        std::string AccessToken, SessionToken, Problem;
        bool IsNew = false;
    };
    bool IsKnown(const std::string& sessionToken);
    const Tokens& Sessions() const { return m_sessions.All(); }
    SignedIn Resume(const std::string& sessionToken); // an unknown or empty one makes a new account
    // Hashing a password takes long on purpose: the caller does it between these two, without holding anybody up.
    std::string SaltOf(const std::string& name) const; // a new one for an unknown name
    // Wrong ones count for this name where they come from: on a phone on which he has signed in before, or at an
    // address. Nobody elsewhere can keep him out.
    struct Origin {
        std::string Address, Phone; // its secret
    };
    bool MayTry(const std::string& name, const Origin& from) const; // before and after hashing
    SignedIn WithPassword(bool isLogin, const std::string& name, const std::string& salt, const std::string& hash,
                          const Origin& from = {});
    // Of names that differ only in capitals one is enough: whoever is called exactly so, or else all others. Somebody
    // who has changed his name still signs in with the old one, and has both.
    std::vector<int32_t> Called(const std::string& name) const;
    bool IsTaken(const std::string& name, int32_t user) const; // by somebody else
    std::string LoginOf(const std::string& name) const;        // under which his password stands; itself: nobody's
    const char* Rename(Account& account, const std::string& wanted); // null: he is called so now
    SignedIn WithPlatform(const std::string& kind, const std::string& code);
    // All tokens that came from this sign-in end; his next one needs the session's, which may stay.
    Token EndSession(const std::string& sessionToken, bool stays = false); // whose it was

    Account* ByToken(std::string_view accessToken, std::string* signIn = nullptr); // null: unknown or too old
    // Over UDP an access token is never sent: both sides prove it, by a name and a secret that are made of its hash.
    const Token* ByName(std::string_view name);                // null: unknown or too old
    std::string SecretOf(std::string_view name);               // empty: the same
    std::string NewRefreshToken(std::string_view accessToken); // empty: sign in again
    struct Keys {
        std::string AccessToken, RefreshToken; // empty: sign in again
    };
    // The old token stays good until one of the new ones is used: the answer that brings them may be lost.
    Keys Renew(std::string_view refreshToken);
    std::string NewAccessToken(const Account& account, const std::string& signIn = {});

    Account* Find(int32_t user);
    void AskToBeFriends(int32_t user, Account& whom);
    bool BecomeFriends(Account& who, int32_t other); // false: the other hasn't asked, or one of them has too many
    void PartFriends(Account& who, int32_t other);
    static void Meet(Account& who, int32_t other); // in a battle
    void Remove(int32_t user);
    // Who has never fought and went long ago, once there are more accounts than do no harm: whoever only slept finds
    // his again. Each call looks at so many accounts, one after the other.
    size_t Spare = 50'000;
    std::vector<int32_t> NextForgotten(size_t looksAt);
    // False: he is in one, the name is no good, or there is no room.
    bool FoundSquad(Account& who, const std::string& name, int32_t icon);
    bool JoinSquad(Account& who, int32_t id);
    void LeaveSquad(Account& who);
    const std::map<int32_t, Squad>& Squads() const { return m_squads; }
    std::vector<const Squad*> SquadsFor(const Account& who); // his own; else his friends', then others with room
    struct Login {
        int32_t User = 0;
        std::string Salt, Hash;
        std::vector<std::string> Phones; // on which he has signed in, the last one first: hashes of their secrets
        RECORD(Login, 0, User, Salt, Hash, Phones)
    };
    // What outlives the server: texts by their table and id. Secrets stand there as hashes only, and an empty text says
    // that it has gone. Whoever changes an account says so; what else changes is known here.
    using Rows = std::map<std::pair<std::string, std::string>, std::string>;
    void Touch(int32_t user);
    Rows NextChanges(); // since the last call; the first time everything
    struct Stored {
        int32_t LastUser = 100000;
        std::map<int32_t, std::unique_ptr<Account>> Accounts;
        std::map<int32_t, Squad> Squads;
        std::map<std::string, Login, std::less<>> Logins;
        std::map<std::string, int32_t, std::less<>> Platforms;
        Tokens Access, Refresh, Sessions;                                                   // by the time of day
        void Put(const std::string& table, const std::string& id, const std::string& text); // DataError: it is none
    };
    void Take(Stored stored); // all of it, in the place of what was here
    const std::map<int32_t, std::unique_ptr<Account>>& All() const { return m_accounts; }

  private:
    std::string TriesOf(const std::string& name, const Origin& from) const; // what his wrong ones are counted by
    void KeepPhone(const std::string& name, const std::string& phone);
    void Use(Token& token);
    Account& Create(std::string name);
    void AddName(const Account& account);
    void RemoveName(const Account& account);
    SignedIn Enter(Account& account, bool isNew, const std::string& phone = {});
    static SignedIn Refused(std::string problem) { return {nullptr, {}, {}, std::move(problem)}; }
    std::string Give(TokenBook& book, int64_t life, Token token);

    const ServerClock& m_clock;
    const ServerTables& m_tables;
    std::map<int32_t, std::unique_ptr<Account>> m_accounts;
    std::map<int32_t, Squad> m_squads;
    std::map<std::string, Login, std::less<>> m_logins;      // by name
    std::map<std::string, int32_t, std::less<>> m_platforms; // by kind and code
    RateLimiter m_wrong{10, 1 / 60.};                        // passwords for a name from one place
    std::set<std::pair<std::string, int32_t>> m_names;       // of all players, as they look
    TokenBook m_access, m_refresh;
    TokenBook m_sessions{true}; // a guest has no other way back
    std::set<int32_t> m_touched, m_touchedSquads;
    std::set<std::string> m_touchedLogins, m_touchedPlatforms;
    int64_t m_lastSignIn = 0; // ms since 1970
    int32_t m_lastUser = 100000;
    int32_t m_looked = 0; // the last account that may have been forgotten
};

} // namespace server
