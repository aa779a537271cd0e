#include "client/widgets/ui_cost_item.h"

#include <charconv>

#include "client/framework/engine_object_extend.h"
#include "client/tables/lobby_asset_config.h"
#include "client/tables/store_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"

namespace client {

COMPONENT(UICostItem, engine::Component, cost1, cost2, noCost, Show, Hide, UpdateState)

void UICostItem::Init(const std::string& costId) {
    int32_t id = 0;
    const char* end = costId.data() + costId.size();
    if (!costId.empty())
        if (auto [stop, error] = std::from_chars(costId.data(), end, id); error != std::errc() || stop != end) return;
    Init(id);
}

static void ShowCost(const CostNodeData& cost, StoreCostType type, int32_t value) {
    SetShown(cost.node, type != StoreCostType::None);
    if (type == StoreCostType::None) return;
    if (cost.icon) {
        SetSprite(*cost.icon, LobbyAssetConfig::GetSprite(StoreAssetConfig::GetCostAsset(type).sprite));
        cost.icon->SetNativeSize();
    }
    if (cost.text) cost.text->text = std::to_string(value);
}

void UICostItem::Init(int32_t costId) {
    if (costId == m_costId) return;
    m_costId = costId;
    const AssetStoreCostData& cost = StoreAssetConfig::GetCost(costId); // an unknown id is free
    SetShown(noCost, cost.type1 == StoreCostType::None && cost.type2 == StoreCostType::None);
    ShowCost(cost1, cost.type1, cost.value1);
    ShowCost(cost2, cost.type2, cost.value2);
}

void UICostItem::UpdateState(bool isShow) { SetShown(&Owner(), isShow); }

} // namespace client
