#pragma once
#include <optional>
#include <utility>

#include "learning/behaviour.h"

// The connection to a trainer process, which listens on a local port; learning/trainer.py is its other end. For each
// decision it sends the table and gets the actions, or a request to restart.
//     if (auto link = TrainerLink::Connect(5004)) behaviour.SetDecider(link);
namespace learning {

class TrainerLink : public Decider {
  public:
    static inline int Port = 5004;                                // default port of trainers
    static std::shared_ptr<TrainerLink> Connect(int port = Port); // null: no trainer listens there
    ~TrainerLink() override;
    TrainerLink(const TrainerLink&) = delete;
    TrainerLink& operator=(const TrainerLink&) = delete;

    bool Decide(const std::string& behaviour, Table& table) override; // blocks until the trainer answers
    bool IsOpen() const override { return m_socket >= 0; }
    bool IsTrainer() const override { return true; }
    // The seed of a requested restart, once.
    std::optional<int32_t> TakeRestart() { return std::exchange(m_restart, {}); }

  private:
    explicit TrainerLink(int socket) : m_socket(socket) {}
    bool Send(const char* data, size_t size);
    bool Receive(void* to, size_t size);
    template <class T>
    bool ReceiveList(std::vector<T>& to) {
        return Receive(to.data(), to.size() * sizeof(T));
    }
    void Close();

    int m_socket;
    // The behaviour and spaces that were sent last. They are sent again when they change.
    std::string m_name;
    int m_rows = -1, m_observations = -1;
    ActionSpec m_spec;
    std::optional<int32_t> m_restart;
};

} // namespace learning
