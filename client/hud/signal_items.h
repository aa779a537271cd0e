#pragma once
#include <functional>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "engine/scene/component.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

// The off-screen indicators. Each moves to its source's position on the screen, or to the screen's edge with an arrow
// that points at the source.
namespace engine {
struct Image;
class Animation;
} // namespace engine
namespace client {

using engine::Object, engine::Ref;

struct RoomData;
class DuvText;
class UIColorItem;

class SignalItem : public engine::Component {
  public:
    float width = 0; // minimum distance from the screen's edge, in UI units
    Ref<Object> arrowTrans;
    glm::vec2 ePoint{0}; // position of the source on the ground; for a loot box, on the panel

    void SetPoint(glm::vec2 point) { ePoint = point; }
    glm::vec2 Target() const { return m_targetLocalPosition; }
    void UpdateArrow(bool show);
    void UpdateData(bool isInit, glm::vec2 target, float angle); // isInit: moves there without animation
    void OnFrame() override;

  protected:
    glm::vec2 m_targetLocalPosition{0};
};

// A shot by a player who is out of sight. Used on the screen and on the minimap.
class UIShotItem : public SignalItem {
  public:
    using Callback = std::function<void(UIShotItem& item)>;
    float showTime = 2; // seconds

    // direction: of the arrow. The callback is called after showTime and removes the item.
    void UpdateData(glm::vec2 target, glm::vec2 direction, Callback callback = {});
    void OnEnable() override { m_tempTime = showTime; }
    void OnFrame() override;

  private:
    Callback m_ac;
    float m_tempTime = 0;
};

// A gun sound. It shows while the gun is heard and its owner can't be seen.
class UIGunSoundItem : public engine::Component {
  public:
    using Callback = std::function<void(UIGunSoundItem& item)>;
    Ref<Object> arrowTrans;
    Ref<engine::Animation> killAn; // played with each new sound
    glm::vec3 v3{0};               // offset of the indicated point from the sound's source
    float correctRadius = 0;       // world units by which the indicated point is moved towards the player
    float correctLeft = -0.5f, correctUp = -1.4f; // arguments of UIViewTools::Correct
    float radio = 10, uiCorrectRadius = 100;      // smoothing rate, per second; inset from the screen's edge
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

// The icon of a teammate who is out of sight, in their colour.
class UITeamFootItem : public engine::Component {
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

// The footsteps of a player who is out of sight.
class UIFootItem : public SignalItem {
  public:
    Ref<Object> arrow1Node, arrow2Node; // arrow1Node: ordinary players, arrow2Node: players with a bounty
    lockstep::EntityHandle EntityRef;

    void SetPoint(glm::vec2 point, lockstep::EntityHandle entity);
    void ResetE() { EntityRef = {}; }
    void OnFrame() override;
};

// The nearest loot box.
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
