#include "client/views/player_view.h"

#include <algorithm>
#include <glm/gtc/quaternion.hpp>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/logger_manager.h"
#include "client/hud/ui_main_player_info.h"
#include "client/hud/ui_other_player_info.h"
#include "client/input/indicator.h"
#include "client/input/player_indicator.h"
#include "client/input/ui_attack_control.h"
#include "client/net/battle_result_data.h"
#include "client/tables/buff_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "client/views/building_view.h"
#include "client/views/model_views.h"
#include "client/views/player_hurt_effect.h"
#include "engine/animation/skeleton.h"
#include "engine/reflect/register.h"
#include "engine/scene/maths.h"
#include "engine/scene/routines.h"
#include "engine/scene/time.h"
#include "lockstep/session/runner.h"
#include "sim/actors/transfer_utils.h"
#include "sim/graphs/param_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client {

using namespace engine;
using lockstep::EntityHandle;

COMPONENT(PlayerView, SimViewCallbacks, yOffset, yOffset2, maxTransferHeight, deathDelayTime, deathDelayShowTime,
          modelParent, ring, m_AimTarget)

EntityHandle PlayerView::Entity() const {
    const auto* view = Owner().Get<EntityViewBase>();
    return view ? view->EntityHandle : EntityHandle();
}
PlayerView* PlayerView::GetView(EntityHandle entity) {
    for (PlayerView* view : Views)
        if (entity && view->Entity() == entity) return view;
    return nullptr;
}

void PlayerView::OnEnable() {
    SimViewCallbacks::OnEnable();
    m_isInit = m_isLinkInit = m_waitsForRunner = m_isLying = m_isOldKnown = false;
    if (modelParent) modelParent->Rotation = glm::quat(1, 0, 0, 0);
    Views.push_back(this);
}
void PlayerView::OnDisable() {
    SimViewCallbacks::OnDisable();
    ++m_loading;
    DropModel();
    UIOtherPlayerInfo::RecycleInfo(m_playerInfo);
    std::erase(Views, this);
}

// --- The model

void PlayerView::DropModel() {
    if (m_model) PlayerModel::RecycleModel(m_lastSkinId, m_model.Get());
    m_model = nullptr;
    m_playerModel = nullptr;
    m_weapon = nullptr;
    m_acUpdater = nullptr;
    m_skeleton = nullptr;
    m_cameraVisibility = nullptr;
    m_modelKey.clear();
    m_lastSkinId = 0;
}

ComponentTask<> PlayerView::InitView(EntityHandle entity, int32_t skinId) {
    const int loading = ++m_loading;
    const AssetSkinData& skin = SkinAssetConfig::GetSkinData(skinId);
    if (!m_model || m_modelKey != skin.battleModelKey) {
        DropModel();
        Object* model = co_await PlayerModel::GetModel(skinId, modelParent);
        if (loading != m_loading) {
            PlayerModel::RecycleModel(skinId, model);
            co_return;
        }
        if (!model) co_return;
        TakeModel(*model, skinId);
    }
    const AssetSkinData& shown = SkinAssetConfig::GetSkinData(skinId);
    m_modelKey = shown.battleModelKey;
    ModelSkinView::Update(*m_model, shown.battleModelLevel);
    if (LoggerManager::IsOpenUInfo) LoggerManager::UInfo("InitView", skinId / 100, skinId);
    if (m_weapon) m_weapon->Entity = entity;
    if (m_acUpdater) m_acUpdater->Entity = entity;
    if (auto* hurt = m_model->Get<PlayerHurtEffect>()) hurt->Init(entity);
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(entity)) co_return;
    if (auto* effects = Owner().Get<EffectController>()) {
        effects->IsDirty = true;
        effects->SetTransparent(effects->RealAlpha()); // the model's previous entity may have been hidden
        effects->OnUpdateCamera(*frame);
        // Renders the face for the death mark in advance, or the death would cause a long frame. The delays spread the
        // characters over several frames.
        engine::CallLater(*effects, 0.05f * float(1 + entity.Index % 32),
                          [effects, entity] { effects->FaceOf(entity); });
    }
    ShowSide(*frame);
    NotifyInstantiated(*frame);
}

void PlayerView::TakeModel(Object& model, int32_t skinId) {
    m_model = &model;
    m_lastSkinId = skinId;
    m_playerModel = model.Get<PlayerModel>();
    m_weapon = model.Get<WeaponView>();
    m_acUpdater = model.Get<client::PlayerAcUpdater>();
    const CharacterModel* body = m_playerModel ? m_playerModel->body.Get() : nullptr;
    if (!body) return;
    m_skeleton = body->Owner().Get<Skeleton>();
    m_cameraVisibility = body->Owner().Get<client::CameraVisibility>();
    if (!m_cameraVisibility) m_cameraVisibility = &body->Owner().Add<client::CameraVisibility>();
}

