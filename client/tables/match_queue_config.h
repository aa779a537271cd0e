#pragma once
#include "client/tables/table.h"
#include "common/lifetimes.h"

namespace client {

struct MatchQueueData {
    int32_t id = 0;
    std::string queueName; // key
    int32_t mapId = 0;
    bool isReward = false; // the reward mode
    int32_t ticketPrice = 0;
    std::string customData;                  // comma-separated
    std::vector<std::string> customDataList; // the parts of customData
    std::string rankKey;
    RECORD(MatchQueueData, 0, id, queueName, mapId, isReward, ticketPrice, customData, rankKey)
    bool IsNull() const { return queueName.empty(); }
};
struct MatchServerData {
    std::string name;    // key
    std::string nameKey; // text key of the displayed name
    int32_t id = 0;      // position in the table, from 1
    std::string regionId;
    std::string groupId;
    std::string lobbyUrl;
    std::string queryIp; // numeric address of the ping service
    int32_t queryPort = 0;
    bool isLock = false; // not enabled by default
    int32_t rtt = 0;     // measured round-trip time in ms
    RECORD(MatchServerData, 0, name, nameKey, id, regionId, groupId, lobbyUrl, queryIp, queryPort, isLock, rtt)
    bool IsNull() const { return id == 0; }
};

// The matchmaking queues and server nodes.
class MatchQueueConfig : public ClientTable<MatchQueueConfig> {
  public:
    std::vector<MatchQueueData> matchQueues;
    std::vector<MatchServerData> serverNodes;
    int32_t greenMsValue = 100;
    int32_t yellowMsValue = 300;
    RECORD(MatchQueueConfig, 0, matchQueues, serverNodes, greenMsValue, yellowMsValue)
    static constexpr const char* Path = "Assets/Packages/Configs/MatchQueueConfig.asset";

    static std::vector<MatchQueueData> GetMatchQueues();
    // Returns an empty record if not found.
    static const MatchQueueData& GetMatchQueueData(const std::string& queueName);
    const MatchQueueData& GetMatchQueueData(int32_t id) const; // doesn't fill customDataList
    static const std::vector<MatchServerData>& AllNodes();
    static const std::vector<std::string>& DefaultUnLockNames();
    static inline auto& UnLockNodes = common::PerPlayer<std::vector<MatchServerData>>(); // for scripts
    static const MatchServerData& GetMatchServerNode(std::string_view name);
    static int32_t GetMsLevel(int32_t ms); // by round-trip time: 0 green, 1 yellow, 2 red
};

} // namespace client
