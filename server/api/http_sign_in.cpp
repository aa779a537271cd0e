#include <cstdlib>

#include "lockstep/session/protocol.h"
#include "server/accounts/passwords.h"
#include "server/api/http_call.h"
#include "server/battles/match_rooms.h"
#include "server/battles/team_rooms.h"

// Calls for signing in and out, and for account settings.
namespace server {
namespace {

struct Problem {
    std::string Message;
    MESSAGE(Problem, Message)
};
struct SignedInAnswer {
    int32_t PlayerId = 0;
    std::string AccessToken, SessionToken;
    bool IsNew = false, HasLogin = false; // HasLogin: not a guest
    MESSAGE(SignedInAnswer, PlayerId, AccessToken, SessionToken, IsNew, HasLogin)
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
struct LoginAnswer {
    int32_t UserId = 0;
    std::string UserName, RefreshToken, UnlockNodes;
    int32_t Protocol = lockstep::SessionProtocolVersion;
    MESSAGE(LoginAnswer, UserId, UserName, RefreshToken, UnlockNodes, Protocol)
};
struct RenewalRequest {
    std::string RefreshToken;
    MESSAGE(RenewalRequest, RefreshToken)
};
struct RenewalAnswer {
    std::string AccessToken, RefreshToken;
    MESSAGE(RenewalAnswer, AccessToken, RefreshToken)
};
struct Privacy {
    bool AllowFriendRequests = true, AllowTeamInvitations = true;
    MESSAGE(Privacy, AllowFriendRequests, AllowTeamInvitations)
};
struct VoiceTokenRequest {
    std::string T; // the channel
    MESSAGE(VoiceTokenRequest, T)
};
struct VoiceToken {
    std::string Res;
    MESSAGE(VoiceToken, Res)
};
struct Feedback {
    int32_t User = 0;
    common::JsonText Words;
    RECORD(Feedback, 0, User, Words)
};
struct Empty {
    RECORD(Empty, 0)
};

HttpService::Answer Refuse(const char* problem, int http = 400) { return Plain(Problem{problem}, http); }

} // namespace

HttpService::Answer HttpService::AnswerSignIn(const Accounts::SignedIn& in) {
    if (!in.Account) return Plain(Problem{in.Problem}, 401);
    AddKnownHashes(in.Account->Data.UserId, {HashOf(in.AccessToken), HashOf(in.SessionToken)});
    const bool hasLogin = !in.Account->Login.empty();
    return Plain(SignedInAnswer{in.Account->Data.UserId, in.AccessToken, in.SessionToken, in.IsNew, hasLogin});
}

void HttpService::AddSignIn() {
    Accounts& accounts = m_services.Accounts;
    On("POST", "/auth/anonymous", Access::Anybody, [&](Call& call) {
        const std::string token = call.Body<SessionRequest>().SessionToken;
        if (!accounts.IsKnown(token) && !MayCreateAccount(call.Request)) return Refuse(TooFast, 429);
        return AnswerSignIn(accounts.ResumeSession(token));
    });
    On("POST", "/auth/password", Access::Anybody, [&](Call& call) {
        const auto request = call.Body<PasswordRequest>();
        const bool isLogin = request.IsLogin;
        const std::string name =
            isLogin ? accounts.LoginOf(NormalizeName(request.Username)) : NormalizeName(request.Username);
        const Accounts::Origin from{call.Request.Address, request.Phone};
        // The cheap checks come before hashing, which is slow.
        if (isLogin && !accounts.MayTrySignIn(name, from)) return Refuse(TooManyWrong, 401);
        if (!isLogin && !IsValidName(name)) return Refuse(BadName);
        if (!isLogin && accounts.IsNameTaken(name, 0) && !accounts.IsKnownDevice(name, from)) return Refuse(TakenName);
        if (!isLogin && !IsValidPassword(request.Password)) return Refuse(BadPassword);
        if (!isLogin && !MayCreateAccount(call.Request)) return Refuse(TooFast, 429);
        return Answer{.Work = [=, this, salt = accounts.SaltOf(name, from)] {
            const std::string hash = HashPassword(request.Password, salt);
            Answer answer;
            m_services.Tasks.Run([&] {
                answer = AnswerSignIn(m_services.Accounts.SignInWithPassword(isLogin, name, salt, hash, from));
                answer.Change = m_services.SaveChanges();
            });
            return answer;
        }};
    });
    On("POST", "/auth/platform", Access::Anybody, [&](Call& call) {
        auto request = call.Body<PlatformRequest>();
        if (!m_services.Options.PlatformSignIn) return Refuse("This server knows no platforms.");
        return AnswerSignIn(accounts.SignInWithPlatform(request.Kind, request.Code));
    });
    On("POST", "/auth/sign-out", Access::Anybody, [&](Call& call) {
        const auto request = call.Body<SessionRequest>();
        const Token session = accounts.EndSession(request.SessionToken, request.Stays);
        m_services.Teams->EndSignIn(session);
        m_services.Matches->EndSignIn(session);
        return Plain(Empty());
    });
    On("POST", "/analytics", Access::Anybody, [&](Call& call) {
        AddReport(call, "Analytics", common::ToJson(call.Body<common::JsonText>()));
        return Plain(Empty());
    });
    On("POST", "/report", Access::Anybody, [&](Call& call) {
        AddReport(call, "Crashes", common::ToJson(call.Body<common::JsonText>()));
        return Plain(Empty());
    });
}

void HttpService::AddAccount() {
    Accounts& accounts = m_services.Accounts;
    On("POST", Client + "account/login", Access::Player, [&](Call& call) {
        // Such a game could open the lobby, but never a battle. The oldest ones don't send their version.
        const int protocol = std::atoi(call.Request.Header("protocol-version").c_str());
        constexpr int Own = lockstep::SessionProtocolVersion;
        if (const char* problem = wire::VersionProblem(protocol, Own, wire::ProgramOutdated)) return Fail(400, problem);
        const Profile& profile = call.Account->Data;
        std::string refresh = accounts.NewRefreshToken(TokenOf(call.Request));
        if (refresh.empty()) return Fail(401, "You are not signed in.", 401); // the token has just expired
        return Ok(LoginAnswer{profile.UserId, profile.UserName, std::move(refresh), {}});
    });
    On("POST", Client + "account/refresh", Access::Anybody, [&](Call& call) {
        const auto [access, refresh] = accounts.RefreshTokens(call.Body<RenewalRequest>().RefreshToken);
        if (access.empty()) return Fail(401, "Please sign in again.", 401);
        return Ok(RenewalAnswer{access, refresh});
    });
    auto privacy = [](const Account& account) {
        return Ok(Privacy{account.AllowFriendRequests, account.AllowTeamInvitations});
    };
    On("GET", Client + "account/privacy", Access::Player, [=](Call& call) { return privacy(*call.Account); });
    On("POST", Client + "account/privacy", Access::Player, [=](Call& call) {
        auto wanted = call.Body<Privacy>();
        call.Account->AllowFriendRequests = wanted.AllowFriendRequests;
        call.Account->AllowTeamInvitations = wanted.AllowTeamInvitations;
        return privacy(*call.Account);
    });
    On("POST", Client + "account/fall", Access::Player, [&](Call& call) {
        m_services.DeleteAccount(call.User());
        return Ok();
    });
    On("POST", Client + "account/feedback", Access::Player, [&](Call& call) {
        if (!AddReport(call, "Feedback", common::ToJson(Feedback{call.User(), call.Body<common::JsonText>()})))
            return Fail(429, TooFast);
        call.Account->Data.HasFeedback = true;
        return Ok(call.Account->Data);
    });
    On("POST", Client + "vesko/auth/token", Access::Player, [&](Call& call) {
        const std::string token = m_services.Teams->Voice().NewToken(call.User(), call.Body<VoiceTokenRequest>().T);
        return token.empty() ? Fail(403) : Ok(VoiceToken{token});
    });
}

} // namespace server