// Reports to the simulation that the view of the player's own character exists. OnFrame reports the end of loading,
// once the session has caught up.
void PlayerView::NotifyInstantiated(sim::Frame& frame) {
    const auto* avatar = frame.TryGet<sim::Avatar>(Entity());
    if (!avatar || avatar->IsInstantiated || !CameraFollow::IsSelf(Entity())) return;
    LocalCommand::SendCommandEntityInstantiated();
    m_waitsForRunner = true;
}

// --- Updates from the simulation

void PlayerView::OnUpdateView(sim::Frame& frame) {
    const EntityHandle entity = Entity();
    if (!frame.Exists(entity)) return;
    const auto* link = frame.TryGet<sim::InputLink>(entity);
    if (link && bool(link->IsInit) != m_isLinkInit) {
        m_isLinkInit = link->IsInit;
        CameraFollow::IsSelf(entity); // updates which character is the player's own
    }
    const auto* avatar = frame.TryGet<sim::Avatar>(entity);
    if (!avatar) return;
    if (!std::exchange(m_isInit, true)) InitView(entity, SkinAssetConfig::SkinOf(*avatar));
    ShowInfo(frame);
    ShowSide(frame);
    ShowOldEffects(frame);
}

// Events that end effects may have been missed.
void PlayerView::OnGameResync(SimGame&) {
    if (auto* effects = Owner().Get<EffectController>()) effects->ResetEffects();
    m_isOldKnown = false;
}

// Lasting effects that the character has now. A client that has missed the events of their start, since it joined late
// or resynchronized, shows and ends them by the frame.
static std::vector<int32_t> LastingEffects(sim::Frame& frame, EntityHandle entity) {
    constexpr int32_t Crown = 5016; // effect id: target of a bounty
    std::vector<int32_t> effects;
    if (const auto* kda = frame.TryGet<sim::KdaRecord>(entity); kda && kda->CurrData.IsBountyTarget)
        effects.push_back(Crown);
    if (const auto* buffs = frame.TryGet<sim::BuffContainer>(entity))
        for (auto&& [id, buff] : frame.Resolve(buffs->BuffDict))
            effects.push_back(BuffAssetConfig::Instance().GetBuffData(buff.BuffId).effectId);
    std::erase(effects, 0);
    return effects;
}
void PlayerView::ShowOldEffects(sim::Frame& frame) {
    const bool isNew = !std::exchange(m_isOldKnown, true);
    auto* effects = Owner().Get<EffectController>();
    if (!effects || (!isNew && m_oldEffects.empty())) return;
    const std::vector<int32_t> lasting = LastingEffects(frame, Entity());
    if (isNew) {
        for (const int32_t each : lasting) effects->AddEffectAsync(Entity(), {each, 0, 0, {}, {}}, 1, {});
        m_oldEffects = lasting;
    }
    std::erase_if(m_oldEffects, [&](int32_t each) {
        if (std::ranges::count(lasting, each) > 0) return false;
        effects->RemoveEffect(Entity(), {each, 0, 0, {}, {}});
        return true;
    });
}

bool PlayerView::IsShowInfo(sim::Frame& frame) {
    return frame.GameStatus() != sim::GameStatus::End && !UIPlayerInfo::IsWaiting(frame);
}

// Whether a hidden character is revealed for a while by its shots, as in tall grass.
static bool IsRevealed(sim::Frame& frame, EntityHandle entity) {
    const auto* hides = frame.TryGet<sim::AvatarInvisible>(entity);
    return hides && frame.Number() < hides->ManifestDuration;
}

// The followed player has the single UIMainPlayerInfo; visible others get a panel from a pool.
void PlayerView::ShowInfo(sim::Frame& frame) {
    const EntityHandle entity = Entity(), followed = CameraFollow::Followed();
    const glm::vec3 at = Owner().WorldPosition();
    const RoomData* data = RoomData::GetData(entity);
    const bool isCovered = data && data->InCamera && BuildingView::IsCovered(at),
               isFound = isCovered && IsRevealed(frame, entity);
    if (auto* effects = Owner().Get<EffectController>()) effects->ShowThroughRoofs(isFound);
    const float height = yOffset + yOffset2;
    EntityViewBase& view = *Owner().Get<EntityViewBase>();
    if (entity == followed) {
        UIOtherPlayerInfo::RecycleInfo(m_playerInfo);
        UIMainPlayerInfo::Init(view);
        if (UIMainPlayerInfo::Instance) UIMainPlayerInfo::Instance->UpdatePos(at, height);
        return;
    }
    if (!frame.Exists(followed) || !data || !data->InCamera || !IsShowInfo(frame) || (isCovered && !isFound))
        return UIOtherPlayerInfo::RecycleInfo(m_playerInfo);
    if (!m_playerInfo) {
        m_playerInfo = UIOtherPlayerInfo::GetInfo();
        if (m_playerInfo) m_playerInfo->Init(view);
    }
    if (!m_playerInfo) return;
    m_playerInfo->UpdatePos(at, height);
    m_playerInfo->UpdateData();
}

// Colours of the ring and the outline, which tell the sides apart even when characters stand close together.
enum class Side { Own, Friend, Foe };
static constexpr Color SideRings[] = {{102, 255, 102}, {77, 184, 255}, {255, 64, 51}};
static constexpr Color SideOutlines[] = {{14, 104, 40}, {16, 72, 190}, {168, 16, 24}};

