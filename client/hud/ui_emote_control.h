#pragma once
#include <vector>

#include "engine/scene/object.h"

// The wheel of emotes: a press opens it, a drag chooses, the release says it to everybody. Then it waits a while.
namespace engine {
struct Group;
struct Image;
} // namespace engine
namespace client {

using engine::Ref, engine::Object, glm::vec2;
class Joystick;

class UIEmoteItem : public engine::Component { // one sector
  public:
    Ref<Object> bg1Node, bg2Node, lockNode; // plain, chosen
    Ref<engine::Image> iconImg;
    float startAngle = 0, endAngle = 0; // degrees, counter-clockwise from above

    void InitItem(int32_t id);
    bool UpdateAngle(float angle); // whether it is the chosen one
    int32_t Id() const { return m_id; }

  private:
    int32_t m_id = -1;
};

class UIEmoteControl : public engine::Component {
  public:
    std::vector<Ref<UIEmoteItem>> emoteItems;
    Ref<Joystick> joystick;
    Ref<Object> backNode, thumbNode, cancelNode;
    Ref<engine::Image> progressImg;
    Ref<engine::Group> canvasGroup;
    float limitTime = 3; // seconds between two
    float canvasAlpha = 0.7f;

    void OnAwake() override;
    void OnEnable() override;
    void OnLateFrame() override;
    void OnDestroy() override;

  private:
    void OnTouchBegin(vec2 at);
    void OnTouchMove(vec2 thumb, bool isCancel);
    void OnTouchEnd(bool isCancel);
    void Reset();
    void Choose(vec2 thumb); // from the wheel's middle
    void SendChosen();
    void Wait();

    int32_t m_chosen = 0;  // 0: none
    float m_limitTime = 0; // left
};

} // namespace client
