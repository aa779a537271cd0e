#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "client/input/joystick.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/fixed.h"
#include "sim/combat/input_system.h"

// The base class of the controls with a stick: the images of base and thumb, which follow the finger, and the
// controlled character.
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
    float ratio = 1; // smoothing rate at which the base follows, per second; at least 1

    lockstep::EntityHandle BindEntity, Entity; // the character to control once it exists; the controlled one
    void SetBindEntity(lockstep::EntityHandle entity) { BindEntity = entity; }
    virtual float Reach() const { return 0; } // world units that a full push aims at; 0: only the direction counts

    void OnDestroy() override;

  protected:
    void Listen(); // follows the stick's centre, and sets the size of the base
    void BindDriven(sim::Frame& frame);
    void Glide();          // moves the base towards m_targetPos
    void PlaceAt(vec2 at); // moves base and thumb
    void PlaceThumb(vec2 at);
    bool IsAlive(sim::Frame& frame, bool canBeDowned = false) const; // whether the controlled character can act
    bool IsTraining(sim::Frame& frame) const;
    int Slot(sim::Frame& frame) const; // input slot of the controlled character; -1: none

    vec2 m_targetPos{0};
};

// Finds the target of an aimed action. This needs ray casts, so the results are cached for the current frame.
sim::AimResult CheckAim(sim::Frame& frame, lockstep::EntityHandle entity, int conditionId, glm::vec2 aim,
                        lockstep::FixedNum range, bool isThrow);

void SetAlpha(const Ref<engine::Group>& group, float alpha);
glm::vec2 Normalized(glm::vec2 v); // zero if v is too short to have a direction
constexpr float DeadZone = float(sim::InputSystem::PositiveThreshold.Raw) / 65536; // a shorter push counts as none

} // namespace client
