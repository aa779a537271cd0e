#pragma once
#include <cstdint>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "engine/scene/component_task.h"
#include "engine/scene/object.h"
#include "engine/scene/ui_event.h"
#include "engine/ui/pointer.h"

namespace engine {
class Animator;
}
namespace client {

// Shows a hero's model, which the player can rotate by dragging. Belongs on the touch area.
class DragModelControl : public engine::Component, public engine::Pressable, public engine::Draggable {
  public:
    glm::vec2 axis{0}; // drag distance since the press, relative to half of the touch area's width
    bool isDown = false;

    // Stored fields.
    bool isCanDrag = true;
    engine::Ref<engine::Object> modelRotationNode; // the object to rotate
    engine::Ref<engine::Object> modelContent;      // parent of the model
    float delayTime = 1;                           // seconds until it rotates back
    float speed = 180;                             // degrees for half of the touch area's width
    engine::Ref<engine::Object> _lightNode;
    float clickMaxDis = 10; // maximum movement of a click, in units
    engine::UIEvent<> onClick;

    // Returns the duration of the hero's show animation in whole seconds; 0: none. Skin 0 is the default model.
    engine::ComponentTask<int32_t> UpdateModel(int32_t roleId, int32_t skinId, bool isShow, bool useDelay);
    engine::ComponentTask<int32_t> UpdateSpecialModel(engine::Asset<engine::Object> assetRef, bool isShow,
                                                      bool setDamageCircle, bool useDelay);
    void HideModel();
    engine::ComponentTask<> TriggerModelEffect(bool isShow); // shows the parts that exist only for the show animation
    static int32_t GetShowDuration(engine::Animator* animator);
    void SetRotationNode(engine::Object* rotationNode, engine::Object* content, engine::Object* node = nullptr);
    void ShowLight(bool isShow);
    void InitTime() { m_currTime = 0; }
    engine::Object* Model() const { return m_model.Get(); }
    bool IsShow() const { return m_isShow; }

    void OnAwake() override;
    void OnEnable() override { isDown = false; }
    void OnDisable() override { isDown = false; }
    void OnDestroy() override;
    void OnLateFrame() override;
    void OnPointerDown(engine::Pointer& pointer) override;
    void OnDrag(engine::Pointer& pointer) override;
    void OnPointerUp(engine::Pointer& pointer) override;

  private:
    int ResetModel(int32_t roleId, int32_t skinId); // discards the current model; returns a new request number
    engine::Animator* FindAnimator() const;
    engine::ComponentTask<int32_t> ShowModel(bool isShow, bool isHero, bool useDelay);

    float m_radius = 0;
    bool m_isShow = false;
    int64_t m_canDragTick = 0; // time from which it can be dragged, as TimeUtils::PassedTime()
    glm::vec2 m_downPos{0}, m_lastV2{0};
    float m_currTime = 0, m_dis = 0;
    glm::vec3 m_lastAngles{0};
    engine::Ref<engine::Object> m_model;
    int32_t m_lastRoleId = -1, m_lastSkinId = -1;
    int m_request = 0;
};

} // namespace client
