#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "common/enum_names.h"

// What the device can tell and do beside drawing, sound and input.
namespace engine {

enum class Platform : uint8_t { Linux, Windows, Mac, Android, IOS };
ENUM_NAMES(Platform, Linux, Windows, Mac, Android, IOS)
enum class Haptic : uint8_t { // patterns that every device knows in its own way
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
void SetAppVersion(std::string version); // by the program, first of all
const std::string& DataFolder();         // for what the program writes; made when it is missing
void SetDataFolder(std::string folder);
const std::string& PackageFolder(); // what came with the program; read only
std::string UniqueId();             // the same in every run; says nothing about the device itself
int MemoryMegabytes();
float Battery();        // 0 to 1; below 0: unknown, or none
std::string Language(); // "en", "pt-BR"
bool IsOnline();        // some network leads outwards; whether a server answers is another question

std::string Clipboard();
void SetClipboard(std::string_view text);
// In the system's browser. Only web pages and mail addresses: false for anything else and when there is no browser.
bool OpenUrl(const std::string& url);
void SetBrowser(std::function<bool(const std::string& url)> open); // in place of the system's
void KeepAwake(bool isAwake);                                      // the screen stays on although nobody touches it

// What shakes; silent until a platform brings one.
struct Vibration {
    virtual ~Vibration() = default;
    virtual void Vibrate() = 0; // once, plainly
    virtual void Play(Haptic pattern) = 0;
    virtual void Pulse(float amplitude, float frequency) = 0; // each 0 to 1
};
Vibration& GetVibration();
void SetVibration(std::unique_ptr<Vibration> vibration);

} // namespace Device
} // namespace engine