void PlayerView::ShowSide(sim::Frame& frame) {
    const EntityHandle entity = Entity();
    const auto* squad = frame.TryGet<sim::SquadFlag>(entity);
    const Side side = entity == CameraFollow::Followed()                  ? Side::Own
                      : squad && CameraFollow::IsFlag(squad->Flag, false) ? Side::Friend
                                                                          : Side::Foe;
    const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
    const RoomData* data = RoomData::GetData(entity);
    if (ring) {
        const auto* effects = Owner().Get<EffectController>();
        ring->color = SideRings[int(side)].Faded(effects ? effects->RealAlpha() : 1); // fades with the model
        ring->shown = !(fsm && fsm->State == sim::CombatState::Death) &&
                      !(side == Side::Foe && data && data->IsDisguise); // the ring would reveal a disguised enemy
    }
    if (m_playerModel && m_playerModel->body) m_playerModel->body->outline = SideOutlines[int(side)];
}

void PlayerView::OnFrame() {
    if (m_waitsForRunner && lockstep::SessionRunner::Default() && !lockstep::SessionRunner::Default()->IsStalling()) {
        m_waitsForRunner = false;
        LocalCommand::SendLoadFinishCommand();
    }
    // In the simulation a character faces its direction of movement unless it fires. The player's own character turns
    // to the aim stick immediately, but only in the view.
    if (!m_isLying && Entity() && Entity() == CameraFollow::Self() && UIAttackControl::Instance)
        if (const glm::vec2 direction = UIAttackControl::Instance->IndicatorDirection(); direction != glm::vec2(0))
            Owner().SetForward({direction.x, 0, direction.y});
    if (m_acUpdater) m_acUpdater->UpdateVisibility(m_cameraVisibility && m_cameraVisibility->IsVisible(), false);
    if (m_skeleton) m_skeleton->isArmed = m_weapon && m_weapon->IsArmed();
    if (m_acUpdater && m_acUpdater->HasWon() && modelParent) { // winners turn to the camera
        const glm::quat wanted = glm::inverse(Owner().WorldRotation()) * engine::LookAlong({0, 0, -1});
        modelParent->Rotation = glm::slerp(modelParent->Rotation, wanted, std::min(1.f, Time::Delta() * 7));
    }
}

void PlayerView::OnLateFrame() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const EntityHandle entity = Entity();
    const bool isOver = !frame || !frame->Exists(entity) || frame->GameStatus() == sim::GameStatus::End;
    if (!isOver && m_playerModel) {
        PlayerIndicator::Show(*frame, Owner(), entity);
        UpdateModel(*frame);
    }
    SetShown(m_AimTarget, !isOver && !BattleResultData::IsEnd && IsUndisguised() && IIndicator::IsAimTarget(entity));
}
// Neither disguised nor hidden.
bool PlayerView::IsUndisguised() const {
    const auto* effects = Owner().Get<EffectController>();
    return m_playerModel && m_playerModel->normalNode && m_playerModel->normalNode->IsActiveInScene() &&
           (!effects || effects->RealAlpha() > 0);
}

void PlayerView::UpdateModel(sim::Frame& frame) {
    const EntityHandle entity = Entity();
    const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
    const auto* record = frame.TryGet<sim::KdaRecord>(entity);
    const RoomData* data = RoomData::GetData(entity);
    m_isLying = fsm && (fsm->State == sim::CombatState::Fall || fsm->State == sim::CombatState::Death);

    const int32_t sinceDeath = record && record->DeadTic != 0 ? frame.Number() - record->DeadTic : 0;
    const bool isGone = sinceDeath > deathDelayTime;
    m_playerModel->UpdateDeath(sinceDeath > deathDelayShowTime);
    m_playerModel->UpdateShowInvisible(!isGone);
    const bool isDisguise = !isGone && data && data->IsDisguise;
    if (!isGone && modelParent) {
        modelParent->Scale = glm::vec3(float(sim::ParamUtils::GetShapeState(frame, entity)) / 10 + 1);
        m_playerModel->ShowModel(isDisguise, data ? data->PersonalizeModelName : std::string());
    }
    m_playerModel->UpdateDisguise(isDisguise, sim::ParamUtils::GetIsModelShow(frame, entity));
    if (modelParent) {
        float& height = modelParent->Position.y;
        height = sim::TransferUtils::InTransfer(frame, entity)
                     ? glm::mix(height, TransferHeight(frame), std::min(1.f, Time::Delta() * 30))
                     : 0;
    }
}

// Height in a parabolic arc, with its highest point half-way.
float PlayerView::TransferHeight(sim::Frame& frame) const {
    const auto* transfer = frame.TryGet<sim::Transfer>(Entity());
    if (!transfer || transfer->Type == 0 || transfer->Total <= 0) return 0;
    const float half = float(transfer->Total) * 0.5f, offset = float(transfer->Total - transfer->Tick) - half;
    return maxTransferHeight * (1 - offset * offset / (half * half));
}

} // namespace client
