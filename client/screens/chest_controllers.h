#pragma once
#include <glm/vec3.hpp>
#include <vector>

#include "engine/scene/component_task.h"
#include "engine/scene/object.h"
#include "engine/ui/graphic.h"

// The lobby's chest: positions, timings and opening. The scripts run the sequence, and read the timings from here.
namespace engine {
class Animator;
struct Sprite;
} // namespace engine
namespace client {

using ChestEffect = engine::Asset<engine::Object>;

struct ChestTempData { // keyframe of camera, background and chest
    glm::vec3 cameraPosition{0}, cameraAngles{0};
    float fieldOfView = 0;
    glm::vec3 bgPosition{0}, bgAngles{0}, bgScale{0};
    glm::vec3 boxPosition{0}, boxAngles{0}, boxScale{0};
    RECORD(ChestTempData, 0, cameraPosition, cameraAngles, fieldOfView, bgPosition, bgAngles, bgScale, boxPosition,
           boxAngles, boxScale)
};
struct ChestCameraData {
    glm::vec3 position{0}, angles{0};
    float fieldOfView = 0;
    RECORD(ChestCameraData, 0, position, angles, fieldOfView)
};
struct ChestLocData {
    glm::vec3 position{0}, angles{0}, scale{0};
    RECORD(ChestLocData, 0, position, angles, scale)
};
struct RarityData {
    engine::Color backgroundColor, dotColor, glowColor;
    engine::Asset<engine::Sprite> itemBackground, cardSprite;
    ChestEffect clickCardEffect, totalItemEffect;
    int32_t minClick = 0, maxClick = 0;
    RECORD(RarityData, 0, backgroundColor, dotColor, glowColor, itemBackground, cardSprite, clickCardEffect,
           totalItemEffect, minClick, maxClick)
};

class ChestController : public engine::Component {
  public:
    static inline engine::Ref<ChestController> Instance;

    // Times in seconds.
    bool waitAutoEnd = false;
    float waitTime = 1, clickTime = 10, clickInterval = 0.2f;
    ChestTempData waitData;
    bool move1AutoEnd = false;
    float move1Time = 1;
    ChestTempData move1StartData, move1EndData;
    ChestEffect showTransitionFx, singleTransitionFx;
    std::vector<RarityData> rarityData;
    bool openAutoEnd = false;
    float openTime = 0.1f, showBoxTime = 0.1f;
    ChestTempData openData;
    bool move2AutoEnd = false;
    float move2Time = 1;
    ChestTempData move2StartData, move2EndData;
    ChestCameraData cameraData;
    ChestLocData heroData;
    float singleShowTime = 0.1f, totalShowItemTime = 0.8f, convertShowTime = 0.2f;
    ChestCameraData doneData;
    ChestLocData doneHeroData;
    int32_t cameraAnimationDelayFrame = 5, cameraAnimationRotateFrame = 72;
    ChestCameraData leaveCameraData;

    ChestTempData GetCurrMove1Data(float t) const;
    ChestTempData GetCurrMove2Data(float t) const;
    const engine::Sprite* GetRarityBackground(int32_t rarity) const;
    const engine::Sprite* GetCardBackground(int32_t rarity) const;

    void OnAwake() override { Instance = this; }
    void OnDestroy() override;
};

// The chest's animation and effects.
class ChestOpenController : public engine::Component {
  public:
    ChestEffect boxEff, boxRareEff; // empty: those of ChestAssetConfig
    engine::Ref<engine::Object> effTransform;
    engine::Ref<engine::Animator> animator;
    std::vector<engine::Ref<engine::Object>> boxNodes; // parts of the closed box

    void PlayEff(bool isRare);
    void ResetEff();
    void OpenAn();
    void ResetAn();
    void OpenBox();  // shows boxNodes
    void CloseBox(); // hides boxNodes
    void Reset();
    void OnAwake() override;

  private:
    engine::ComponentTask<> Prepare();
    engine::Ref<engine::Object> m_boxEffObj, m_boxRareEffObj;
};

// Positions of camera and hero while a chest is opened.
struct ChestOpenUIConfig : engine::Component {
    glm::vec3 chestCameraPosition{0, 0.828f, -1.566f}, chestCameraAngles{25, 0, 0};
    float chestCameraFieldOfView = 20;
    glm::vec3 heroCameraPosition{-0.14f, 0.407f, -1.902f}, heroCameraAngles{2, 0, 0};
    float heroCameraFieldOfView = 15;
    glm::vec3 heroPosition{0.43f, 0, -0.88f}, heroAngles{2, 0, 0}, heroScale{0.35f};
    glm::vec3 doneCameraPosition{0, 5, -2.8f}, doneCameraAngles{4.6f, 0, 0};
    float doneCameraFieldOfView = 20;
    glm::vec3 doneHeroPosition{0}, doneHeroAngles{0, 180, 0}, doneHeroScale{0.35f};
    int32_t cameraAnimationDelayFrame = 5, cameraAnimationRotateFrame = 40;
    engine::Ref<engine::Object> openFx;
};

} // namespace client
