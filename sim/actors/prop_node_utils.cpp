#include "sim/actors/prop_node_utils.h"

#include "sim/combat/combat_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/avatar.h"
#include "sim/model/damageable.h"
#include "sim/model/knapsack.h"
#include "sim/model/prop_picker.h"
#include "sim/model/weapon.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/prop_dot_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/quality_config.h"
#include "sim/tables/resource_config.h"
#include "sim/tables/weapon_config.h"

namespace sim::PropNodeUtils {
namespace {

constexpr int32_t MaxResourceProps = 1000; // per item of a resource

bool IsWeapon(int32_t propId) { return PropConfig::GetPropDataById(propId).PropType == PropType::Weapon; }

// Each prop uses up one of the points.
void DisplayResource(Frame& frame, const PropDotData& dot, int32_t quality, int32_t count,
                     std::vector<FixedVector3>& points, std::vector<PropDistributeData>& propDs) {
    PooledList<PropInfo> props;
    QualityConfig::GetTempResourceByQualityId(frame, props, std::min(int32_t(points.size()), count), quality,
                                              MaxResourceProps);
    for (const PropInfo& info : props) {
        auto drawn = points.begin() + frame.RNGNext(0, int32_t(points.size()));
        FixedVector3 place = CombatUtils::TransformPoint(dot.Point, *drawn, dot.Angles);
        points.erase(drawn);
        propDs.push_back(DistributeData(info.Id, info.Val, place.XZ()));
    }
}

} // namespace

bool IsPlacedNow(const Frame& frame, PropDotCreateType type) {
    bool isMatching = frame.Global()->GameBanInteractTick == 0;
    return type == PropDotCreateType::All || (type == PropDotCreateType::OnlyMatching) == isMatching;
}

PropDistributeData DistributeData(int32_t propId, int32_t value, FixedVector2 point) {
    const PropData& data = PropConfig::GetPropDataById(propId);
    if (data.PropType == PropType::Weapon) value = WeaponConfig::GetData(propId).BulletNum;
    return {propId, data.SkinId, value, point};
}

void InitProp(Frame& frame) {
    PooledList<PropDistributeData> propDs;
    for (const PropDotData& dot : PropDotConfig::GetPropDots())
        if (IsPlacedNow(frame, dot.CreateType)) InitResource(frame, dot, propDs, true);
}

void ResetProp(Frame& frame) {
    for (auto& nodes : FrameExtensions::AllPropNode(frame)) {
        for (auto [id, node] : nodes) frame.Free(node.Props);
        nodes.Clear();
    }
}

bool InitResource(Frame& frame, const PropDotData& dot, std::vector<PropDistributeData>& propDs, bool createProp) {
    if (dot.ResourceId == 0) return false;
    const ResourceData& data = ResourceConfig::GetResourceDataById(dot.ResourceId);
    size_t first = propDs.size();
    PooledList<FixedVector3> communal, own;
    communal.assign(data.CommunalPoints.begin(), data.CommunalPoints.end());
    for (const ResItemData& item : data.Items) {
        int32_t quality = QualityConfig::GetQualityId(frame, item._Qualitites);
        int32_t count = PropDotConfig::GetCount(frame, item._Nums);
        own.assign(item.Points.begin(), item.Points.end());
        std::vector<FixedVector3>& points = own.empty() ? communal : own;
        if (count > 0 && !points.empty()) DisplayResource(frame, dot, quality, count, points, propDs);
    }
    if (createProp)
        for (size_t i = first; i < propDs.size(); ++i)
            CreateProp(frame, {0, 0, propDs[i].PropId, propDs[i].SkinId, propDs[i].Value}, propDs[i].V2);
    return true;
}

bool FallingProps(Frame& frame, FixedVector3 position, FixedVector3 eulerAngles, int32_t resourceId,
                  std::vector<PropDistributeData>& propDs, bool createProp) {
    return InitResource(frame, {resourceId, position, eulerAngles, {}}, propDs, createProp);
}

bool CreateProp(Frame& frame, const PropInst& prop, FixedVector2 point) {
    FrameExtensions::AddPropNode(frame, point, prop);
    return true;
}

bool AvatarCreateProp(Frame& frame, EntityHandle entity, const PropInst& prop, FixedVector3 target) {
    const Knapsack* knapsack = frame.TryGet<Knapsack>(entity);
    if (!knapsack || !knapsack->IsCreateSceneProp) return false;
    if (target == FixedVector3()) {
        const AvatarData& data = AvatarConfig::GetAvatarData(frame.Get<Avatar>(entity).AvatarId);
        target = PropConfig::GetPoint(frame, entity, data.PropMinRadius, data.PropMaxRadius);
    }
    PropInst dropped = prop;
    dropped.LastOwner = entity;
    return CreateProp(frame, dropped, target.XZ());
}

void GetDeathDropProps(Frame& frame, EntityHandle entity, std::vector<PropInst>& drops) {
    const std::vector<ArgumentValue>& extra =
        AvatarConfig::GetAvatarData(frame.Get<Avatar>(entity).AvatarId)._ExtraProps;
    for (size_t i = 0; i + 1 < extra.size(); i += 2) {
        int32_t propId = ToInt(extra[i]);
        ChangeDropProps(drops, {0, 0, propId, PropConfig::GetPropDataById(propId).SkinId, ToInt(extra[i + 1])});
    }

    WeaponUtils::OutExtraWeapon(frame, entity); // temporary weapons aren't dropped
    for (int32_t slot : {1, 2}) {
        const WeaponInst& weapon = WeaponUtils::Weapon(frame, entity, slot);
        if (weapon.WeaponId == 0) continue;
        int32_t bullets = std::min(weapon.BulletNum, WeaponConfig::GetData(weapon.WeaponId).ClipSize);
        ChangeDropProps(drops, {0, 0, weapon.BaseWeaponId, weapon.SkinId, bullets});
        WeaponUtils::RemoveWeapon(frame, entity, slot, false);
    }
    if (WeaponContainer* weapons = frame.TryGet<WeaponContainer>(entity)) weapons->CurIndex = 0;

    ReplenishBlood* bottle = frame.TryGet<ReplenishBlood>(entity);
    if (!bottle || bottle->BloodVolume < 1) return;
    const Damageable& health = frame.Get<Damageable>(entity);
    int32_t full = std::max(health.MaxHealth + health.MaxReplyHealth, 1);
    int32_t volume = std::max(int32_t(int64_t(bottle->BloodVolume) * 1000 / full), PropConfig::MinBloodVolumeVal1);
    int32_t propId = PropConfig::GetBloodBottleVolumeId();
    ChangeDropProps(drops, {0, 0, propId, PropConfig::GetPropDataById(propId).SkinId, volume});
    bottle->BloodVolume = 0;
}

void ChangeDropProps(std::vector<PropInst>& list, const PropInst& prop) {
    auto same = IsWeapon(prop.PropId)
                    ? list.end()
                    : std::find_if(list.begin(), list.end(), [&](auto& each) { return each.PropId == prop.PropId; });
    if (same == list.end())
        list.push_back(prop);
    else
        same->Value += prop.Value;
}

void SplitPile(std::span<const PropInst> list, std::vector<PropInst>& back) {
    for (const PropInst& prop : list) {
        const PropData& data = PropConfig::GetPropDataById(prop.PropId);
        // A prop without a pile size (DropVal) isn't split: thousands of single units would fill the map.
        if (data.PropType == PropType::Weapon || (data.DropVal < 1 && prop.Value > 0)) {
            back.push_back({0, 0, prop.PropId, 0, prop.Value});
            continue;
        }
        for (int32_t left = prop.Value; left > 0; left -= data.DropVal)
            back.push_back({0, 0, prop.PropId, 0, std::min(left, data.DropVal)});
    }
}

void MergePile(std::span<const PropInst> list, std::vector<PropInst>& back) {
    PooledList<PropInst> joined;
    for (const PropInst& prop : list) {
        if (PropConfig::GetPropDataById(prop.PropId).DropVal <= 1) {
            back.push_back(prop);
            continue;
        }
        auto same = std::find_if(joined.begin(), joined.end(), [&](auto& each) { return each.PropId == prop.PropId; });
        if (same == joined.end())
            joined.push_back(prop);
        else
            same->Value += prop.Value;
    }
    back.insert(back.end(), joined.begin(), joined.end());
}

FixedNum PickReach(ThreadFrameView frame, EntityHandle entity) {
    const PropNodePicker* picker = frame->TryGet<PropNodePicker>(entity);
    if (!picker) return PropConfig::GetCommonPropDistance();
    return picker->IsOpenSteal ? picker->PickRange + PropConfig::StealPropDistance1 : picker->PickRange;
}

bool CheckPickable(ThreadFrameView frame, EntityHandle entity, FixedVector3 position, const PropNode& node) {
    if (node.PropBoxInstId != 0) {
        const PropBox* box = FrameExtensions::GetPropBox(frame, node.PropBoxInstId);
        if (!box || !box->CanPick || box->Type != 2) return false;
    }
    return Distance(position.XZ(), node.Vector2) <= PickReach(frame, entity);
}

} // namespace sim::PropNodeUtils

namespace sim {

FixedVector3 PropConfig::GetPoint(Frame& f, EntityHandle entity, FixedNum minRadius, FixedNum maxRadius) {
    FixedVector3 point = AvatarEx::GetEntityRandomPos(f, entity, entity, minRadius, maxRadius, false, false);
    const Pose3D* pose = f.TryGet<Pose3D>(entity);
    if (point == FixedVector3() && pose) point = pose->Position;
    point.Y = PrototypeConfig::GetModelLimitY();
    return point;
}

} // namespace sim
