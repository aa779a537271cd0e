#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "client/bridge/followed_entity.h"
#include "client/bridge/sim_view_callbacks.h"
#include "client/framework/hook.h"
#include "engine/reflect/class_info.h"

// The battle's camera, and by its name whom it shows; nearly every view and panel asks here:
//     if (CameraFollow::IsSelf(event.Entity)) ...
//     CameraFollow::OnUpdateCamera.Add([](sim::Frame& frame) { ... }, this);      // another one is followed
namespace engine {
struct AudioListener;
}
namespace client {

class CameraShake;

// How it moves.
class CameraFollow : public SimViewCallbacks, public FollowedEntity {
  public:
    static inline Ref<CameraFollow> Instance; // of the running battle; none outside it

    static void FindNextFollow(
        lockstep::EntityHandle killer = {});          // to the next one, or the killer if he may be watched
    static inline Hook<bool()> AimRests;              // the own aim stick is near its middle; the control fills it
    static void OutCorrect() { s_outCorrect = true; } // it no longer looks ahead to the aim
    static inline auto& NeedUpdate = common::PerBattle<bool>(true);           // false: somebody else moves the camera
    static inline auto& NeedUpdateCameraPosition = common::PerBattle<bool>(); // it jumps to the followed entity
    static inline auto& RangeOffset = common::PerBattle<glm::vec3>();         // towards the aim
    static inline auto& Moffset = common::PerBattle<glm::vec2>();             // the whole offset's X and Y

    glm::vec3 baseOffset{0, 10, -8}, extraOffset{0}, gameEndExtraOffset{0};
    float jumpSpeed = 2.2f;
    int delayInCorrect = 5;       // ticks of aiming before the camera looks ahead
    float delayOutCorrect = 0.2f; // seconds
    float rangeSpeed = 3, range2Speed = 3, gameEndSpeed = 15, filterSpeed = 15, watchSpeed = 15, generalSpeed = 15;
    Ref<AudioListener> audioListener;
    glm::vec3 angles{50, 1, 1};
    float delayFindNextTime = 5;

    void Init(Object& camera); // nothing while another one is the battle's
    void InitData();           // as at the start of a battle
    void UpdateCamera();       // at once to the followed entity
    glm::vec3 PlayerPosition() const { return m_playerPosition; }
    glm::vec3 RealOffset() const { return m_tempOffset; }
    glm::vec3 PlaceOverSelf() const; // where it follows the own hero from
    glm::vec3 CameraPosition() const;
    void SetCameraPosition(glm::vec3 position);

    void OnUpdateView(sim::Frame& frame) override;
    void OnFrame() override;
    void OnLateFrame() override;
    void OnDisable() override;
    int ViewOrder() const override { return CameraOrder; }
    static constexpr int LateOrder = -100;

  private:
    void OnSelfEntityChange(lockstep::EntityHandle entity);
    void UpdateView(sim::Frame& frame, bool findNext, lockstep::EntityHandle killer);
    bool IsWatching() const;

    glm::vec3 HeightOffset(sim::Frame& frame) const; // for how high the followed one stands and how far he shoots
    void UpdateOffset(sim::Frame& frame);
    void CarryRangeOffset();
    void UpdateTarget(sim::Frame& frame);
    void UpdateCorrect(sim::Frame& frame);
    static bool InRangeCorrect(sim::Frame& frame, lockstep::EntityHandle entity, int delayInCorrect, bool isIn,
                               lockstep::FixedVector2& offset);
    void AddShake();

    static inline auto& s_delayFindNext =
        common::PerBattle<float>(); // seconds until somebody else is watched; 0: not running
    static inline auto& s_inCorrect = common::PerBattle<bool>();
    static inline auto& s_outCorrect = common::PerBattle<bool>();
    static inline auto& s_outCorrectTime =
        common::PerBattle<int64_t>(); // when the aim ended, in milliseconds; 0: it hasn't

    Ref<Object> m_camera;
    Ref<CameraShake> m_shake;
    glm::vec3 m_playerPosition{0}, m_targetPosition{0}, m_currExtraOffset{0};
    glm::vec3 m_targetFilterOffset{0}, m_currFilterOffset{0}, m_tempTargetRangeOffset{0}, m_tempOffset{0};
    lockstep::FixedVector2 m_targetRangeOffset, m_targetRangeOffset2;
    bool m_isInit = false; // has stood over the followed entity
};

} // namespace client
