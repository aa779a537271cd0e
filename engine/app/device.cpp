#include "engine/app/device.h"

#include <SDL.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>

#include <algorithm>
#include <filesystem>
#include <random>

#include "common/content.h"
#include "common/log.h"
#include "common/safe_file.h"

namespace engine {
namespace {

std::string s_version = "1.0.0", s_folder, s_clipboard;
std::function<bool(const std::string&)> s_browser;

struct NullVibration : Device::Vibration {
    void Vibrate() override {}
    void Play(Haptic) override {}
    void Pulse(float, float) override {}
};
std::unique_ptr<Device::Vibration> s_vibration = std::make_unique<NullVibration>();

bool HasWindow() { return SDL_WasInit(SDL_INIT_VIDEO) != 0; }

} // namespace

Platform Device::GetPlatform() {
#if defined(__ANDROID__)
    return Platform::Android;
#elif defined(__APPLE__)
    return TARGET_OS_IPHONE ? Platform::IOS : Platform::Mac;
#elif defined(_WIN32)
    return Platform::Windows;
#else
    return Platform::Linux;
#endif
}
bool Device::IsMobile() { return GetPlatform() == Platform::Android || GetPlatform() == Platform::IOS; }

const std::string& Device::AppVersion() { return s_version; }
void Device::SetAppVersion(std::string version) { s_version = std::move(version); }

const std::string& Device::DataFolder() {
    if (!s_folder.empty()) return s_folder;
    char* found = SDL_GetPrefPath("", "battle");
    SetDataFolder(found ? found : "battle-data");
    SDL_free(found);
    return s_folder;
}
void Device::SetDataFolder(std::string folder) {
    while (folder.size() > 1 && folder.back() == '/') folder.pop_back();
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (error) common::SimLog::Error("{0} can't be created: {1}", folder, error.message());
    s_folder = std::move(folder);
}
const std::string& Device::PackageFolder() { return common::ContentFolder(); }

std::string Device::UniqueId() {
    std::string file = DataFolder() + "/device-id"; // a file of its own, so that clearing the settings keeps the id
    std::string id = common::SafeFile::Read(file);
    if (id.size() == 32) return id;
    std::random_device random;
    id.clear();
    while (id.size() < 32) id += "0123456789abcdef"[random() % 16];
    common::SafeFile::WriteNow(file, id);
    return id;
}

int Device::MemoryMegabytes() { return SDL_GetSystemRAM(); }

float Device::Battery() {
    int percent = -1;
    SDL_PowerState state = SDL_GetPowerInfo(nullptr, &percent);
    bool isThere = state != SDL_POWERSTATE_UNKNOWN && state != SDL_POWERSTATE_NO_BATTERY;
    return isThere && percent >= 0 ? float(percent) / 100 : -1;
}

std::string Device::Language() {
    SDL_Locale* locales = SDL_GetPreferredLocales();
    std::string language = "en";
    if (locales && locales->language) {
        language = locales->language;
        if (locales->country) language = language + "-" + locales->country;
    }
    SDL_free(locales);
    return language;
}

bool Device::IsOnline() {
    ifaddrs* all = nullptr;
    if (getifaddrs(&all)) return false;
    bool isOnline = false;
    for (const ifaddrs* each = all; each && !isOnline; each = each->ifa_next) {
        bool isUp = (each->ifa_flags & IFF_UP) && (each->ifa_flags & IFF_RUNNING) && !(each->ifa_flags & IFF_LOOPBACK);
        if (!isUp || !each->ifa_addr) continue;
        isOnline = each->ifa_addr->sa_family == AF_INET;
        if (each->ifa_addr->sa_family != AF_INET6) continue;
        const auto& address = reinterpret_cast<const sockaddr_in6*>(each->ifa_addr)->sin6_addr;
        isOnline = !IN6_IS_ADDR_LINKLOCAL(&address); // interfaces have a link-local address even without a network
    }
    freeifaddrs(all);
    return isOnline;
}

std::string Device::Clipboard() {
    if (!HasWindow()) return s_clipboard;
    char* text = SDL_GetClipboardText();
    std::string copy = text ? text : "";
    SDL_free(text);
    return copy;
}
void Device::SetClipboard(std::string_view text) {
    s_clipboard = text;
    if (HasWindow()) SDL_SetClipboardText(s_clipboard.c_str());
}

static bool IsWebAddress(const std::string& url) {
    bool isKnown = url.starts_with("https://") || url.starts_with("http://") || url.starts_with("mailto:");
    return isKnown && std::ranges::none_of(url, [](char letter) { return uint8_t(letter) <= ' ' || letter == 127; });
}
bool Device::OpenUrl(const std::string& url) {
    if (!IsWebAddress(url)) {
        common::SimLog::Warn("Not a web address, not opened: {0}", url);
        return false;
    }
    if (s_browser) return s_browser(url);
    return HasWindow() && SDL_OpenURL(url.c_str()) == 0;
}
void Device::SetBrowser(std::function<bool(const std::string& url)> open) { s_browser = std::move(open); }

void Device::KeepAwake(bool isAwake) {
    if (!HasWindow()) return;
    if (isAwake)
        SDL_DisableScreenSaver();
    else
        SDL_EnableScreenSaver();
}

Device::Vibration& Device::GetVibration() { return *s_vibration; }
void Device::SetVibration(std::unique_ptr<Vibration> vibration) {
    s_vibration = vibration ? std::move(vibration) : std::make_unique<NullVibration>();
}

} // namespace engine
