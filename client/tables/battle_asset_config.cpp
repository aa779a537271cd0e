#include "client/tables/battle_asset_config.h"

#include <algorithm>

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(BattleAssetConfig)

namespace {

struct Pictures {
    RowIndex<std::string, AssetGameSprite2> ByKey;
    void Build(BattleAssetConfig& table) {
        ByKey.Fill(table.sprites, &AssetGameSprite2::key, "BattleAssetConfig.sprites.key");
    }
};
template <std::vector<AssetGameModel> BattleAssetConfig::* List>
struct Models {
    RowIndex<std::string, AssetGameModel> ByKey;
    void Build(BattleAssetConfig& table) {
        ByKey.Fill(table.*List, &AssetGameModel::key, NameIn(table, table.*List) + ".key");
    }
};
template <std::vector<AssetGameModel> BattleAssetConfig::* List>
const ModelAsset& ModelOf(const std::string& key) {
    return IndexOf<Models<List>, BattleAssetConfig>().ByKey.Get(key).model;
}
struct Tips {
    RowIndex<int32_t, AssetTipData> ById;
    void Build(BattleAssetConfig& table) {
        ById.Fill(table.tipList, &AssetTipData::id, "BattleAssetConfig.tipList.id");
    }
};

} // namespace

const engine::Sprite* BattleAssetConfig::GetSprite(const std::string& key) const {
    return LoadNamed(IndexOf<Pictures, BattleAssetConfig>().ByKey.Get(key).sprite);
}
const ModelAsset& BattleAssetConfig::GetBattleModel(const std::string& key) {
    return ModelOf<&BattleAssetConfig::battleModels>(key);
}
const ModelAsset& BattleAssetConfig::GetNpcModel(const std::string& key) const {
    return ModelOf<&BattleAssetConfig::NpcModels>(key);
}
const ModelAsset& BattleAssetConfig::GetIndicatorModel(const std::string& key) const {
    return ModelOf<&BattleAssetConfig::indicatorModels>(key);
}
const ModelAsset& BattleAssetConfig::GetHead(const std::string& key) const {
    return ModelOf<&BattleAssetConfig::heads>(key);
}
const AssetTipData& BattleAssetConfig::GetTipData(int32_t id) {
    return IndexOf<Tips, BattleAssetConfig>().ById.Get(id);
}

const engine::Sprite* BattleAssetConfig::GetIntegralSprite(int32_t integral) const {
    for (size_t i = integralList.size(); i > 0; --i)
        if (integralList[i - 1].minIntegral <= integral) return LoadNamed(integralList[i - 1].sprite);
    return nullptr;
}
const engine::Sprite* BattleAssetConfig::GetIntegralSpriteByRank(int32_t rank) const {
    constexpr size_t Places[] = {4, 3, 2, 1, 1, 0};
    if (rank < 1 || rank > 6) throw common::ArgumentOutOfRangeError("rank");
    return LoadNamed(integralList.at(Places[rank - 1]).sprite);
}

engine::Object* BattleAssetConfig::GetModel(const ModelAsset& assetRef, engine::Object* modelContent,
                                            bool worldPositionStays) {
    return InstantiateNamed(assetRef, modelContent, worldPositionStays);
}
common::Task<engine::Object*> BattleAssetConfig::GetModelAsync(ModelAsset assetRef, engine::Object* modelContent,
                                                               bool worldPositionStays) {
    return InstantiateLater(std::move(assetRef), modelContent, worldPositionStays);
}
const engine::Object* BattleAssetConfig::GetModelAsset(const ModelAsset& assetRef) { return LoadNamed(assetRef); }

int64_t BattleAssetConfig::FrameTracingTimeout() {
    return int64_t(std::max(Instance().frameTracingTimeout, 0.1f) * 1000);
}
float BattleAssetConfig::FrameTracingProgressRatio() {
    return std::clamp(Instance().frameTracingProgressRatio, 0.1f, 0.6f);
}

} // namespace client
