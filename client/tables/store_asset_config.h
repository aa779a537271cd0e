#pragma once
#include "client/tables/enums.h"
#include "client/tables/table.h"

namespace client {

enum class StoreSaleType : int32_t { Pass, Hero, HeroSkin, WeaponSkin, Chest, Resource, Pack, Free };
ENUM_NAMES(StoreSaleType, Pass, Hero, HeroSkin, WeaponSkin, Chest, Resource, Pack, Free)

struct AssetStoreCostTypeData { // a currency
    int32_t id = 0;
    StoreCostType type{};
    SpriteAsset sprite;
    RECORD(AssetStoreCostTypeData, 0, id, type, sprite)
    bool IsNull() const { return id == 0; }
};
struct AssetStoreProductData {
    std::string name;
    int32_t id = 0;
    std::string productId;
    RECORD(AssetStoreProductData, 0, name, id, productId)
};
struct AssetStoreCostData { // a price in one or two currencies
    std::string name;
    int32_t id = 0;
    std::string productId; // for purchases with real money
    int32_t goodId = 0;
    StoreCostType type1{};
    int32_t baseValue1 = 0, value1 = 0; // regular and discounted price
    StoreCostType type2{};
    int32_t baseValue2 = 0, value2 = 0;
    RECORD(AssetStoreCostData, 0, name, id, productId, goodId, type1, baseValue1, value1, type2, baseValue2, value2)
    bool IsNull() const { return id == 0; }
    bool IsIAP() const { return !productId.empty(); }
};
struct AssetStorePackAttachmentData {
    int32_t itemId = 0, num = 0;
    float scale = 0;
    RECORD(AssetStorePackAttachmentData, 0, itemId, num, scale)
};
struct AssetTipKeyData {
    std::string desc, name, key;
    RECORD(AssetTipKeyData, 0, desc, name, key)
};

struct AssetStoreBaseData { // an item on sale
    std::string name;
    int32_t id = 0, itemId = 0;
    bool isShow = false;
    int32_t costId = 0; // id of its price; 0: none
    RECORD(AssetStoreBaseData, 0, name, id, itemId, isShow, costId)
    bool IsNoCost() const { return costId == 0; }
};
struct AssetStoreHeroTabData : AssetStoreBaseData {
    int32_t avatarId = 0;
    RECORD_OF(AssetStoreBaseData, AssetStoreHeroTabData, 0, avatarId)
};
struct AssetStoreHeroSkinTabData : AssetStoreHeroTabData {
    int32_t skinId = 0;
    RECORD_OF(AssetStoreHeroTabData, AssetStoreHeroSkinTabData, 0, skinId)
};
struct AssetStoreWeaponSkinTabData : AssetStoreBaseData {
    int32_t skinId = 0;
    RECORD_OF(AssetStoreBaseData, AssetStoreWeaponSkinTabData, 0, skinId)
};
struct AssetStoreChestTabData : AssetStoreBaseData {
    int64_t startTime = 0, endTime = 0; // Unix time in seconds; 0: no end
    bool isSale = false;
    int32_t topNum = 0; // purchase limit
    std::string nameKey;
    RECORD_OF(AssetStoreBaseData, AssetStoreChestTabData, 0, startTime, endTime, isSale, topNum, nameKey)
    bool IsNull() const { return id == 0; }
};
struct AssetStoreResourceTabData : AssetStoreBaseData {
    int32_t num = 0, bonusNum = 0;
    SpriteAsset sprite, saleSprite;
    int32_t topNum = 0;
    RECORD_OF(AssetStoreBaseData, AssetStoreResourceTabData, 0, num, bonusNum, sprite, saleSprite, topNum)
};
struct AssetStorePackTabData : AssetStoreBaseData {
    int64_t startTime = 0, endTime = 0; // Unix time in seconds; 0: no end
    int32_t topNum = 0;
    std::string ratioKey, nameKey;
    std::vector<float> attachments; // triples of item id, count and size of the sprite
    std::vector<AssetStorePackAttachmentData> attachmentList;
    RECORD_OF(AssetStoreBaseData, AssetStorePackTabData, 0, startTime, endTime, topNum, ratioKey, nameKey, attachments,
              attachmentList)
};
struct AssetStoreSaleTabData { // a recommended offer
    std::string name;
    int32_t id = 0;
    bool isShow = false;
    int32_t targetId = 0; // id in the list of its type
    StoreSaleType type{};
    SpriteAsset sprite;
    RECORD(AssetStoreSaleTabData, 0, name, id, isShow, targetId, type, sprite)
    bool SpriteIsNull() const { return !sprite.IsSet(); }
};

// The items of the store and their prices.
class StoreAssetConfig : public ClientTable<StoreAssetConfig> {
  public:
    std::vector<AssetStoreCostTypeData> costAssetList;
    std::vector<AssetStoreProductData> productList;
    std::vector<AssetStoreCostData> costList;
    std::vector<AssetStoreSaleTabData> saleTabList;
    std::vector<AssetStoreHeroTabData> heroTabList;
    std::vector<AssetStoreHeroSkinTabData> heroSkinTabList;
    std::vector<AssetStoreWeaponSkinTabData> weaponSkinTabList;
    std::vector<AssetStoreChestTabData> chestTabList;
    std::vector<AssetStoreResourceTabData> resourceTabList;
    std::vector<AssetStorePackTabData> packTabList;
    std::vector<AssetTipKeyData> tipKeyList;
    RECORD(StoreAssetConfig, 0, costAssetList, productList, costList, saleTabList, heroTabList, heroSkinTabList,
           weaponSkinTabList, chestTabList, resourceTabList, packTabList, tipKeyList)
    static constexpr const char* Path = "Assets/Packages/Configs/StoreAssetConfig.asset";

