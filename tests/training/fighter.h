#pragma once
#include "learning/behaviour.h"
#include "sim/combat/weapon_utils.h"
#include "tests/sim/battle_fixture.h"
#include "tools/training/battle_actuator.h"
#include "tools/training/duv_agent.h"

// An agent's character in a small battle. The test controls a person's input, the time and random numbers.
namespace training::tests {

struct TestBody : Body {
    sim::tests::Battle& Fight;
    EntityHandle Character;
    Sticks Held;
    Controls Keys;
    bool WantsRestart = false;
    double Time = 0;
    float Draw = 0.5f; // value of every random number
    std::vector<int> Sent;

    TestBody(sim::tests::Battle& fight, EntityHandle character) : Fight(fight), Character(character) {}
    sim::Frame* Frame() const override { return &Fight.Frame; }
    EntityHandle Entity() const override { return Character; }
    void Hold(const Sticks& sticks) override { Held = sticks; }
    bool Send(lockstep::CommandBase& command) override {
        using namespace sim;
        Sent.push_back(command.TypeId());
        return Pass<CommandRaycast, CommandEnvEntity, CommandEnvProp, CommandAttack, CommandPickProp, CommandTac>(
            command);
    }
    Controls Pressed() const override { return Keys; }
    void Keep(const Controls& left) override { Keys = left; }
    void Restart() override { WantsRestart = true; }
    double Now() const override { return Time; }
    float StepSeconds() const override { return 0.02f; }
    float Random() override { return Draw; }

    template <class Command>
    bool HasSent() { // since the last call, for any command
        const std::vector<int> sent = std::exchange(Sent, {});
        return std::find(sent.begin(), sent.end(), Command().TypeId()) != sent.end();
    }

  private:
    template <class... Commands>
    bool Pass(lockstep::CommandBase& command) {
        auto pass = [&]<class C>(C*) {
            if (const C* known = dynamic_cast<const C*>(&command)) Fight.Send<C>(Slot()) = *known;
        };
        (pass(static_cast<Commands*>(nullptr)), ...);
        return true;
    }
};

// Takes the actions that the test sets, and records the agent's observations.
struct Order : learning::Decider {
    learning::Table Told;
    std::vector<float> Continuous{0, 0, 0, 0};
    std::vector<int32_t> Discrete{0, 0, 0, 0};
    bool Decide(const std::string&, learning::Table& table) override {
        Told = table;
        std::copy(Continuous.begin(), Continuous.end(), table.Continuous.begin());
        std::copy(Discrete.begin(), Discrete.end(), table.Discrete.begin());
        return true;
    }
    bool IsAllowed(int branch, int action) {
        return learning::ActionMask(Told.Spec.Branches, Told.MaskOf(0)).IsAllowed(branch, action);
    }
    std::vector<int> Allowed(int branch) {
        std::vector<int> allowed;
        for (int i = 0; i < Told.Spec.Branches[size_t(branch)]; ++i)
            if (IsAllowed(branch, i)) allowed.push_back(i);
        return allowed;
    }
};

// The agent stands at the given place and looks along +z; an enemy stands to its right, 5 units away.
struct Fighter {
    sim::tests::Battle Fight;
    EntityHandle Self, Enemy;
    TestBody Body;
    learning::Behaviour Behaviour{"Fighter"};
    std::shared_ptr<Order> Orders = std::make_shared<Order>();
    std::unique_ptr<DUVAgent> Agent;

    explicit Fighter(AgentSettings settings = {}, lockstep::FixedVector3 place = {0, 0, -10},
                     EnvSceneController* scene = nullptr)
        : Self(Fight.Character(0, 1, place)),
          Enemy(Fight.Character(1, 2, place + lockstep::FixedVector3{5, 0, 0})),
          Body(Fight, Self) {
        using namespace sim;
        Fight.Frame.Get<InputLink>(Self).BotType = BotType::Training;
        Fight.Frame.Global()->GameInitTick = 0;
        Fight.Frame.GameInit(); // the map's props and machines
        for (EntityHandle each : {Self, Enemy}) {
            Fight.Frame.Add<EnvInfo>(each);
            Fight.Frame.Add<PhysicsQuery>(each);
            Fight.Frame.Get<Pose3D>(each).Rotation = FixedQuaternion::Identity();
            Fight.Frame.Get<Obstacle>(each) = {each == Self ? 1 : 2, ObstacleType::Role};
            Fight.Frame.Get<AbilityContainer>(each).Id = 1;
            WeaponUtils::InitDefaultWeapon(Fight.Frame, each, 1021, 0, -1);
        }
        if (settings.Sensors.empty()) {
            settings.Sensors = {
                SelfSensorComponent(),
                EntitySensorComponent{
                    .m_SensorName = "EnemySensor", .m_SensorRange = 20, .m_InfoType = EnvInfoType::Full},
                RaycastSensorComponent{.m_SensorName = "MoveSensor", .m_RayHeight = 1}};
        }
        Agent = std::make_unique<DUVAgent>(Behaviour, Body, settings, scene);
        Behaviour.SetDecider(Orders);
        Agent->Enable();
    }
    void Decide() {
        Agent->RequestDecision();
        Behaviour.Step();
    }
    void Run(int ticks) {
        for (; ticks > 0; --ticks) {
            Fight.Run();
            for (lockstep::SimEventBase* event = Fight.Context.Events().TakeAll(); event; event = event->Next)
                Agent->OnEvent(*event);
        }
    }
    float TakeReward() {
        Decide();
        return Orders->Told.Reward[0];
    }
};

} // namespace training::tests
