#pragma once
#include <map>

#include "lockstep/assets/map.h"
#include "lockstep/frame/system.h"
#include "sim/commands/all.h"
#include "sim/model/ai_agent.h"
#include "sim/model/avatar.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/register_components.h"
#include "sim/setup/system_setup.h"
#include "sim/tables/config_utils.h"
#include "sim/tables/damageable_config.h"
#include "sim/tables/prototype_config.h"
#include "tests/content_folder.h"

namespace sim::tests {

// A placeholder, for tests that need no systems: Battle b{&NoSystem}.
inline std::unique_ptr<lockstep::SystemBase> NoSystem() { return std::make_unique<SignalOnlySystem>("None"); }

// A battle in progress on the small test map, with the tables of tests/content. The test places and equips the
// characters.
//     Battle b;
//     EntityHandle shooter = b.Character(0, 1), target = b.Character(1, 2, {0, 0, 5});
//     b.Inputs[0].Type = InputType::Attack;   // held until changed
//     b.Send<CommandSwitch>(0).Index = 1;     // in the next tick only
//     b.Run(3);
//     EXPECT_EQ(b.Raised<EventTriggerAttack>().size(), 1u);
class Battle {
  public:
    using Maker = std::unique_ptr<lockstep::SystemBase> (*)();

    // makers: the systems to run; none: all systems of the game. map needs loaded colliders, and has to outlive the
    // battle.
    explicit Battle(std::initializer_list<Maker> makers = {}, int threads = 1, const SimMap* map = nullptr)
        : Context(Settings(makers, threads, map)), Frame(Context) {
        ConfigUtils::Reset();
        ConfigUtils::InitConfig(Frame);
        Frame.Core().Number = 100; // so that 0 means "long ago", as in a match
        Frame.Core().Rng = SessionRandom::FromSeed(1);
        _globals_& g = *Frame.Global();
        g.GameInitTick = g.MatchEndTick = g.GameBanInteractTick = g.GameStartTick = 1;
        Frame.Start();
    }
    ~Battle() { ConfigUtils::Reset(); }

    FrameContextUser Context;
    sim::Frame Frame;
    std::array<Input, Frame::MaxPlayers> Inputs{};

    // player -1: not controlled by a player.
    EntityHandle Character(int player, int32_t squad, FixedVector3 position = {}) {
        EntityHandle e = Frame.Create(PrototypeConfig::AvatarPrototype);
        Frame.Get<Pose3D>(e).Position = position;
        AddAll<InputLink, Damageable, Movable, BuffContainer, WeaponContainer, ExtraWeaponContainer, AbilityContainer,
               CombatFsm, Forbidden, Knapsack, Avatar, Obstacle, KdaRecord, SquadFlag, StateDevContainer, AvatarRecover,
               AvatarInteraction, AvatarTacticalProp, AvatarInvisible, AvatarDeath, CreateContainer, FilterContainer,
               AvatarBeTreated, PropNodePicker, ReplenishBlood, ParamContainer, Transfer, Personalize, NodeContainer,
               AIAgent, EffectContainer>(e);
        InputLink& link = Frame.Get<InputLink>(e);
        if (player >= 0) link.Player = PlayerSlot(player);
        link.IsInit = player >= 0;
        Frame.Get<AIAgent>(e).AIType = AvatarAIType::Unmanaged;
        Frame.Get<Avatar>(e).AvatarId = 1;
        Frame.Get<SquadFlag>(e).Flag = squad;
        const DamageableData& health = DamageableConfig::GetData(1);
        Damageable& d = Frame.Get<Damageable>(e);
        d.Id = health.Id;
        d.Health = d.MaxHealth = health.Health;
        d.ReplyHealth = d.MaxReplyHealth = health.ReplyHealth;
        return e;
    }

    template <class Command>
    Command& Send(int player) {
        // CommandOverlap isn't listed, as the game never sends it.
        if (!Context.Commands().NumberOf(Command::ClassId) && Command::ClassId != CommandOverlap::ClassId)
            throw common::ArgumentError("the command isn't listed in commands/all.cpp");
        auto command = std::make_shared<Command>();
        m_commands[size_t(player)].push_back(command);
        return *command;
    }
    void Run(int ticks = 1, bool predicted = false) {
        for (; ticks > 0; --ticks) {
            TickInputs inputs;
            inputs.Tick = Frame.Number() + 1;
            for (const Input& input : Inputs) inputs.Players.push_back({TickInputFlags::None, input.ToByteArray(), {}});
            inputs.Commands = std::exchange(m_commands, Commands(Frame::MaxPlayers));
            Frame.Simulate(inputs, predicted);
        }
    }

    // The events of this type raised since the last call for the same type.
    template <class Event>
    std::vector<const Event*> Raised() {
        for (SimEventBase* e = Context.Events().TakeAll(); e; e = e->Next) m_events[e->Id].push_back(e);
        std::vector<const Event*> found;
        for (const SimEventBase* e : std::exchange(m_events[Event::ID], {}))
            found.push_back(static_cast<const Event*>(e));
        return found;
    }

  private:
    using Commands = std::vector<std::vector<std::shared_ptr<const CommandBase>>>;

    template <class... T>
    void AddAll(EntityHandle e) {
        (Frame.Add<T>(e), ...);
    }
    static FrameSharedContext::Settings Settings(std::initializer_list<Maker> makers, int threads, const SimMap* map) {
        SetContentFolder(TestContentFolder);
        ComponentRegistry::Initialize(&RegisterComponents);
        FrameSharedContext::Settings settings;
        for (Maker make : makers) settings.Systems.push_back(make());
        if (makers.size() == 0) settings.Systems = SystemSetup::CreateSystems();
        settings.Assets = std::make_shared<AssetRegistry>();
        settings.Map = map ? map : settings.Assets->Find<SimMap>("Maps/Small");
        auto* simulation = settings.Assets->Find<SimulationSettings>("Settings");
        simulation->MapName = "Small";
        settings.Simulation = simulation;
        settings.Session.Threads = threads;
        settings.Session.MinParallelMicros = 0;
        return settings;
    }

    Commands m_commands = Commands(Frame::MaxPlayers);
    std::map<int32_t, std::vector<SimEventBase*>> m_events; // never released: a test raises few
};

// Makes a row of the battle's own tables editable.
template <class Row>
Row& Edit(const Row& row) {
    return const_cast<Row&>(row);
}

} // namespace sim::tests
