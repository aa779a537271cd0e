#pragma once
#include "client/tables/table.h"
#include "common/enum_names.h"

namespace client {

enum class ItemType : int32_t {
    HERO = 1,
    HERO_STAR,
    ENERGY = 4,
    SKIN,
    PASS_EXPAND = 7,
    PICTURE,
    FRAME,
    GIFT,
    CRATE_EXP,
    GEM,
    GOLD,
    CHEST,
    PASS_PROOF,
    MCOIN,
    CORE,
    PASS_UPGRADE_TICKET,
    CRATE,
    WEAPON_SKIN,
    EMOJI,
    EQUIPMENT
};
ENUM_NAMES(ItemType, HERO, HERO_STAR, ENERGY, SKIN, PASS_EXPAND, PICTURE, FRAME, GIFT, CRATE_EXP, GEM, GOLD, CHEST,
           PASS_PROOF, MCOIN, CORE, PASS_UPGRADE_TICKET, CRATE, WEAPON_SKIN, EMOJI, EQUIPMENT)
enum class ItemSpriteType : int32_t { Default, Mail, Collect, Info, Store, StoreSale, SeasonLevel };
ENUM_NAMES(ItemSpriteType, Default, Mail, Collect, Info, Store, StoreSale, SeasonLevel)
enum class ItemSourceType : int32_t { None, Store, Pass, Pay };
ENUM_NAMES(ItemSourceType, None, Store, Pass, Pay)

struct ItemSprites {
    std::string name;
    ItemSpriteType type{};
    SpriteAsset sprite;
    RECORD(ItemSprites, 0, name, type, sprite)
};
struct ItemData {
    std::string notes;
    int32_t id = 0;
    int32_t displayId = 0; // id in ItemDisplayAssetConfig
    std::string name, desc;
    bool isShowSingle = false;
    ItemType type{};
    int32_t tId = 0; // id in the table of its type: hero, skin, …
    int32_t level = 0;
    bool isRare = false;
    std::vector<ItemSprites> sprites;
    bool showInventory = false;
    int32_t annexLevel = 0;
    ItemSourceType source{};
    std::string sourceInfo;
    int32_t singleShowTime = 0; // seconds
    RECORD(ItemData, 0, notes, id, displayId, name, desc, isShowSingle, type, tId, level, isRare, sprites,
           showInventory, annexLevel, source, sourceInfo, singleShowTime)
    bool IsNull() const { return id == 0; }
    const SpriteAsset* GetAssetRef(ItemSpriteType t) const; // falls back to the first sprite; null: no sprites
    const engine::Sprite* GetSprite(ItemSpriteType t) const;
};

// All items that players can own.
class ItemConfig : public ClientTable<ItemConfig> {
  public:
    std::vector<ItemData> items;
    std::vector<int32_t> headIconItemIds, headFrameItemIds;
    RECORD(ItemConfig, 0, items, headIconItemIds, headFrameItemIds)
    static constexpr const char* Path = "Assets/Packages/Configs/ItemConfig.asset";

    static const ItemData& GetData(int32_t id); // returns an empty record if not found
    static const ItemData& GetDataByTId(int32_t tId);
    static const engine::Sprite* GetSprite(int32_t id, ItemSpriteType t); // null: none
    static const std::vector<const ItemData*>* GetItems(ItemType type);   // null: none
    static int32_t GetHeadIconItemId(int32_t index);                      // out of range: the first one
    static int32_t GetHeadFrameItemId(int32_t index);
};

} // namespace client
