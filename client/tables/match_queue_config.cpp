#include "client/tables/match_queue_config.h"

#include "client/framework/game_setting.h"
#include "client/tables/table_load.h"
#include "common/text.h"
#include "wire/udp.h"

namespace client {

using namespace wire;
CLIENT_TABLE(MatchQueueConfig)

namespace {

struct Queues {
    RowIndex<std::string, MatchQueueData> ByName;
    void Build(MatchQueueConfig& table) {
        for (MatchQueueData& queue : table.matchQueues) {
            queue.customDataList = common::Split(queue.customData, ',');
            ByName.Add(queue.queueName, queue, "MatchQueueConfig.matchQueues.queueName");
        }
    }
};
// Applies a server address given at start-up.
void MoveTo(MatchServerData& node, const std::string& url) {
    const size_t start = url.find("://") + 3;
    const std::string host = url.substr(start, url.find(':', start) - start);
    node.lobbyUrl = url;
    node.queryIp = UdpSocket::AddressOf(host); // resolved, since responses are matched by address
    node.queryPort = 0;                        // the server tells it, see ServerUtils::CheckBastNodeAsync
    if (!node.queryIp.starts_with("127.")) node.nameKey = host;
}

struct Nodes {
    std::string Server = GameSetting::ServerUrl(); // server address that the list was built for
    std::vector<MatchServerData> All;
    std::vector<std::string> Open;
    void Build(MatchQueueConfig& table) {
        MatchQueueConfig::UnLockNodes.clear();
        for (MatchServerData node : table.serverNodes) {
            if (!node.isLock) Open.push_back(node.name);
            if (All.empty() && !Server.empty()) MoveTo(node, Server);
            node.id = int32_t(All.size()) + 1;
            All.push_back(std::move(node));
        }
    }
};
Nodes& NodesNow() {
    Nodes& nodes = IndexOf<Nodes, MatchQueueConfig>();
    if (nodes.Server != GameSetting::ServerUrl()) {
        nodes = Nodes();
        nodes.Build(MatchQueueConfig::Instance());
    }
    return nodes;
}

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
const std::vector<MatchServerData>& MatchQueueConfig::AllNodes() { return NodesNow().All; }
const std::vector<std::string>& MatchQueueConfig::DefaultUnLockNames() { return NodesNow().Open; }
const MatchServerData& MatchQueueConfig::GetMatchServerNode(std::string_view name) {
    return FirstOrEmpty(AllNodes(), name, &MatchServerData::name);
}
int32_t MatchQueueConfig::GetMsLevel(int32_t ms) {
    return ms < Instance().greenMsValue ? 0 : ms < Instance().yellowMsValue ? 1 : 2;
}

} // namespace client
