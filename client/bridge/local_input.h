#pragma once
#include <array>
#include <glm/vec2.hpp>

#include "common/lifetimes.h"
#include "engine/reflect/class_info.h"
#include "engine/scene/component.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"
#include "sim/model/input.h"

// The local players' input: the controls write it, and the simulation polls it in each tick.
//     LocalInput::SetMoveAxis(slot, x, y);
namespace lockstep {
struct InputPollCallback;
}
namespace sim {
class Frame;
}
namespace client {

// The input polled for one tick.
struct InputFrame {
    int Number = 0;
    lockstep::FixedVector2 MoveDir, AttackDir;
};

// The latest polled inputs, by tick. MovementPrediction predicts the player's own character with them.
class InputBuffer {
  public:
    static constexpr int CacheInputCount = 30;
    static InputBuffer& Instance();

    void PushInputFrame(const InputFrame& frame); // doesn't replace a newer tick
    bool TryPopSimpleFrame(int tick, InputFrame& frame) const;
    const InputFrame& operator[](int index) const { return Data[size_t(index) % CacheInputCount]; }
    InputFrame& operator[](int index) { return Data[size_t(index) % CacheInputCount]; }
    void Clear() { *this = {}; } // each battle counts its ticks from 1

    std::array<InputFrame, CacheInputCount> Data{};
    int Index = -1, Count = 0;
};

class LocalInput : public engine::Component {
  public:
    static constexpr int SlotCount = 32; // setters ignore other slots, getters return defaults
    static inline engine::Ref<LocalInput> Instance;
    static inline auto& InputFrame = common::PerBattle<int>(); // tick of the latest poll

    static void Show();
    static void Hide();

    static void SetMoveAxis(int slot, float x, float y);
    static glm::vec2 GetMoveAxis(int slot);
    static void SetAttackAxis(int slot, float x, float y);
    static glm::vec2 GetAttackAxis(int slot);
    static bool SetInputType(int slot, sim::InputType type);
    static sim::InputType GetInputType(int slot);
    static sim::InputType GetCurInputType(int slot); // by the buttons held down
    static void SetAttackIsDown(int slot, bool isDown);
    static void SetPropIsDown(int slot, bool isDown);
    static void SetSkillIsDown(int slot, bool isDown);
    static bool GetAttackIsDown(int slot);
    static bool GetPropIsDown(int slot);
    static bool GetSkillIsDown(int slot);

    // Actions that the training harness requests.
    static bool SetInputSingle(int slot, float x, float y);
    static glm::vec2 GetInputSingle(int slot);
    static bool SetCure(int slot, bool on);
    static bool GetCure(int slot);
    static bool SetPickProp(int slot, bool on);
    static bool GetPickProp(int slot);
    static bool SetReload(int slot, bool on);
    static bool GetReload(int slot);
    static bool SetSwitch(int slot, int index);
    static int GetSwitch(int slot);

    void ResetInput();
    void UpdateLookup(sim::Frame& frame);
    void PollInput(lockstep::InputPollCallback& poll);

    void OnEnable() override;
    void OnDisable() override;
};

} // namespace client
