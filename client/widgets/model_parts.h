#pragma once
#include <cstdint>
#include <glm/vec3.hpp>
#include <string>
#include <vector>

#include "common/record.h"
#include "engine/scene/component_task.h"
#include "engine/scene/object.h"

// Components of the models shown by DragModelControl.
namespace engine {
class Animator;
}
namespace client {

// Refers to the model's animator, and shows a part of the model after a delay.
class ModelDelayTrigger : public engine::Component {
  public:
    int32_t delayTime = 500; // in ms
    engine::Ref<engine::Object> node;
    engine::Ref<engine::Animator> animator;
    engine::ComponentTask<> Init(bool useDelay);
};

struct ModelShowTime : engine::Component { // on the animator's object: seconds during which the model can't be rotated
    float animatorTime = 2;
};

struct PlayerShow : engine::Component { // a part that is visible only during the show animation
    void Change(bool show);
    static void Change(engine::Object& model, bool show);
};
struct PlayerIdleForceHide : engine::Component { // a part that can be hidden
    void Hide();
    static void Hide(engine::Object& model);
};

struct ModelSetBool : engine::Component {
    std::string defaultBoolName = "LVUP";
    bool isTrue = true;
    void Set(const std::string& boolName);
};
struct ModelSetTrigger : engine::Component {
    std::string defaultTriggerName = "LVUP";
    void Set(const std::string& triggerName);
};

struct ModelLocationData {
    glm::vec3 position{0}, eulerAngles{0}, scale{1};
    RECORD(ModelLocationData, 0, position, eulerAngles, scale)
};
// Moves smoothly to one of several positions.
class ModelLocation : public engine::Component {
  public:
    float ratio = 15;
    std::vector<ModelLocationData> list;
    void SetLocation(int32_t index);
    void OnFrame() override;

  private:
    int32_t m_index = -1;
};

struct DisplayAnimatorTriggerData {
    std::string triggerName;
    int32_t weight = 0;
    float duration = 0; // in frames until the next animation
    int32_t id = 0;
    RECORD(DisplayAnimatorTriggerData, 0, triggerName, weight, duration, id)
};
// Plays random idle animations, never the same one twice in a row.
class DisplayAnimatorItem : public engine::Component {
  public:
    engine::Ref<engine::Animator> animator;
    std::vector<DisplayAnimatorTriggerData> das;
    void RandomTrigger();
    void OnAwake() override;
    void OnFrame() override;

  private:
    int32_t m_lastId = -1;
    float m_duration = 0;
};

} // namespace client
