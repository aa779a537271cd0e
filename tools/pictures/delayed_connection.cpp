#include "tools/pictures/delayed_connection.h"

#include "client/bridge/vorlan_constants.h"
#include "client/net/match_manager.h"
#include "engine/app/application.h"

namespace tools {

using namespace lockstep;

class DelayedConnection::Communicator final : public SessionCommunicator {
  public:
    explicit Communicator(DelayedConnection& connection) : m_connection(connection) {}
    int RoundTripTime() const override { return m_connection.m_roundTrip; }
    void Service() override {
        m_connection.Take(m_connection.m_toPlayer, [this](const Message& each) {
            if (m_listener) m_listener(each.Code, each.Bytes);
        });
    }
    void OnDestroy() override {}
    void RaiseEvent(uint8_t code, std::span<const std::byte> message, bool, std::span<const int32_t>) override {
        m_connection.Put(m_connection.m_toRelay, code, message);
    }
    void AddEventListener(Listener listener) override { m_listener = std::move(listener); }
    bool IsConnected() const override { return true; }
    int LocalPLayerId() const override { return -1; }
    void RemoveEventListener() override { m_listener = {}; }

  private:
    DelayedConnection& m_connection;
    Listener m_listener;
};

DelayedConnection::DelayedConnection(int roundTrip) : m_roundTrip(roundTrip) {
    client::MatchManager::Instance(); // creates the manager, which updates online sessions
    client::VorlanConstants::LocalConnection = [this]() -> std::unique_ptr<SessionCommunicator> {
        m_toRelay.clear();
        m_toPlayer.clear();
        m_relay = std::make_unique<SessionRelay>(
            RelayOptions{}, [this](int, SessionMessage code, std::span<const std::byte> message, bool) {
                Put(m_toPlayer, uint8_t(code), message);
            });
        m_connection = m_relay->Connect("player");
        return std::make_unique<Communicator>(*this);
    };
    engine::Application::Current()->OnAdvance.Add([this](double seconds) { Advance(seconds); }, this);
}
DelayedConnection::~DelayedConnection() {
    client::VorlanConstants::LocalConnection = {};
    if (auto* app = engine::Application::Current()) app->OnAdvance.RemoveOwner(this);
}

void DelayedConnection::Put(std::deque<Message>& queue, uint8_t code, std::span<const std::byte> message) {
    queue.push_back({m_now + m_roundTrip * 500, code, {message.begin(), message.end()}});
}
template <class Fn>
void DelayedConnection::Take(std::deque<Message>& queue, const Fn& call) {
    while (!queue.empty() && queue.front().Due <= m_now) {
        const Message next = std::move(queue.front());
        queue.pop_front();
        call(next);
    }
}

void DelayedConnection::Advance(double seconds) {
    m_now += int64_t(seconds * 1e6);
    if (!m_relay) return;
    Take(m_toRelay, [this](const Message& each) { m_relay->Receive(m_connection, each.Code, each.Bytes); });
    m_relay->Advance(m_now);
}

} // namespace tools
