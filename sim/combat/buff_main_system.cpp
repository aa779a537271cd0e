#include "sim/combat/buff_main_system.h"

#include "sim/actors/forbidden_system.h"
#include "sim/graphs/sd_events.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/buff.h"
#include "sim/model/compare.h"
#include "sim/model/entity_state.h"
#include "sim/model/state_dev.h"
#include "sim/model/systems.h"
#include "sim/tables/buff_config.h"
#include "sim/tables/config_utils.h"

namespace sim::BuffMainSystem {
namespace {

using Buffs = FrameDictionary<int32_t, BuffInst>;

Buffs BuffsOf(ThreadFrameView frame, EntityHandle entity) {
    const BuffContainer* container = frame->TryGet<BuffContainer>(entity);
    return container ? frame->Resolve(container->BuffDict) : Buffs();
}

void Mark(BuffInst& buff, bool isInterrupt = false) {
    buff.IsRemove = true;
    buff.IsInterrupt = isInterrupt;
}

struct Filter {
    EntityHandle Entity;
    BuffContainer* Container;
    StateDevContainer* Graphs;
};

// Removes the marked buffs with their state graphs. Events may add, mark and remove buffs, so each buff is copied
// before its events are sent.
class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("BuffMainSystem") {
        HandleAdded<BuffContainer>([](Frame& frame, EntityHandle, BuffContainer& container) {
            ConfigUtils::InitConfig(frame);
            frame.Allocate(container.BuffDict, 8);
        });
        HandleRemoved<BuffContainer>(
            [](Frame& frame, EntityHandle, BuffContainer& container) { frame.Free(container.BuffDict); });
    }

    void Update(Frame& frame, Filter& filter) override {
        Buffs buffs = frame.Resolve(filter.Container->BuffDict);
        for (auto [id, inst] : buffs) {
            if (!inst.IsRemove) continue;
            BuffInst buff = inst;
            const StateDevInst* graph = frame.Resolve(filter.Graphs->StateDevDict).TryGet(buff.GraphInstId);
            if (graph && !graph->IsDone && SdBuffRemoveEvent::ExecuteEvent(frame, filter.Entity, buff))
                SdAddedBuffRemoveEvent::On(frame, buff.Source, buff.BuffId, filter.Entity);
            StateDevSystem::RemoveStateDevByInstId(frame, filter.Entity, buff.GraphInstId);
            if (!frame.Has<BuffContainer>(filter.Entity)) return; // an event destroyed the holder
            buffs.Remove(buff.InstId);
        }
    }
};

} // namespace

int32_t AddBuff(Frame& frame, EntityHandle source, EntityHandle entity, int32_t buffId, int32_t duration) {
    BuffContainer* container = frame.TryGet<BuffContainer>(entity);
    if (!container || IsIn(frame, entity, CombatState::Death) ||
        ForbiddenSystem::CheckForbiddenBuff(frame, entity, buffId))
        return 0;
    const BuffData& data = BuffConfig::GetBuffDataById(buffId);
    if (data.ReplaceType > BuffReplaceType::Forbidden) return 0;
    if (duration == -1) duration = data.Duration;
    bool hasGraph = data.GraphId != 0 && frame.Has<StateDevContainer>(entity);

    Buffs buffs = frame.Resolve(container->BuffDict);
    if (data.ReplaceType != BuffReplaceType::Parallel) {
        for (auto [id, buff] : buffs) {
            if (buff.BuffId != buffId || buff.Source != source) continue;
            if (data.ReplaceType == BuffReplaceType::Forbidden) return 0;
            buff.Duration = duration;
            buff.RefreshTick = frame.Number();
            int32_t instId = buff.InstId;
            if (data.ReplaceType == BuffReplaceType::Refresh) {
                if (hasGraph) SdBuffRefreshEvent::ExecuteEvent(frame, entity, buff);
            } else if (buff.LayerVal < data.MaxLayerVal) {
                ++buff.LayerVal;
                if (hasGraph) SdBuffSuperpositionEvent::ExecuteEvent(frame, entity, buff);
            }
            return instId;
        }
    }

    int32_t instId = ++container->InstId;
    BuffInst buff;
    buff.BuffId = buffId;
    buff.Duration = duration;
    buff.InstId = instId;
    buff.LayerVal = 1;
    buff.RefreshTick = frame.Number();
    buff.Source = source;
    buffs.Add(instId, buff);
    if (!hasGraph) return instId;

    buff.GraphInstId = StateDevSystem::AddStateDev(frame, entity, data.GraphId, 0);
    if (BuffInst* added = buffs.TryGet(instId)) added->GraphInstId = buff.GraphInstId;
    if (SdBuffAddEvent::ExecuteEvent(frame, entity, buff)) SdAddBuffToEvent::On(frame, source, buffId, entity);
    return instId;
}

void RemoveBuffById(Frame& frame, EntityHandle entity, int32_t buffId) {
    for (auto [id, buff] : BuffsOf(frame, entity))
        if (buff.BuffId == buffId && !buff.IsRemove) Mark(buff);
}

void RemoveBuffByInstId(ThreadFrameView frame, EntityHandle entity, int32_t instId) {
    BuffInst* buff = BuffsOf(frame, entity).TryGet(instId);
    if (buff && !buff->IsRemove) Mark(*buff);
}

void RemoveBuffLayer(Frame& frame, EntityHandle entity, int32_t buffId, int32_t layer, bool isInterrupt) {
    if (layer <= 0 || BuffConfig::GetBuffDataById(buffId).ReplaceType != BuffReplaceType::Superposition) return;
    for (auto [id, buff] : BuffsOf(frame, entity)) {
        if (buff.BuffId != buffId || buff.IsRemove) continue;
        if (layer < buff.LayerVal)
            buff.LayerVal -= layer;
        else
            Mark(buff, isInterrupt);
        return;
    }
}

void RemoveBuffGather(Frame& frame, EntityHandle entity, int32_t tag, int32_t level, SdBranchOp op) {
    for (auto [id, buff] : BuffsOf(frame, entity)) {
        if (buff.IsRemove) continue;
        const BuffData& data = BuffConfig::GetBuffDataById(buff.BuffId);
        if ((tag == -1 || data.Tag == tag) && !Compare(level, op, data.Level)) Mark(buff);
    }
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::BuffMainSystem
