#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "client/tables/match_queue_config.h"
#include "common/event.h"
#include "common/lifetimes.h"
#include "common/task.h"
#include "wire/service_records.h"
#include "wire/udp.h"

namespace client {

using wire::ServerInfo;

// Measures round-trip times with echo requests.
class LatencyTestClient {
  public:
    common::Event<const std::string&, int32_t> OnRttUpdate; // the answer's address, and the round trip in ms

    void SendRttTest(const std::string& ip, int port);
    void Service();
    void Dispose() { m_socket.reset(); }

  private:
    std::optional<wire::UdpSocket> m_socket; // created by the first request
};

// The server nodes: which are available to the player, their latencies, and the service addresses of the selected one.
namespace ServerUtils {

constexpr const char* PreviousNodeKey = "ServerUtils_PreviousNode_Id";

inline auto& BestNode = common::PerGame<MatchServerData>(); // the nearest node of the last check
// The nodes that answered, the nearest first.
inline auto& ActiveNodes = common::PerGame<std::vector<MatchServerData>>();
inline auto& Info = common::PerGame<std::optional<ServerInfo>>(); // addresses of the selected node; none: not known yet

void SetUnlockNodes(const std::string& nodes); // names, as "one,two"; empty: the table's default
bool HadUnlockNode();
const std::vector<MatchServerData>& AllNodes(); // those that are available to the player
MatchServerData GetNodeById(int32_t id);        // among the active ones; an empty record if there is none
MatchServerData GetNodeByName(const std::string& name);
bool IsNodeActive(int32_t id);
bool IsNodeActive(const std::string& name);

// The player's selection is stored. If its node isn't available any more, the first available one replaces it.
std::string NodeName();
void SetNodeName(const std::string& name);
std::string PreviousNodeName(); // as stored
MatchServerData Node();
bool NeedChangeNode();

using Callback = std::function<void(bool ok)>;
void Update();                                        // every frame
common::Task<> TestBestNodeAsync(int32_t totalCount); // totalCount: measuring rounds
// Measures latencies, sets BestNode, and requests the addresses of the selected node, or of BestNode if the selected
// one isn't active. Without any node the task fails, after the callback.
common::Task<> CheckBastNodeAsync(Callback callback, int32_t totalCount);
common::Task<> UpdateServerInfoAsync(Callback callback, std::optional<MatchServerData> tempNode);
void Dispose();

LatencyTestClient& Client();

} // namespace ServerUtils
} // namespace client
