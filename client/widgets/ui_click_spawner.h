#pragma once
#include <cstdint>
#include <functional>
#include <memory>

#include "common/lifetimes.h"
#include "common/pools/object_pool.h"
#include "engine/scene/object.h"

// Shows a small effect at each position where the player touches the screen.
namespace client {

// Dispatches the event "UIClickSpawner_OnTouch" with the screen position of each new touch or click.
class UIClickSpawner : public engine::Component {
  public:
    static bool OpenClick() { return s_openClick; } // global switch
    static void SetOpenClick(bool isOpen) { s_openClick = isOpen; }
    void UpdatePoint();
    void OnFrame() override { UpdatePoint(); }

  private:
    static inline auto& s_openClick = common::PerGame<bool>(true);
};

class UIClickEffectItem : public engine::Component {
  public:
    float showTime = 2;                       // in seconds
    engine::Ref<engine::Object> node1, node2; // for an orthographic and a perspective camera of the interface

    void Show(std::function<void()> callback); // callback: called when the effect has ended
    void Hide();
    void OnFrame() override;

  private:
    float m_showTime = -1;
    std::function<void()> m_callback;
};

// Creates the effects, at most one per interval.
class UIClickSpawnerControl : public engine::Component {
  public:
    using Item = engine::Ref<UIClickEffectItem>;
    engine::Ref<UIClickEffectItem> baseItem;
    float toucheInterval = 0.2f; // in seconds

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
    int32_t m_interval = 200; // in ms
    int64_t m_lastTouchTime = 0;
};

} // namespace client
