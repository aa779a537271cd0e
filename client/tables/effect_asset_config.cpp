#include "client/tables/effect_asset_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(EffectAssetConfig)

namespace {
struct Effects {
    RowIndex<int32_t, EffectAssetData> ById;
    void Build(EffectAssetConfig& table) {
        ById.Fill(table.effects, &EffectAssetData::Id, "EffectAssetConfig.effects.Id");
    }
};
struct Replacements {
    RowIndex<int32_t, NeEffectAssetData> ById;
    void Build(EffectAssetConfig& table) {
        for (NeEffectAssetData& each : table.effectList) {
            for (const EffectBySkinData& skin : each.effectBySkinList)
                if (!each.EffectBySkinDict.emplace(skin.skinId, skin.effectId).second)
                    throw common::ArgumentError(
                        common::Format("An item with the same key has already been added. Key: {0} ({1})", skin.skinId,
                                       "EffectAssetConfig.effectList.effectBySkinList.skinId"));
            ById.Add(each.Id, each, "EffectAssetConfig.effectList.Id");
        }
    }
};
} // namespace

const EffectAssetData& EffectAssetConfig::GetEffectData(int32_t id) const {
    return IndexOf<Effects, EffectAssetConfig>().ById.Get(id);
}
int32_t EffectAssetConfig::GetNeEffectId(int32_t id, int32_t skinId) {
    const NeEffectAssetData* other = IndexOf<Replacements, EffectAssetConfig>().ById.Find(id);
    if (!other) return id;
    auto ofSkin = other->EffectBySkinDict.find(skinId);
    return ofSkin == other->EffectBySkinDict.end() ? other->effectId : ofSkin->second;
}
const EffectAssetData& EffectAssetConfig::GetEffect(int32_t effectId, int32_t skinId) {
    return Instance().GetEffectData(GetNeEffectId(effectId, skinId));
}

} // namespace client
