#include <algorithm>
#include <memory>
#include <set>

#include "tools/server/battles/match_rooms.h"
#include "tools/server/battles/team_rooms.h"
#include "tools/server/calls/http_call.h"
#include "tools/server/people/passwords.h"
#include "tools/server/prizes/deeds.h"
#include "tools/server/prizes/prizes.h"

// Signing in, and what the game keeps about a player.
namespace tools {
namespace {

#define MESSAGE(Type, ...)       \
    RECORD(Type, 0, __VA_ARGS__) \
    static std::string JsonName(std::string_view field) { return common::LowerFirst(field); }

struct Problem {
    std::string Message;
    MESSAGE(Problem, Message)
};
struct SignedInAnswer {
    int32_t PlayerId = 0;
    std::string AccessToken, SessionToken;
    bool IsNew = false;
    MESSAGE(SignedInAnswer, PlayerId, AccessToken, SessionToken, IsNew)
};

struct PasswordRequest {
    bool IsLogin = true;
    std::string Username, Password, Phone;
    MESSAGE(PasswordRequest, IsLogin, Username, Password, Phone)
};
struct PlatformRequest {
    std::string Kind, Code;
    MESSAGE(PlatformRequest, Kind, Code)
};
struct NameRequest {
    std::string Name;
    MESSAGE(NameRequest, Name)
};
struct LoginAnswer {
    int32_t UserId = 0;
    std::string UserName, RefreshToken, ConnectionKey, UnlockNodes;
    MESSAGE(LoginAnswer, UserId, UserName, RefreshToken, ConnectionKey, UnlockNodes)
};
struct RenewalRequest {
    std::string RefreshToken;
    MESSAGE(RenewalRequest, RefreshToken)
};
struct RenewalAnswer {
    std::string AccessToken, RefreshToken, ConnectionKey;
    MESSAGE(RenewalAnswer, AccessToken, RefreshToken, ConnectionKey)
};
struct ProfileChange {
    std::optional<std::string> UserName;
    std::optional<int32_t> AvatarId, SkinId, AvatarItemId, FrameItemId, GuideStep, WeaponSkinId, BoxSkinId,
        KillEffectId;
    MESSAGE(ProfileChange, UserName, AvatarId, SkinId, AvatarItemId, FrameItemId, GuideStep, WeaponSkinId, BoxSkinId,
            KillEffectId)
};
struct OutlineRequest {
    std::vector<int32_t> UserIds;
    MESSAGE(OutlineRequest, UserIds)
};
struct Outline {
    int32_t UserId = 0;
    std::string UserName;
    int32_t PictureItemId = 0, FrameItemId = 0;
    MESSAGE(Outline, UserId, UserName, PictureItemId, FrameItemId)
};
struct Privacy {
    bool AllowFriendRequests = true, AllowTeamInvitations = true;
    MESSAGE(Privacy, AllowFriendRequests, AllowTeamInvitations)
};
struct VoiceToken {
    std::string Res;
    MESSAGE(VoiceToken, Res)
};
struct FriendRequest {
    int32_t UserId = 0;
    MESSAGE(FriendRequest, UserId)
};
struct Ranked {
    int32_t UserId = 0;
    std::string UserName;
    int32_t PictureItemId = 0, Score = 0;
    MESSAGE(Ranked, UserId, UserName, PictureItemId, Score)
};
struct SquadRequest {
    int32_t Id = 0, Icon = 0;
    std::string Name;
    MESSAGE(SquadRequest, Id, Icon, Name)
};
struct SquadAnswer {
    int32_t Id = 0, Icon = 0, Leader = 0;
    std::string Name;
    int32_t Size = 0;
    std::vector<Ranked> Members; // of one's own
    MESSAGE(SquadAnswer, Id, Icon, Leader, Name, Size, Members)
};
struct Purchase {
    std::string Kind;
    int32_t Id = 0;
    MESSAGE(Purchase, Kind, Id)
};
struct EquipmentRequest {
    int32_t Id = 0;
    MESSAGE(EquipmentRequest, Id)
};
struct LevelRequest {
    int32_t Level = 0;
    MESSAGE(LevelRequest, Level)
};
struct ChestRequest {
    int32_t ChestId = 0;
    MESSAGE(ChestRequest, ChestId)
};
struct ChestAnswer {
    std::vector<OwnedItem> Items;
    tools::Profile Profile;
    MESSAGE(ChestAnswer, Items, Profile)
};
struct ChallengePrize {
    int32_t Gold = 0; // nothing the second time
    MESSAGE(ChallengePrize, Gold)
};
struct Empty {
    RECORD(Empty, 0)
};

const std::string Client = "/v1/client/";
constexpr const char* TooManyNew = "Too many new players come from here just now. Please try again later.";
constexpr int32_t FirstGuideStep = 100; // the others follow, in their table's order

// All of it but the name, or nothing: then why not.
const char* Change(const ServerTables& tables, Profile& profile, const ProfileChange& change) {
    if (change.UserName && !IsGoodName(*change.UserName)) return BadName;
    const int32_t hero = change.AvatarId.value_or(profile.AvatarId);
    const int32_t skin = change.SkinId.value_or(hero == profile.AvatarId ? profile.SkinId : hero * 100 + 1);
    if (!tables.HasSkin(hero, skin)) return "There is no such hero.";
    const bool isNew = hero != profile.AvatarId || skin != profile.SkinId;
    if (isNew && !OwnsHero(tables, profile, hero, skin)) return "You don't have this hero yet.";
    auto canWear = [&](int32_t id, std::string_view type) {
        const ItemRow* item = tables.ItemOf(id);
        return item && item->Type == type && Owns(tables, profile, id);
    };
    if ((change.AvatarItemId.value_or(0) != 0 && !canWear(*change.AvatarItemId, "PICTURE")) ||
        (change.FrameItemId && !canWear(*change.FrameItemId, "FRAME")))
        return "You don't have this portrait.";
    if ((change.BoxSkinId && std::ranges::count(tables.PropBoxSkins, *change.BoxSkinId, &IdRow::Id) == 0) ||
        (change.KillEffectId && !tables.HasKillSign(*change.KillEffectId)) ||
        (change.WeaponSkinId && !ChooseWeaponSkin(tables, profile, *change.WeaponSkinId)))
        return "You don't have this look.";
    profile.AvatarId = hero, profile.SkinId = skin;
    profile.AvatarItemId = change.AvatarItemId.value_or(profile.AvatarItemId);
    profile.FrameItemId = change.FrameItemId.value_or(profile.FrameItemId);
    profile.BoxSkinId = change.BoxSkinId.value_or(profile.BoxSkinId);
    profile.KillEffectId = change.KillEffectId.value_or(profile.KillEffectId);
    const int32_t step = change.GuideStep.value_or(0) - FirstGuideStep;
    if (step >= 0 && step < int32_t(tables.GuideList.size()) &&
        std::ranges::count(profile.Guide, *change.GuideStep) == 0)
        profile.Guide.push_back(*change.GuideStep);
    return nullptr;
}

} // namespace

HttpService::Answer HttpService::Welcome(const Accounts::SignedIn& in, const HttpRequest& request) {
    if (!in.Who) return Plain(Problem{in.Problem}, 401);
    Know(in.Who->Data.UserId, {HashOf(in.AccessToken), HashOf(in.SessionToken)});
    Expect(request);
    return Plain(SignedInAnswer{in.Who->Data.UserId, in.AccessToken, in.SessionToken, in.IsNew});
}

void HttpService::AddSignIn() {
    Accounts& accounts = m_services.Accounts;
    On("POST", "/auth/anonymous", Access::Anybody, [&](Call& call) {
        const std::string token = call.Body<SessionRequest>().SessionToken;
        if (!accounts.IsKnown(token) && !MayCome(call.Request)) return Plain(Problem{TooManyNew}, 429);
        return Welcome(accounts.Resume(token), call.Request);
    });
    On("POST", "/auth/password", Access::Anybody, [&](Call& call) {
        auto request = call.Body<PasswordRequest>();
        if (request.Password.size() < 6 || request.Password.size() > 64)
            return Plain(Problem{"A password has 6 to 64 characters."}, 400);
        if (!request.IsLogin && IsEasyToGuess(request.Password, request.Username))
            return Plain(Problem{"This password is too easy to guess. Add another word."}, 400);
        const Accounts::Origin from{call.Request.Address, request.Phone};
        const char* whyNot = request.IsLogin ? accounts.WhyNot(request.Username, from) : nullptr;
        if (whyNot) return Plain(Problem{whyNot}, 401);
        if (!request.IsLogin) { // before hashing, which takes long
            if (!IsGoodName(request.Username)) return Plain(Problem{BadName}, 401);
            if (accounts.IsTaken(request.Username, 0)) return Plain(Problem{TakenName}, 401);
            if (!MayCome(call.Request)) return Plain(Problem{TooManyNew}, 429);
        }
        return Answer{.Work = [this, request, from, salt = accounts.SaltOf(request.Username), &asked = call.Request] {
            const std::string hash = HashPassword(request.Password, salt);
            Answer answer;
            m_services.Errands.Leave([&] {
                answer = Welcome(m_services.Accounts.WithPassword(request.IsLogin, request.Username, salt, hash, from),
                                 asked);
                answer.Change = m_services.Note();
            });
            return answer;
        }};
    });
    On("POST", "/auth/platform", Access::Anybody, [&](Call& call) {
        auto request = call.Body<PlatformRequest>();
        if (!m_services.Options.PlatformSignIn) return Plain(Problem{"This server knows no platforms."}, 400);
        return Welcome(accounts.WithPlatform(request.Kind, request.Code), call.Request);
    });
    On("POST", "/auth/name", Access::Player, [&](Call& call) {
        auto request = call.Body<NameRequest>();
        if (!IsGoodName(request.Name)) return Plain(Problem{BadName}, 400);
        if (accounts.IsTaken(request.Name, call.User())) return Plain(Problem{TakenName}, 400);
        accounts.Rename(*call.Who, request.Name);
        return Plain(request);
    });
    On("POST", "/auth/sign-out", Access::Anybody, [&](Call& call) {
        const auto request = call.Body<SessionRequest>();
        const Token session = accounts.EndSession(request.SessionToken, request.Stays);
        m_services.Teams->EndSignIn(session), m_services.Matches->EndSignIn(session);
        return Plain(Empty());
    });
    On("POST", "/analytics", Access::Anybody, [&](Call& call) {
        m_services.Keep(m_services.Analytics, common::ToJson(call.Body<common::JsonText>()));
        return Plain(Empty());
    });
    m_door.AllowLong("/report", 64 * 1024); // with the calls that led to a crash
    On("POST", "/report", Access::Anybody, [](Call&) { return Plain(Empty()); });
}

void HttpService::AddAccounts() {
    Accounts& accounts = m_services.Accounts;
    On("POST", Client + "account/login", Access::Backend, [&](Call& call) {
        const Profile& profile = call.Who->Data;
        auto [access, refresh, connection] = accounts.NewKeys(call.Request.Header("Authorization").substr(7));
        if (connection.empty()) return Fail(401, "You are not signed in.", 401); // since a moment ago
        ExpectKey(connection);
        return Ok(LoginAnswer{profile.UserId, profile.UserName, std::move(refresh), std::move(connection), {}});
    });
    On("POST", Client + "account/refresh", Access::Anybody, [&](Call& call) {
        const auto [access, refresh, connection] = accounts.Renew(call.Body<RenewalRequest>().RefreshToken);
        if (access.empty()) return Fail(401, "Please sign in again.", 401);
        ExpectKey(connection);
        return Ok(RenewalAnswer{access, refresh, connection});
    });
    On("POST", Client + "battle/settlement/game-completion", Access::Backend, [&](Call& call) {
        m_services.Keep(m_services.Completions, common::ToJson(call.Body<common::JsonText>()));
        return Ok();
    });
    auto privacy = [](const Account& who) { return Ok(Privacy{who.AllowFriendRequests, who.AllowTeamInvitations}); };
    On("GET", Client + "account/privacy", Access::Backend, [=](Call& call) { return privacy(*call.Who); });
    On("POST", Client + "account/privacy", Access::Backend, [=](Call& call) {
        auto wanted = call.Body<Privacy>();
        call.Who->AllowFriendRequests = wanted.AllowFriendRequests;
        call.Who->AllowTeamInvitations = wanted.AllowTeamInvitations;
        return privacy(*call.Who);
    });
    On("POST", Client + "account/fall", Access::Backend, [&](Call& call) {
        m_services.Forget(call.User());
        return Ok();
    });
    On("POST", Client + "account/feedback", Access::Backend, [](Call& call) {
        call.Body<common::JsonText>();
        call.Who->Data.HasFeedback = true;
        return Ok(call.Who->Data);
    });
    On("POST", Client + "vesko/auth/token", Access::Backend, [](Call&) { return Ok(VoiceToken{RandomToken()}); });
}

void HttpService::OnSpend(const char* path, Handler handler) {
    On("POST", Client + path, Access::Backend, [this, handler = std::move(handler)](Call& call) {
        if (m_services.Audits->HoldsBack(call.User()))
            return Fail(503, "Your last battle is still being counted. Try again in a moment.", 503);
        BeginDay(m_services, *call.Who);
        return handler(call);
    });
}

void HttpService::AddProfiles() {
    On("GET", Client + "lobby/profile", Access::Backend, [&](Call& call) {
        BeginDay(m_services, *call.Who);
        return Ok(call.Who->Data);
    });
    On("POST", Client + "lobby/profile", Access::Backend, [&](Call& call) {
        Profile& profile = call.Who->Data;
        const auto change = call.Body<ProfileChange>();
        if (change.UserName && m_services.Accounts.IsTaken(*change.UserName, call.User())) return Fail(400, TakenName);
        if (const char* problem = Change(m_services.Tables, profile, change)) return Fail(400, problem);
        if (change.UserName) m_services.Accounts.Rename(*call.Who, *change.UserName);
        return Ok(profile);
    });
    OnSpend("hero/upgrade", [&](Call& call) {
        Profile& profile = call.Who->Data;
        const int32_t level = call.Body<LevelRequest>().Level; // a second tap on the same words asks for the same one
        if (const char* problem = RaiseLevel(m_services.Tables, profile, level)) return Fail(400, problem);
        profile.Won.clear();
        Count(m_services.Tables, profile, {{"Task_Level", 1}});
        return Ok(profile);
    });
    OnSpend("equipment/improve", [&](Call& call) {
        Profile& profile = call.Who->Data;
        if (!ImproveEquipment(m_services.Tables, profile, call.Body<EquipmentRequest>().Id))
            return Fail(400, "This can't be improved now.");
        return Ok(profile);
    });
}

void HttpService::AddPeople() {
    Accounts& accounts = m_services.Accounts;
    On("POST", Client + "personal/outline/find_all", Access::Backend, [&](Call& call) {
        std::vector<Outline> outlines;
        auto ids = call.Body<OutlineRequest>().UserIds;
        std::ranges::sort(ids);
        ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
        for (int32_t id : ids)
            if (const Account* account = accounts.Find(id))
                outlines.push_back(
                    {id, account->Data.UserName, account->Data.PictureItemId(), account->Data.FrameItemId});
        return Ok(outlines);
    });
    On("POST", Client + "friend/accept", Access::Backend, [&](Call& call) {
        if (!accounts.BecomeFriends(*call.Who, call.Body<FriendRequest>().UserId))
            return Fail(400, "You can't become friends now.");
        return Ok(call.Who->Data);
    });
    On("POST", Client + "friend/find", Access::Backend, [&](Call& call) { // whoever is called so
        const std::string name = call.Body<NameRequest>().Name;
        std::vector<Outline> found;
        for (int32_t id : accounts.Called(name)) {
            const Profile& other = accounts.Find(id)->Data;
            if (id != call.User()) found.push_back({id, name, other.PictureItemId(), other.FrameItemId});
        }
        return Ok(found);
    });
    On("POST", Client + "friend/remove", Access::Backend, [&](Call& call) {
        accounts.PartFriends(*call.Who, call.Body<FriendRequest>().UserId);
        return Ok(call.Who->Data);
    });
}

void HttpService::AddSquads() {
    Accounts& accounts = m_services.Accounts;
    On("GET", Client + "squad/all", Access::Backend, [&](Call& call) { // his own, or those that he can join
        std::vector<SquadAnswer> answer;
        for (const Squad* squad : accounts.SquadsFor(*call.Who)) {
            SquadAnswer& told = answer.emplace_back(squad->Id, squad->Icon, squad->Leader, squad->Name);
            told.Size = int32_t(squad->Members.size());
            if (squad->Id != call.Who->Data.SquadId) continue;
            for (int32_t user : squad->Members) {
                const Account* member = accounts.Find(user);
                if (!member) continue;
                int32_t score = 0; // of the day
                if (member->TaskDay == call.Who->TaskDay)
                    for (const auto& [ranking, points] : member->Scores) score += points;
                told.Members.push_back({user, member->Data.UserName, member->Data.PictureItemId(), score});
            }
        }
        return Ok(answer);
    });
    OnSpend("squad/found", [&](Call& call) {
        auto wanted = call.Body<SquadRequest>();
        if (!HasFought(*call.Who)) return Fail(400, "Whoever founds a squad has fought a battle before.");
        if (const char* problem = FoundSquad(m_services, *call.Who, wanted.Name, wanted.Icon))
            return Fail(400, problem);
        return Ok(call.Who->Data);
    });
    auto sentAway = std::make_shared<std::set<std::pair<int32_t, int32_t>>>(); // by squad: they stay out
    On("POST", Client + "squad/join", Access::Backend, [&, sentAway](Call& call) {
        const int32_t id = call.Body<SquadRequest>().Id;
        if (!HasFought(*call.Who)) return Fail(400, "Squads take whoever has fought a battle.");
        if (sentAway->contains({id, call.User()})) return Fail(400, "This squad has sent you away.");
        if (!accounts.JoinSquad(*call.Who, id)) return Fail(400, "This squad is full.");
        return Ok(call.Who->Data);
    });
    On("POST", Client + "squad/remove", Access::Backend, [&, sentAway](Call& call) {
        const int32_t id = call.Who->Data.SquadId, user = call.Body<FriendRequest>().UserId;
        auto squad = accounts.Squads().find(id);
        Account* member = accounts.Find(user);
        if (squad == accounts.Squads().end() || squad->second.Leader != call.User() || user == call.User() || !member ||
            member->Data.SquadId != id)
            return Fail(400, "Only its leader sends others away.");
        accounts.LeaveSquad(*member), accounts.Touch(user);
        if (sentAway->size() >= 100'000) sentAway->clear();
        sentAway->insert({id, user});
        return Ok(call.Who->Data);
    });
    On("POST", Client + "squad/leave", Access::Backend, [&](Call& call) {
        accounts.LeaveSquad(*call.Who);
        return Ok(call.Who->Data);
    });
}

void HttpService::AddRankings() {
    On("GET", Client + "lobby/ranking/(\\w{1,20})", Access::Backend, [&](Call& call) {
        BeginDay(m_services, *call.Who);
        std::vector<Ranked> best;
        auto isProved = [this](int32_t user) { return !m_services.Audits->IsUnsure(user); };
        for (const Account* account :
             m_services.Rankings.Best(m_services.Accounts, call.Match(1), call.Who->TaskDay, isProved)) {
            const Profile& profile = account->Data;
            best.push_back(
                {profile.UserId, profile.UserName, profile.PictureItemId(), account->Scores.at(call.Match(1))});
        }
        return Ok(best);
    });
}

void HttpService::AddPrizes() {
    On("POST", Client + "challenge/collection/(\\d{1,9})", Access::Backend, [&](Call& call) {
        const auto had = call.Who->Data.Gold;
        m_services.Audits->Give(
            *call.Who, [&](Profile& profile) { WinChallenge(m_services.Tables, profile, std::stoi(call.Match(1))); });
        return Ok(ChallengePrize{int32_t(call.Who->Data.Gold - had)});
    });
    OnSpend("season/level", [&](Call& call) {
        if (!BuySeasonLevels(m_services.Tables, call.Who->Data, call.Body<LevelRequest>().Level))
            return Fail(400, "This can't be bought now.");
        return Ok(call.Who->Data);
    });
    On("POST", Client + "lobby/gift", Access::Backend, [&](Call& call) {
        m_services.Audits->Give(*call.Who, [&](Profile& profile) {
            GivePrize(m_services.Tables, profile, std::exchange(profile.Gift, 0));
        });
        return Ok(call.Who->Data);
    });
    OnSpend("task/refresh", [&](Call& call) {
        if (!RefreshDailyTasks(m_services.Tables, call.Who->Data)) return Fail(400, "There are no new tasks now.");
        return Ok(call.Who->Data);
    });
    OnSpend("store/buy", [&](Call& call) {
        auto wanted = call.Body<Purchase>();
        if (!Buy(m_services.Tables, call.Who->Data, wanted.Kind, wanted.Id))
            return Fail(400, "This can't be bought now.");
        return Ok(call.Who->Data);
    });
    OnSpend("chest/open", [&](Call& call) {
        Profile& profile = call.Who->Data;
        const int32_t id = call.Body<ChestRequest>().ChestId;
        auto chest = std::ranges::find(profile.Chests, id);
        if (chest == profile.Chests.end()) return Fail(404, "You don't have this chest.");
        profile.Chests.erase(chest);
        profile.Result.ChestIsFull = false;
        auto items = OpenChest(m_services, profile, id);
        return Ok(ChestAnswer{std::move(items), profile});
    });
}

} // namespace tools
