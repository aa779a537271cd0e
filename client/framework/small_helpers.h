#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "common/record.h"

namespace client {

// Numbers as six characters that nobody confuses, and back.
namespace ShortIdUtils {
std::string ToShortId(int32_t id);             // the two highest bits are lost
int32_t FromShortId(std::string_view shortId); // characters that it doesn't know count as 0
} // namespace ShortIdUtils

// Bits by their place, modulo 32.
namespace BitUtil {
constexpr int32_t SetBit(int32_t value, int32_t index, int32_t bit) {
    uint32_t mask = 1u << (index & 31);
    return int32_t(bit != 0 ? uint32_t(value) | mask : uint32_t(value) & ~mask);
}
constexpr int32_t GetBit(int32_t value, int32_t index) { return int32_t(uint32_t(value) >> (index & 31) & 1); }
constexpr bool IsBitSet(int32_t value, int32_t index) { return GetBit(value, index) == 1; }
constexpr bool IsBitClear(int32_t value, int32_t index) { return GetBit(value, index) == 0; }
} // namespace BitUtil

// The realtime room that the player was in, so that he can come back. It lies in the system's protected storage.
struct ReconnectInfo {
    std::string Room, Region, AppVersion, UserId, MasterServerAddress, AuthToken;
    int64_t TimeoutInTicks = 0; // of 100 ns since the year 1, local time
    RECORD(ReconnectInfo, 0, Room, Region, AppVersion, UserId, MasterServerAddress, AuthToken, TimeoutInTicks)

    int64_t Timeout() const; // a local time stamp in milliseconds
    void SetTimeout(int64_t localMilliseconds);
    bool IsValid() const;
    std::string ToString() const; // without the token

    static ReconnectInfo Instance(); // an empty one: none is stored
    static void SetInstance(const ReconnectInfo& info);
    static void Reset();
    struct RealtimeClient { // where the player is connected now
        std::string Room, Region, AppVersion, UserId, MasterServerAddress;
        RECORD(RealtimeClient, 0, Room, Region, AppVersion, UserId, MasterServerAddress)
    };
    static void Refresh(const RealtimeClient& client, int64_t milliseconds); // how long it holds
};

// Reports to the makers' chat, by a web address that lets post there. Without one nothing is sent.
namespace TestUtils {
void SetUrl(std::string url, int32_t version, int32_t uid);
void SetData(std::string roomData);
void PostAsync(const std::string& content); // returns at once; what became of it is logged
} // namespace TestUtils

} // namespace client
