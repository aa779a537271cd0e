#include "learning/trainer_link.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cmath>

#include "common/log.h"
#include "learning/bytes.h"

namespace learning {

enum Message : int32_t { Spaces = 1, Ask = 2 }; // sent to the trainer
enum Answer : int32_t { Act = 1, Restart = 2 };

std::shared_ptr<TrainerLink> TrainerLink::Connect(int port) {
    const int made = socket(AF_INET, SOCK_STREAM, 0);
    if (made < 0) return nullptr;
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(uint16_t(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    if (connect(made, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0) {
        close(made);
        return nullptr;
    }
    const int on = 1;
    setsockopt(made, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    return std::shared_ptr<TrainerLink>(new TrainerLink(made));
}

TrainerLink::~TrainerLink() { Close(); }
void TrainerLink::Close() {
    if (m_socket >= 0) close(m_socket);
    m_socket = -1;
}

bool TrainerLink::Send(const char* data, size_t size) {
    while (size > 0) {
        const ssize_t sent = send(m_socket, data, size, MSG_NOSIGNAL);
        if (sent <= 0) return false;
        data += sent;
        size -= size_t(sent);
    }
    return true;
}
bool TrainerLink::Receive(void* to, size_t size) {
    return size == 0 || recv(m_socket, to, size, MSG_WAITALL) == ssize_t(size);
}

static bool IsWithinLimits(Table& table) {
    for (float& value : table.Continuous)
        if (!std::isfinite(value)) return false;
    for (int row = 0; row < table.Rows; ++row)
        for (size_t b = 0; b < table.Spec.Branches.size(); ++b)
            if (const int32_t choice = table.ActionsOf(row).Discrete[b]; choice < 0 || choice >= table.Spec.Branches[b])
                return false;
    return true;
}

bool TrainerLink::Decide(const std::string& behaviour, Table& table) {
    if (!IsOpen()) return false;
    ByteWriter out;
    if (m_name != behaviour || m_rows != table.Rows || m_observations != table.Observations || m_spec != table.Spec) {
        m_name = behaviour;
        m_rows = table.Rows;
        m_observations = table.Observations;
        m_spec = table.Spec;
        out.Add(int32_t(Spaces));
        out.AddNamed(behaviour);
        out.Add(table.Rows, table.Observations, table.Spec);
    }
    out.Add(int32_t(Ask));
    out.AddList(table.Seen, table.Final, table.Reward, table.End, table.Asks, table.Mask);
    int32_t answer = 0, seed = 0;
    if (Send(out.Data(), out.Size()) && Receive(&answer, sizeof answer)) {
        if (answer == Restart && Receive(&seed, sizeof seed)) {
            m_restart = seed;
            return false;
        }
        if (answer == Act && ReceiveList(table.Continuous) && ReceiveList(table.Discrete)) {
            if (IsWithinLimits(table)) return true;
            common::SimLog::Error("The trainer's answer contains invalid actions");
        }
    }
    Close();
    return false;
}

} // namespace learning
