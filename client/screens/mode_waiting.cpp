#include "client/screens/mode_waiting.h"

#include <algorithm>
#include <cmath>

#include "client/bridge/battle_state.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/bridge/world_camera.h"
#include "client/effects/camera_animation.h"
#include "client/effects/main_camera_control.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/object_tools.h"
#include "client/screens/birth_map.h"
#include "client/tables/avatar_asset_config.h"
#include "client/widgets/duv_node.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/camera.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/versus_system.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/kda.h"
#include "sim/model/squad_flag.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/prototype_config.h"

namespace client {

using engine::Object, engine::Ref, sim::BirthConfig, sim::GameModel;

COMPONENT(UIWaitControl, SimViewCallbacks)
COMPONENT(RewardLoadAvatarItem, engine::Component, avatar, background, name, selfBg, otherBg)
COMPONENT(UIRewardLoadControl, SimViewCallbacks, showAvatarTick, avatarNode, row1, row2, moveNode, startNode,
          avatarItems, moveTime, leftPoint, rightPoint, curveXIndex, curveYIndex, curveZIndex)
COMPONENT(VersusLoadItem, engine::Component, img, name)
COMPONENT(UIVersusLoad, SimViewCallbacks, blueTeam, redTeam, node, startNode, blueTeamPos, redTeamPos, nodeShowTime,
          time, curveXIndex, curveYIndex, curveZIndex)
COMPONENT(RewardRebirthInfo, SimViewCallbacks, text)

static constexpr engine::Color OwnColor{0, 255, 79, 255};

void UIWaitControl::OnUpdateView(sim::Frame& frame) {
    const bool isEarly = sim::FrameExtensions::InBanInteracting(frame) &&
                         sim::FrameExtensions::BanTicks(frame) < BirthConfig::BanWaitTime1;
    const sim::GameStatus status = frame.GameStatus();
    switch (BirthConfig::GameModel1) {
    case GameModel::Battle:
        if (isEarly || status == sim::GameStatus::Matching || status == sim::GameStatus::Waiting)
            return UIBirthInfoControl::Show();
        return UIBirthInfoControl::Hide();
    case GameModel::Reward:
        return isEarly ? UIRewardLoadControl::Show() : UIRewardLoadControl::Hide();
    case GameModel::Versus:
        return isEarly ? UIVersusLoad::Show() : UIVersusLoad::Hide();
    default:
        return;
    }
}

// --- The camera, while it is far from the hero

static void ExtendFarClip() {
    constexpr float Far = 1000;
    if (engine::Camera* camera = WorldCamera.Get()) camera->farClip = Far;
}
static void HoldCamera(glm::vec3 at) {
    BattleState::IsCovered = true;
    if (!CameraFollow::Instance) return;
    CameraFollow::Instance->SetCameraPosition(at);
    CameraFollow::NeedUpdate = false;
    ExtendFarClip();
}
// Moves the camera down to the player's hero, then restores the far clip plane and the health bars. RestoreCamera
// restores them if the flight is stopped.
static void Fly(glm::vec3 start, float seconds, int x, int y, int z, std::function<void()> done) {
    CameraFollow::NeedUpdate = true;
    if (!CameraFollow::Instance || !CameraAnimation::Instance) return;
    auto end = [follow = CameraFollow::Instance] { return follow ? follow->PlaceOverSelf() : glm::vec3(0); };
    ExtendFarClip();
    BattleState::BarsShow = false;
    CameraAnimation::Instance->DoMove(start, end, seconds, x, y, z, [done = std::move(done)] {
        if (engine::Camera* camera = WorldCamera.Get()) camera->farClip = MainCameraControl::FarClipPlane;
        BattleState::BarsShow = true;
        BattleState::IsCovered = false;
        if (done) done();
    });
}
static void RestoreCamera() {
    if (CameraAnimation::Instance) CameraAnimation::Instance->Stop(); // it may still run for a player who joined late
    BattleState::IsCovered = false;
    CameraFollow::NeedUpdate = true;
    if (engine::Camera* camera = WorldCamera.Get()) camera->farClip = MainCameraControl::FarClipPlane;
    BattleState::BarsShow = true;
}

// --- Bounty battles

void UIRewardLoadControl::Show() {
    if (BirthConfig::GameModel1 == GameModel::Reward) BattlePanel::Show();
}
void UIRewardLoadControl::Hide() {
    if (!Find() || !Find()->Owner().IsActive()) return;
    BattlePanel::Hide();
    RestoreCamera(); // also when the wait has ended early
}

void RewardLoadAvatarItem::setInfo(int32_t avatarId, const std::string& playerName, bool isSelf) {
    name->text = playerName;
    name->color = isSelf ? OwnColor : engine::Color();
    SetSprite(*avatar, AvatarAssetConfig::Instance().GetAvatarSprite(avatarId, 0));
    background->sprite = isSelf ? selfBg : otherBg;
}

void UIRewardLoadControl::OnEnable() {
    SimViewCallbacks::OnEnable();
    for (const auto& card : avatarItems) card->Owner().SetActive(false);
    m_needUpdateAvatar = true;
    SetShown(avatarNode, true);
    SetShown(moveNode, false);
    SetShown(startNode, false);
}

void UIRewardLoadControl::FillCards(sim::Frame& frame) {
    constexpr size_t RowLength = 4;
    size_t count = 0;
    for (auto [entity, player] : frame.All<sim::Avatar>()) {
        if (count == avatarItems.size()) break; // there are no more cards
        RewardLoadAvatarItem& card = *avatarItems[count++];
        const RoomData* data = RoomData::GetData(entity);
        card.setInfo(player->AvatarId, data ? data->Name : "", CameraFollow::IsSelf(entity));
        card.Owner().SetActive(true);
    }
    SetShown(row1, true);
    SetShown(row2, count > RowLength);
    m_needUpdateAvatar = count == 0;
}

glm::vec3 UIRewardLoadControl::Side() const {
    const RoomData* data = RoomData::GetData(CameraFollow::Self());
    return data && data->Point.X > lockstep::FixedNum(0) ? leftPoint : rightPoint;
}
void UIRewardLoadControl::PinCamera() {
    BattleState::BarsShow = false;
    HoldCamera(Side());
}
void UIRewardLoadControl::FlyIn() {
    SetShown(moveNode, true);
    Fly(Side(), moveTime, curveXIndex, curveYIndex, curveZIndex, [self = Ref<UIRewardLoadControl>(this)] {
        if (!self) return;
        SetShown(self->moveNode, false);
        SetShown(self->startNode, true);
    });
}

void UIRewardLoadControl::OnUpdateView(sim::Frame& frame) {
    if (!Owner().IsActive()) return;
    if (frame.GameStatus() == sim::GameStatus::Gaming) return Hide();
    if (m_needUpdateAvatar) FillCards(frame);
    if (sim::FrameExtensions::InBanInteracting(frame) && sim::FrameExtensions::BanTicks(frame) < showAvatarTick) {
        SetShown(avatarNode, true);
        return PinCamera();
    }
    if (avatarNode->IsActive() && !DuvNode::InDisabling(avatarNode.Get())) {
        DuvNode::Disable(avatarNode.Get(), [node = avatarNode] { SetShown(node, false); });
        FlyIn();
    }
    if (!moveNode->IsActive() && !startNode->IsActive()) startNode->SetActive(true);
}

// --- Fruit fights

void UIVersusLoad::Hide() {
    if (!Find() || !Find()->Owner().IsActive()) return;
    BattlePanel::Hide();
    RestoreCamera();
}
void VersusLoadItem::UpdateInfo(int32_t heroId, const std::string& playerName) {
    SetSprite(*img, AvatarAssetConfig::Instance().GetAvatarSprite(heroId, 0));
    name->text = playerName;
}

void UIVersusLoad::OnEnable() {
    SimViewCallbacks::OnEnable();
    for (const auto& team : {blueTeam, redTeam})
        for (Object* card : team->Children()) card->SetActive(false);
    SetShown(node, true);
    SetShown(startNode, false);
    if (sim::Frame* frame = VorlanTools::GetFrameVerified(); frame && sim::FrameExtensions::InBanInteracting(*frame))
        FillTeams(*frame);
}

std::vector<lockstep::EntityHandle> PlayersOfSide(sim::Frame& frame, bool isRed) {
    struct Person {
        std::pair<int32_t, int32_t> Place; // number of the team, index in the team
        lockstep::EntityHandle Entity;
    };
    std::vector<Person> people;
    for (auto [entity, squad] : frame.All<sim::SquadFlag>())
        if (sim::VersusSystem::IsRed(squad->Flag) == isRed && frame.Has<sim::Avatar>(entity))
            people.push_back({{squad->Flag, squad->Index}, entity});
    std::ranges::stable_sort(people, {}, &Person::Place);
    std::vector<lockstep::EntityHandle> entities;
    for (const Person& person : people) entities.push_back(person.Entity);
    return entities;
}

void UIVersusLoad::FillTeams(sim::Frame& frame) {
    for (const bool isRed : {false, true}) {
        const auto cards = (isRed ? redTeam : blueTeam)->Children();
        const auto people = PlayersOfSide(frame, isRed);
        for (size_t i = 0; i < std::min(cards.size(), people.size()); ++i) {
            const RoomData* data = RoomData::GetData(people[i]);
            const int32_t hero = frame.Get<sim::Avatar>(people[i]).AvatarId;
            cards[i]->Get<VersusLoadItem>()->UpdateInfo(hero, data ? data->Name : "");
            cards[i]->SetActive(true);
        }
    }
}

glm::vec3 UIVersusLoad::Side(sim::Frame& frame) const {
    const auto* squad = frame.TryGet<sim::SquadFlag>(CameraFollow::Self());
    return squad && sim::VersusSystem::IsRed(squad->Flag) ? redTeamPos : blueTeamPos;
}

void UIVersusLoad::OnUpdateView(sim::Frame& frame) {
    if (frame.GameStatus() == sim::GameStatus::Gaming) return Hide();
    if (float(sim::FrameExtensions::BanTicks(frame)) / float(std::max(sim::PrototypeConfig::UpdateFPS(), 1)) <
        nodeShowTime)
        return HoldCamera(Side(frame));
    if (!node->IsActive()) return;
    node->SetActive(false);
    SetShown(startNode, true);
    Fly(Side(frame), time, curveXIndex, curveYIndex, curveZIndex, {});
}

// --- Respawn

void RewardRebirthInfo::Show() {
    if (BirthConfig::GameModel1 == GameModel::Reward) BattlePanel::Show();
}
void RewardRebirthInfo::OnUpdateView(sim::Frame& frame) {
    if (BirthConfig::GameModel1 == GameModel::Reward && frame.Global()->GameEndTick == 0) {
        const lockstep::EntityHandle self = CameraFollow::Self();
        if (!frame.Exists(self)) return;
        const auto* link = frame.TryGet<sim::InputLink>(self);
        const auto* kda = frame.TryGet<sim::KdaRecord>(self);
        if (link && !link->IsLeave && kda && kda->DeadTic != 0) {
            const float left = float(kda->DeadTic + BirthConfig::RebirthInterval1 - frame.Number());
            const auto seconds = int32_t(std::ceil(left / float(std::max(sim::PrototypeConfig::UpdateFPS(), 1))));
            if (seconds != m_seconds) text->text = GetNumStr(std::max(seconds, 0));
            m_seconds = seconds;
            return;
        }
    }
    Owner().SetActive(false);
}

} // namespace client
