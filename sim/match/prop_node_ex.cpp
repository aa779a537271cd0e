#include "sim/match/prop_node_ex.h"

#include "sim/combat/filter_utils.h"
#include "sim/match/ai_log.h"
#include "sim/match/common_ex_targets.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/knapsack_ex.h"
#include "sim/match/poison_circle_ex.h"
#include "sim/match/weapon_ex.h"
#include "sim/model/ai_agent.h"
#include "sim/model/knapsack.h"
#include "sim/model/qrandom.h"
#include "sim/model/weapon.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/weapon_config.h"

namespace sim::PropNodeEx {
namespace {

bool Matches(ECollectPropType mask, PropType type) {
    return uint32_t(type) < 8 && (uint32_t(mask) >> uint32_t(type) & 1) != 0;
}

int32_t CountOf(ThreadFrameView frame, EntityHandle entity, const PropInst& prop, const PropData& data, bool isEnv) {
    auto held = [&](int32_t propId) { return KnapsackEx::GetPropCount(frame, entity, data.PropType, propId); };
    switch (data.PropType) {
    case PropType::Weapon:
        return isEnv ? 1 : WeaponEx::GetWeaponPickCount(frame, entity, prop);
    case PropType::Tactical: {
        if (held(0) < 1) return 1;
        int32_t count = held(prop.PropId);
        return count > 1 && count < data.TopLimit ? data.TopLimit - count : 0;
    }
    case PropType::BulletBag:
        return data.TopLimit - held(prop.PropId);
    case PropType::BloodBottleVolume:
        return FilterUtils::GetMaxBloodBottleVal(frame, entity) - held(prop.PropId);
    case PropType::TacVolume: {
        const Knapsack* knapsack = frame->TryGet<Knapsack>(entity);
        return knapsack ? knapsack->TacMaxVal - knapsack->TacVal : 0;
    }
    case PropType::Any:
        break;
    }
    return 0;
}

int32_t PickCount(ThreadFrameView frame, EntityHandle entity, const PropNode* node, ECollectPropType mask,
                  bool ignoreCollecting, bool isShowLog, bool isEnv) {
    if (!node || node->NodeId == 0) return 0;
    int32_t sum = 0;
    FrameList<PropInst> props = FrameExtensions::GetAllPropInst(frame, *node);
    for (const PropInst& prop : props) {
        if (prop.PropId <= 10000) LogUtils::Error("获取道具 ：", prop.PropId, props.Count(), node->NodeId);
        if (ignoreCollecting && prop.Picker >= 1) continue;
        const PropData& data = PropConfig::GetPropDataById(prop.PropId);
        if (!Matches(mask, data.PropType)) continue;
        int32_t count = CountOf(frame, entity, prop, data, isEnv);
        LogAI(isShowLog, "[Entity_{0}][{1}]GOAP:Get {2} PickCount Count->{3}", entity.Index, frame->Number(),
              data.PropType, count);
        sum += count;
    }
    LogAI(isShowLog, "[Entity_{0}][{1}]GOAP:Get Prop PickCount Count->{2}", entity.Index, frame->Number(), sum);
    return sum;
}

// Calls f(node, squared distance) for the prop nodes within range that are not in the poison.
template <class Fn>
void ForEachInRange(ThreadFrameView frame, FixedVector3 position, FixedNum range, Fn&& f) {
    FixedNum limit = range * range;
    bool isGaming = FrameExtensions::InGaming(frame);
    for (const auto& nodes : FrameExtensions::AllPropNode(frame)) {
        for (auto [id, node] : nodes) {
            FixedNum distance = (node.Vector2 - position.XZ()).SqrLength();
            if (distance > limit) continue;
            if (isGaming && PoisonCircleEx::GetPoisonCircleDistance(frame, FromXZ(node.Vector2)) <= 0) continue;
            f(node, distance);
        }
    }
}

// Collects candidates and selects the nearest or a random one.
class Choice {
  public:
    explicit Choice(bool isRandom) : m_isRandom(isRandom) {}
    void Offer(const PropNode& node, FixedNum distance) {
        if (m_isRandom) m_all.push_back(node);
        if (distance >= m_distance) return;
        m_distance = distance;
        m_nearest = node;
    }
    PropNode Select(ThreadFrameView frame, EntityHandle entity) const {
        QRandom* random = nullptr;
        if (m_all.empty()) return m_nearest;
        QRandom::Check(frame, entity, random);
        return random ? m_all[size_t(random->Next(0, int32_t(m_all.size())))] : m_nearest;
    }

