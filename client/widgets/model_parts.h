#pragma once
#include <cstdint>
#include <glm/vec3.hpp>
#include <string>
#include <vector>

#include "common/record.h"
#include "engine/scene/component_task.h"
#include "engine/scene/object.h"

// What stands on the models that DragModelControl shows.
namespace engine {
class Animator;
}
namespace client {

// The animator that drives the model, and a part that shows a moment later.
class ModelDelayTrigger : public engine::Component {
  public:
    int32_t delayTime = 500; // ms
    engine::Ref<engine::Object> node;
    engine::Ref<engine::Animator> animator;
    engine::ComponentTask<> Init(bool useDelay);
};

struct ModelShowTime : engine::Component { // beside the animator: it can't be turned for so long
    float animatorTime = 2;
};

struct PlayerShow : engine::Component { // a part that only the show has
    void Change(bool show);
    static void Change(engine::Object& model, bool show);
};
struct PlayerIdleForceHide : engine::Component { // a part that can be taken away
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
// Glides to one of several places.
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
    float duration = 0; // frames until the next one
    int32_t id = 0;
    RECORD(DisplayAnimatorTriggerData, 0, triggerName, weight, duration, id)
};
// Now and then something else, never the same twice.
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
