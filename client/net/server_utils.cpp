#include "client/net/server_utils.h"

#include <algorithm>
#include <cstring>
#include <map>

#include "client/framework/game_event.h"
#include "client/framework/game_setting.h"
#include "client/framework/logger_manager.h"
#include "client/framework/time_utils.h"
#include "client/net/http_utils.h"
#include "client/net/lobby_service.h"
#include "client/net/voice_service.h"
#include "common/errors.h"
#include "common/format.h"
#include "common/lifetimes.h"
#include "engine/app/settings.h"
#include "engine/scene/scene.h"
#include "engine/script/bind.h"

namespace client {

void LatencyTestClient::SendRttTest(const std::string& ip, int port) {
    if (!m_socket) m_socket.emplace();
    int64_t now = TimeUtils::PassedTime();
    wire::Bytes data(sizeof now);
    std::memcpy(data.data(), &now, sizeof now);
    if (LoggerManager::IsOpenUInfo) LoggerManager::UInfo(common::Format("SendRttTest, ip: {0}, port: {1}", ip, port));
    m_socket->Send(ip, port, data);
}
void LatencyTestClient::Service() {
    wire::UdpSocket::Datagram datagram;
    while (m_socket && m_socket->Receive(datagram)) {
        int64_t sent = 0;
        if (datagram.Data.size() < sizeof sent) continue;
        std::memcpy(&sent, datagram.Data.data(), sizeof sent);
        const int64_t passed = TimeUtils::PassedTime() - sent;
        // Without the time that the answer waited for a frame.
        OnRttUpdate.Raise(datagram.Address, int32_t(passed - datagram.Waited));
    }
}

namespace ServerUtils {

namespace {

constexpr float RTTInterval = 0.2f; // s between two measuring rounds

auto& g_openNodeNames = common::PerGame<std::vector<std::string>>();
// The available nodes, from the table.
auto& g_allNodes = common::PerGame<std::optional<std::vector<MatchServerData>>>();
auto& g_rttTotalCount = common::PerGame<int32_t>(3);
auto& g_rttCurrentCount = common::PerGame<int32_t>(); // measuring rounds so far
auto& g_currTime = common::PerGame<float>();          // s since the last measuring round

constexpr int32_t SilentLatency = 999;                               // ms, as the latency of a node that doesn't answer
auto& g_lastAnswers = common::PerGame<std::map<int32_t, int64_t>>(); // when a node last answered, as PassedTime
auto& g_listens = common::PerGame<bool>();                           // whether OnRttUpdateEvent is registered
void OnRttUpdateEvent(const std::string& ip, int32_t rtt) {
    auto found = std::ranges::find(AllNodes(), ip, &MatchServerData::queryIp);
    if (found == AllNodes().end()) return;
    MatchServerData node = *found;
    node.rtt = rtt;
    g_lastAnswers[node.id] = TimeUtils::PassedTime();
    auto active = std::ranges::find(ActiveNodes, node.id, &MatchServerData::id);
    if (active == ActiveNodes.end())
        ActiveNodes.push_back(node);
    else
        *active = node;
    std::ranges::stable_sort(ActiveNodes, {}, &MatchServerData::rtt);
    LoggerManager::UInfo("OnRttUpdateEvent, name: ", node.name, ", ip: ", ip, ", rtt: ", rtt);
}

template <class Key, class Field>
MatchServerData FindActive(const Key& key, Field field) {
    auto found = std::ranges::find(ActiveNodes, key, field);
    return found == ActiveNodes.end() ? MatchServerData() : *found;
}

} // namespace

LatencyTestClient& Client() {
    static LatencyTestClient client;
    if (!g_listens) client.OnRttUpdate.Add(OnRttUpdateEvent);
    g_listens = true;
    return client;
}
void Dispose() {
    Client().OnRttUpdate.Clear();
    g_listens = false;
    Client().Dispose();
}

void SetUnlockNodes(const std::string& nodes) {
    LoggerManager::UInfo("SetUnlockNodes", nodes);
    g_openNodeNames.clear();
    if (nodes.empty()) {
        g_openNodeNames = MatchQueueConfig::DefaultUnLockNames();
    } else {
        size_t from = 0;
        for (size_t comma; (comma = nodes.find(',', from)) != std::string::npos; from = comma + 1)
            g_openNodeNames.push_back(nodes.substr(from, comma - from));
        g_openNodeNames.push_back(nodes.substr(from));
    }
    ActiveNodes.clear();
    g_allNodes.reset();
}
bool HadUnlockNode() { return !g_openNodeNames.empty(); }

const std::vector<MatchServerData>& AllNodes() {
    if (g_allNodes) return *g_allNodes;
    g_allNodes.emplace();
    for (const MatchServerData& node : MatchQueueConfig::AllNodes())
        if (std::ranges::count(g_openNodeNames, node.name) > 0) g_allNodes->push_back(node);
    return *g_allNodes;
}
MatchServerData GetNodeById(int32_t id) { return FindActive(id, &MatchServerData::id); }
MatchServerData GetNodeByName(const std::string& name) { return FindActive(name, &MatchServerData::name); }
bool IsNodeActive(int32_t id) { return std::ranges::count(ActiveNodes, id, &MatchServerData::id) > 0; }
bool IsNodeActive(const std::string& name) { return std::ranges::count(ActiveNodes, name, &MatchServerData::name) > 0; }

std::string NodeName() {
    const auto& nodes = MatchQueueConfig::AllNodes();
    std::string name = engine::Settings::GetText(PreviousNodeKey, nodes.empty() ? "" : nodes.front().name);
    if (!g_openNodeNames.empty() && std::ranges::count(g_openNodeNames, name) == 0) name = g_openNodeNames.front();
    SetNodeName(name);
    return name;
}
void SetNodeName(const std::string& name) { engine::Settings::SetText(PreviousNodeKey, name); }
std::string PreviousNodeName() { return engine::Settings::GetText(PreviousNodeKey); }
MatchServerData Node() { return MatchQueueConfig::GetMatchServerNode(NodeName()); }
bool NeedChangeNode() {
    std::string name = Node().name;
    return name != PreviousNodeName();
}

void Update() {
    Client().Service();
    if (g_rttCurrentCount >= g_rttTotalCount) return;
    if (g_currTime < RTTInterval) {
        g_currTime += engine::Time::Delta();
        return;
    }
    g_currTime -= RTTInterval;
    ++g_rttCurrentCount;
    for (const MatchServerData& node : AllNodes()) Client().SendRttTest(node.queryIp, node.queryPort);
}

common::Task<> TestBestNodeAsync(int32_t totalCount) {
    if (ActiveNodes.empty()) LoggerManager::UInfo("TestBestNodeAsync First");
    BestNode = {};
    const int64_t begun = TimeUtils::PassedTime();
    g_rttTotalCount = totalCount;
    g_rttCurrentCount = 0;
    co_await common::Delay(int32_t((float(totalCount) * RTTInterval + 0.5f) * 1000));
    const auto isSilent = [begun](const MatchServerData& node) { return g_lastAnswers[node.id] < begun; };
    // Frames may take seconds while a scene loads, and answers are read once a frame.
    for (int32_t waited = 0; std::ranges::all_of(ActiveNodes, isSilent) && waited < totalCount * 1000; waited += 100)
        co_await common::Delay(100);
    for (MatchServerData& node : ActiveNodes)
        if (isSilent(node)) node.rtt = SilentLatency;
    std::ranges::stable_sort(ActiveNodes, {}, &MatchServerData::rtt);
}

// The server given at start-up tells its UDP ports: the port of its address may be a proxy's. That of the ping service
// comes before that of the team rooms.
static common::Task<> FindQueryPort() {
    const std::string url = GameSetting::ServerUrl();
    if (url.empty()) co_return;
    auto answer = co_await HttpUtils::GetAsync<wire::ServerInfo>(url + "/lobby/server/info/get");
    if (!answer || !answer->Data || AllNodes().empty()) co_return;
    const std::string& teams = answer->Data->LobbyConnectInfo;
    for (MatchServerData& node : *g_allNodes) {
        if (node.lobbyUrl != url) continue;
        node.queryPort = std::atoi(teams.c_str() + teams.find(':') + 1) - 1;
        // Before the login to a public Wi-Fi, its name server may have given a wrong address.
        if (node.queryIp.starts_with("127.")) continue;
        if (std::string address = wire::UdpSocket::AddressOf(node.nameKey); !address.empty()) node.queryIp = address;
    }
}

common::Task<> CheckBastNodeAsync(Callback callback, int32_t totalCount) {
    int64_t start = TimeUtils::NowLongTimeStamp();
    co_await FindQueryPort();
    co_await TestBestNodeAsync(totalCount);
    LoggerManager::UInfo(common::Format("CheckBastNodeAsync ms: {0}", TimeUtils::NowLongTimeStamp() - start));
    if (ActiveNodes.empty()) {
        auto node = std::ranges::find(AllNodes(), std::string("North-America-1"), &MatchServerData::name);
        if (node != AllNodes().end()) {
            ActiveNodes.push_back(*node);
            ActiveNodes.back().rtt = 33;
        }
    }
    BestNode = ActiveNodes.empty() ? MatchServerData() : ActiveNodes.front();
    LoggerManager::UInfo("CheckBastNodeAsync BestNode name: ", BestNode.name, ", rtt: ", BestNode.rtt);
    for (const MatchServerData& node : ActiveNodes)
        LoggerManager::UInfo(common::Format("CheckBastNodeAsyncEnd name: {0}, rtt: {1}", node.name, node.rtt));
    GameEvent::DispatchEvent("OnServerNodeUpdate");
    if (BestNode.IsNull()) {
        if (callback) callback(false);
        throw common::InvalidOperationError("No available server node");
    }
    // The chosen node comes first, then the nearest one. A node may answer the ping while its HTTP server is down.
    std::vector<MatchServerData> nodes = ActiveNodes;
    std::ranges::stable_partition(nodes,
                                  [chosen = Node().id](const MatchServerData& node) { return node.id == chosen; });
    bool isFound = false;
    for (size_t i = 0; i < nodes.size() && !isFound; ++i)
        co_await UpdateServerInfoAsync([&isFound](bool ok) { isFound = ok; }, nodes[i]);
    if (callback) callback(isFound);
}

common::Task<> UpdateServerInfoAsync(Callback callback, std::optional<MatchServerData> tempNode) {
    static LobbyService service;
    MatchServerData node = tempNode.value_or(MatchServerData());
    auto answer = co_await service.GetServerInfoAsync(node);
    bool ok = answer && answer->Success && answer->Data;
    if (ok) {
        Info = answer->Data;
        if (Info->HasVoice && !GameSetting::UsingVoice)
            co_await VoiceService::Instance()->Initialize(std::make_shared<VoiceTokenProvider>());
        GameSetting::UsingVoice = Info->HasVoice;
        LoggerManager::UInfo("UpdateServerInfoAsync：", Info->LobbyUrl, Info->MatchUrl, Info->LobbyConnectInfo);
    } else {
        LoggerManager::UInfo("UpdateServerInfoAsync：", answer ? answer->Message : std::string());
    }
    if (callback) callback(ok);
}

} // namespace ServerUtils

SCRIPT_NAMESPACE(ServerUtils)
    .Properties(SCRIPT_MEMBERS(ServerUtils, Node, ActiveNodes))
    .Functions(SCRIPT_MEMBERS(ServerUtils, SetUnlockNodes, CheckBastNodeAsync, TestBestNodeAsync, UpdateServerInfoAsync,
                              GetNodeByName))
    .Property("NodeName", &ServerUtils::NodeName, &ServerUtils::SetNodeName);

} // namespace client