  private:
    bool m_isRandom;
    FixedNum m_distance = FixedNum::Max();
    PropNode m_nearest;
    PooledList<PropNode> m_all;
};

// Props in a closed box can't be picked yet, but will be available later.
bool IsInClosedBox(ThreadFrameView frame, const PropNode& node) {
    if (node.PropBoxInstId <= 0) return node.PropBoxInstId < 0;
    const PropBox* box = FrameExtensions::GetPropBox(frame, node.PropBoxInstId);
    return box && !box->CanPick;
}

bool InState(const PropBox& box, PropBoxState state) {
    if (state == PropBoxState::Opened) return box.Type >= 2;
    return state != PropBoxState::Unopened || box.Type != 2;
}

} // namespace

PropNode GetNearestProp(ThreadFrameView frame, EntityHandle entity, FixedNum range, ECollectPropType mask,
                        bool randomProp, bool ignoreCollecting, bool isShowLog) {
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    if (!pose) return {};
    Choice choice(randomProp);
    ForEachInRange(frame, pose->Position, range, [&](const PropNode& node, FixedNum distance) {
        if (GetPropPickCount(frame, entity, &node, mask, ignoreCollecting, isShowLog) > 0 || IsInClosedBox(frame, node))
            choice.Offer(node, distance);
    });
    PropNode found = choice.Select(frame, entity);
    LogAI(isShowLog, "[Entity_{0}][{1}]GOAP:Get Nearest Prop type->{2} Position->{3}", entity.Index, frame->Number(),
          mask, found.Vector2);
    return found;
}

PropNode GetNearestPropBox(ThreadFrameView frame, EntityHandle entity, FixedNum range, FixedNum ignore,
                           PropBoxState state, bool randomProp, bool isShowLog) {
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    if (!pose) return {};
    EntityHandle enemy = CommonEx::GetNearestTarget(frame, entity, entity, SearchType::Player, 100,
                                                    StealthType::Default, PeculiarType::Cancel, 0, false);
    const Pose3D* enemyPose = frame->TryGet<Pose3D>(enemy);
    Choice choice(randomProp);
    ForEachInRange(frame, pose->Position, range, [&](const PropNode& node, FixedNum distance) {
        if (node.PropBoxInstId == 0 || FrameExtensions::GetAllPropInst(frame, node).Empty()) return;
        const PropBox* box = FrameExtensions::GetPropBox(frame, node.PropBoxInstId);
        if (!box || !InState(*box, state)) return;
        if (enemyPose && (enemyPose->Position - FromXZ(node.Vector2)).SqrLength() < ignore * ignore) return;
        choice.Offer(node, distance);
    });
    PropNode found = choice.Select(frame, entity);
    const PropBox* box = FrameExtensions::GetPropBox(frame, found.PropBoxInstId);
    LogAI(isShowLog, "[Entity_{0}][{1}]GOAP:Get Nearest PropBox Id->{2} Position->{3}", entity.Index, frame->Number(),
          box ? box->Id : 0, found.Vector2);
    return found;
}

PropNode GetNecessaryProp(ThreadFrameView frame, EntityHandle entity, FixedNum range, bool ignoreCollecting,
                          bool isShowLog) {
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    if (!pose) return {};
    PropNode found;
    ECollectPropType category = ECollectPropType::All;
    FixedNum limit = range * range, best = limit;
    ForEachInRange(frame, pose->Position, range, [&](const PropNode& node, FixedNum distance) {
        auto has = [&](ECollectPropType mask) {
            return GetPropPickCount(frame, entity, &node, mask, ignoreCollecting, false) > 0;
        };
        // Armour and cards would rank between weapons and tactical props, but no prop has these types.
        ECollectPropType better = ECollectPropType::None;
        if (category != ECollectPropType::Weapon && has(ECollectPropType::Weapon))
            better = ECollectPropType::Weapon;
        else if (category == ECollectPropType::All && has(ECollectPropType::TacticalProp))
            better = ECollectPropType::TacticalProp;
        else if (!has(category))
            return;
        if (better != ECollectPropType::None) {
            category = better;
            best = limit; // discards the best node of a lower category
        }
        if (distance >= best) return;
        best = distance;
        found = node;
    });
    LogAI(isShowLog, "[Entity_{0}][{1}]GOAP:Get Necessary Prop type->{2} Position->{3}", entity.Index, frame->Number(),
          category, found.Vector2);
    return found;
}

int32_t GetPropPickCount(ThreadFrameView frame, EntityHandle entity, const PropNode* node, ECollectPropType mask,
                         bool ignoreCollecting, bool isShowLog) {
    return PickCount(frame, entity, node, mask, ignoreCollecting, isShowLog, false);
}
int32_t GetEnvPropPickCount(ThreadFrameView frame, EntityHandle entity, const PropNode* node, ECollectPropType mask,
                            bool ignoreCollecting, bool isShowLog) {
    return PickCount(frame, entity, node, mask, ignoreCollecting, isShowLog, true);
}

FixedVector3 GetPropPosition(ThreadFrameView frame, EntityHandle entity, const PropNode* node, bool isShowLog) {
    FixedVector3 position = node && frame->Has<Pose3D>(entity) ? FromXZ(node->Vector2) : FixedVector3();
    LogAI(isShowLog, "[Entity_{0}][{1}]GOAP:Get Prop Position->{2}, NodePos->{3}", entity.Index, frame->Number(),
          position, position);
    return position;
}

bool PickPropInst(ThreadFrameView frame, EntityHandle entity, const PropNode& node, ECollectPropType mask,
                  PropInst& prop) {
    prop = {};
    for (const PropInst& each : FrameExtensions::GetAllPropInst(frame, node)) {
        const PropData& data = PropConfig::GetPropDataById(each.PropId);
        if (!Matches(mask, data.PropType) || !KnapsackEx::CheckPickProp(frame, entity, each, data)) continue;
        prop = each;
        if (data.PropType == PropType::Weapon) {
            // Picking a weapon replaces the current one. If that one is at least as good, the bot switches weapons
            // first to keep it.
            const AIAgent* agent = frame->TryGet<AIAgent>(entity);
            const WeaponInst& second = WeaponEx::GetWeaponInst(frame, entity, WeaponHoldType::Another);
            const WeaponInst& current = WeaponEx::GetWeaponInst(frame, entity, WeaponHoldType::Current);
            if (agent && agent->AIInfo.CurState != CombatState::Switch && !second.IsNull() &&
                WeaponConfig::GetData(current.WeaponId).KLevel >= WeaponConfig::GetData(each.PropId).KLevel) {
                AIAgent::SendAICommandSwitch(frame, entity, second.Index);
                return false;
            }
        }
        AIAgent::SendAICommandPickProp(frame, entity, node.NodeId, each.InstId);
        return true;
    }
    return false;
}

void GetRangeProps(FixedVector3 point, FixedNum range, const FrameDictionary<int32_t, PropNode>& nodes,
                   std::vector<int32_t>& ids, std::vector<FixedNum>& distances) {
    FixedNum limit = range * range;
    for (auto [id, node] : nodes) {
        FixedNum distance = (node.Vector2 - point.XZ()).SqrLength();
        if (distance > limit) continue;
        int place = FindInsertIndex(distances, distance);
        distances.insert(distances.begin() + place, distance);
        ids.insert(ids.begin() + place, id);
    }
}

} // namespace sim::PropNodeEx
