#pragma once
#include <glm/vec2.hpp>

#include "client/tables/table.h"

namespace client {

struct ItemDisplayItemData {
    int32_t id = 0, num = 0;
    std::string desc;
    ItemDisplayItemData() = default;
    ItemDisplayItemData(int32_t id, int32_t num) : id(id), num(num) {}
    ItemDisplayItemData(int32_t id, std::string desc) : id(id), desc(std::move(desc)) {}
    RECORD(ItemDisplayItemData, 0, id, num, desc)
};
struct ItemDisplayData {
    std::string desc;
    int32_t id = 0;
    bool isBigUI = false, showModel = false;
    SpriteAsset sprite;
    glm::vec2 spriteSize{0};
    std::string nameKey, typeKey, contextKey, titleKey;
    ModelAsset model;
    glm::vec2 modelPoint{0};
    std::string skinNameKey;
    int32_t skinNameLevel = 0;
    std::vector<int32_t> attachments; // pairs of item id and count
    std::vector<ItemDisplayItemData> attachmentList;
    std::string prizes; // pairs of item id and chance, as "301,10%"
    std::vector<ItemDisplayItemData> prizeList;
    RECORD(ItemDisplayData, 0, desc, id, isBigUI, showModel, sprite, spriteSize, nameKey, typeKey, contextKey, titleKey,
           model, modelPoint, skinNameKey, skinNameLevel, attachments, attachmentList, prizes, prizeList)
    bool IsNull() const { return id == 0; }
};

// The detail view of items.
class ItemDisplayAssetConfig : public ClientTable<ItemDisplayAssetConfig> {
  public:
    std::vector<ItemDisplayData> itemDisplayList;
    RECORD(ItemDisplayAssetConfig, 0, itemDisplayList)
    static constexpr const char* Path = "Assets/Packages/Configs/ItemDisplayAssetConfig.asset";

    static const ItemDisplayData& GetItemDisplay(int32_t id); // returns an empty record if not found
};

} // namespace client
