#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "common/record.h"

namespace client {

// Converts ids to codes of six characters, without I, L and O, which are easily misread, and back.
namespace ShortIdUtils {
std::string ToShortId(int32_t id);             // the two highest bits are lost
int32_t FromShortId(std::string_view shortId); // unknown characters count as 0
} // namespace ShortIdUtils

// Bits by index, modulo 32.
namespace BitUtil {
constexpr int32_t SetBit(int32_t value, int32_t index, int32_t bit) {
    uint32_t mask = 1u << (index & 31);
    return int32_t(bit != 0 ? uint32_t(value) | mask : uint32_t(value) & ~mask);
}
constexpr int32_t GetBit(int32_t value, int32_t index) { return int32_t(uint32_t(value) >> (index & 31) & 1); }
constexpr bool IsBitSet(int32_t value, int32_t index) { return GetBit(value, index) == 1; }
constexpr bool IsBitClear(int32_t value, int32_t index) { return GetBit(value, index) == 0; }
} // namespace BitUtil

// The realtime room that the player was in, for reconnecting. Kept in the system's protected storage.
struct ReconnectInfo {
    std::string Room, Region, AppVersion, UserId, MasterServerAddress, AuthToken;
    int64_t TimeoutInTicks = 0; // in units of 100 ns since the year 1, UTC
    RECORD(ReconnectInfo, 0, Room, Region, AppVersion, UserId, MasterServerAddress, AuthToken, TimeoutInTicks)

    int64_t Timeout() const; // ms since 1970
    void SetTimeout(int64_t localMilliseconds);
    bool IsValid() const;
    std::string ToString() const; // without the token

    static ReconnectInfo Instance(); // empty: none is stored
    static void SetInstance(const ReconnectInfo& info);
    static void Reset();
    struct RealtimeClient { // the player's current connection
        std::string Room, Region, AppVersion, UserId, MasterServerAddress;
        RECORD(RealtimeClient, 0, Room, Region, AppVersion, UserId, MasterServerAddress)
    };
    static void Refresh(const RealtimeClient& client, int64_t milliseconds); // stores it with this timeout
};

// Posts test reports to the developers' chat through a webhook. Without its URL nothing is sent.
namespace TestUtils {
void SetUrl(std::string url, int32_t version, int32_t uid);
void SetData(std::string roomData);
void PostAsync(const std::string& content); // returns immediately; the result is logged
} // namespace TestUtils

} // namespace client
