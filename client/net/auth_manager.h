#pragma once
#include <functional>
#include <memory>
#include <string>

#include "common/task.h"

namespace client {

// Signs the player in. The callbacks get the access token, or an error message. Each object receives the events of all
// sign-ins, and stays alive until the sign-in that it started has ended.
//     AuthManager::Create()->SignInWithGuest(onSignedIn, onSignInFailed);
class AuthManager : public std::enable_shared_from_this<AuthManager> {
  public:
    using TextCallback = std::function<void(const std::string&)>;

    static std::shared_ptr<AuthManager> Create();
    AuthManager();
    AuthManager(const AuthManager&) = delete;
    ~AuthManager();

    const std::string& PlayerId() const { return m_playerId; } // a random id before the first sign-in
    void SetPlayerId(std::string id) { m_playerId = std::move(id); }

    void SignInCachedUserAsync(TextCallback onSignedIn, TextCallback onSignInFailed);
    void SignInWithGuest(TextCallback onSignedIn, TextCallback onSignInFailed);
    void SignInWithUsernamePassword(bool isLogin, const std::string& username, const std::string& password,
                                    TextCallback onSignedIn, TextCallback onSignInFailed); // isLogin false: signs up
    void SignInWithGoogle(TextCallback onSignedIn, TextCallback onSignInFailed);
    void SignInWithApple(TextCallback onSignedIn, TextCallback onSignInFailed);
    void SignInWithFacebook(TextCallback, TextCallback) {} // not supported
    static void InitFaceBook() {}

    // Ends the current sign-in. The stored session token stays unless `clearCredentials`.
    static void SignedOut(bool clearCredentials);
    // Logs the player out: deletes the stored session, so that the next player on this device isn't signed in as this
    // one. A guest's session is kept, as it is the only way back to the guest account.
    static void Leave();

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
