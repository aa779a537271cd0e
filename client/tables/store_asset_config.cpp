#include "client/tables/store_asset_config.h"

#include "client/framework/time_utils.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "client/tables/table_load.h"
#include "common/text.h"
#include "sim/tables/arguments.h"

namespace client {
CLIENT_TABLE(StoreAssetConfig)

namespace {

template <class Row>
using Rows = StoreAssetConfig::Rows<Row>;

template <class Row, class Key, std::vector<Row> StoreAssetConfig::* List, Key Row::* Field>
struct ByKey {
    RowIndex<Key, Row> Index;
    void Build(StoreAssetConfig& table) { Index.Fill(table.*List, Field, NameIn(table, table.*List)); }
};
using Currencies =
    ByKey<AssetStoreCostTypeData, StoreCostType, &StoreAssetConfig::costAssetList, &AssetStoreCostTypeData::type>;
using Prices = ByKey<AssetStoreCostData, int32_t, &StoreAssetConfig::costList, &AssetStoreCostData::id>;
using StoreTips = ByKey<AssetTipKeyData, std::string, &StoreAssetConfig::tipKeyList, &AssetTipKeyData::name>;

struct Products : ByKey<AssetStoreProductData, int32_t, &StoreAssetConfig::productList, &AssetStoreProductData::id> {
    std::string Ids;
    void Build(StoreAssetConfig& table) {
        ByKey::Build(table);
        for (const AssetStoreProductData& product : table.productList) Ids += product.productId + ",";
        Ids.erase(Ids.find_last_not_of(',') + 1);
    }
};
struct Sales {
    RowIndex<int32_t, AssetStoreSaleTabData> ById;
    Rows<AssetStoreSaleTabData> Big, Small;
    void Build(StoreAssetConfig& table) {
        for (const AssetStoreSaleTabData& sale : table.saleTabList) {
            ById.Add(sale.id, sale, "StoreAssetConfig.saleTabList.id");
            if (sale.isShow) (sale.type <= StoreSaleType::WeaponSkin ? Big : Small).push_back(&sale);
        }
    }
};

// The group of a row for filtered lists; -1: none.
int32_t GroupOf(const AssetStoreHeroTabData& row) {
    const AssetAvatarData& hero = AvatarAssetConfig::GetData(row.avatarId);
    return hero.isInvalid ? -1 : hero.type;
}
int32_t GroupOf(const AssetStoreHeroSkinTabData& row) {
    const AssetSkinData& skin = SkinAssetConfig::GetSkinData(row.skinId);
    return skin.IsNull() ? -1 : skin.level;
}
int32_t GroupOf(const AssetStoreWeaponSkinTabData& row) {
    const PropSkinAssetData& skin = PropSkinAssetConfig::GetPropSkinAssetData(row.skinId);
    return skin.IsNull() ? -1 : skin.level;
}
int32_t GroupOf(const AssetStoreBaseData&) { return -1; }

void Prepare(AssetStoreBaseData&) {}
void Prepare(AssetStorePackTabData& pack) {
    const std::vector<float>& numbers = pack.attachments;
    if (numbers.size() % 3 != 0) throw common::ArgumentOutOfRangeError("index");
    pack.attachmentList.clear();
    for (size_t i = 0; i < numbers.size(); i += 3)
        pack.attachmentList.push_back({int32_t(numbers[i]), int32_t(numbers[i + 1]), numbers[i + 2]});
}

template <class Row, std::vector<Row> StoreAssetConfig::* List>
struct Tab {
    RowIndex<int32_t, Row> ById;
    Rows<Row> Shown, Current;
    std::unordered_map<int32_t, Rows<Row>> Groups;
    void Build(StoreAssetConfig& table) {
        const std::string field = NameIn(table, table.*List) + ".id";
        for (Row& row : table.*List) {
            Prepare(row);
            ById.Add(row.id, row, field);
            if (!row.isShow) continue;
            Shown.push_back(&row);
            if (int32_t group = GroupOf(row); group != -1) Groups[group].push_back(&row);
        }
    }
    static Tab& Get() { return IndexOf<Tab, StoreAssetConfig>(); }
    static const Rows<Row>& Group(int32_t key) {
        static const Rows<Row> none;
        if (key == -1) return Get().Shown;
        auto found = Get().Groups.find(key);
        return found == Get().Groups.end() ? none : found->second;
    }
    static const Rows<Row>& OnSale() {
        Tab& tab = Get();
        int64_t now = TimeUtils::NowTimeStamp();
        tab.Current.clear();
        for (const Row* row : tab.Shown)
            if (row->startTime <= now && (row->endTime == 0 || row->endTime >= now)) tab.Current.push_back(row);
        return tab.Current;
    }
};
using StoreHeroes = Tab<AssetStoreHeroTabData, &StoreAssetConfig::heroTabList>;
using HeroSkins = Tab<AssetStoreHeroSkinTabData, &StoreAssetConfig::heroSkinTabList>;
using WeaponSkins = Tab<AssetStoreWeaponSkinTabData, &StoreAssetConfig::weaponSkinTabList>;
using Chests = Tab<AssetStoreChestTabData, &StoreAssetConfig::chestTabList>;
using Resources = Tab<AssetStoreResourceTabData, &StoreAssetConfig::resourceTabList>;
using Packs = Tab<AssetStorePackTabData, &StoreAssetConfig::packTabList>;

} // namespace

const AssetStoreCostTypeData& StoreAssetConfig::GetCostAsset(StoreCostType type) {
    return IndexOf<Currencies, StoreAssetConfig>().Index.GetOrEmpty(type);
}
const AssetStoreProductData& StoreAssetConfig::GetProduct(int32_t id) {
    return IndexOf<Products, StoreAssetConfig>().Index.GetOrEmpty(id);
}
const AssetStoreCostData& StoreAssetConfig::GetCost(int32_t id) {
    return IndexOf<Prices, StoreAssetConfig>().Index.GetOrEmpty(id);
}
const std::vector<AssetStoreProductData>& StoreAssetConfig::ProductList() { return Instance().productList; }
const std::string& StoreAssetConfig::ProductStr() { return IndexOf<Products, StoreAssetConfig>().Ids; }

const AssetStoreSaleTabData* StoreAssetConfig::GetSale(int32_t id) {
    return IndexOf<Sales, StoreAssetConfig>().ById.Find(id);
}
const Rows<AssetStoreSaleTabData>& StoreAssetConfig::SaleBigList() { return IndexOf<Sales, StoreAssetConfig>().Big; }
const Rows<AssetStoreSaleTabData>& StoreAssetConfig::SaleSmallList() {
    return IndexOf<Sales, StoreAssetConfig>().Small;
}

const AssetStoreHeroTabData* StoreAssetConfig::GetHero(int32_t id) { return StoreHeroes::Get().ById.Find(id); }
const Rows<AssetStoreHeroTabData>& StoreAssetConfig::HeroList() { return StoreHeroes::Get().Shown; }
const Rows<AssetStoreHeroTabData>& StoreAssetConfig::GetHeroListByType(int32_t type) {
    return StoreHeroes::Group(type);
}
const AssetStoreHeroSkinTabData* StoreAssetConfig::GetHeroSkin(int32_t id) { return HeroSkins::Get().ById.Find(id); }
const Rows<AssetStoreHeroSkinTabData>& StoreAssetConfig::HeroSkinList() { return HeroSkins::Get().Shown; }
const Rows<AssetStoreHeroSkinTabData>& StoreAssetConfig::GetHeroSkinListByLevel(int32_t level) {
    return HeroSkins::Group(level);
}
const AssetStoreWeaponSkinTabData* StoreAssetConfig::GetWeaponSkin(int32_t id) {
    return WeaponSkins::Get().ById.Find(id);
}
const Rows<AssetStoreWeaponSkinTabData>& StoreAssetConfig::WeaponSkinList() { return WeaponSkins::Get().Shown; }
const Rows<AssetStoreWeaponSkinTabData>& StoreAssetConfig::GetWeaponSkinListByLevel(int32_t level) {
    return WeaponSkins::Group(level);
}
const AssetStoreChestTabData* StoreAssetConfig::GetChest(int32_t id) { return Chests::Get().ById.Find(id); }
const Rows<AssetStoreChestTabData>& StoreAssetConfig::ChestList() { return Chests::Get().Shown; }
const Rows<AssetStoreChestTabData>& StoreAssetConfig::Chest2List() { return Chests::OnSale(); }
const AssetStoreResourceTabData* StoreAssetConfig::GetResource(int32_t id) { return Resources::Get().ById.Find(id); }
const Rows<AssetStoreResourceTabData>& StoreAssetConfig::ResourceList() { return Resources::Get().Shown; }
const AssetStorePackTabData* StoreAssetConfig::GetPack(int32_t id) { return Packs::Get().ById.Find(id); }
const Rows<AssetStorePackTabData>& StoreAssetConfig::PackList() { return Packs::Get().Shown; }
const Rows<AssetStorePackTabData>& StoreAssetConfig::Pack2List() { return Packs::OnSale(); }

std::string StoreAssetConfig::GetTipKey(const std::string& name) {
    const AssetTipKeyData* tip = IndexOf<StoreTips, StoreAssetConfig>().Index.Find(name);
    return tip ? tip->key : name;
}

} // namespace client
