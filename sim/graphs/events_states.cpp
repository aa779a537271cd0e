#include <charconv>

#include "sim/graphs/events_plain.h"
#include "sim/model/combat_state.h"
#include "sim/model/frame.h"
#include "sim/model/movable.h"

// State-graph events for combat states, weapon switches, movement and transfers.
SD_PLAIN_EVENT(SdInBattleEvent, ExecuteEvent, "StateDevSystem In Battle Event")
SD_PLAIN_EVENT(SdOutBattleEvent, ExecuteEvent, "StateDevSystem Out Battle Event")
SD_PLAIN_EVENT(OnSdReloadEndEvent, OnReloadEnd, "StateDevSystem OnReloadEnd Event")
SD_PLAIN_EVENT(SdInRunningEvent, ExecuteEvent, "StateDevSystem In Running Event")
SD_PLAIN_EVENT(SdOutRunningEvent, ExecuteEvent, "StateDevSystem Out Running Event")
SD_PLAIN_EVENT(SdOnDragMoveJoystickEvent, ExecuteEvent, "StateDevSystem Drag Joystick Event")
SD_PLAIN_EVENT(SdOnNormalMoveEvent, On, "StateDevSystem Normal Move Event")
SD_PLAIN_EVENT(OnStillnessStartEvent, OnStillnessStart, "StateDevSystem OnStillnessStart Event")
SD_PLAIN_EVENT(OnStillnessEndEvent, OnStillnessEnd, "StateDevSystem OnStillnessEnd Event")

namespace sim {
namespace nodes {
namespace {

// Base class of events that execute True or False, then Next.
struct ChoiceEvent : SdEvent {
    SdLink True, False;
    bool IsTrue = false;
    SdLink Execute(const SdContext& context) override {
        (IsTrue ? True : False).Execute(context);
        return SdEvent::Execute(context);
    }
};

struct SdFsmStateChangeEvent : ChoiceEvent {
    CombatState InputPreviousState{};
    CombatState InputState{};
    SD_NODE(SdFsmStateChangeEvent, ChoiceEvent, InputPreviousState, InputState, True, False)

    static bool Fits(CombatState wanted, CombatState state) { return wanted == CombatState::Any || wanted == state; }
    void Set(CombatState previous, CombatState state) {
        IsTrue = Fits(InputPreviousState, previous) && Fits(InputState, state);
    }
};

// States are listed as text, as in "1,2"; -1 matches any state.
struct SdFsmStateChange2Event : ChoiceEvent {
    std::string InputPreviousState;
    std::string InputState;
    SD_NODE(SdFsmStateChange2Event, ChoiceEvent, InputPreviousState, InputState, True, False)

    static bool Fits(std::string_view list, CombatState state) {
        char text[12];
        std::string_view wanted(text, size_t(std::to_chars(text, text + sizeof(text), int(state)).ptr - text));
        for (size_t start = 0; start <= list.size();) {
            std::string_view item = list.substr(start, list.find(',', start) - start);
            if (item == "-1" || item == wanted) return true;
            start += item.size() + 1;
        }
        return false;
    }
    void Set(CombatState previous, CombatState state) {
        IsTrue = Fits(InputPreviousState, previous) && Fits(InputState, state);
    }
};

struct SdFamStateChange3Event : ChoiceEvent {
    ICombatState InputPreviousState{};
    ICombatState InputState{};
    SD_NODE(SdFamStateChange3Event, ChoiceEvent, InputPreviousState, InputState, True, False)

