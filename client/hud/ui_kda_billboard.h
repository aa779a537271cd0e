#pragma once
#include <deque>
#include <functional>
#include <memory>
#include <vector>

#include "client/widgets/marks.h"
#include "lockstep/frame/handles.h"
#include "sim/model/harm_source.h"

// The kill feed. It shows up to two kills at a time and queues the others.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace sim {
class EventKdaBillboard;
class Frame;
} // namespace sim
namespace client {

using engine::Object, engine::Ref;

struct KdaEntry {
    lockstep::EntityHandle Killer, Victim;
    sim::HarmSource HarmSource{};
    bool IsFall = false; // knocked down, not killed
};

class UIKdaBillBoardBase : public engine::Component {
  public:
    using Call = std::function<void(UIKdaBillBoardBase&)>;
    bool isReachMin = false, isPoison = false;
    Ref<Object> killNode, fallNode;
    Ref<engine::Text> deathNameText;

    void Begin(sim::Frame& frame, const KdaEntry& news, float showTime, float minShowTime, Call remove, Call reachMin);
    void OnFrame() override;

  protected:
    static void ShowName(engine::Text& text, sim::Frame& frame, lockstep::EntityHandle who);

  private:
    Call m_remove, m_reachMin;
    float m_showTime = -1, m_minShowTime = 0; // seconds left
};

class UIKdaBillboardItem : public UIKdaBillBoardBase { // a kill by a player
  public:
    Ref<engine::Text> killNameText;
    Ref<engine::Image> weaponImage;
    Ref<Object> killTypeNode, fallTypeNode; // shown for kills without a weapon

    void InitData(sim::Frame& frame, const KdaEntry& news);

  private:
    int32_t m_lastWeaponId = -1;
};

class UIKdaBillboardPoisonItem : public UIKdaBillBoardBase { // a kill by the poison or an NPC
  public:
    void OnAwake() override { isPoison = true; }
};

class UIKdaBillboard : public engine::Component {
  public:
    int32_t itemMaxCount = 2;
    float minShowTime = 1, showTime = 10; // seconds that an entry shows: if others are queued, and if none are
    Ref<Object> itemContent, item, poisonItem;

    void OnKdaBillboardEvent(sim::EventKdaBillboard& e);

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;

  private:
    void ShowKadItem();
    void RemoveNode(UIKdaBillBoardBase& notice);

    std::vector<Ref<UIKdaBillBoardBase>> m_itemList; // shown entries, the oldest first
    std::deque<KdaEntry> m_billboards;               // queued kills
    std::unique_ptr<Marks::Pool> m_itemPool, m_poisonPool;
};

} // namespace client
