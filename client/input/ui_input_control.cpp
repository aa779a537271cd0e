#include "client/input/ui_input_control.h"

#include <optional>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/local_input.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/object_tools.h"
#include "client/input/stick_control.h"
#include "client/input/ui_ability_control.h"
#include "client/input/ui_attack_control.h"
#include "client/input/ui_prop_control.h"
#include "client/net/battle_newbie_data.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "sim/commands/attack.h"
#include "sim/commands/switch.h"
#include "sim/commands/tac.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"

namespace client {
using lockstep::EntityHandle;
namespace SimEventDispatcher = lockstep::SimEventDispatcher;
using sim::CombatState, sim::GameStatus;

COMPONENT(UIInputControl, SimViewCallbacks, moveShowNode, showNode, moveNode, attackNode, abilityNode, propNode,
          emoteNode, bloodBottleNode, buffNode, equipmentNode, hitNode, hitText, hitShowTime)

void UIInputControl::SetIndicatorData(lockstep::FixedVector3 forward, bool canUse, bool isCancel) {
    IndicatorData = {isCancel, canUse, forward};
}

UIInputJoystickData UIInputControl::TempJoystickData() {
    UIInputJoystickData data;
    const int slot =
        VorlanTools::GetFrameVerified() && CameraFollow::IsFollowSelf() ? CameraFollow::GetEntityInput(false) : -1;
    if (slot < 0) return data;
    data.Type = LocalInput::GetCurInputType(slot);
    data.Vector2 = data.Type == sim::InputType::Prop      ? UIPropControl::JoystickAxis
                   : data.Type == sim::InputType::Ability ? UIAbilityControl::JoystickAxis
                                                          : LocalInput::GetAttackAxis(slot);
    data.ExtraData = IndicatorData;
    return data;
}

glm::vec2 UIInputControl::GetMainAttackAxis() {
    return UIAttackControl::Instance ? ToScene(UIAttackControl::Instance->GetAxis()) : glm::vec2(0);
}
glm::vec2 UIInputControl::GetMainThrowAxis() {
    return UIPropControl::Instance ? UIPropControl::Instance->Axis() : glm::vec2(0);
}
glm::vec2 UIInputControl::GetMainSpellAxis() {
    return UIAbilityControl::Instance ? UIAbilityControl::Instance->Axis() : glm::vec2(0);
}

void UIInputControl::OnAwake() { Instance = this; }
void UIInputControl::OnDestroy() {
    if (Instance == this) Instance = nullptr;
}
void UIInputControl::OnEnable() {
    SimViewCallbacks::OnEnable();
    SimEventDispatcher::Subscribe<sim::EventBulletEvent>(&m_hitShowNum, [this](sim::EventBulletEvent& e) {
        constexpr int Uncounted = 21701; // weapon id without its last digit
        if (!e.IsAdd && e.Other && CameraFollow::IsSelf(e.Initiator) && CameraFollow::IsFollow(e.Initiator) &&
            e.Bullet.WeaponId / 10 != Uncounted)
            CountHit();
    });
    SimEventDispatcher::Subscribe<sim::EventOnHitTarget>(&m_hitShowNum, [this](sim::EventOnHitTarget& e) {
        if (CameraFollow::IsSelf(e.Entity) && CameraFollow::IsFollow(e.Entity) && !CameraFollow::IsSelf(e.Target) &&
            !CameraFollow::IsFollow(e.Target))
            CountHit();
    });
    SimEventDispatcher::Subscribe<sim::EventOnUseCacheCommand>(
        &m_hitShowNum, [](sim::EventOnUseCacheCommand& e) { UseCacheCommand(e.Entity, e.Number); });
}
void UIInputControl::OnDisable() {
    SimViewCallbacks::OnDisable();
    SimEventDispatcher::UnsubscribeAll(&m_hitShowNum);
}

// --- Hits

void UIInputControl::CountHit() {
    ++m_hitShowNum;
    m_hitShowTime = hitShowTime;
    if (hitText) hitText->text = std::to_string(m_hitShowNum);
    SetShown(hitNode, true);
}
void UIInputControl::OnFrame() {
    if (m_hitShowTime > 0) m_hitShowTime -= engine::Time::Delta();
    if (m_hitShowTime > 0 || !hitNode || !hitNode->IsActive()) return;
    hitNode->SetActive(false);
    m_hitShowNum = 0;
    if (hitText) hitText->text = "0";
}

// --- Cached commands, which came too early

// Removes the command from the cache, as a corrected prediction may request it again.
template <class Command>
static std::optional<Command> TakeCache(sim::Frame& frame, int number) {
    const Command* kept = Command::HasCache(frame, number);
    if (!kept) return {};
    Command taken = *kept;
    Command::InitCache(CameraFollow::Self());
    return taken;
}

void UIInputControl::UseCacheCommand(EntityHandle entity, int number) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || !frame->Exists(entity) || !CameraFollow::IsSelf(entity)) return;
    const GameStatus status = frame->GameStatus();
    if (status != GameStatus::Matching && status != GameStatus::Waiting && status != GameStatus::Gaming) return;
    if (const auto attack = TakeCache<sim::CommandAttack>(*frame, number))
        return LocalCommand::SendAttackCommand(attack->Direction);
    const auto* fsm = frame->TryGet<sim::CombatFsm>(entity);
    if (const auto gun = TakeCache<sim::CommandSwitch>(*frame, number);
        gun && fsm && fsm->LastState != CombatState::Switch)
        return LocalCommand::SendSwitchCommand(gun->Index);
    const auto* bag = frame->TryGet<sim::Knapsack>(entity);
    if (const auto use = TakeCache<sim::CommandTac>(*frame, number); use && bag && bag->TacId != 0 && bag->TacVal != 0)
        LocalCommand::SendTacCommand(use->Direction);
}

// --- Visibility of the controls

void UIInputControl::OnUpdateView(sim::Frame& frame) {
    using namespace BattleNewbieData;
    const GameStatus status = frame.GameStatus();
    const sim::GameModel mode = sim::BirthConfig::GameModel1;
    const bool isSelf = CameraFollow::IsFollowSelf();
    SetShown(emoteNode, mode != sim::GameModel::Challenge && status == GameStatus::Gaming && isSelf);

    const EntityHandle viewed = CameraFollow::Followed();
    const auto* fsm = frame.TryGet<sim::CombatFsm>(viewed);
    const bool lives = fsm && fsm->State != CombatState::Death;
    if (!isSelf || !lives) m_hitShowTime = 0;
    const bool isFree = lives && status != GameStatus::BanInteracting;
    SetShown(moveNode, isSelf && lives && IsShowMove());
    SetShown(attackNode, isSelf && isFree);
    SetShown(propNode, isSelf && isFree && IsShowTac());
    SetShown(abilityNode, isSelf && isFree && IsShowAbility());
    SetShown(bloodBottleNode, isFree && mode != sim::GameModel::Reward && IsShowBloodBottle());
    SetShown(buffNode, isFree);
    if (isFree || mode != sim::GameModel::Reward || status != GameStatus::Gaming) SetShown(equipmentNode, isFree);

    const bool isBan = status == GameStatus::BanInteracting;
    const bool isOver = frame.Number() - frame.Global()->GameBanInteractTick >= sim::BirthConfig::BanWaitTime1;
    SetShown(moveShowNode, isBan || status != GameStatus::Waiting);
    SetShown(showNode, isBan ? isOver : status != GameStatus::Waiting);
}

} // namespace client
