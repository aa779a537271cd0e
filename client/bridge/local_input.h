#pragma once
#include <array>
#include <glm/vec2.hpp>

#include "common/lasting.h"
#include "engine/reflect/class_info.h"
#include "engine/scene/component.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"
#include "sim/model/input.h"

// Between the controls and the simulation: controls say what each local player does, each tick asks for it.
//     LocalInput::SetMoveAxis(slot, x, y);
namespace lockstep {
struct InputPollCallback;
}
namespace sim {
class Frame;
}
namespace client {

// What was answered for one tick.
struct InputFrame {
    int Number = 0;
    lockstep::FixedVector2 MoveDir, AttackDir;
};

// The last answers, by tick: the own character's view walks ahead with them.
class InputBuffer {
  public:
    static constexpr int CacheInputCount = 30;
    static InputBuffer& Instance();

    void PushInputFrame(const InputFrame& frame); // a newer tick in its place stays
    bool TryPopSimpleFrame(int tick, InputFrame& frame) const;
    const InputFrame& operator[](int index) const { return Data[size_t(index) % CacheInputCount]; }
    InputFrame& operator[](int index) { return Data[size_t(index) % CacheInputCount]; }
    void Clear() { *this = {}; } // ticks of the next battle begin at 1 again

    std::array<InputFrame, CacheInputCount> Data{};
    int Index = -1, Count = 0;
};

class LocalInput : public engine::Component {
  public:
    static constexpr int SlotCount = 32; // others are ignored, and read as nothing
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
    static sim::InputType GetCurInputType(int slot); // of what is held
    static void SetAttackIsDown(int slot, bool isDown);
    static void SetPropIsDown(int slot, bool isDown);
    static void SetSkillIsDown(int slot, bool isDown);
    static bool GetAttackIsDown(int slot);
    static bool GetPropIsDown(int slot);
    static bool GetSkillIsDown(int slot);

    // Requests of the training harness.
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
