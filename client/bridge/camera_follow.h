#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "client/bridge/followed_entity.h"
#include "client/bridge/sim_view_callbacks.h"
#include "client/framework/hook.h"
#include "engine/reflect/class_info.h"

// The battle's camera. Views and panels also ask it which entity it follows, and which is the player's own:
//     if (CameraFollow::IsSelf(event.Entity)) ...
//     CameraFollow::OnUpdateCamera.Add([](sim::Frame& frame) { ... }, this);      // the followed entity has changed
namespace engine {
struct AudioListener;
}
namespace client {

using engine::Object, engine::Ref;

class CameraShake;

// Moves the camera; its base FollowedEntity chooses the entity to follow.
class CameraFollow : public SimViewCallbacks, public FollowedEntity {
  public:
    static inline Ref<CameraFollow> Instance; // null outside battles

    // Follows the next character, or the killer if the player may watch them.
    static void FindNextFollow(lockstep::EntityHandle killer = {});
    static inline Hook<bool()> AimRests; // whether the player's aim stick is near its center; set by the control
    static void OutCorrect() { s_outCorrect = true; }               // ends the look-ahead towards the aim
    static inline auto& NeedUpdate = common::PerBattle<bool>(true); // false: another component moves the camera
    // The camera jumps to the followed entity in the next frame, without smoothing.
    static inline auto& NeedUpdateCameraPosition = common::PerBattle<bool>();
    static inline auto& RangeOffset = common::PerBattle<glm::vec3>(); // look-ahead towards the aim
    static inline auto& Moffset = common::PerBattle<glm::vec2>();     // X and Y of the whole offset

    glm::vec3 baseOffset{0, 10, -8}, extraOffset{0}, gameEndExtraOffset{0};
    // The speeds are smoothing rates, per second.
    float jumpSpeed = 2.2f;
    int delayInCorrect = 5;       // ticks of aiming before the camera looks ahead
    float delayOutCorrect = 0.2f; // seconds after aiming before the look-ahead ends
    float rangeSpeed = 3, range2Speed = 3, gameEndSpeed = 15, filterSpeed = 15, watchSpeed = 15, generalSpeed = 15;
    Ref<engine::AudioListener> audioListener;
    glm::vec3 angles{50, 1, 1};
    float delayFindNextTime = 5; // s from the death of the watched character until the next one is followed

    void Init(Object& camera); // does nothing if the battle has a camera already
    void InitData();           // resets everything to the start of a battle
    void UpdateCamera();       // jumps to the followed entity, without smoothing
    glm::vec3 PlayerPosition() const { return m_playerPosition; }
    glm::vec3 RealOffset() const { return m_tempOffset; }
    glm::vec3 PlaceOverSelf() const; // the camera's position when it follows the player's own character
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

    glm::vec3 HeightOffset(sim::Frame& frame) const; // from the ViewHeight of the followed character and their weapon
    void UpdateOffset(sim::Frame& frame);
    void CarryRangeOffset();
    void UpdateTarget(sim::Frame& frame);
    void UpdateCorrect(sim::Frame& frame);
    static bool InRangeCorrect(sim::Frame& frame, lockstep::EntityHandle entity, int delayInCorrect, bool isIn,
                               lockstep::FixedVector2& offset);
    void AddShake();

    // Seconds until the camera follows another character; 0: not running.
    static inline auto& s_delayFindNext = common::PerBattle<float>();
    static inline auto& s_inCorrect = common::PerBattle<bool>();
    static inline auto& s_outCorrect = common::PerBattle<bool>();
    // When aiming ended, in milliseconds; 0: it hasn't.
    static inline auto& s_outCorrectTime = common::PerBattle<int64_t>();

    Ref<Object> m_camera;
    Ref<CameraShake> m_shake;
    glm::vec3 m_playerPosition{0}, m_targetPosition{0}, m_currExtraOffset{0};
    glm::vec3 m_targetFilterOffset{0}, m_currFilterOffset{0}, m_tempTargetRangeOffset{0}, m_tempOffset{0};
    lockstep::FixedVector2 m_targetRangeOffset, m_targetRangeOffset2;
    bool m_isInit = false; // the camera was placed over the followed entity
};

} // namespace client
