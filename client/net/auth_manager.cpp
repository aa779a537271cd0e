#include "client/net/auth_manager.h"

#include <random>

#include "client/framework/logger_manager.h"
#include "client/net/platform_manager.h"
#include "engine/app/settings.h"
#include "engine/script/bind.h"

namespace client {

using common::Task;

static constexpr const char* PlayerIdKey = "profile_auth_id";
static AuthService& Service() { return *Services().Auth; }

static std::string NewGuid() {
    std::random_device random;
    std::string id = "xxxxxxxx-xxxx-4xxx-8xxx-xxxxxxxxxxxx";
    for (char& letter : id)
        if (letter == 'x') letter = "0123456789abcdef"[random() % 16];
    return id;
}

std::shared_ptr<AuthManager> AuthManager::Create() { return std::make_shared<AuthManager>(); }

AuthManager::AuthManager() : m_playerId(engine::Settings::GetText(PlayerIdKey)) {
    if (m_playerId.empty()) m_playerId = NewGuid();
    // The shared_ptr keeps this object alive while a callback releases the last reference to it.
    Service().SignedIn.Add([this] { std::shared_ptr(shared_from_this())->OnSignedIn(); }, this);
    Service().SignInFailed.Add(
        [this](const std::string& message) { std::shared_ptr(shared_from_this())->OnSignInFailed(message); }, this);
    Service().SignedOut.Add([this] { std::shared_ptr(shared_from_this())->OnSignedOut(); }, this);
    Service().Expired.Add([this] { std::shared_ptr(shared_from_this())->OnExpired(); }, this);
}
AuthManager::~AuthManager() {
    Service().SignedIn.RemoveOwner(this);
    Service().SignInFailed.RemoveOwner(this);
    Service().SignedOut.RemoveOwner(this);
    Service().Expired.RemoveOwner(this);
}

// --- Signing in

// Keeps the object alive until the service has answered.
static Task<> Finish(std::shared_ptr<AuthManager>, Task<> signIn) {
    try {
        co_await signIn;
    } catch (const AuthenticationError& error) {
        LoggerManager::UError(std::string("AuthenticationException: ") + error.what());
    } catch (const RequestFailedError& error) {
        LoggerManager::UError(std::string("RequestFailedException: ") + error.what());
    }
}

void AuthManager::Start(TextCallback onSignedIn, TextCallback onSignInFailed) {
    SignedOut(false);
    m_onSignedIn = std::move(onSignedIn);
    m_onSignInFailed = std::move(onSignInFailed);
}

void AuthManager::SignInCachedUserAsync(TextCallback onSignedIn, TextCallback onSignInFailed) {
    if (!Service().SessionTokenExists()) {
        if (onSignInFailed) onSignInFailed("SessionToken not found");
        return;
    }
    SignInWithGuest(std::move(onSignedIn), std::move(onSignInFailed));
}

void AuthManager::SignInWithGuest(TextCallback onSignedIn, TextCallback onSignInFailed) {
    Start(std::move(onSignedIn), std::move(onSignInFailed));
    Finish(shared_from_this(), Service().SignInAnonymously());
}

void AuthManager::SignInWithUsernamePassword(bool isLogin, const std::string& username, const std::string& password,
                                             TextCallback onSignedIn, TextCallback onSignInFailed) {
    Start(std::move(onSignedIn), std::move(onSignInFailed));
    Finish(shared_from_this(), isLogin ? Service().SignInWithUsernamePassword(username, password)
                                       : Service().SignUpWithUsernamePassword(username, password));
}

void AuthManager::SignInWithGoogle(TextCallback onSignedIn, TextCallback onSignInFailed) {
    SignInByPlatform(false, std::move(onSignedIn), std::move(onSignInFailed));
}
void AuthManager::SignInWithApple(TextCallback onSignedIn, TextCallback onSignInFailed) {
    SignInByPlatform(true, std::move(onSignedIn), std::move(onSignInFailed));
}
void AuthManager::SignInByPlatform(bool isApple, TextCallback onSignedIn, TextCallback onSignInFailed) {
    Start(std::move(onSignedIn), onSignInFailed);
    PlatformManager::Instance().Bridge().Login(
        [self = shared_from_this(), isApple, failed = std::move(onSignInFailed)](const LoginResult& result) {
            if (result.Success)
                Finish(self, isApple ? Service().SignInWithApple(result.IdToken)
                                     : Service().SignInWithGameServices(result.IdToken));
            else if (failed)
                failed(result.Message);
        });
}

void AuthManager::SignedOut(bool clearCredentials) {
    if (Service().IsSignedIn()) Service().SignOut(clearCredentials);
}

void AuthManager::Leave() {
    const bool isGuest = Service().IsGuest();
    if (isGuest) Service().EndTokens();
    SignedOut(!isGuest);
}

// --- Events of the account service. Tokens must be neither stored nor logged here.

void AuthManager::OnSignedIn() {
    LoggerManager::UInfo("Player signed in to Vesko Services");
    m_playerId = Service().PlayerId();
    engine::Settings::SetText(PlayerIdKey, m_playerId);
    if (TextCallback call = m_onSignedIn) call(Service().AccessToken());
}
void AuthManager::OnSignInFailed(const std::string& message) {
    LoggerManager::UError("Sign in to Vesko Services failed: " + message);
    if (TextCallback call = m_onSignInFailed) call(message);
}
void AuthManager::OnSignedOut() {
    LoggerManager::UInfo("Player signed out of Vesko Services");
    if (m_onSignedOut) m_onSignedOut();
}
void AuthManager::OnExpired() {
    LoggerManager::UInfo("Player session could not be refreshed and expired.");
    if (m_onExpired) m_onExpired();
}

SCRIPT_TYPE(AuthManager)
    .Functions(SCRIPT_MEMBERS(AuthManager, SignInCachedUserAsync, SignInWithGuest, SignInWithUsernamePassword,
                              SignInWithGoogle, SignInWithApple, SignInWithFacebook, SignedOut))
    .Property("PlayerId", &AuthManager::PlayerId, &AuthManager::SetPlayerId);

} // namespace client
