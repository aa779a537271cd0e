#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "client/widgets/marks.h"

// The items that the player has just picked up, each for some seconds.
namespace engine {
struct Image;
}
namespace sim {
class EventSelectProp;
}
namespace client {

class DuvText;
class UINodeItem;
struct AssetPropData;

class UIPropShowItem : public engine::Component {
  public:
    engine::Ref<UINodeItem> bgItem; // background by quality
    engine::Ref<engine::Image> iconImg;
    engine::Ref<DuvText> descText;
    bool isWeapon = false;

    void InitData(const AssetPropData& data, std::function<void(UIPropShowItem&)> remove, float showTime, bool weapon);
    void OnFrame() override;

  private:
    std::function<void(UIPropShowItem&)> m_remove;
    float m_delayTimer = 0;
};

class UIPropShow : public engine::Component {
  public:
    int32_t itemMaxCount = 2;
    float showTime = 10; // seconds
    engine::Ref<engine::Object> itemContent, propItem, weaponItem;

    void OnSelectProp(sim::EventSelectProp& e);
    void RemoveNode(UIPropShowItem& item);

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;

  private:
    std::vector<engine::Ref<UIPropShowItem>> m_itemList; // the oldest first
    std::unique_ptr<Marks::Pool> m_weaponPool, m_propPool;
};

} // namespace client
