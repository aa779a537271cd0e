#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "common/json_record.h"
#include "common/value.h"

// Custom data that the members of a team room share: JSON in CustomData of the room and of each member. The server
// reads only the mode. Invalid JSON from another client is read as empty data.
namespace wire {

// A room's custom data: written by the host, for matchmaking.
struct TeamRoomCustomData {
    std::optional<std::string> matchQueueKey;
    bool isReward = false;
    std::optional<std::string> ip; // of the host's match server; members get it from the server instead
    int32_t port = 0;
    int64_t startMatchTime = 0; // ms since 1970
    std::optional<std::string> matchTicketId;
    int32_t matchSenderId = 0; // the player with the ticket
    int32_t playerCount = 0;   // players found so far
    RECORD(TeamRoomCustomData, 0, matchQueueKey, isReward, ip, port, startMatchTime, matchTicketId, matchSenderId,
           playerCount)
};
// SharedMode, SharedSearch and SharedAddress: members of TeamRoomCustomData that change together.
struct SharedMode {
    std::string matchQueueKey;
    bool isReward = false;
    RECORD(SharedMode, 0, matchQueueKey, isReward)
};
struct SharedSearch {
    int64_t startMatchTime = 0;
    std::string matchTicketId;
    int32_t matchSenderId = 0, playerCount = 0;
    RECORD(SharedSearch, 0, startMatchTime, matchTicketId, matchSenderId, playerCount)
};
struct SharedAddress {
    std::string ip;
    int32_t port = 0;
    RECORD(SharedAddress, 0, ip, port)
};

// Overrides a bot's default planner and graphs.
struct PlayerCustomData {
    std::optional<std::string> graphId;
    std::optional<std::vector<uint64_t>> GOAPRootGUIDs, GOAPBbiGUIDs;
    RECORD(PlayerCustomData, 0, graphId, GOAPRootGUIDs, GOAPBbiGUIDs)
};
// A member's custom data.
struct TeamPlayerCustomData {
    int32_t headId = 0;
    int32_t growthLevel = 0;
    int32_t masteryLevel = 0;
    PlayerCustomData battleData; // this client leaves it empty
    RECORD(TeamPlayerCustomData, 0, headId, growthLevel, masteryLevel, battleData)
};

namespace TeamSharedData {

template <class T>
T Read(const std::string& json) {
    try {
        if (!json.empty()) return common::FromJson<T>(json);
    } catch (const common::DataError&) {
    }
    return {};
}
common::Value ReadMember(const std::string& json, const std::string& key); // objects and arrays as JSON text

constexpr size_t MaxBytes = 2048; // of the merged JSON, for a room or a member

// Merges the members of a JSON object into another one, whose order is kept. If the result is longer than MaxBytes,
// only the SharedMode of `target` is kept, and if it is still too long, nothing of `target`.
std::string Merge(const std::string& target, const std::string& changes);
std::string Merge(const std::string& target, const std::string& key, const common::Value& value);

} // namespace TeamSharedData
} // namespace wire
