#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <string>
#include <vector>

// The two interfaces through which a session reaches other peers. The client implements them over its match connection;
// the session itself uses no sockets. Not used yet: the data of rooms, that of players except ActorNumber, the traffic
// statistics, the settings except TimePingInterval, and the functions with a default implementation.
namespace lockstep {

class SessionNetworkClient;

enum class NetClientState : int32_t {
    PeerCreated = 0,
    ConnectingToGameServer = 6,
    ConnectedToGameServer = 7,
    Joined = 9,
    Leaving = 10,
    Disconnected = 14,
};

enum class NetDeliveryMode : uint8_t { Reliable = 1, UnreliableUnsequenced = 2 };
struct NetSendOptions {
    NetDeliveryMode DeliveryMode = NetDeliveryMode::Reliable;
    uint8_t Channel = 0;
};
struct EventRaiseOptions {
    std::vector<int32_t> TargetActors; // empty: no specific receivers
};

struct NetEventData {
    uint8_t Code = 0;
    const std::vector<std::byte>* CustomData = nullptr; // null: none; valid during the call
};

struct NetRoomOptions {
    bool IsVisible = true;
    bool IsOpen = true;
    int32_t MaxPlayers = 0;
    int32_t PlayerTtl = 0;
    int32_t EmptyRoomTtl = 0;
    bool CleanupCacheOnLeave = true;
    std::map<std::string, std::string> CustomRoomProperties;
    bool SuppressRoomEvents = false;
    bool SuppressPlayerInfo = false;
    bool DeleteNullProperties = false;
    bool BroadcastPropsChangeToAll = true;
};
struct NetRoom {
    std::string Name;
    NetRoomOptions Options;
    bool IsOffline = false;
    SessionNetworkClient* Client = nullptr;
};
struct NetPlayer {
    std::string Name;
    int32_t ActorNumber = -1;
    bool IsLocal = false;
    std::map<std::string, std::string> CustomProperties;
};
struct RoomCallbackTargets {
    SessionNetworkClient* Client = nullptr;
};

// The connection to the room in which a session is played.
class SessionNetworkClient {
  public:
    using EventHandler = std::function<void(const NetEventData&)>;
    using Properties = std::map<std::string, std::string>;
    virtual ~SessionNetworkClient() = default;

    virtual int AddEventReceived(EventHandler handler) = 0; // returns the handle for RemoveEventReceived
    virtual void RemoveEventReceived(int handler) = 0;

    virtual NetClientState State() const = 0;
    virtual bool IsConnected() const = 0;
    virtual int RoundTripTime() const = 0; // ms
    virtual bool InRoom() const = 0;
    virtual NetRoom* CurrentRoom() = 0; // null: none
    virtual NetPlayer* LocalPlayer() = 0;

    int32_t TimePingInterval = 0; // in units of 100 ns
    bool UseByteArraySlicePoolForEvents = false;
    bool TrafficStatsEnabled = false;
    int32_t DisconnectTimeout = 0;
    lockstep::RoomCallbackTargets InRoomCallbackTargets;
    virtual int64_t TotalPacketBytesIn() const = 0;
    virtual int64_t TotalPacketBytesOut() const = 0;

    virtual void Service() = 0; // received events are raised inside this call
    virtual bool OpRaiseEvent(uint8_t eventCode, const std::vector<std::byte>& content,
                              const EventRaiseOptions& options, const NetSendOptions& sendOptions) = 0;
    virtual bool OpLeaveRoom(bool becomeInactive, bool sendAuthCookie) = 0;
    virtual bool SendOutgoingCommands() = 0;
    virtual void Disconnect(int cause) = 0;
    virtual void TrafficStatsReset() = 0;
    virtual bool OpSetPropertiesOfActor(int /*actor*/, const Properties&) { return true; }
    virtual bool OpSetPropertiesOfRoom(const Properties&) { return true; }
    virtual bool OpSetPropertyOfRoom(const std::string& /*key*/, const std::string& /*value*/) { return true; }
    virtual void DebugReturn(int /*level*/, const std::string& /*message*/) {}
    virtual void UpdateCallbackTargets() {}
};

// Carries the session's messages. `message` may be reused as soon as RaiseEvent returns; what is sent while
// disconnected is dropped. Messages arrive only inside Service, on the caller's thread, and are valid during the call.
class SessionCommunicator {
  public:
    using Listener = std::function<void(uint8_t eventCode, std::span<const std::byte> message)>;
    virtual ~SessionCommunicator() = default;

    virtual int RoundTripTime() const = 0; // ms
    virtual void Service() = 0;
    virtual void OnDestroy() = 0;
    virtual void DisposeEventObject(const void* /*eventObject*/) {}
    virtual void RaiseEvent(uint8_t eventCode, std::span<const std::byte> message, bool reliable,
                            std::span<const int32_t> toPlayers) = 0;
    virtual void AddEventListener(Listener listener) = 0; // replaces the current one
    virtual bool IsConnected() const = 0;
    virtual int LocalPLayerId() const = 0; // -1 when only the server knows
    virtual void RemoveEventListener() = 0;
};

} // namespace lockstep
