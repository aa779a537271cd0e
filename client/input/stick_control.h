#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "client/input/joystick.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/fixed.h"
#include "sim/combat/input_system.h"

// What the controls with a stick share: the base and thumb that go with the finger, and whose character they drive.
namespace engine {
struct Group;
}
namespace sim {
class Frame;
struct AimResult;
} // namespace sim
namespace client {

class StickControl : public SimViewCallbacks {
  public:
    using vec2 = glm::vec2;
    Ref<Joystick> joystick;
    Ref<Object> backTran, thumbTran;
    float ratio = 1; // how fast the base follows; less than 1 counts as 1

    lockstep::EntityHandle BindEntity, Entity; // to be driven when it is there; driven now
    void SetBindEntity(lockstep::EntityHandle entity) { BindEntity = entity; }
    virtual float Reach() const { return 0; } // units to where a full push aims; 0: only its direction counts

    void OnDestroy() override;

  protected:
    void Listen(); // to the stick's middle, and gives the base its size
    void BindDriven(sim::Frame& frame);
    void Glide();          // the base, towards where it should be
    void PlaceAt(vec2 at); // base and thumb
    void PlaceThumb(vec2 at);
    bool IsAlive(sim::Frame& frame, bool canBeDowned = false) const; // the driven character may act
    bool IsTraining(sim::Frame& frame) const;
    int Slot(sim::Frame& frame) const; // of the driven character's player; -1: none

    vec2 m_targetPos{0};
};

// Where an aimed action would go. That costs lines through the physics, so it is found out once a frame for each aim,
// however many ask.
sim::AimResult CheckAim(sim::Frame& frame, lockstep::EntityHandle entity, int conditionId, glm::vec2 aim,
                        lockstep::FixedNum range, bool isThrow);

void SetAlpha(const Ref<engine::Group>& group, float alpha);
glm::vec2 Normalized(glm::vec2 v); // zero when it is too short to point anywhere
constexpr float DeadZone = float(sim::InputSystem::PositiveThreshold.Raw) / 65536; // a shorter push counts as none

} // namespace client
