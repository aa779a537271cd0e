#pragma once
#include "client/tables/table.h"
#include "common/lasting.h"

namespace client {

struct MatchQueueData {
    int32_t id = 0;
    std::string queueName; // the key
    int32_t mapId = 0;
    bool isReward = false; // bounty
    int32_t ticketPrice = 0;
    std::string customData;                  // "a,b"
    std::vector<std::string> customDataList; // its pieces
    std::string rankKey;
    RECORD(MatchQueueData, 0, id, queueName, mapId, isReward, ticketPrice, customData, rankKey)
    bool IsNull() const { return queueName.empty(); }
};
struct MatchServerData {
    std::string name;    // the key
    std::string nameKey; // of its text
    int32_t id = 0;      // its place in the table, from 1 on
    std::string regionId;
    std::string groupId;
    std::string lobbyUrl;
    std::string queryIp; // a literal address, which answers the echo
    int32_t queryPort = 0;
    bool isLock = false; // not open by default
    int32_t rtt = 0;     // ms, as measured
    RECORD(MatchServerData, 0, name, nameKey, id, regionId, groupId, lobbyUrl, queryIp, queryPort, isLock, rtt)
    bool IsNull() const { return id == 0; }
};

// What can be queued for, and the server nodes.
class MatchQueueConfig : public ClientTable<MatchQueueConfig> {
  public:
    std::vector<MatchQueueData> matchQueues;
    std::vector<MatchServerData> serverNodes;
    int32_t greenMsValue = 100;
    int32_t yellowMsValue = 300;
    RECORD(MatchQueueConfig, 0, matchQueues, serverNodes, greenMsValue, yellowMsValue)
    static constexpr const char* Path = "Assets/Packages/Configs/MatchQueueConfig.asset";

    static std::vector<MatchQueueData> GetMatchQueues();
    static const MatchQueueData& GetMatchQueueData(const std::string& queueName); // the empty one for an unknown name
    const MatchQueueData& GetMatchQueueData(int32_t id) const;                    // as the table has it
    static const std::vector<MatchServerData>& AllNodes();
    static const std::vector<std::string>& DefaultUnLockNames();
    static inline auto& UnLockNodes = common::PerPlayer<std::vector<MatchServerData>>(); // for scripts
    static const MatchServerData& GetMatchServerNode(std::string_view name);
    static int32_t GetMsLevel(int32_t ms); // 0 green, 1 yellow, 2 red
};

} // namespace client
