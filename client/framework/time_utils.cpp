#include "client/framework/time_utils.h"

#include <chrono>
#include <cstdlib>
#include <ctime>

#include "common/format.h"
#include "common/lifetimes.h"
#include "common/log.h"
#include "common/task.h"
#include "engine/script/bind.h"

namespace client::TimeUtils {

static auto& s_clock = common::PerGame<std::function<int64_t()>>();
static auto& s_moved = common::PerGame<int64_t>();
static auto& s_ahead = common::PerGame<int64_t>(); // ms that the server's clock is ahead of this device's
void SetClock(std::function<int64_t()> milliseconds) { s_clock = std::move(milliseconds); }
void MoveClock(int64_t milliseconds) { s_moved = milliseconds; }

template <class Clock>
static int64_t Read() {
    if (s_clock) return s_clock();
    return std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now().time_since_epoch()).count();
}
int64_t NowLongTimeStamp() { return LocalNowLongTimeStamp() + s_ahead; }
int64_t PassedTime() { return Read<std::chrono::steady_clock>(); }
int64_t NowTimeStamp() { return NowLongTimeStamp() / 1000; }
int64_t LocalNowTimeStamp() { return LocalNowLongTimeStamp() / 1000; }
int64_t LocalNowLongTimeStamp() { return Read<std::chrono::system_clock>() + s_moved; }

void SetServerTime(int64_t seconds) {
    constexpr int64_t Tolerance = 5000; // ms, for full seconds and slow answers
    const int64_t ahead = seconds * 1000 - LocalNowLongTimeStamp();
    if (std::abs(ahead - s_ahead) > Tolerance) s_ahead = ahead;
}

int32_t GetOffsetHours() {
    std::time_t now = NowTimeStamp();
    std::tm local{};
    localtime_r(&now, &local);
    return int32_t(local.tm_gmtoff / 3600);
}

int64_t GetTargetTimeStamp(int32_t hour, int32_t minute, int32_t second) {
    constexpr int64_t day = 86400;
    return NowTimeStamp() / day * day + hour * 3600 + minute * 60 + second;
}

static DateTime Split(const std::tm& time) {
    return {time.tm_year + 1900, time.tm_mon + 1, time.tm_mday, time.tm_hour, time.tm_min, time.tm_sec};
}
DateTime GetTime(int64_t timeStamp) {
    std::time_t time = timeStamp;
    std::tm parts{};
    gmtime_r(&time, &parts);
    return Split(parts);
}
DateTime GetLocalTime(int64_t timeStamp) {
    std::time_t time = timeStamp;
    std::tm parts{};
    localtime_r(&time, &parts);
    return Split(parts);
}
std::string GetTimeStr(int64_t timeStamp) {
    DateTime t = GetTime(timeStamp);
    return common::Format("{0:D4}-{1:D2}-{2:D2} {3:D2}:{4:D2}:{5:D2}", t.Year, t.Month, t.Day, t.Hour, t.Minute,
                          t.Second);
}

void DelayDo(std::function<void()> callback, int32_t time) {
    auto run = [callback = std::move(callback)] {
        try {
            if (callback) callback();
        } catch (const std::exception& error) {
            common::SimLog::Exception(error);
        }
    };
    if (time <= 0)
        run();
    else
        common::MainThread::Post(std::move(run), time);
}

} // namespace client::TimeUtils

namespace client {

SCRIPT_NAMESPACE(TimeUtils).Functions(SCRIPT_MEMBERS(TimeUtils, NowTimeStamp, NowLongTimeStamp, LocalNowTimeStamp,
                                                     LocalNowLongTimeStamp, GetOffsetHours, GetTargetTimeStamp, GetTime,
                                                     GetLocalTime, GetTimeStr, DelayDo));

} // namespace client
