#include "client/tables/match_queue_config.h"

#include <algorithm>
#include <optional>

#include "client/tables/table_file.h"

namespace client {
namespace {

std::optional<MatchQueueConfig> g_instance;
struct Nodes {
    std::vector<MatchServerData> All;
    std::vector<std::string> Open;
};
std::optional<std::vector<MatchQueueData>> g_queues;
std::optional<Nodes> g_nodes;

const std::vector<MatchQueueData>& Queues() {
    if (g_queues) return *g_queues;
    g_queues.emplace();
    for (MatchQueueData queue : MatchQueueConfig::Instance().matchQueues) {
        size_t from = 0;
        for (size_t comma; (comma = queue.customData.find(',', from)) != std::string::npos; from = comma + 1)
            queue.customDataList.push_back(queue.customData.substr(from, comma - from));
        queue.customDataList.push_back(queue.customData.substr(from));
        if (std::ranges::count(*g_queues, queue.queueName, &MatchQueueData::queueName) > 0)
            throw common::ArgumentError("An item with the same key has already been added. Key: " + queue.queueName);
        g_queues->push_back(std::move(queue));
    }
    return *g_queues;
}
const Nodes& ServerNodes() {
    if (g_nodes) return *g_nodes;
    g_nodes.emplace();
    for (MatchServerData node : MatchQueueConfig::Instance().serverNodes) {
        if (!node.isLock) g_nodes->Open.push_back(node.name);
        node.id = int32_t(g_nodes->All.size()) + 1;
        g_nodes->All.push_back(std::move(node));
    }
    return *g_nodes;
}

template <class List, class Key, class Field>
auto FindOr(const List& list, const Key& key, Field field) {
    auto found = std::ranges::find(list, key, field);
    return found == list.end() ? typename List::value_type() : *found;
}

} // namespace

MatchQueueConfig& MatchQueueConfig::Instance() {
    if (!g_instance) g_instance = ReadTable<MatchQueueConfig>("MatchQueueConfig");
    return *g_instance;
}
void MatchQueueConfig::SetInstance(MatchQueueConfig table) {
    g_instance = std::move(table);
    g_queues.reset();
    g_nodes.reset();
}

std::vector<MatchQueueData> MatchQueueConfig::GetMatchQueues() { return Queues(); }
MatchQueueData MatchQueueConfig::GetMatchQueueData(std::string_view queueName) {
    return FindOr(Queues(), queueName, &MatchQueueData::queueName);
}
MatchQueueData MatchQueueConfig::GetMatchQueueData(int32_t id) const {
    return FindOr(matchQueues, id, &MatchQueueData::id);
}
const std::vector<MatchServerData>& MatchQueueConfig::AllNodes() { return ServerNodes().All; }
const std::vector<std::string>& MatchQueueConfig::DefaultUnLockNames() { return ServerNodes().Open; }
MatchServerData MatchQueueConfig::GetMatchServerNode(std::string_view name) {
    return FindOr(AllNodes(), name, &MatchServerData::name);
}
int32_t MatchQueueConfig::GetMsLevel(int32_t ms) {
    return ms < Instance().greenMsValue ? 0 : ms < Instance().yellowMsValue ? 1 : 2;
}

} // namespace client
