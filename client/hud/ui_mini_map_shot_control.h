#pragma once
#include <memory>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/hud/signal_items.h"
#include "client/widgets/marks.h"

namespace client {

using engine::Object, engine::Ref;

// The shot indicators on the minimap.
class UIMiniMapShotControl : public SimViewCallbacks {
  public:
    static inline Ref<UIMiniMapShotControl> Instance;
    Ref<Object> shotItem; // template of the indicators

    void ShowShot(float x, float z);
    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    void Place(UIShotItem& item, UIShotItem::Callback callback = {});
    void Remove(UIShotItem& item);
    void Clear();
    std::vector<Ref<UIShotItem>> m_shotList;
    std::unique_ptr<Marks::Pool> m_shotPool;
};

} // namespace client
