#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "common/enum_names.h"
#include "common/errors.h"
#include "common/event.h"
#include "common/task.h"

// The services that a platform provides, each behind a small interface. The desktop's use the game server.
namespace client {

struct AuthenticationError : common::Error { // refused by the account service
    using Error::Error;
};
struct RequestFailedError : common::Error { // no valid answer
    using Error::Error;
};
struct UntrustedServerError : RequestFailedError { // it has no valid certificate
    using RequestFailedError::RequestFailedError;
};
// Accounts. Every sign-in raises SignedIn or SignInFailed before its task ends.
struct AuthService {
    common::Event<> SignedIn, SignedOut, Expired;
    common::Event<const std::string&> SignInFailed; // a message for the player

    virtual ~AuthService() = default;
    virtual common::Task<> Initialize() = 0; // throws RequestFailedError if the server can't be reached
    virtual bool IsInitialized() const = 0;
    virtual bool IsSignedIn() const = 0;
    virtual bool SessionTokenExists() const = 0;
    virtual bool IsGuest() const = 0; // has no login name: the stored session is the only way to the account
    virtual std::string PlayerId() const = 0;
    virtual std::string AccessToken() const = 0;

    virtual void SignOut(bool clearCredentials) = 0;
    virtual void EndTokens() {}                     // of this sign-in; the stored session stays valid
    virtual common::Task<> SignInAnonymously() = 0; // resumes the stored session, if there is one
    virtual common::Task<> SignInWithUsernamePassword(std::string username, std::string password) = 0;
    virtual common::Task<> SignUpWithUsernamePassword(std::string username, std::string password) = 0;
    virtual common::Task<> SignInWithGameServices(std::string accessCode) = 0;
    virtual common::Task<> SignInWithApple(std::string idToken) = 0;
};

struct AnalyticsParameter {
    std::string Name;
    std::variant<int64_t, double, std::string> Value;
};
enum class DependencyStatus : uint8_t {
    Available,
    Disabled,
    Invalid,
    Missing,
    Permission,
    UpdateRequired,
    Updating,
    Other
};
ENUM_NAMES(DependencyStatus, Available, Disabled, Invalid, Missing, Permission, UpdateRequired, Updating, Other)
struct AppServices { // analytics, crash reports, push notifications
    common::Event<const std::string&> TokenReceived;

    virtual ~AppServices() = default;
    virtual common::Task<DependencyStatus> CheckDependencies() = 0;
    virtual common::Task<> FixDependencies() = 0;
    virtual void CreateApp() = 0;
    virtual void ReportUncaughtErrors(bool areFatal) = 0;
    virtual void LogEvent(const std::string& name, const std::vector<AnalyticsParameter>& parameters) = 0;
    virtual common::Task<std::string> GetPushToken() = 0; // empty: no push notifications on this device
};

enum class GameSignInStatus : uint8_t { Success, InternalError, Canceled };
ENUM_NAMES(GameSignInStatus, Success, InternalError, Canceled)
struct GameServices { // the players' accounts on the platform
    virtual ~GameServices() = default;
    virtual void Activate(bool debugLog) = 0;
    virtual bool IsAuthenticated() const = 0;
    virtual void ManuallyAuthenticate(std::function<void(GameSignInStatus)> done) = 0;
    virtual void RequestServerSideAccess(bool forceRefreshToken, std::function<void(const std::string&)> done) = 0;
};

struct IdSignIn { // sign-in with the platform's id; one login for each object
    enum Options { FullName = 1, Email = 2 };
    struct Credential {
        bool IsId = false;
        std::string IdentityToken;
    };
    virtual ~IdSignIn() = default;
    virtual void Login(int options, std::function<void(const Credential&)> done,
                       std::function<void(int code, const std::string& reason)> failed) = 0;
    virtual void Update() = 0; // each frame
};

struct AttributionService { // advertising attribution: which advertisement led to an installation
    virtual ~AttributionService() = default;
    virtual void SendEvent(const std::string& name, const std::map<std::string, std::string>& values) = 0;
};

struct PlatformServices {
    std::unique_ptr<AuthService> Auth;
    std::unique_ptr<AppServices> App;
    std::unique_ptr<client::GameServices> Games;
    std::function<std::unique_ptr<IdSignIn>()> MakeIdSignIn;
    std::unique_ptr<AttributionService> Attribution;
};
PlatformServices& Services(); // the desktop's, unless a platform or a test sets others
PlatformServices MakeDesktopServices();

} // namespace client
