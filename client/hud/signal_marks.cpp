#include <optional>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/effects/path_arrows.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_data.h"
#include "client/hud/map_picture.h"
#include "client/hud/ui_signal_control.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/poison_circle_config.h"

// What the signal panel finds anew in every frame: players out of sight, the next loot box, the way out of the poison.
namespace client {

using glm::vec2, glm::vec3, lockstep::EntityHandle;

static vec2 GroundOf(const RoomData& data) { return {ToFloat(data.Point.X), ToFloat(data.Point.Z)}; }
static bool CanAct(const RoomData* data) {
    return data && data->State != sim::CombatState::Fall && data->State != sim::CombatState::Death;
}

// --- Players

void UISignalControl::UpdateAvatars(sim::Frame& frame) {
    const EntityHandle followed = CameraFollow::GetEntity(false);
    if (followed == EntityHandle()) return;
    Teams.clear();
    Others.clear();
    const bool followsSelf = CameraFollow::IsFollowSelf();
    if (followsSelf)
        for (auto [entity, avatar] : frame.All<sim::Avatar>())
            if (const auto* flag = frame.TryGet<sim::SquadFlag>(entity))
                (CameraFollow::IsFlag(flag->Flag, false) ? Teams : Others).push_back(entity);

    m_isEnemyInView = false;
    m_enemyCount = m_bountyCount = 0;
    for (const PlayerPointData& player : RoomData::Teams) UpdateFoot(frame, player);
    for (const PlayerPointData& player : RoomData::Enemies) UpdateFoot(frame, player);
    for (size_t i = m_feet.size(); i-- > 0;) {
        const Foot foot = m_feet[i];
        if (followsSelf && frame.TryGet<sim::SquadFlag>(foot.Entity) && frame.TryGet<sim::Avatar>(foot.Entity))
            continue;
        Recycle(foot);
        m_feet.erase(m_feet.begin() + long(i));
    }
}

void UISignalControl::UpdateFoot(sim::Frame& frame, const PlayerPointData& player) {
    const EntityHandle entity = player.Entity;
    if (!frame.Exists(entity)) return;
    const auto* kda = frame.TryGet<sim::KdaRecord>(entity);
    const bool hasBounty =
        sim::BirthConfig::GameModel1 == sim::GameModel::Reward && kda && kda->CurrData.IsBountyTarget;
    const RoomData* data = RoomData::GetData(entity);
    if (!data || data->State == sim::CombatState::Death ||
        (data->InvisibleType == InvisibleType::Absolutely && !hasBounty))
        return RemoveFoot(entity);

    const bool isTeam = CameraFollow::IsFlag(data->Flag, false);
    if (isTeam) {
        if (data->InCamera || CameraFollow::IsSelf(entity)) return RemoveFoot(entity);
    } else {
        if (player.InCamera && (!data->InBlindSpot || data->ViewBlockBeFound)) {
            m_isEnemyInView = true;
            return RemoveFoot(entity);
        }
        const bool isEnough = footMaxNum >= 1 && m_enemyCount > footMaxNum + m_bountyCount - 1;
        if (hasBounty)
            ++m_bountyCount;
        else if (m_isEnemyInView || !data->InSelfScoutRange || isEnough)
            return RemoveFoot(entity);
        ++m_enemyCount;
    }
    Foot* foot = FindFoot(entity);
    if (foot && foot->IsTeam != isTeam) { // he has changed sides
        RemoveFoot(entity);
        foot = nullptr;
    }
    const bool isNew = !foot;
    if (isNew) {
        Object& made = (isTeam ? m_teamFootPool : m_footPool)->Take();
        foot = &m_feet.emplace_back(entity, made.Get<UIFootItem>(), isTeam);
    }
    PlaceFoot(*foot, isNew);
}

void UISignalControl::PlaceFoot(Foot& foot, bool isNew) {
    const vec2 ground = GroundOf(*RoomData::GetData(foot.Entity));
    foot.Item->SetPoint(ground, foot.Entity);
    vec2 at = GetPos(ground), way = at;
    if (!foot.IsTeam && footRadius > 0) {
        const vec2 own = RoomData::MainData ? GetPos(GroundOf(*RoomData::MainData)) : vec2(0);
        way = at - own;
        if (glm::length(at) > footRadius) at = own + Marks::Unit(way) * footRadius;
        at += footOffset;
    }
    foot.Item->Owner().SetActive(true);
    vec2 target = Limit(at, foot.Item->width);
    for (const Foot& other : m_feet) { // beside those before it
        if (&other == &foot) break;
        const vec2 apart = target - other.Item->Target();
        const float room = 0.4f * (foot.Item->width + other.Item->width);
        if (glm::length(apart) < room)
            target = other.Item->Target() + (glm::length(apart) > 1 ? Marks::Unit(apart) : vec2(0, 1)) * room;
    }
    foot.Item->UpdateData(isNew, target, Marks::Angle(way));
}

UISignalControl::Foot* UISignalControl::FindFoot(EntityHandle entity) {
    for (Foot& foot : m_feet)
        if (foot.Entity == entity) return &foot;
    return nullptr;
}
void UISignalControl::RemoveFoot(EntityHandle entity) {
    Foot* foot = FindFoot(entity);
    if (!foot) return;
    Recycle(*foot);
    m_feet.erase(m_feet.begin() + (foot - m_feet.data()));
}
void UISignalControl::Recycle(const Foot& foot) {
    if (!foot.Item) return;
    foot.Item->ResetE();
    (foot.IsTeam ? m_teamFootPool : m_footPool)->Recycle(foot.Item->Owner());
}
void UISignalControl::ClearFeet() {
    while (!m_feet.empty()) {
        Recycle(m_feet.back());
        m_feet.pop_back();
    }
}

// --- Loot boxes

void UISignalControl::UpdateBox(sim::Frame& frame) {
    using sim::GameStatus;
    BoxShowState = 0;
    int32_t found = 0;
    float distance = boxMaxDistance;
    const EntityHandle followed = CameraFollow::GetEntity(false);
    const GameStatus status = frame.GameStatus();
    const RoomData* data = RoomData::GetData(followed);
    if (CameraFollow::OpenNewbieTip() && frame.Exists(followed) && CanAct(data) &&
        frame.Number() - frame.Global()->GameBanInteractTick < maxGameTick &&
        (status == GameStatus::BanInteracting || status == GameStatus::Gaming))
        found = FindBox(frame, GroundOf(*data), distance);

    const bool isPointedAt = found != 0 && distance >= boxMinDistance;
    if (found != 0) BoxShowState = isPointedAt ? 2 : 1;
    SetShown(boxItem, isPointedAt);
    if (isPointedAt) {
        const vec2 box = GetPos(m_boxV3), own = GetPos(GroundOf(*data)), way = box - own;
        const vec2 at = glm::length(way) > boxRadius ? own + Marks::Unit(way) * boxRadius : box;
        boxItem->SetPoint(box);
        boxItem->UpdateData(found != BoxInstId, Limit(at + boxOffset, boxItem->width), Marks::Angle(Marks::Unit(way)));
    }
    BoxInstId = found;
}

// The nearest closed box that is and stays outside the poison; of equally near ones the last.
int32_t UISignalControl::FindBox(sim::Frame& frame, vec2 from, float& distance) {
    const sim::PoisonCircle* circle = MapPicture::CircleOf(frame);
    if (!circle) return 0;
    const sim::PoisonCircleData* stage = sim::PoisonCircleConfig::GetPoisonCircleDataByIndex(circle->CurrIndex);
    const lockstep::FixedVector2 middle(circle->EndPosition.X, circle->EndPosition.Z);
    int32_t found = 0;
    for (auto [id, box] : sim::FrameExtensions::GetAllPropBox(frame)) {
        if (box.CanPick) continue;
        const vec2 at = ToScene(box.Vector2);
        const float away = glm::distance(at, from);
        if (away > distance) continue; // the cheap test first: there may be hundreds
        const lockstep::FixedNum fromMiddle = lockstep::Distance(box.Vector2, middle);
        if (circle->InShrink ? !stage || fromMiddle >= stage->MinRadius : fromMiddle > circle->CurrRadius) continue;
        distance = away;
        found = id;
        m_boxV3 = {at.x, 0, at.y};
    }
    return found;
}

// --- The way out of the poison

void UISignalControl::UpdatePoison(sim::Frame& frame) {
    std::optional<lockstep::FixedVector2> target;
    const EntityHandle followed = CameraFollow::GetEntity(false), entity = frame.Global()->PoisonCircleEntity;
    const bool isWanted =
        CameraFollow::OpenNewbieTip() || (CameraFollow::IsFollowSelf() && GameData::BattleOpenPoisonTip);
    const sim::PoisonCircle* circle = MapPicture::CircleOf(frame);
    const auto* pose = frame.TryGet<lockstep::Pose3D>(entity);
    const RoomData* data = RoomData::GetData(followed);
    if (isWanted && frame.Exists(followed) && circle && pose && CanAct(data)) {
        const lockstep::FixedVector2 at(data->Point.X, data->Point.Z), middle(pose->Position.X, pose->Position.Z);
        if (lockstep::Distance(at, middle) > circle->CurrRadius) {
            target = lockstep::FixedVector2(circle->EndPosition.X, circle->EndPosition.Z);
            const auto* stage = sim::PoisonCircleConfig::GetPoisonCircleDataByIndex(circle->CurrIndex);
            if (!lineCenter && stage) *target = *target + (at - *target).Normalized() * stage->MinRadius;
        }
    }
    constexpr float OverGround = 0.01f;
    PathArrowController::SetTargetPoint(target ? vec3(ToFloat(target->X), OverGround, ToFloat(target->Y)) : vec3(0));
    SetShown(poisonItem, false); // the arrows on the ground do
}

} // namespace client
