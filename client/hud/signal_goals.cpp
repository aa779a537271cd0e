#include <algorithm>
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
#include "sim/tables/poison_circle_config.h"

// The off-screen indicator of the nearest loot box, and the arrows that lead out of the poison.
namespace client {

using glm::vec2, glm::vec3, lockstep::EntityHandle;

vec2 UISignalControl::GroundOf(const RoomData& data) { return {ToFloat(data.Point.X), ToFloat(data.Point.Z)}; }
static bool CanAct(const RoomData* data) {
    return data && data->State != sim::CombatState::Fall && data->State != sim::CombatState::Death;
}

// --- Loot boxes

void UISignalControl::UpdateBox(sim::Frame& frame) {
    using sim::GameStatus;
    BoxShowState = 0;
    int32_t found = 0;
    float distance = boxMaxDistance;
    const EntityHandle followed = CameraFollow::Followed();
    const GameStatus status = frame.GameStatus();
    const RoomData* data = RoomData::GetData(followed);
    if (CameraFollow::OpenNewbieTip() && frame.Exists(followed) && CanAct(data) &&
        frame.Number() - frame.Global()->GameBanInteractTick < maxGameTick &&
        (status == GameStatus::BanInteracting || status == GameStatus::Gaming))
        found = FindBox(frame, GroundOf(*data), distance);

    const bool isPointedAt = found != 0 && distance >= boxMinDistance;
    if (found != 0) BoxShowState = isPointedAt ? 2 : 1;
    SetShown(boxItem, isPointedAt);
    if (isPointedAt) PlaceBox(GetPos(GroundOf(*data)), found != BoxInstId);
    BoxInstId = found;
}

// Places the indicator on a circle around the player's hero, or over the box if that is closer.
void UISignalControl::PlaceBox(vec2 own, bool isNew) {
    const vec2 box = GetPos(m_boxV3), offset = box - own;
    const vec2 place = own + Marks::Unit(offset) * std::min(glm::length(offset), boxRadius);
    boxItem->SetPoint(box);
    boxItem->UpdateData(isNew, Limit(place + boxOffset, boxItem->width), Marks::Angle(offset));
}

// Finds the nearest closed box in the current safe zone, or in the next one while the circle shrinks. Takes the maximum
// distance and replaces it with the distance of the box.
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
        if (away > distance) continue; // cheap test first: there may be hundreds of boxes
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
    const EntityHandle followed = CameraFollow::Followed(), entity = frame.Global()->PoisonCircleEntity;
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
    SetShown(poisonItem, false); // replaced by the arrows on the ground
}

} // namespace client
