#include "client/tables/item_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(ItemConfig)

namespace {

struct Items {
    RowIndex<int32_t, ItemData> ById, ByTId;
    std::unordered_map<ItemType, std::vector<const ItemData*>> OfType;
    void Build(ItemConfig& table) {
        for (const ItemData& item : table.items) {
            ById.Add(item.id, item, "ItemConfig.items.id");
            if (item.tId != 0 && !ByTId.Contains(item.tId)) ByTId.Add(item.tId, item, "");
            OfType[item.type].push_back(&item);
        }
    }
};
const Items& AllItems() { return IndexOf<Items, ItemConfig>(); }

int32_t AtOrFirst(const std::vector<int32_t>& ids, int32_t index) {
    if (ids.empty()) throw common::ArgumentOutOfRangeError("index");
    return ids[index >= 0 && size_t(index) < ids.size() ? size_t(index) : 0];
}

} // namespace

const SpriteAsset* ItemData::GetAssetRef(ItemSpriteType t) const {
    for (const ItemSprites& each : sprites)
        if (each.type == t) return &each.sprite;
    return sprites.empty() ? nullptr : &sprites[0].sprite;
}
const engine::Sprite* ItemData::GetSprite(ItemSpriteType t) const {
    const SpriteAsset* sprite = GetAssetRef(t);
    return sprite ? LoadNamed(*sprite) : nullptr;
}

const ItemData& ItemConfig::GetData(int32_t id) { return AllItems().ById.GetOrEmpty(id); }
const ItemData& ItemConfig::GetDataByTId(int32_t tId) { return AllItems().ByTId.GetOrEmpty(tId); }
const engine::Sprite* ItemConfig::GetSprite(int32_t id, ItemSpriteType t) { return GetData(id).GetSprite(t); }
const std::vector<const ItemData*>* ItemConfig::GetItems(ItemType type) {
    auto found = AllItems().OfType.find(type);
    return found == AllItems().OfType.end() ? nullptr : &found->second;
}
int32_t ItemConfig::GetHeadIconItemId(int32_t index) { return AtOrFirst(Instance().headIconItemIds, index); }
int32_t ItemConfig::GetHeadFrameItemId(int32_t index) { return AtOrFirst(Instance().headFrameItemIds, index); }

} // namespace client
