#include "client/tables/squad_asset_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(SquadAssetConfig)

template <class T>
static const T* At(std::vector<engine::Asset<T>> SquadAssetConfig::* list, int32_t index) {
    const auto& assets = SquadAssetConfig::Instance().*list;
    if (index < 0 || size_t(index) >= assets.size()) throw common::ArgumentOutOfRangeError("index");
    return LoadNamed(assets[size_t(index)]);
}

const engine::Sprite* SquadAssetConfig::GetIconBackgroundSprite(int32_t index) {
    return At(&SquadAssetConfig::squadBackgrounds, index);
}
const engine::Sprite* SquadAssetConfig::GetSquadIconSprite(int32_t index) {
    return At(&SquadAssetConfig::squadIcons, index);
}
const engine::Sprite* SquadAssetConfig::GetSquadItemBackgroundSprite(int32_t index) {
    return At(&SquadAssetConfig::squadItemBackgrounds, index);
}
const engine::Sprite* SquadAssetConfig::GetMemberActivityBackgroundSprite(int32_t index) {
    return At(&SquadAssetConfig::memberActivityBackgrounds, index);
}
const engine::Sprite* SquadAssetConfig::GetMemberBackgroundSprite(int32_t index) {
    return At(&SquadAssetConfig::memberBackgrounds, index);
}
const engine::Sprite* SquadAssetConfig::GetMemberMainBackgroundSprite(int32_t index) {
    return At(&SquadAssetConfig::memberMainBackgrounds, index);
}
const engine::Material* SquadAssetConfig::GetFontMaterial(int32_t index) {
    return At(&SquadAssetConfig::fontMaterials, index);
}

} // namespace client
