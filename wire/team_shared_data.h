#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "common/json_record.h"
#include "common/value.h"

// What the members of a team room write for each other: as JSON beside the room, and beside each member. Other clients
// write it too, so what can't be read is empty and holds nobody up.
namespace wire {

// Beside the room, while it queues: written by the host, read by all.
struct TeamRoomCustomData {
    std::optional<std::string> matchQueueKey; // the queue
    bool isReward = false;
    std::optional<std::string> ip; // of the host's match server; members ask their own where it is
    int32_t port = 0;
    int64_t startMatchTime = 0; // ms
    std::optional<std::string> matchTicketId;
    int32_t matchSenderId = 0; // who holds the ticket
    int32_t playerCount = 0;   // found so far
    RECORD(TeamRoomCustomData, 0, matchQueueKey, isReward, ip, port, startMatchTime, matchTicketId, matchSenderId,
           playerCount)
};
// The parts of it that change together.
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

// How a bot plays, where it isn't as its hero always does.
struct PlayerCustomData {
    std::optional<std::string> graphId;
    std::optional<std::vector<uint64_t>> GOAPRootGUIDs, GOAPBbiGUIDs;
    RECORD(PlayerCustomData, 0, graphId, GOAPRootGUIDs, GOAPBbiGUIDs)
};
// Beside a member.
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
common::Value ReadMember(const std::string& json, const std::string& key); // a nested one as its JSON

constexpr size_t MostBytes = 2048; // of a team, and of a member

// The members of one JSON object over those of another, in their order. Whatever makes that too long for others to hear
// goes, what no game of this kind has written first.
std::string Merge(const std::string& target, const std::string& changes);
std::string Merge(const std::string& target, const std::string& key, const common::Value& value);

} // namespace TeamSharedData
} // namespace wire
