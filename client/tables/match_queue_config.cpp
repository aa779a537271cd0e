#include "client/tables/match_queue_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(MatchQueueConfig)

namespace {

struct Queues {
    RowIndex<std::string, MatchQueueData> ByName;
    void Build(MatchQueueConfig& table) {
        for (MatchQueueData& queue : table.matchQueues) {
            queue.customDataList = SplitText(queue.customData);
            ByName.Add(queue.queueName, queue, "MatchQueueConfig.matchQueues.queueName");
        }
    }
};
struct Nodes {
    std::vector<MatchServerData> All;
    std::vector<std::string> Open;
    void Build(MatchQueueConfig& table) {
        MatchQueueConfig::UnLockNodes.clear();
        for (MatchServerData node : table.serverNodes) {
            if (!node.isLock) Open.push_back(node.name);
            node.id = int32_t(All.size()) + 1;
            All.push_back(std::move(node));
        }
    }
};

} // namespace

std::vector<MatchQueueData> MatchQueueConfig::GetMatchQueues() {
    std::vector<MatchQueueData> queues;
    for (auto [name, queue] : IndexOf<Queues, MatchQueueConfig>().ByName) queues.push_back(*queue);
    return queues;
}
const MatchQueueData& MatchQueueConfig::GetMatchQueueData(const std::string& queueName) {
    return IndexOf<Queues, MatchQueueConfig>().ByName.GetOrEmpty(queueName);
}
const MatchQueueData& MatchQueueConfig::GetMatchQueueData(int32_t id) const {
    return FirstOrEmpty(matchQueues, id, &MatchQueueData::id);
}
const std::vector<MatchServerData>& MatchQueueConfig::AllNodes() { return IndexOf<Nodes, MatchQueueConfig>().All; }
const std::vector<std::string>& MatchQueueConfig::DefaultUnLockNames() {
    return IndexOf<Nodes, MatchQueueConfig>().Open;
}
const MatchServerData& MatchQueueConfig::GetMatchServerNode(std::string_view name) {
    return FirstOrEmpty(AllNodes(), name, &MatchServerData::name);
}
int32_t MatchQueueConfig::GetMsLevel(int32_t ms) {
    return ms < Instance().greenMsValue ? 0 : ms < Instance().yellowMsValue ? 1 : 2;
}

} // namespace client
