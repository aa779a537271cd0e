#pragma once
#include "client/tables/table.h"

namespace client {

struct EmoteAssetData {
    int32_t id = 0;
    bool isDefault = false;
    int32_t itemId = 0;
    std::string name, nameKey, descKey;
    int32_t type = 0, value = 0;
    SpriteAsset optSprite, sprite; // optSprite: in the selection list; sprite: in battle
    RECORD(EmoteAssetData, 0, id, isDefault, itemId, name, nameKey, descKey, type, value, optSprite, sprite)
};

// The emotes, and the six that each user has chosen.
class EmoteAssetConfig : public ClientTable<EmoteAssetConfig> {
  public:
    std::vector<EmoteAssetData> emotes;
    RECORD(EmoteAssetConfig, 0, emotes)
    static constexpr const char* Path = "Assets/Packages/Configs/EmoteAssetConfig.asset";
    static constexpr const char* EmoteCacheKey = "EmoteCacheKey";

    static const std::vector<EmoteAssetData>& Emotes();
    static const std::vector<int32_t>& AllEmoteIds();
    static const std::vector<int32_t>& DefaultEmoteIds();
    static int32_t GetId(int32_t itemId); // 0: none
    static bool HasEmote(int32_t id);
    static const EmoteAssetData& GetEmote(int32_t id); // throws if the id is unknown
    static std::vector<int32_t> GetEmotes(int32_t heroId);
    static bool SetEmotes(const std::string& value, int32_t heroId); // value: "1,2,3,4,5,6"; false if it is invalid
};

} // namespace client
