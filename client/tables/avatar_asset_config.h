#pragma once
#include <glm/vec3.hpp>

#include "client/tables/table.h"
#include "common/task.h"

namespace sim {
struct AvatarData;
struct DamageableData;
} // namespace sim
namespace client {

struct AssetAvatarData { // how a hero is shown
    std::string desc;
    int32_t id = 0; // as in the simulation
    int32_t itemId = 0;
    bool isInvalid = false; // not offered
    std::string nameKey;
    int32_t origin = 0, type = 0;
    SpriteAsset typeSprite;
    std::string describeKey;
    ModelAsset displayModel;          // in the lobby
    glm::vec3 tacticalPoint{0};       // where thrown things start, seen from the hero
    std::vector<SpriteAsset> sprites; // 0 on loading screens, 3 on the start map, 6 in the team's bar
    SpriteAsset killSprite;
    int32_t activeAbilityId = 0, passiveAbilityId = 0;
    float shotRange = 0;
    float infoOffsetY = 0; // of the bar over the head
    int32_t qualityLevel = 0;
    std::string RAREDisplayKey;
    RECORD(AssetAvatarData, 0, desc, id, itemId, isInvalid, nameKey, origin, type, typeSprite, describeKey,
           displayModel, tacticalPoint, sprites, killSprite, activeAbilityId, passiveAbilityId, shotRange, infoOffsetY,
           qualityLevel, RAREDisplayKey)
};
struct AssetAvatarSprite {
    std::string color; // the key
    int32_t id = 0;
    SpriteAsset sprite;
    RECORD(AssetAvatarSprite, 0, color, id, sprite)
};

// The heroes as the client shows them, with links to what the simulation says of them.
class AvatarAssetConfig : public ClientTable<AvatarAssetConfig> {
  public:
    std::string battleConfigAsset, damageableAsset; // tables of the simulation
    std::vector<AssetAvatarData> avatars;
    std::vector<AssetAvatarSprite> sprites;      // of health bars
    engine::Asset<engine::TextAsset> namesAsset; // one name a line, for bots of offline battles
    RECORD(AvatarAssetConfig, 0, battleConfigAsset, damageableAsset, avatars, sprites, namesAsset)
    static constexpr const char* Path = "Assets/Packages/Configs/AvatarAssetConfig.asset";
    static constexpr const char* k_DUVDamageCircle = "DUV_DAMAGE_CIRCLE"; // a shader keyword

    // These fail for a hero that the table lacks.
    static const AssetAvatarData& GetData(int32_t id);
    static const sim::AvatarData& GetBattleData(int32_t id);
    static const sim::DamageableData& GetDamageableData(int32_t id); // of the hero
    const engine::Sprite* GetAvatarSprite(int32_t id, int32_t index) const;
    const std::string& GetAvatarNameKey(int32_t id) const;
    static const engine::Sprite* GetPlayerTypeSprite(int32_t id);
    static common::Task<engine::Object*> GetDisplayModel(int32_t id, engine::Object* modelContent);

    // "team_info_health", "enemy_info_health" over players and monsters, "blue", "red" for what else can break.
    static const engine::Sprite* GetPlayerSprite(const std::string& colorName);
    static void SetDamageCircle(engine::Object* model);                      // without the ring that battle models have
    std::vector<int32_t> GetIds() const { return GetIdsByIsInvalid(false); } // the offered heroes
    std::vector<int32_t> GetIdsByIsInvalid(bool isInvalid) const;

    static const std::vector<std::string>& NameList();
    static std::string TrimName(const std::string& targetName, int32_t maxLength); // at a capital letter
    static const std::string& GetName();                                           // any
};

} // namespace client
