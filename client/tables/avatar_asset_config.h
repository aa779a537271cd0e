#pragma once
#include <glm/vec3.hpp>

#include "client/tables/table.h"
#include "common/task.h"

namespace sim {
struct AvatarData;
struct DamageableData;
} // namespace sim
namespace client {

struct AssetAvatarData { // the client's data of a hero
    std::string desc;
    int32_t id = 0; // same id as in the simulation
    int32_t itemId = 0;
    bool isInvalid = false; // not available to players
    std::string nameKey;
    int32_t origin = 0, type = 0;
    SpriteAsset typeSprite;
    std::string describeKey;
    ModelAsset displayModel;          // model for the lobby
    glm::vec3 tacticalPoint{0};       // start position of thrown items, relative to the hero
    std::vector<SpriteAsset> sprites; // by purpose: 0 loading screens, 3 start map, 6 team bar
    SpriteAsset killSprite;
    int32_t activeAbilityId = 0, passiveAbilityId = 0;
    float shotRange = 0;
    float infoOffsetY = 0; // height of the info bar above the head
    int32_t qualityLevel = 0;
    std::string RAREDisplayKey;
    RECORD(AssetAvatarData, 0, desc, id, itemId, isInvalid, nameKey, origin, type, typeSprite, describeKey,
           displayModel, tacticalPoint, sprites, killSprite, activeAbilityId, passiveAbilityId, shotRange, infoOffsetY,
           qualityLevel, RAREDisplayKey)
};
struct AssetAvatarSprite {
    std::string color; // key, such as "blue"
    int32_t id = 0;
    SpriteAsset sprite;
    RECORD(AssetAvatarSprite, 0, color, id, sprite)
};

// The client's data of the heroes, with references to the simulation's tables.
class AvatarAssetConfig : public ClientTable<AvatarAssetConfig> {
  public:
    std::string battleConfigAsset, damageableAsset; // paths of tables of the simulation
    std::vector<AssetAvatarData> avatars;
    std::vector<AssetAvatarSprite> sprites;      // for health bars
    engine::Asset<engine::TextAsset> namesAsset; // text file with one name per line, for bots in offline battles
    RECORD(AvatarAssetConfig, 0, battleConfigAsset, damageableAsset, avatars, sprites, namesAsset)
    static constexpr const char* Path = "Assets/Packages/Configs/AvatarAssetConfig.asset";
    static constexpr const char* k_DUVDamageCircle = "DUV_DAMAGE_CIRCLE"; // a shader keyword

    // These throw if the hero is unknown.
    static const AssetAvatarData& GetData(int32_t id);
    static const sim::AvatarData& GetBattleData(int32_t id);
    static const sim::DamageableData& GetDamageableData(int32_t id); // id of the hero
    const engine::Sprite* GetAvatarSprite(int32_t id, int32_t index) const;
    const std::string& GetAvatarNameKey(int32_t id) const;
    static const engine::Sprite* GetPlayerTypeSprite(int32_t id);
    static common::Task<engine::Object*> GetDisplayModel(int32_t id, engine::Object* modelContent);

    // colorName: "team_info_health" or "enemy_info_health" for players and monsters, "blue" or "red" for other
    // destructible objects.
    static const engine::Sprite* GetPlayerSprite(const std::string& colorName);
    static void SetDamageCircle(engine::Object* model); // removes the circle that battle models have
    std::vector<int32_t> GetIds() const { return GetIdsByIsInvalid(false); } // available heroes
    std::vector<int32_t> GetIdsByIsInvalid(bool isInvalid) const;

    static const std::vector<std::string>& NameList();
    // Cuts at a capital letter if possible.
    static std::string TrimName(const std::string& targetName, int32_t maxLength);
    static const std::string& GetName(); // random
};

} // namespace client
