#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

#include "learning/bytes.h"
#include "learning/demonstration.h"
#include "learning/stored_policy.h"
#include "learning/trainer_link.h"

namespace learning {
namespace {

// An agent that observes its position on a line and walks left or right.
class Walker : public Agent {
  public:
    explicit Walker(Behaviour& behaviour) : Agent(behaviour) {}
    std::string Log; // one letter for each call, in order
    float Place = 0, Aim = 0;
    int Episodes = 0, Width = 2;

  protected:
    struct Eye : Sensor {
        Walker& Of;
        explicit Eye(Walker& of) : Of(of) {}
        int Size() const override { return Of.Width; }
        void Update() override { Of.Log += "u"; }
        int Write(ObservationWriter& writer) override {
            std::vector<float> seen(size_t(Of.Width), Of.Place);
            writer.AddList(seen);
            return Of.Width;
        }
        std::string_view Name() const override { return "Eye"; }
    };
    struct Legs : Actuator {
        Walker& Of;
        ActionSpec Does{1, {3}};
        explicit Legs(Walker& of) : Of(of) {}
        const ActionSpec& Spec() const override { return Does; }
        std::string_view Name() const override { return "Legs"; }
        void WriteMask(ActionMask& mask) override {
            Of.Log += "m";
            mask.Set(0, 0, false); // standing still isn't allowed
        }
        void Heuristic(const Actions& actions) override {
            Of.Log += "h";
            actions.Continuous[0] = -1.4f;
            actions.Discrete[0] = 2;
        }
        void Receive(const Actions& actions) override {
            Of.Log += "a";
            Of.Place += float(actions.Discrete[0] * 2 - 3);
            Of.Aim = actions.Continuous[0];
        }
    };
    void Initialize() override { Log += "I"; }
    std::vector<std::unique_ptr<Sensor>> CreateSensors() override {
        Log += "S";
        std::vector<std::unique_ptr<Sensor>> all;
        all.push_back(std::make_unique<Eye>(*this));
        return all;
    }
    std::vector<std::unique_ptr<Actuator>> CreateActuators() override {
        Log += "A";
        std::vector<std::unique_ptr<Actuator>> all;
        all.push_back(std::make_unique<Legs>(*this));
        return all;
    }
    void OnEpisodeBegin() override {
        Log += "E";
        ++Episodes;
        Place = 0;
    }
};

// Records the table, and always takes the first allowed action.
struct RecordingDecider : Decider {
    Table Last;
    bool Decide(const std::string&, Table& table) override {
        Last = table;
        for (int row = 0; row < table.Rows; ++row)
            if (table.Asks[size_t(row)]) table.ActionsOf(row).Discrete[0] = 1;
        return true;
    }
};

TEST(Learning, AgentsInitializeOnceAndActOnlyOnRequest) {
    Behaviour behaviour("Walker");
    Walker agent(behaviour);
    agent.Enable();
    EXPECT_EQ(agent.Log, "ISAE");
    agent.Log.clear();
    EXPECT_FALSE(behaviour.Step());
    EXPECT_EQ(agent.Log, "");
    agent.RequestDecision();
    agent.RequestDecision();
    EXPECT_TRUE(behaviour.Step());
    EXPECT_FALSE(behaviour.Step());
    EXPECT_EQ(agent.Log, "umha");
    EXPECT_EQ(agent.Place, 1);
    EXPECT_FLOAT_EQ(agent.Aim, -1.4f) << "values of a heuristic aren't clamped";
    agent.Disable();
    agent.RequestDecision();
    EXPECT_FALSE(behaviour.Step());
    agent.Log.clear();
    agent.Enable();
    EXPECT_EQ(agent.Log, "E");
}

TEST(Learning, RewardsBelongToThePreviousDecision) {
    Behaviour behaviour("Walker");
    auto watcher = std::make_shared<RecordingDecider>();
    behaviour.SetDecider(watcher);
    Walker one(behaviour), other(behaviour);
    one.Enable();
    other.Enable();
    auto ask = [&] {
        one.RequestDecision();
        behaviour.Step();
    };
    ask();
    EXPECT_EQ(watcher->Last.Rows, 2);
    EXPECT_EQ(watcher->Last.Asks, (std::vector{1, 0}));
    EXPECT_EQ(watcher->Last.Mask, (std::vector<uint8_t>{0, 1, 1, 0, 0, 0}));
    one.AddReward(2);
    one.AddReward(1);
    ask();
    EXPECT_EQ(watcher->Last.Reward[0], 3);
    other.RequestDecision();
    behaviour.Step();
    EXPECT_EQ(watcher->Last.Reward[0], 0) << "each reward is reported once";
    one.AddReward(5);
    one.EndEpisode();
    one.AddReward(-1);
    one.EpisodeInterrupted(); // a second end before the next decision
    one.AddReward(100);       // dropped: before the new episode's first decision
    ask();
    EXPECT_EQ(watcher->Last.Reward[0], 4);
    EXPECT_EQ(watcher->Last.End[0], int32_t(Ending::Ended));
    EXPECT_EQ(watcher->Last.FinalOf(0)[0], -2) << "two steps to the left";
    EXPECT_EQ(watcher->Last.ObservationsOf(0)[0], 0);
    ask();
    EXPECT_EQ(watcher->Last.End[0], 0);
    EXPECT_EQ(watcher->Last.Reward[0], 0);

    one.Width = 5; // the number of observations changes
    ask();
    EXPECT_EQ(watcher->Last.Observations, 5);
    EXPECT_EQ(watcher->Last.ObservationsOf(0)[4], -2);

    AgentGroup group;
    group.Register(one);
    group.Register(other);
    group.AddReward(7);
    group.EndEpisode();
    ask();
    EXPECT_EQ(watcher->Last.Reward, (std::vector{7.0f, 7.0f}));
    one.MaxStep = 2;
    const int episodes = one.Episodes;
    for (int i = 0; i < 5; ++i) one.CountStep();
    EXPECT_EQ(one.Episodes, episodes + 2);
}

TEST(Learning, StackingSensorsKeepTheLastObservations) {
    struct Clock : Sensor {
        float Now = 0;
        int Size() const override { return 1; }
        int Write(ObservationWriter& writer) override {
            writer.AddList(std::vector{++Now});
            return 1;
        }
        std::string_view Name() const override { return "Clock"; }
    };
    StackingSensor stack(std::make_unique<Clock>(), 3);
    std::vector<float> seen(3);
    auto look = [&] {
        ObservationWriter writer(seen);
        EXPECT_EQ(stack.Write(writer), 3);
        return seen;
    };
    EXPECT_EQ(look(), (std::vector<float>{0, 0, 1}));
    look();
    EXPECT_EQ(look(), (std::vector<float>{1, 2, 3}));
    stack.Reset();
    EXPECT_EQ(look(), (std::vector<float>{0, 0, 4}));
}

std::string TempFile(const std::string& name) {
    return (std::filesystem::temp_directory_path() / (name + std::to_string(getpid()))).string();
}

// A policy with two inputs, a hidden layer of two, and four outputs. The second choice wins for a first input above 0,
// the third below.
ByteWriter SmallPolicy(int hidden = 2) {
    ByteWriter out;
    out.Text("PLCY");
    out.Add(1);
    out.AddNamed("Walker");
    out.Add(2, ActionSpec{1, {3}}, 2, 2, 2);
    out.AddList(std::vector<float>{1, 0, /**/ -1, 0, /**/ 0, 0});
    out.Add(hidden, 4);
    out.AddList(std::vector<float>{3, 0, /**/ 9, 9, /**/ 1, 0, /**/ 0, 1, /**/ 0.5f, 9, 0, 0});
    return out;
}

rusage Usage() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage;
}

TEST(Learning, StoredPoliciesDecideWithoutATrainer) {
    const std::string path = TempFile("policy");
    auto write = [&](const ByteWriter& bytes, size_t less) {
        std::ofstream(path, std::ios::binary).write(bytes.Data(), std::streamsize(bytes.Size() - less));
    };
    write(SmallPolicy(), 0);
    StoredPolicy policy(path);
    const std::vector<uint8_t> mask{0, 1, 1}; // the best choice isn't allowed
    struct Case {
        float Seen, Continuous;
        int Choice;
    };
    for (const Case& c : {Case{0.1f, 0.8f, 1}, Case{-2, 0.5f, 2}, Case{7, 1, 1}}) {
        float continuous = 0;
        int32_t choice = 0;
        policy.DecideOne(std::vector{c.Seen, 5.0f}, mask, {{&continuous, 1}, {&choice, 1}});
        EXPECT_FLOAT_EQ(continuous, c.Continuous) << c.Seen;
        EXPECT_EQ(choice, c.Choice) << c.Seen;
    }
    Table table;
    table.Resize(1, 3, policy.Spec());
    EXPECT_THROW(policy.Decide("Walker", table), common::DataError);

    Behaviour behaviour("Runner"); // the policy is for another behaviour
    behaviour.SetDecider(std::make_shared<StoredPolicy>(path));
    Walker agent(behaviour);
    agent.Enable();
    agent.RequestDecision();
    EXPECT_THROW(behaviour.Step(), common::DataError);
    EXPECT_TRUE(behaviour.Step());
    EXPECT_EQ(agent.Place, 1) << "the heuristic takes over";

    write(SmallPolicy(3), 0);
    EXPECT_THROW(StoredPolicy{path}, common::DataError) << "sizes of layers don't match";
    for (size_t less : {1, 20, 60, 100}) {
        write(SmallPolicy(), less);
        EXPECT_THROW(StoredPolicy{path}, common::DataError) << less;
    }
    ByteWriter huge; // claims 4 GB of weights, but contains none
    huge.Text("PLCY");
    huge.Add(1);
    huge.AddNamed("Walker");
    huge.Add(100000, ActionSpec{1, {}}, 1, 100000, 10000);
    write(huge, 0);
    const rusage before = Usage();
    EXPECT_THROW(StoredPolicy{path}, common::DataError);
    EXPECT_LT(Usage().ru_maxrss - before.ru_maxrss, 100'000) << "KB";
    std::filesystem::remove(path);
    EXPECT_THROW(StoredPolicy{path}, common::DataError);
}

TEST(Learning, DemonstrationsRecordObservationsActionsAndRewards) {
    Behaviour behaviour("Walker");
    Walker agent(behaviour);
    auto stream = std::make_unique<std::ostringstream>();
    std::ostringstream& file = *stream;
    DemonstrationWriter writer(std::move(stream), "Left");
    agent.Enable();
    writer.Initialize(agent.ObservationCount(), agent.Spec());
    agent.DemonstrationWriters.insert(&writer);
    for (float reward : {1.0f, 2.0f}) {
        agent.RequestDecision();
        behaviour.Step();
        agent.AddReward(reward);
    }
    agent.EndEpisode();
    EXPECT_EQ(writer.Steps(), 2);
    ByteReader in(file.str(), "it");
    in.Expect("DEMO");
    EXPECT_EQ(in.Take<int32_t>(), 1);
    EXPECT_EQ(in.TakeNamed(), "Left");
    EXPECT_EQ(in.TakeCount(9), 2);
    EXPECT_EQ(in.TakeSpec(), agent.Spec());
    for (int i = 0; i < 2; ++i) {
        for (int k = 0; k < 2; ++k) EXPECT_EQ(in.Take<float>(), float(i)); // observations
        EXPECT_EQ(in.Take<float>(), -1.4f);
        EXPECT_EQ(in.Take<int32_t>(), 2);
        EXPECT_EQ(in.Take<float>(), float(i + 1)); // reward
        EXPECT_EQ(in.Take<int32_t>(), i);          // whether the episode ended
    }
    EXPECT_TRUE(in.IsAtEnd());

    DemonstrationWriter tooMuch(std::make_unique<std::ofstream>("/dev/full"), "Left");
    tooMuch.Initialize(agent.ObservationCount(), agent.Spec());
    EXPECT_FALSE(tooMuch.Close());
}

// A fake trainer with scripted answers.
class Trainer {
  public:
    Trainer() {
        m_listener = socket(AF_INET, SOCK_STREAM, 0);
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        bind(m_listener, reinterpret_cast<sockaddr*>(&address), size);
        listen(m_listener, 1);
        getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size);
        Port = ntohs(address.sin_port);
    }
    ~Trainer() {
        close(m_peer);
        close(m_listener);
    }
    void Answer(const std::vector<int32_t>& words) {
        if (m_peer < 0) m_peer = accept(m_listener, nullptr, nullptr);
        EXPECT_EQ(write(m_peer, words.data(), words.size() * 4), ssize_t(words.size() * 4));
    }
    void Leave() { close(std::exchange(m_peer, -1)); }
    int Port = 0;

  private:
    int m_listener, m_peer = -1;
};

TEST(Learning, TrainersDecideUntilTheyDisconnect) {
    auto trainer = std::make_unique<Trainer>();
    std::shared_ptr<TrainerLink> link = TrainerLink::Connect(trainer->Port);
    ASSERT_TRUE(link);
    Behaviour behaviour("Walker");
    behaviour.SetDecider(link);
    Walker agent(behaviour);
    agent.Enable();
    EXPECT_TRUE(behaviour.HasTrainer());

    trainer->Answer({2, 77}); // a restart
    agent.RequestDecision();
    EXPECT_FALSE(behaviour.Step());
    EXPECT_TRUE(agent.IsAsking());
    EXPECT_EQ(link->TakeRestart(), 77);
    EXPECT_FALSE(link->TakeRestart());

    trainer->Answer({1, 0x3f000000, 1}); // 0.5, to the left
    EXPECT_TRUE(behaviour.Step());
    EXPECT_EQ(agent.Aim, 0.5f);
    EXPECT_EQ(agent.Place, -1);

    trainer->Answer({1, 0, 3}); // an invalid choice: closes the connection, and the heuristic takes over
    agent.RequestDecision();
    EXPECT_TRUE(behaviour.Step());
    EXPECT_EQ(agent.Place, 0);
    EXPECT_FALSE(behaviour.HasTrainer());
    const int port = trainer->Port;
    trainer.reset();
    EXPECT_FALSE(TrainerLink::Connect(port)) << "no trainer listens";
}

} // namespace
} // namespace learning
