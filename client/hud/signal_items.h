#pragma once
#include <functional>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "engine/scene/component.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

// The small signs of the signal panel. Each glides to where its source is seen, or to the edge of the screen, and an
// arrow on it points there.
namespace engine {
struct Image;
class Animation;
} // namespace engine
namespace client {

using namespace engine;

struct RoomData;
class DuvText;
class UIColorItem;

class SignalItem : public Component {
  public:
    float width = 0; // how far from the edge it stays
    Ref<Object> arrowTrans;
    glm::vec2 ePoint{0}; // where its source is: in the world, a loot box on the panel

    void SetPoint(glm::vec2 point) { ePoint = point; }
    glm::vec2 Target() const { return m_targetLocalPosition; }
    void UpdateArrow(bool show);
    void UpdateData(bool isInit, glm::vec2 target, float angle); // isInit: it jumps there
    void OnFrame() override;

  protected:
    glm::vec2 m_targetLocalPosition{0};
};

// Somebody shoots out there; on the screen and on the minimap.
class UIShotItem : public SignalItem {
  public:
    using Callback = std::function<void(UIShotItem& item)>;
    float showTime = 2;

    // The arrow points that way. The callback removes the item at its end.
    void UpdateData(glm::vec2 target, glm::vec2 way, Callback callback = {});
    void OnEnable() override { m_tempTime = showTime; }
    void OnFrame() override;

  private:
    Callback m_ac;
    float m_tempTime = 0;
};

// A gun is heard; stays while it is, and its owner can't be seen.
class UIGunSoundItem : public Component {
  public:
    using Callback = std::function<void(UIGunSoundItem& item)>;
    Ref<Object> arrowTrans;
    Ref<engine::Animation> killAn; // with each new sound
    glm::vec3 v3{0};               // from the sound to what it points at
    float correctRadius = 0;       // units of the world by which far sounds come nearer
    float correctLeft = -0.5f, correctUp = -1.4f;
    float radio = 10, uiCorrectRadius = 100;
    lockstep::EntityHandle Entity;

    void UpdateData(lockstep::EntityHandle entity, Callback callback);
    void OnLateFrame() override;

  private:
    void End();
    glm::vec2 FindLocalPosition();
    glm::vec3 m_targetPoint{0};
    Callback m_ac;
    bool m_isCorrected = false;
};

// A team-mate who is out of sight, in his colour.
class UITeamFootItem : public Component {
  public:
    Ref<engine::Image> icon;
    Ref<UIColorItem> bgColorItem;
    Ref<Object> fallNode;

    void InitBaseData(lockstep::EntityHandle entity);
    void OnFrame() override;
    void OnDisable() override { m_entityRef = {}; }

  private:
    lockstep::EntityHandle m_entityRef;
};

// Steps of somebody who is out of sight.
class UIFootItem : public SignalItem {
  public:
    Ref<Object> arrow1Node, arrow2Node; // ordinary, and with a bounty on the head
    lockstep::EntityHandle EntityRef;

    void SetPoint(glm::vec2 point, lockstep::EntityHandle entity);
    void ResetE() { EntityRef = {}; }
    void OnFrame() override;
};

// The next loot box.
class UIBoxItem : public SignalItem {};

class UIPoisonItem : public SignalItem {
  public:
    Ref<DuvText> numText;
    void UpdateData(bool isInit, glm::vec2 target, float distance, float angle);
};

class UIAirdropItem : public SignalItem {
  public:
    void ShowWarning() { m_isFirstShowed = true; }

  private:
    bool m_isFirstShowed = false;
};

} // namespace client