    // Return an empty record if not found.
    static const AssetStoreCostTypeData& GetCostAsset(StoreCostType type);
    static const AssetStoreProductData& GetProduct(int32_t id);
    static const AssetStoreCostData& GetCost(int32_t id);
    static const std::vector<AssetStoreProductData>& ProductList();
    static const std::string& ProductStr(); // comma-separated product ids

    // Return null if not found. Lists contain only visible entries.
    template <class Row>
    using Rows = std::vector<const Row*>;
    static const AssetStoreSaleTabData* GetSale(int32_t id);
    static const Rows<AssetStoreSaleTabData>& SaleBigList();
    static const Rows<AssetStoreSaleTabData>& SaleSmallList();
    static const AssetStoreHeroTabData* GetHero(int32_t id);
    static const Rows<AssetStoreHeroTabData>& HeroList();
    static const Rows<AssetStoreHeroTabData>& GetHeroListByType(int32_t type); // type -1: all
    static const AssetStoreHeroSkinTabData* GetHeroSkin(int32_t id);
    static const Rows<AssetStoreHeroSkinTabData>& HeroSkinList();
    static const Rows<AssetStoreHeroSkinTabData>& GetHeroSkinListByLevel(int32_t level);
    static const AssetStoreWeaponSkinTabData* GetWeaponSkin(int32_t id);
    static const Rows<AssetStoreWeaponSkinTabData>& WeaponSkinList();
    static const Rows<AssetStoreWeaponSkinTabData>& GetWeaponSkinListByLevel(int32_t level);
    static const AssetStoreChestTabData* GetChest(int32_t id);
    static const Rows<AssetStoreChestTabData>& ChestList();
    static const Rows<AssetStoreChestTabData>& Chest2List(); // on sale now; updated by each call
    static const AssetStoreResourceTabData* GetResource(int32_t id);
    static const Rows<AssetStoreResourceTabData>& ResourceList();
    static const AssetStorePackTabData* GetPack(int32_t id);
    static const Rows<AssetStorePackTabData>& PackList();
    static const Rows<AssetStorePackTabData>& Pack2List(); // like Chest2List

    static std::string GetTipKey(const std::string& name); // returns the name if not found
};

} // namespace client
