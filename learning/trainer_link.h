#pragma once
#include <optional>
#include <utility>

#include "learning/behaviour.h"

// The way to a trainer, which listens on a port of this machine; learning/trainer.py is the other end. The trainer gets
// the table at each decision and answers with the actions, or wants everything to begin anew.
//     if (auto link = TrainerLink::Connect(5004)) behaviour.SetDecider(link);
namespace learning {

class TrainerLink : public Decider {
  public:
    static inline int Port = 5004;                                // where trainers are looked for
    static std::shared_ptr<TrainerLink> Connect(int port = Port); // null: nobody listens there
    ~TrainerLink() override;
    TrainerLink(const TrainerLink&) = delete;
    TrainerLink& operator=(const TrainerLink&) = delete;

    bool Decide(const std::string& behaviour, Table& table) override; // waits for the trainer
    bool IsOpen() const override { return m_socket >= 0; }
    bool IsTrainer() const override { return true; }
    std::optional<int32_t> TakeRestart() { return std::exchange(m_restart, {}); } // the seed to begin anew with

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
    std::string m_name; // of the spaces last told
    int m_rows = -1, m_observations = -1;
    ActionSpec m_spec;
    std::optional<int32_t> m_restart;
};

} // namespace learning
