#pragma once
#include <cstdint>
#include <functional>
#include <string>

#include "common/record.h"

// Time stamps: seconds since 1970 in UTC, "Long" ones in milliseconds.
namespace client::TimeUtils {

int64_t NowTimeStamp(); // by the server's clock, once it is known
int64_t NowLongTimeStamp();
int64_t LocalNowTimeStamp(); // by the device's clock
int64_t LocalNowLongTimeStamp();
void SetServerTime(int64_t seconds);                                      // corrects a device's wrong clock
int64_t PassedTime();                                                     // ms on a monotonic clock, for durations
int32_t GetOffsetHours();                                                 // of the local time zone, in full hours
int64_t GetTargetTimeStamp(int32_t hour, int32_t minute, int32_t second); // today, UTC

struct DateTime {
    int Year = 1970, Month = 1, Day = 1, Hour = 0, Minute = 0, Second = 0;
    bool operator==(const DateTime&) const = default;
    RECORD(DateTime, 0, Year, Month, Day, Hour, Minute, Second)
};
DateTime GetTime(int64_t timeStamp); // UTC
DateTime GetLocalTime(int64_t timeStamp);
std::string GetTimeStr(int64_t timeStamp); // "1970-01-01 00:00:00", UTC

// Runs the callback after `time` ms; 0: immediately. For scripts; C++ code uses engine::CallLater.
void DelayDo(std::function<void()> callback, int32_t time);

// For tests: replaces the system's clock. Null: the system's.
void SetClock(std::function<int64_t()> milliseconds);
// For tests: shifts the wall clock, as players can in their device's settings. PassedTime isn't affected.
void MoveClock(int64_t milliseconds);

} // namespace client::TimeUtils
