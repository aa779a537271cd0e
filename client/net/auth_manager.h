#pragma once
#include <functional>
#include <memory>
#include <string>

#include "common/task.h"

namespace client {

// Signs the player in and tells the scripts how it went: with the access token, or with a message. Each object hears of
// every sign-in, and stays until its own has ended.
//     AuthManager::Create()->SignInWithGuest(onSignedIn, onSignInFailed);
class AuthManager : public std::enable_shared_from_this<AuthManager> {
  public:
    using TextCallback = std::function<void(const std::string&)>;

    static std::shared_ptr<AuthManager> Create();
    AuthManager();
    AuthManager(const AuthManager&) = delete;
    ~AuthManager();

    const std::string& PlayerId() const { return m_playerId; } // a placeholder before the first sign-in
    void SetPlayerId(std::string id) { m_playerId = std::move(id); }

    void SignInCachedUserAsync(TextCallback onSignedIn, TextCallback onSignInFailed);
    void SignInWithGuest(TextCallback onSignedIn, TextCallback onSignInFailed);
    void SignInWithUsernamePassword(bool isLogin, const std::string& username, const std::string& password,
                                    TextCallback onSignedIn, TextCallback onSignInFailed); // else it signs up
    void SignInWithGoogle(TextCallback onSignedIn, TextCallback onSignInFailed);
    void SignInWithApple(TextCallback onSignedIn, TextCallback onSignInFailed);
    void SignInWithFacebook(TextCallback, TextCallback) {} // isn't offered
    static void InitFaceBook() {}

    // Only who is signed in. The service's kept session stays unless `clearCredentials`.
    static void SignedOut(bool clearCredentials);
    // The player leaves: nothing stays that would sign in the next one as him, but for a guest's session. That is the
    // only way back to his account.
    static void Leave();
    static void UpdatePlayerName(const std::string& name); // at the service; lets nobody wait

  private:
    void OnSignedIn();
    void OnSignInFailed(const std::string& message);
    void OnSignedOut();
    void OnExpired();
    void Start(TextCallback onSignedIn, TextCallback onSignInFailed);
    void SignInByPlatform(bool isApple, TextCallback onSignedIn, TextCallback onSignInFailed);

    TextCallback m_onSignedIn, m_onSignInFailed;
    std::function<void()> m_onSignedOut, m_onExpired;
    std::string m_playerId;
};

} // namespace client
