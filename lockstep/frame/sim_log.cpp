#include "lockstep/frame/sim_log.h"

#include <array>
#include <memory>
#include <mutex>

namespace lockstep {

namespace {

using Receivers = std::array<SimLog::Receiver, 4>;
struct Installed {
    std::mutex Lock;
    std::shared_ptr<const Receivers> All; // null: none
};
Installed& The() {
    static auto& installed = *new Installed; // never destroyed, as the destructors of static objects may log
    return installed;
}
void Install(std::shared_ptr<const Receivers> all) {
    std::lock_guard lock(The().Lock);
    The().All = std::move(all);
}
std::shared_ptr<const Receivers> Current() {
    std::lock_guard lock(The().Lock);
    return The().All;
}

} // namespace

void SimLog::Init(Receiver info, Receiver warn, Receiver error, Receiver exception) {
    Install(std::make_shared<const Receivers>(
        Receivers{std::move(info), std::move(warn), std::move(error), std::move(exception)}));
}
void SimLog::Reset() { Install(nullptr); }

bool SimLog::IsOn(Level level) {
    const auto receivers = Current();
    return receivers ? (*receivers)[size_t(level)] != nullptr : common::SimLog::IsOn(level);
}
void SimLog::Write(Level level, std::string_view line) {
    const auto receivers = Current();
    if (!receivers)
        common::SimLog::Write(level, line);
    else if (const Receiver& receiver = (*receivers)[size_t(level)])
        receiver(line);
}
void SimLog::WriteFormat(Level level, std::string_view text, std::span<const common::FormatArg> args) {
    SimLog::Write(level, common::SimLog::FormatSafely(text, args));
}
void SimLog::Exception(const std::exception& error) { SimLog::Write(Level::Exception, error.what()); }

} // namespace lockstep
