#pragma once
#include <map>
#include <memory>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "common/pools/object_pool.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

// The icons of the followed player's buffs, with the time left. A long press shows a buff's description.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace sim {
class Frame;
struct BuffInst;
} // namespace sim
namespace client {

using engine::Object, engine::Ref;

class DuvText;
struct AssetBuffData;

class UIBuffIconItem : public engine::Component {
  public:
    Ref<engine::Image> img, timeImg;
    Ref<Object> timeNode, numNode, descriptionNone;
    Ref<engine::Text> numText;
    Ref<DuvText> descriptionText, nameText;

    void UpdateIcon(const sim::Frame& frame, const sim::BuffInst& buff, const AssetBuffData& data);
    int32_t BuffId() const { return m_buffId; } // 0: none yet
    void OnLongPressEvent();
    void OnReleaseEvent(bool isLongPress, bool isOut);
    void OnDisable() override { OnReleaseEvent(false, false); }

  private:
    int32_t m_buffId = 0, m_layers = -1;
};

class UIBuffIconControl : public SimViewCallbacks {
  public:
    Ref<Object> itemContent, buffItem; // parent of the icons, and their template

    void OnAwake() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    using Item = Ref<UIBuffIconItem>;
    using Pool = common::ObjectPool<Item>;
    void UpdateItems(sim::Frame& frame, lockstep::EntityHandle entity);
    Pool& PoolOf(int32_t buffId);
    void RecycleItem(Item item);
    void PlaceItems();

    std::map<int32_t, Item> m_items;                  // by the buff's instance id
    std::map<int32_t, std::unique_ptr<Pool>> m_pools; // by buff id
    std::vector<int32_t> m_seen;
    std::vector<Item> m_order;
};

} // namespace client
