#include "sim/actors/prop_node_utils.h"
#include "sim/actors/prop_utils.h"
#include "sim/combat/combat_fsm_pick.h"
#include "sim/combat/filter_utils.h"
#include "sim/commands/pick_prop.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/common_ex_props.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/movable.h"
#include "sim/model/prop_picker.h"
#include "sim/model/systems.h"
#include "sim/tables/prop_config.h"

// Picking up props takes time. PickSystemMutiThread finds what a character can take, and starts, advances and cancels
// its picks; PickSystemMainThread completes them. Several characters may pick the same prop: the first to complete gets
// it.
namespace sim {
namespace {

bool CanPickIn(CombatState state) {
    static constexpr bool PickableState::* Flags[] = {
        &PickableState::Idle,     &PickableState::Aim,    &PickableState::Attack,         &PickableState::Reload,
        &PickableState::Throwing, &PickableState::Switch, &PickableState::ReplenishBlood, &PickableState::Pick,
        &PickableState::Spell,    &PickableState::Fall,   &PickableState::Death,          &PickableState::PreSpell,
        &PickableState::Ghost};
    static_assert(int(CombatState::Ghost) + 1 == std::size(Flags));
    return uint32_t(state) < std::size(Flags) && PropConfig::CanPickState1.*Flags[uint32_t(state)];
}

// Atomic, since worker slices change the counter concurrently. The phones' standard libraries lack std::atomic_ref.
void ChangePicker(ThreadFrameView frame, int32_t nodeId, int32_t instId, int32_t change) {
    if (PropInst* prop = FrameExtensions::GetPropInst(frame, nodeId, instId))
        __atomic_fetch_add(&prop->Picker, change, __ATOMIC_RELAXED);
}

void EndPick(ThreadFrameView frame, PropNodePicker& picker, const PickInfo& pick) {
    int32_t instId = pick.InstId; // copied: pick refers to an entry that is removed below
    frame->Resolve(picker.NodeIdDict).Set(pick.NodeId, false);
    ChangePicker(frame, pick.NodeId, instId, -1);
    frame->Resolve(picker.PickInfos).Remove(instId);
}

// Whether a character may pick up props now. Its death cancels all its picks, or their props would still count as being
// collected, and bots would leave them.
bool MayPick(ThreadFrameView frame, PropNodePicker& picker, const CombatFsm& fsm) {
    GameStatus status = frame->GameStatus();
    if (status == GameStatus::UnInit || status == GameStatus::BanInteracting || status == GameStatus::End) return false;
    if (CanPickIn(fsm.State)) return true;
    picker.ResetManualTarget();
    if (fsm.State == CombatState::Death)
        for (auto [id, pick] : frame->Resolve(picker.PickInfos)) EndPick(frame, picker, pick);
    return false;
}

struct ThreadFilter {
    EntityHandle Entity;
    PropNodePicker* Picker;
    CombatFsm* Fsm;
    sim::Movable* Movable;
};

class ThreadSystem : public SlicedFilterSystem<ThreadFilter> {
  public:
    ThreadSystem() : SlicedFilterSystem<ThreadFilter>("PickSystemMutiThread") {}
    int SlicesCount() const override { return 4; }

    void Update(ThreadFrameView frame, ThreadFilter& filter) override {
        if (!MayPick(frame, *filter.Picker, *filter.Fsm)) return;
        PooledList<AutoPickPropData> candidates;
        GeneratePickList(frame, filter.Entity, candidates);
        CheckRemovePickInfo(frame, *filter.Picker, candidates);
        if (candidates.empty()) return;
        for (auto [id, pick] : frame->Resolve(filter.Picker->PickInfos)) ++pick.CurProgress;
        CheckAndSelectPick(frame, filter.Entity, *filter.Picker);
        if (filter.Picker->IsAutoPickUp && filter.Movable->MoveSpeed == 0)
            CheckAutoPick(frame, filter.Entity, *filter.Picker, candidates);
    }

  private:
    static void GeneratePickList(ThreadFrameView frame, EntityHandle entity, std::vector<AutoPickPropData>& list) {
        ProfilerScope scope("PickSystemMutiThread.GeneratePickList");
        const Pose3D* pose = frame->TryGet<Pose3D>(entity);
        PooledList<int32_t> nodes;
        if (!pose || !CommonEx::GetRangeProps(frame, entity, entity, 10, nodes, nullptr, nullptr, PropBoxState::All,
                                              ECollectPropType::All, false, true))
            return;
        FixedNum reach = PropNodeUtils::PickReach(frame, entity);
        for (int32_t nodeId : nodes) {
            const PropNode* node = FrameExtensions::GetPropNode(frame, nodeId);
            if (!node || Distance(pose->Position.XZ(), node->Vector2) > reach) continue;
            for (const PropInst& prop : FrameExtensions::GetAllPropInst(frame, *node)) {
                if (prop.Value < 0) continue;
                const PropData& data = PropConfig::GetPropDataById(prop.PropId);
                // A copy without Picker, which other slices write concurrently.
                const PropInst still{prop.InstId, 0, prop.PropId, prop.SkinId, prop.Value, prop.LastOwner};
                if (PropUtils::CheckPropCanPick(frame, entity, data).CanPick)
                    PropUtils::PushToList(list, {nodeId, prop.InstId, still, &data});
            }
        }
    }

