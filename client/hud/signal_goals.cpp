#include <cmath>
#include <optional>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/view_tools.h"
#include "client/effects/path_arrows.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_data.h"
#include "client/framework/res_manager.h"
#include "client/hud/map_picture.h"
#include "client/hud/ui_signal_control.h"
#include "client/tables/fruit_asset_config.h"
#include "client/widgets/duv_text.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "sim/match/common_ex_fruit.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/versus.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/poison_circle_config.h"

// Where the signal panel leads the player: to the next loot box, to fruit and the basket for it, out of the poison.
namespace client {

using glm::vec2, glm::vec3, lockstep::EntityHandle;

vec2 UISignalControl::GroundOf(const RoomData& data) { return {ToFloat(data.Point.X), ToFloat(data.Point.Z)}; }
static bool CanAct(const RoomData* data) {
    return data && data->State != sim::CombatState::Fall && data->State != sim::CombatState::Death;
}

// While it is out of sight, its sign stands at the screen's edge and tells how far it is; else over it.
void UISignalControl::PointAt(UIBoxItem& sign, bool isNew, vec2 ground, float distance) {
    constexpr vec2 Over(0, 62);
    constexpr float Down = -90;
    const vec2 place = GetPos(ground);
    auto [edge, isOutside] = UIViewTools::LimitV2(engine::SizeOf(Owner()), place, sign.width);
    if (isOutside)
        edge = TakeEdge(place, sign.width, isNew ? edge : sign.Target());
    else
        m_taken.push_back(place + Over);
    sign.SetPoint(ground);
    sign.UpdateData(isNew, isOutside ? edge : place + Over, isOutside ? Marks::Angle(place - edge) : Down);
    sign.ShowDistance(isOutside ? distance : 0);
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
    if (isPointedAt) PointAt(*boxItem, found != BoxInstId, {m_boxV3.x, m_boxV3.z}, distance);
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
    SetShown(poisonItem, false); // the arrows on the ground do
}

// --- The fruit fight

// Of the components of one kind the nearest that fits.
template <class Component, class Fits>
static EntityHandle Nearest(sim::Frame& frame, vec2 from, float& distance, Fits fits) {
    EntityHandle found;
    for (auto [entity, component] : frame.All<Component>()) {
        const auto* pose = frame.TryGet<lockstep::Pose3D>(entity);
        if (!pose || !fits(*component)) continue;
        const float away = glm::distance(ToScene(pose->Position.XZ()), from);
        if (away < distance) distance = away, found = entity;
    }
    return found;
}

void UISignalControl::UpdateFruit(sim::Frame& frame) {
    const EntityHandle followed = CameraFollow::Followed();
    const RoomData* data = RoomData::GetData(followed);
    const bool isWanted = sim::BirthConfig::GameModel1 == sim::GameModel::Versus &&
                          frame.GameStatus() == sim::GameStatus::Gaming && frame.Exists(followed) && CanAct(data);
    EntityHandle fruit, basket;
    float toFruit = 1000, toBasket = 1000;
    if (isWanted) {
        const vec2 own = GroundOf(*data);
        const auto any = [](const auto&) { return true; };
        fruit = Nearest<sim::FruitGenerator>(frame, own, toFruit, any);
        if (const EntityHandle lying = Nearest<sim::Fruit>(frame, own, toFruit, any); lying != EntityHandle())
            fruit = lying;
        if (sim::CommonEx::GetFruitCount(frame, followed, 0) > 0)
            basket = Nearest<sim::VersusSettle>(frame, own, toBasket, [&](const sim::VersusSettle& each) {
                return each.AreaId == data->Flag % 2; // that of the own side
            });
    }
    const auto point = [&](UIBoxItem* sign, EntityHandle at, float distance) {
        const bool isShown = at != EntityHandle() && distance >= boxMinDistance;
        const bool isNew = sign && isShown && !sign->Owner().IsActive();
        SetShown(sign ? &sign->Owner() : nullptr, isShown);
        if (sign && isShown) PointAt(*sign, isNew, ToScene(frame.Get<lockstep::Pose3D>(at).Position.XZ()), distance);
        return sign && isShown;
    };
    point(basketItem.Get(), basket, toBasket);
    if (point(fruitItem.Get(), fruit, toFruit)) {
        const int32_t kind = sim::CommonEx::GetFruitId(frame, fruit, fruit);
        SetSprite(*fruitItem->icon, ResManager::Instance().LoadAssetSync(FruitAssetConfig::GetAssetByID(kind)));
    }
}

} // namespace client
