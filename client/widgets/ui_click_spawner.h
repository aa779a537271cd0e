#pragma once
#include <cstdint>
#include <functional>
#include <memory>

#include "common/lasting.h"
#include "common/pools/object_pool.h"
#include "engine/scene/object.h"

// A small effect wherever the player touches the screen.
namespace client {

// Tells each new touch or click by the event "UIClickSpawner_OnTouch", with its place on the screen.
class UIClickSpawner : public engine::Component {
  public:
    static bool OpenClick() { return s_openClick; } // the switch for the whole game
    static void SetOpenClick(bool isOpen) { s_openClick = isOpen; }
    void UpdatePoint();
    void OnFrame() override { UpdatePoint(); }

  private:
    static inline auto& s_openClick = common::PerGame<bool>(true);
};

class UIClickEffectItem : public engine::Component {
  public:
    float showTime = 2;                       // seconds
    engine::Ref<engine::Object> node1, node2; // for a flat and for a perspective camera of the interface

    void Show(std::function<void()> callback); // called when it is over
    void Hide();
    void OnFrame() override;

  private:
    float m_showTime = -1;
    std::function<void()> m_callback;
};

// Shows the effects, not more often than its interval.
class UIClickSpawnerControl : public engine::Component {
  public:
    using Item = engine::Ref<UIClickEffectItem>;
    engine::Ref<UIClickEffectItem> baseItem;
    float toucheInterval = 0.2f; // seconds

    common::ObjectPool<Item>& Pool();
    Item CreateObj();
    void DestroyObj(Item obj);
    Item GetObj();
    void RecycleInfo(Item obj);
    void SetToucheInterval(float interval);
    void OnClickSpawner(glm::vec2 screen);

    void OnAwake() override;
    void OnDestroy() override;

  private:
    std::unique_ptr<common::ObjectPool<Item>> m_infoPool;
    int32_t m_toucheInterval = 200; // ms
    int64_t m_lastTouchTime = 0;
};

} // namespace client