    void Set(CombatState previous, CombatState state) {
        IsTrue = InState(InputPreviousState, previous) && InState(InputState, state);
    }
};

struct SdSwitchWeaponEvent : ChoiceEvent {
    SwitchWeaponType Type{};
    int32_t WeaponId = 0;
    SD_NODE(SdSwitchWeaponEvent, ChoiceEvent, Type, WeaponId, True, False)
};
struct SdSwitchWeapon2Event : ChoiceEvent {
    SwitchWeaponType Type{};
    SdOut<SdPortInt> OutWeaponId;
    SD_NODE(SdSwitchWeapon2Event, ChoiceEvent, Type, True, False, OutWeaponId)
};

struct SdOnMoveEvent : SdEvent {
    SdOut<SdPortFP> Speed;
    SD_NODE(SdOnMoveEvent, SdEvent, Speed)
};
struct OnStillnessEvent : SdEvent {
    SdOut<SdPortInt> Tick;
    SD_NODE(OnStillnessEvent, SdEvent, Tick)
};

struct SdTransferStartEvent : SdEvent {
    SdOut<SdPortInt> OutType;
    SD_NODE(SdTransferStartEvent, SdEvent, OutType)
};
struct SdTransferStopEvent : SdEvent {
    SdOut<SdPortInt> OutType;
    SD_NODE(SdTransferStopEvent, SdEvent, OutType)
};
struct SdTransferEndEvent : SdEvent {
    SdOut<SdPortInt> OutType;
    SD_NODE(SdTransferEndEvent, SdEvent, OutType)
};
struct SdBeingTransferEvent : SdEvent {
    SdOut<SdPortInt> SourceId;
    SD_NODE(SdBeingTransferEvent, SdEvent, SourceId)
};

} // namespace
} // namespace nodes

void SdFsmStateChangeEvent::ExecuteEvent(Frame& frame, EntityHandle entity, CombatState previousState,
                                         CombatState state) {
    StateDevSystem::ExecuteEvent<nodes::SdFsmStateChangeEvent>(frame, entity,
                                                               [&](auto& node) { node.Set(previousState, state); });
}
void SdFsmStateChange2Event::ExecuteEvent(Frame& frame, EntityHandle entity, CombatState previousState,
                                          CombatState state) {
    StateDevSystem::ExecuteEvent<nodes::SdFsmStateChange2Event>(frame, entity,
                                                                [&](auto& node) { node.Set(previousState, state); });
}
void SdFamStateChange3Event::ExecuteEvent(Frame& frame, EntityHandle entity, CombatState previousState,
                                          CombatState state) {
    StateDevSystem::ExecuteEvent<nodes::SdFamStateChange3Event>(frame, entity,
                                                                [&](auto& node) { node.Set(previousState, state); });
}
void SdSwitchWeaponEvent::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t weaponId, SwitchWeaponType type) {
    StateDevSystem::ExecuteEvent<nodes::SdSwitchWeaponEvent>(
        frame, entity, [&](auto& node) { node.IsTrue = node.Type == type && node.WeaponId == weaponId; });
}
void SdSwitchWeapon2Event::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t weaponId, SwitchWeaponType type) {
    StateDevSystem::ExecuteEvent<nodes::SdSwitchWeapon2Event>(frame, entity, [&](auto& node) {
        node.OutWeaponId = weaponId;
        node.IsTrue = node.Type == type;
    });
}
void SdOnMoveEvent::ExecuteEvent(Frame& frame, EntityHandle entity, FixedNum speed) {
    ProfilerScope scope("CombatSignalsUtils OnMove");
    StateDevSystem::ExecuteEvent<nodes::SdOnMoveEvent>(frame, entity, [&](auto& node) { node.Speed = speed; });
}
void OnStillnessEvent::OnStillness(Frame& frame, EntityHandle entity) {
    ProfilerScope scope("StateDevSystem OnStillnessEvent Event");
    StateDevSystem::ExecuteEvent<nodes::OnStillnessEvent>(frame, entity, [&](auto& node) {
        const auto* movable = frame.TryGet<Movable>(entity);
        node.Tick = movable ? movable->StartStillnessTick : 0;
    });
}
void SdTransferStartEvent::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t type) {
    ProfilerScope scope("SdTransferStartEvent");
    StateDevSystem::ExecuteEvent<nodes::SdTransferStartEvent>(frame, entity, [&](auto& node) { node.OutType = type; });
}
void SdTransferStopEvent::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t type) {
    ProfilerScope scope("SdTransferStopEvent");
    StateDevSystem::ExecuteEvent<nodes::SdTransferStopEvent>(frame, entity, [&](auto& node) { node.OutType = type; });
}
void SdTransferEndEvent::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t type) {
    ProfilerScope scope("SdTransferEndEvent");
    StateDevSystem::ExecuteEvent<nodes::SdTransferEndEvent>(frame, entity, [&](auto& node) { node.OutType = type; });
}
void SdBeingTransferEvent::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t sId) {
    ProfilerScope scope("StateDevSystem Being Transfer Event");
    StateDevSystem::ExecuteEvent<nodes::SdBeingTransferEvent>(frame, entity, [&](auto& node) { node.SourceId = sId; });
}

} // namespace sim
