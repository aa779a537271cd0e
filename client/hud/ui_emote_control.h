#pragma once
#include <vector>

#include "engine/scene/object.h"

// The emote wheel: a press opens it, a drag selects an emote, and the release sends it to all players. A cooldown
// follows.
namespace engine {
struct Group;
struct Image;
} // namespace engine
namespace client {

using engine::Ref, engine::Object, glm::vec2;
class Joystick;

class UIEmoteItem : public engine::Component { // one sector
  public:
    Ref<Object> bg1Node, bg2Node, lockNode; // bg1Node: not selected, bg2Node: selected
    Ref<engine::Image> iconImg;
    float startAngle = 0, endAngle = 0; // degrees, counter-clockwise from the top

    void InitItem(int32_t id);
    bool UpdateAngle(float angle); // returns whether the angle selects this sector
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
    float limitTime = 3; // seconds between two emotes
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
    void Choose(vec2 thumb); // thumb: relative to the wheel's centre
    void SendChosen();
    void Wait();

    int32_t m_chosen = 0;  // emote id; 0: none
    float m_limitTime = 0; // seconds of the cooldown left
};

} // namespace client
