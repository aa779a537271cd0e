#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "common/enum_names.h"

// Services of the device other than graphics, sound and input.
namespace engine {

enum class Platform : uint8_t { Linux, Windows, Mac, Android, IOS };
ENUM_NAMES(Platform, Linux, Windows, Mac, Android, IOS)
enum class Haptic : uint8_t { // feedback patterns; each platform has its own form of them
    Selection,
    Success,
    Warning,
    Failure,
    LightImpact,
    MediumImpact,
    HeavyImpact,
    RigidImpact,
    SoftImpact
};
ENUM_NAMES(Haptic, Selection, Success, Warning, Failure, LightImpact, MediumImpact, HeavyImpact, RigidImpact,
           SoftImpact)

namespace Device {

Platform GetPlatform();
bool IsMobile();
const std::string& AppVersion();         // "1.0.0"
void SetAppVersion(std::string version); // to be called by the program before anything else
const std::string& DataFolder();         // writable, for the program's own files; created if missing
void SetDataFolder(std::string folder);
const std::string& PackageFolder(); // read-only files installed with the program
std::string UniqueId();             // a random id, the same in every run
int MemoryMegabytes();
float Battery();        // 0 to 1; negative: unknown, or no battery
std::string Language(); // language tag: "en", "pt-BR"
bool IsOnline();        // some network interface has an address; says nothing about the servers

std::string Clipboard();
void SetClipboard(std::string_view text);
// Opens the system's browser. Only web and mail addresses are allowed: false for others, and if there is no browser.
bool OpenUrl(const std::string& url);
void SetBrowser(std::function<bool(const std::string& url)> open); // replaces the system's browser
void KeepAwake(bool isAwake);                                      // prevents the screen from turning off

// Vibration hardware; does nothing until a platform provides one.
struct Vibration {
    virtual ~Vibration() = default;
    virtual void Vibrate() = 0; // a plain vibration
    virtual void Play(Haptic pattern) = 0;
    virtual void Pulse(float amplitude, float frequency) = 0; // both 0 to 1
};
Vibration& GetVibration();
void SetVibration(std::unique_ptr<Vibration> vibration);

} // namespace Device
} // namespace engine
