#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "client/tables/match_queue_config.h"
#include "common/event.h"
#include "common/lasting.h"
#include "common/task.h"
#include "wire/service_records.h"
#include "wire/udp.h"

namespace client {

using namespace wire;

// Sends echo requests and tells how long the answers took.
class LatencyTestClient {
  public:
    common::Event<const std::string&, int32_t> OnRttUpdate; // the answer's address, and the round trip in ms

    void SendRttTest(const std::string& ip, int port);
    void Service();
    void Dispose() { m_socket.reset(); }

  private:
    std::optional<UdpSocket> m_socket; // from the first request on
};

// The server nodes: which are open to the player, how far away each is, and where the chosen one has its services.
namespace ServerUtils {

constexpr const char* PreviousNodeKey = "ServerUtils_PreviousNode_Id";

inline auto& BestNode = common::PerGame<MatchServerData>();                 // of the last check
inline auto& ActiveNodes = common::PerGame<std::vector<MatchServerData>>(); // those that answered, the nearest first
inline auto& Info = common::PerGame<std::optional<ServerInfo>>();           // of the chosen node; none: not known yet

void SetUnlockNodes(const std::string& nodes); // "one,two"; empty: as the table has it
bool HadUnlockNode();
const std::vector<MatchServerData>& AllNodes(); // the open ones
MatchServerData GetNodeById(int32_t id);        // among the active ones; the empty one on a miss
MatchServerData GetNodeByName(const std::string& name);
bool IsNodeActive(int32_t id);
bool IsNodeActive(const std::string& name);

// The node that the player chose is remembered. One that isn't open any more is replaced by the first that is.
std::string NodeName();
void SetNodeName(const std::string& name);
std::string PreviousNodeName(); // as it is remembered
MatchServerData Node();
bool NeedChangeNode();

using Callback = std::function<void(bool ok)>;
void Update(); // every frame
common::Task<> TestBestNodeAsync(int32_t totalCount);
// Measures, picks the best node and asks for its addresses. Without any node the task fails, after the callback.
common::Task<> CheckBastNodeAsync(Callback callback, int32_t totalCount);
common::Task<> UpdateServerInfoAsync(Callback callback, std::optional<MatchServerData> tempNode);
void Dispose();

LatencyTestClient& Client();

} // namespace ServerUtils
} // namespace client
