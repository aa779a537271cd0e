#include "client/views/player_model.h"

#include <glm/gtc/quaternion.hpp>

#include "client/effects/animation_triggers.h"
#include "client/framework/engine_object_extend.h"
#include "client/tables/prop_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "client/views/model_pools.h"
#include "client/views/player_ac_updater.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/scene/time.h"

namespace client {

COMPONENT(PlayerModel, engine::Component, invisibleTran, normalNode, personalizeNode, deathNode, body)

// --- Nodes

// Resets the animator when the node becomes visible, or it would play actions that were triggered while hidden.
static void ShowBody(const PlayerModel& model, const Ref<Object>& node, bool shown) {
    if (!node || node->IsActive() == shown) return;
    node->SetActive(shown);
    if (auto* moves = model.Owner().Get<PlayerAcUpdater>(); moves && shown) moves->UpdateVisibility(true, true);
}
void PlayerModel::UpdateDeath(bool isDeath) { SetShown(deathNode, isDeath); }
void PlayerModel::UpdateShowInvisible(bool shown) { ShowBody(*this, invisibleTran, shown); }
void PlayerModel::UpdateDisguise(bool isDisguise, bool shown) {
    SetShown(personalizeNode, isDisguise && shown);
    const bool isNormal = shown && !isDisguise;
    if (!isNormal && normalNode && normalNode->IsActive())
        if (auto* reset = Owner().Get<AnimatorReset>()) reset->Rebind();
    ShowBody(*this, normalNode, isNormal);
}
void PlayerModel::ShowModel(bool isDisguise, const std::string& name) {
    if (!isDisguise || name == m_lastModelName) return;
    m_lastModelName = name;
    if (m_personalizeModel) m_personalizeModel->Destroy();
    m_personalizeModel = PropAssetConfig::GetGuiseModel(name, personalizeNode.Get());
    if (!m_personalizeModel) return;
    m_personalizeModel->Position = glm::vec3(0);
    m_personalizeModel->Rotation = glm::quat(1, 0, 0, 0);
    m_personalizeModel->Scale = glm::vec3(1);
}

// --- Pools

static constexpr int MaxModels = 42;

static ModelPools& HeroPools() {
    static ModelPools pools("[AvatarModelNode]", MaxModels, &SkinAssetConfig::GetBattleSkinModel);
    return pools;
}
common::Task<Object*> PlayerModel::GetModel(int32_t skinId, Ref<Object> parent) {
    return HeroPools().Get(skinId, parent);
}
void PlayerModel::RecycleModel(int32_t skinId, Object* model) { HeroPools().Recycle(skinId, model); }

} // namespace client
