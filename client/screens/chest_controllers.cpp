#include "client/screens/chest_controllers.h"

#include <algorithm>
#include <glm/common.hpp>

#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "client/tables/chest_asset_config.h"
#include "client/tables/lobby_asset_config.h"
#include "engine/animation/animator.h"
#include "engine/audio/audio.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/script/bind.h"

namespace client {

COMPONENT(ChestController, engine::Component, waitAutoEnd, waitTime, clickTime, clickInterval, waitData, move1AutoEnd,
          move1Time, move1StartData, move1EndData, showTransitionFx, singleTransitionFx, rarityData, openAutoEnd,
          openTime, showBoxTime, openData, move2AutoEnd, move2Time, move2StartData, move2EndData, cameraData, heroData,
          singleShowTime, totalShowItemTime, convertShowTime, doneData, doneHeroData, cameraAnimationDelayFrame,
          cameraAnimationRotateFrame, leaveCameraData)
COMPONENT(ChestOpenController, engine::Component, boxEff, boxRareEff, effTransform, animator, boxNodes, PlayEff,
          ResetEff, OpenAn, ResetAn, OpenBox, CloseBox, Reset)
COMPONENT(ChestOpenUIConfig, engine::Component, chestCameraPosition, chestCameraAngles, chestCameraFieldOfView,
          heroCameraPosition, heroCameraAngles, heroCameraFieldOfView, heroPosition, heroAngles, heroScale,
          doneCameraPosition, doneCameraAngles, doneCameraFieldOfView, doneHeroPosition, doneHeroAngles, doneHeroScale,
          cameraAnimationDelayFrame, cameraAnimationRotateFrame, openFx)

static ChestController* Live() { return ChestController::Instance.Get(); }
static std::string CardOf(ChestController& chest, int32_t rarity) {
    return chest.rarityData.at(rarity).cardSprite.Path;
}
static std::string BackgroundOf(ChestController& chest, int32_t rarity) {
    return chest.rarityData.at(rarity).itemBackground.Path;
}
SCRIPT_TYPE(ChestController)
    .Functions(SCRIPT_MEMBERS(ChestController, GetCurrMove1Data, GetCurrMove2Data))
    .Property("Instance", &Live)
    .Function("GetCardBackground", &CardOf)
    .Function("GetRarityBackground", &BackgroundOf);

void ChestController::OnDestroy() {
    if (Instance == this) Instance = nullptr;
}

static ChestTempData Between(const ChestTempData& start, const ChestTempData& end, float t, float time) {
    const float part = std::clamp(std::clamp(t, 0.f, time) / time, 0.f, 1.f);
    ChestTempData now;
    for (glm::vec3 ChestTempData::* field :
         {&ChestTempData::cameraPosition, &ChestTempData::cameraAngles, &ChestTempData::bgPosition,
          &ChestTempData::bgAngles, &ChestTempData::bgScale, &ChestTempData::boxPosition, &ChestTempData::boxAngles,
          &ChestTempData::boxScale})
        now.*field = start.*field + (end.*field - start.*field) * part;
    now.fieldOfView = start.fieldOfView + (end.fieldOfView - start.fieldOfView) * part;
    return now;
}
ChestTempData ChestController::GetCurrMove1Data(float t) const {
    return Between(move1StartData, move1EndData, t, move1Time);
}
ChestTempData ChestController::GetCurrMove2Data(float t) const {
    return Between(move2StartData, move2EndData, t, move2Time);
}
const engine::Sprite* ChestController::GetRarityBackground(int32_t rarity) const {
    return ResManager::Instance().LoadAssetSync(rarityData.at(rarity).itemBackground);
}
const engine::Sprite* ChestController::GetCardBackground(int32_t rarity) const {
    return ResManager::Instance().LoadAssetSync(rarityData.at(rarity).cardSprite);
}

// --- The chest

void ChestOpenController::OnAwake() {
    Prepare();
    OpenBox();
}
engine::ComponentTask<> ChestOpenController::Prepare() {
    const ChestAssetConfig& table = ChestAssetConfig::Instance();
    engine::Object* parent = effTransform ? effTransform.Get() : &Owner();
    if (!m_boxRareEffObj) {
        m_boxRareEffObj =
            co_await LobbyAssetConfig::GetAssetRef(boxRareEff.Path.empty() ? table.boxRareEff : boxRareEff, parent);
        SetShown(m_boxRareEffObj, false);
    }
    if (!m_boxEffObj) {
        m_boxEffObj = co_await LobbyAssetConfig::GetAssetRef(boxEff.Path.empty() ? table.boxEff : boxEff, parent);
        SetShown(m_boxEffObj, false);
    }
}
static const engine::NamedSound Opening("ChestOpening"), OpeningRare("ChestRare");
void ChestOpenController::PlayEff(bool isRare) {
    (isRare ? OpeningRare : Opening).Play();
    ResetEff();
    SetShown(isRare ? m_boxRareEffObj : m_boxEffObj, true);
}
void ChestOpenController::ResetEff() {
    SetShown(m_boxRareEffObj, false);
    SetShown(m_boxEffObj, false);
}
void ChestOpenController::OpenAn() {
    static const auto BOXofff = engine::IdOfParameter("BOXofff");
    if (animator) animator->Trigger(BOXofff);
}
void ChestOpenController::ResetAn() {
    static const auto BOXReset = engine::IdOfParameter("BOXReset");
    if (animator) animator->Trigger(BOXReset);
}
void ChestOpenController::OpenBox() {
    for (const auto& node : boxNodes) SetShown(node, true);
}
void ChestOpenController::CloseBox() {
    for (const auto& node : boxNodes) SetShown(node, false);
}
void ChestOpenController::Reset() {
    ResetAn();
    ResetEff();
    CloseBox();
}

} // namespace client
