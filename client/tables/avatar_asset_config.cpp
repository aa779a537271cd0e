#include "client/tables/avatar_asset_config.h"

#include <random>

#include "client/tables/table_load.h"
#include "common/text.h"
#include "engine/render/renderer.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/damageable_config.h"

namespace client {
CLIENT_TABLE(AvatarAssetConfig)

namespace {

struct Heroes {
    RowIndex<int32_t, sim::AvatarData> Battle;
    RowIndex<int32_t, sim::DamageableData> Damageables;
    RowIndex<int32_t, AssetAvatarData> ById;
    void Build(AvatarAssetConfig& table) {
        ById.Fill(table.avatars, &AssetAvatarData::id, "AvatarAssetConfig.avatars.id");
        Battle.Fill(SimTable<sim::AvatarConfig>(table.battleConfigAsset).Avatars, &sim::AvatarData::Id,
                    "AvatarConfig.Avatars.Id");
        Damageables.Fill(SimTable<sim::DamageableConfig>(table.damageableAsset).Damageables, &sim::DamageableData::Id,
                         "DamageableConfig.Damageables.Id");
    }
};
const Heroes& AllHeroes() { return IndexOf<Heroes, AvatarAssetConfig>(); }

struct HealthBars {
    RowIndex<std::string, AssetAvatarSprite> ByColor;
    void Build(AvatarAssetConfig& table) {
        ByColor.Fill(table.sprites, &AssetAvatarSprite::color, "AvatarAssetConfig.sprites.color");
    }
};

} // namespace

const AssetAvatarData& AvatarAssetConfig::GetData(int32_t id) { return AllHeroes().ById.Get(id); }
const sim::AvatarData& AvatarAssetConfig::GetBattleData(int32_t id) { return AllHeroes().Battle.Get(id); }
const sim::DamageableData& AvatarAssetConfig::GetDamageableData(int32_t id) {
    return AllHeroes().Damageables.Get(GetBattleData(id).DamageableId);
}
const engine::Sprite* AvatarAssetConfig::GetAvatarSprite(int32_t id, int32_t index) const {
    const std::vector<SpriteAsset>& sprites = GetData(id).sprites;
    if (index < 0 || size_t(index) >= sprites.size()) throw common::ArgumentOutOfRangeError("index");
    return LoadNamed(sprites[size_t(index)]);
}
const std::string& AvatarAssetConfig::GetAvatarNameKey(int32_t id) const { return GetData(id).nameKey; }
const engine::Sprite* AvatarAssetConfig::GetPlayerTypeSprite(int32_t id) { return LoadNamed(GetData(id).typeSprite); }
const engine::Sprite* AvatarAssetConfig::GetPlayerSprite(const std::string& colorName) {
    return LoadNamed(IndexOf<HealthBars, AvatarAssetConfig>().ByColor.Get(colorName).sprite);
}

common::Task<engine::Object*> AvatarAssetConfig::GetDisplayModel(int32_t id, engine::Object* modelContent) {
    engine::Object* model = co_await InstantiateLater(GetData(id).displayModel, modelContent);
    SetDamageCircle(model);
    co_return model;
}
void AvatarAssetConfig::SetDamageCircle(engine::Object* model) {
    if (!model) return;
    for (engine::Renderer* renderer : model->AllBelow<engine::Renderer>())
        renderer->OwnMaterial().DisableKeyword(k_DUVDamageCircle);
}

std::vector<int32_t> AvatarAssetConfig::GetIdsByIsInvalid(bool isInvalid) const {
    std::vector<int32_t> ids;
    for (const AssetAvatarData& avatar : avatars)
        if (avatar.isInvalid == isInvalid) ids.push_back(avatar.id);
    return ids;
}

const std::vector<std::string>& AvatarAssetConfig::NameList() {
    static std::vector<std::string> names;
    if (!names.empty()) return names;
    if (const engine::TextAsset* asset = LoadNamed(Instance().namesAsset))
        for (const std::string& line : common::Split(asset->Text, '\n'))
            if (const std::string_view name = common::Trim(line); !name.empty())
                names.push_back(TrimName(std::string(name), 15));
    return names;
}
std::string AvatarAssetConfig::TrimName(const std::string& targetName, int32_t maxLength) {
    std::vector<size_t> letters; // byte offsets of the letters
    for (size_t i = 0; i < targetName.size(); ++i)
        if ((targetName[i] & 0xc0) != 0x80) letters.push_back(i);
    if (letters.size() <= size_t(maxLength)) return targetName;
    for (size_t i = size_t(maxLength); i > 0; --i)
        if (char c = targetName[letters[i]]; c >= 'A' && c <= 'Z') return targetName.substr(0, letters[i]);
    return targetName.substr(0, letters[size_t(maxLength)]);
}
const std::string& AvatarAssetConfig::GetName() {
    static std::mt19937 random(std::random_device{}());
    const std::vector<std::string>& names = NameList();
    if (names.empty()) throw common::ArgumentOutOfRangeError("index");
    return names[random() % names.size()];
}

} // namespace client
