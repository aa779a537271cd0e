#pragma once
#include "client/tables/table.h"
#include "common/task.h"
#include "engine/reflect/color.h"

namespace client {

struct AssetGameSprite2 {
    std::string key;
    SpriteAsset sprite;
    RECORD(AssetGameSprite2, 0, key, sprite)
};
struct AssetResultIntegralData {
    int32_t minIntegral = 0;
    SpriteAsset sprite;
    RECORD(AssetResultIntegralData, 0, minIntegral, sprite)
};
struct AssetGameModel {
    std::string key;
    ModelAsset model;
    RECORD(AssetGameModel, 0, key, model)
};
struct AssetGameRankScoreData { // score for this rank and better ones
    int32_t rank = 0, score = 0;
    RECORD(AssetGameRankScoreData, 0, rank, score)
};
struct AssetGameStarData { // factors of a battle's score
    float harmFactor = 0, cureFactor = 0, killFactor = 0;
    float survivalFactor = 0, survivalTotalTime = 0, survivalCorrectTime = 0;
    std::vector<AssetGameRankScoreData> rankScores;
    float star0Top = 0, star1Top = 0, star2Top = 0;
    RECORD(AssetGameStarData, 0, harmFactor, cureFactor, killFactor, survivalFactor, survivalTotalTime,
           survivalCorrectTime, rankScores, star0Top, star1Top, star2Top)
};
struct FruitScoreData {
    float killFactor = 0, harmFactor = 0, cureFactor = 0, sufferHarmFactor = 0, fruitScoreFactor = 0;
    float star0Top = 0, star1Top = 0, star2Top = 0;
    RECORD(FruitScoreData, 0, killFactor, harmFactor, cureFactor, sufferHarmFactor, fruitScoreFactor, star0Top,
           star1Top, star2Top)
};
struct AssetTipData {
    std::string notes;
    int32_t id = 0;
    std::string key;
    int32_t maxValue = 0; // how often it may be repeated in a battle; 0: unlimited
    RECORD(AssetTipData, 0, notes, id, key, maxValue)
};

// Assets and parameters of battles: sprites and models by key, tips, and the calculation of scores.
class BattleAssetConfig : public ClientTable<BattleAssetConfig> {
  public:
    std::vector<AssetGameSprite2> sprites;
    std::vector<AssetResultIntegralData> integralList; // sorted from the lowest
    std::vector<AssetGameModel> battleModels, NpcModels, indicatorModels;
    float frameTracingTimeout = 10; // seconds to wait for the session to catch up while loading
    float frameTracingProgressRatio = 0.2f;
    float grasslandAlpha = 0.2f;
    float grasslandTime = 2; // seconds of the fade
    float bulletDiffValue = 37;
    float bulletDelayTime = 0.5f; // seconds during which a bullet remains at its end position
    std::vector<AssetGameModel> heads;
    engine::Color teammateColor{0, 0, 255, 255};
    int32_t shotInterval = 30; // ticks between two shot markers of the same player
    float shotRepeatRadius = 12;
    AssetGameStarData starData;
    FruitScoreData fruitData;
    std::vector<AssetTipData> tipList;
    RECORD(BattleAssetConfig, 0, sprites, integralList, battleModels, NpcModels, indicatorModels, frameTracingTimeout,
           frameTracingProgressRatio, grasslandAlpha, grasslandTime, bulletDiffValue, bulletDelayTime, heads,
           teammateColor, shotInterval, shotRepeatRadius, starData, fruitData, tipList)
    static constexpr const char* Path = "Assets/Packages/Configs/BattleAssetConfig.asset";

    // These throw if the key is unknown.
    const engine::Sprite* GetSprite(const std::string& key) const;
    static const ModelAsset& GetBattleModel(const std::string& key);
    static const ModelAsset& GetBattleModel(int32_t key) { return GetBattleModel(std::to_string(key)); }
    const ModelAsset& GetNpcModel(const std::string& key) const;
    const ModelAsset& GetNpcModel(int32_t key) const { return GetNpcModel(std::to_string(key)); }
    const ModelAsset& GetIndicatorModel(const std::string& key) const;
    const ModelAsset& GetIndicatorModel(int32_t key) const { return GetIndicatorModel(std::to_string(key)); }
    const ModelAsset& GetHead(const std::string& key) const;
    static const AssetTipData& GetTipData(int32_t id);

    const engine::Sprite* GetIntegralSprite(int32_t integral) const;   // null: not enough points
    const engine::Sprite* GetIntegralSpriteByRank(int32_t rank) const; // rank from 1 to 6

    // Instantiates a model below the parent; null: no such model.
    static engine::Object* GetModel(const ModelAsset& assetRef, engine::Object* modelContent, bool worldPositionStays);
    static common::Task<engine::Object*> GetModelAsync(ModelAsset assetRef, engine::Object* modelContent,
                                                       bool worldPositionStays);
    static const engine::Object* GetModelAsset(const ModelAsset& assetRef); // the template itself

    static int64_t FrameTracingTimeout(); // in ms, at least 100
    static float FrameTracingProgressRatio();
};

} // namespace client
