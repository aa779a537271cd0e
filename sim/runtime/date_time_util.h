#pragma once
#include <chrono>
#include <cstdint>

// Wall-clock time for the client, in seconds or milliseconds since 1970 (UTC). The simulation must not use it: results
// would differ between peers.
namespace sim::DateTimeUtil {

using DateTime = std::chrono::system_clock::time_point;

inline int64_t DateTimeToLongTimeStamp(DateTime time) {
    return std::chrono::duration_cast<std::chrono::milliseconds>(time.time_since_epoch()).count();
}
inline int64_t DateTimeToTimeStamp(DateTime time) { return DateTimeToLongTimeStamp(time) / 1000; }
inline DateTime LongTimeStampToDateTime(int64_t milliseconds) {
    return DateTime(std::chrono::milliseconds(milliseconds));
}
inline DateTime TimeStampToDateTime(int64_t seconds) { return DateTime(std::chrono::seconds(seconds)); }
inline int64_t NowTimeStamp() { return DateTimeToTimeStamp(std::chrono::system_clock::now()); }
inline int64_t NowLongTimeStamp() { return DateTimeToLongTimeStamp(std::chrono::system_clock::now()); }

} // namespace sim::DateTimeUtil