    static void CheckRemovePickInfo(ThreadFrameView frame, PropNodePicker& picker,
                                    const std::vector<AutoPickPropData>& candidates) {
        for (auto [id, pick] : frame->Resolve(picker.PickInfos)) {
            int32_t instId = id;
            if (std::none_of(candidates.begin(), candidates.end(), [&](auto& each) { return each.InstId == instId; }))
                EndPick(frame, picker, pick);
        }
    }

    static void CheckAndSelectPick(ThreadFrameView frame, EntityHandle entity, PropNodePicker& picker) {
        const CommandPickProp* command = CommandPickProp::Check(frame, entity);
        if (!command || command->NodeId == 0 || command->InstId == 0) return;
        int32_t propId = 0;
        if (!CombatFsmPick::CheckCanPickThisProp(frame, entity, command->NodeId, command->InstId, propId)) return;
        if (!StartPick(frame, entity, picker, command->NodeId, command->InstId, propId)) return;
        picker.NodeId = command->NodeId;
        picker.InstId = command->InstId;
    }

    static void CheckAutoPick(ThreadFrameView frame, EntityHandle entity, PropNodePicker& picker,
                              const std::vector<AutoPickPropData>& candidates) {
        PooledList<AutoPickPropData> chosen;
        PropUtils::CheckAutoPick(frame, entity, chosen, candidates);
        for (const AutoPickPropData& each : chosen)
            StartPick(frame, entity, picker, each.NodeId, each.InstId, each.Prop.PropId);
    }

    static bool StartPick(ThreadFrameView frame, EntityHandle entity, PropNodePicker& picker, int32_t nodeId,
                          int32_t instId, int32_t propId) {
        auto picks = frame->Resolve(picker.PickInfos);
        if (picks.Contains(instId)) return false;
        int32_t cost = FilterUtils::ExecutePickCostFilter(frame, entity, PropConfig::GetPropDataById(propId).PickCost);
        frame->Resolve(picker.NodeIdDict).Set(nodeId, true);
        picks.Add(instId, {0, instId, std::max(cost, PropConfig::PickMinCost1), nodeId, propId});
        ChangePicker(frame, nodeId, instId, 1);
        return true;
    }
};

struct MainFilter {
    EntityHandle Entity;
    PropNodePicker* Picker;
    CombatFsm* Fsm;
};

class MainSystem : public MainThreadFilterSystem<MainFilter> {
  public:
    MainSystem() : MainThreadFilterSystem<MainFilter>("PickSystemMainThread") {
        HandleAdded<PropNodePicker>([](Frame& frame, EntityHandle, PropNodePicker& picker) {
            frame.Allocate(picker.PickInfos, 8);
            frame.Allocate(picker.NodeIdDict, 8);
        });
        HandleRemoved<PropNodePicker>([](Frame& frame, EntityHandle, PropNodePicker& picker) {
            for (auto [id, pick] : frame.Resolve(picker.PickInfos)) EndPick(frame, picker, pick);
            frame.Free(picker.PickInfos);
            frame.Free(picker.NodeIdDict);
        });
    }

    void Update(Frame& frame, MainFilter& filter) override {
        if (!MayPick(frame, *filter.Picker, *filter.Fsm)) return;
        for (auto [id, pick] : frame.Resolve(filter.Picker->PickInfos))
            if (pick.CurProgress >= pick.MaxProgress && !Complete(frame, filter, PickInfo(pick))) return;
    }

  private:
    // Returns false if the character is gone: state graphs that react to the prop may destroy it.
    static bool Complete(Frame& frame, MainFilter& filter, const PickInfo& pick) {
        const PropInst* prop = FrameExtensions::GetPropInst(frame, pick.NodeId, pick.InstId);
        const bool isFind = prop && prop->IsFind();
        int32_t propId = CombatFsmPick::PickProp(frame, filter.Entity, pick.NodeId, pick.InstId);
        if (propId > 0) {
            CombatFsmPick::CheckRemoveNode(frame, pick.NodeId);
            const PropData& data = PropConfig::GetPropDataById(propId);
            if (isFind) OnPickPropEvent::ExecuteEvent(frame, filter.Entity, data.Id, data.Level);
        }
        if (!frame.Has<PropNodePicker>(filter.Entity)) return false;
        EndPick(frame, *filter.Picker, pick);
        return true;
    }
};

} // namespace

namespace PickSystemMutiThread {
std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<ThreadSystem>(); }
} // namespace PickSystemMutiThread
namespace PickSystemMainThread {
std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<MainSystem>(); }
} // namespace PickSystemMainThread
} // namespace sim
