#include "client/hud/ui_buff_icons.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "client/tables/buff_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/buff_config.h"

namespace client {

COMPONENT(UIBuffIconItem, engine::Component, img, timeNode, timeImg, numNode, numText, descriptionNone, descriptionText,
          nameText, OnLongPressEvent, OnReleaseEvent)
COMPONENT(UIBuffIconControl, SimViewCallbacks, itemContent, buffItem)

// --- One icon

void UIBuffIconItem::UpdateIcon(const sim::Frame& frame, const sim::BuffInst& buff, const AssetBuffData& data) {
    SetShown(&Owner(), true);
    if (buff.BuffId != m_buffId) {
        m_buffId = buff.BuffId;
        SetSprite(*img, ResManager::Instance().LoadAssetSync(data.sprite));
        nameText->SetTextKey(data.nameKey);
        descriptionText->SetTextKey(data.describeKey);
        SetShown(numNode, sim::BuffConfig::GetBuffDataById(m_buffId).MaxLayerVal > 1);
    }
    const int32_t left = buff.RefreshTick + buff.Duration - frame.Number();
    const bool runs = buff.Duration != 0 && left >= 0;
    SetShown(timeNode, runs);
    if (runs) timeImg->fillAmount = float(left) / float(buff.Duration);
    if (numNode->IsActive() && buff.LayerVal != m_layers) numText->text = std::to_string(m_layers = buff.LayerVal);
}
void UIBuffIconItem::OnLongPressEvent() { SetShown(descriptionNone, true); }
void UIBuffIconItem::OnReleaseEvent(bool, bool) { SetShown(descriptionNone, false); }

// --- All icons

void UIBuffIconControl::OnAwake() { SetShown(buffItem, false); }

void UIBuffIconControl::OnUpdateView(sim::Frame& frame) { UpdateItems(frame, CameraFollow::Followed()); }

UIBuffIconControl::Pool& UIBuffIconControl::PoolOf(int32_t buffId) {
    constexpr int MaxPooled = 20;
    auto& pool = m_pools[buffId];
    if (!pool)
        pool = std::make_unique<Pool>(
            MaxPooled, 1, [this] { return Item(Instantiate(*buffItem, itemContent.Get()).Get<UIBuffIconItem>()); },
            [](Item item) {
                if (item) item->Owner().Destroy();
            });
    return *pool;
}
void UIBuffIconControl::RecycleItem(Item item) {
    if (!item) return;
    SetShown(item, false);
    PoolOf(item->BuffId()).Recycle(item);
}

void UIBuffIconControl::UpdateItems(sim::Frame& frame, lockstep::EntityHandle entity) {
    m_seen.clear();
    m_order.clear();
    const auto* buffs = frame.TryGet<sim::BuffContainer>(entity);
    const bool isOver = frame.GameStatus() == sim::GameStatus::End;
    if (!isOver && !buffs) return;
    if (!isOver)
        for (auto&& [key, buff] : frame.Resolve(buffs->BuffDict)) {
            const AssetBuffData& data = BuffAssetConfig::Instance().GetBuffData(buff.BuffId);
            if (data.id != buff.BuffId) continue;
            Item& item = m_items[buff.InstId];
            if (!item) item = PoolOf(buff.BuffId).Get();
            item->UpdateIcon(frame, buff, data);
            m_seen.push_back(buff.InstId);
            m_order.push_back(item);
        }
    std::erase_if(m_items, [this](const auto& each) {
        if (std::ranges::find(m_seen, each.first) != m_seen.end()) return false;
        RecycleItem(each.second);
        return true;
    });
    PlaceItems();
}

// Arranges the icons in rows of seven, from bottom to top.
void UIBuffIconControl::PlaceItems() {
    constexpr size_t InRow = 7;
    constexpr float Step = 50;
    const float width = engine::SizeOf(Owner()).x;
    for (size_t i = 0; i < m_order.size(); ++i) {
        m_order[i]->Owner().MoveToBack();
        engine::SetLocalPosition(m_order[i]->Owner(),
                                 {-width / 2 + Step / 2 + Step * float(i % InRow), Step * float(i / InRow)});
    }
}

} // namespace client
