#include "sim/bots/ai_core_system.h"

#include "sim/actors/npc_thread_update_system.h"
#include "sim/bots/goap_manager.h"
#include "sim/bots/path_find_system.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/ai_agent.h"
#include "sim/model/entity_state.h"
#include "sim/model/npc.h"
#include "sim/model/systems.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/config_utils.h"

namespace sim::AICoreSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    sim::AIAgent* AIAgent;
    GOAPAgent* Agent;
};

// Clears the command of the last tick, which has been executed by now, and an ignored entity once its time is over.
void ResetAvatarAIData(ThreadFrameView frame, AIAgent& agent) {
    agent.AICommand = {};
    IgnoreInfo& ignore = agent.AIEnvInfo.IgnoreInfo;
    if (ignore.Entity && frame->Number() >= ignore.Valid) {
        ignore.Entity = {};
        ignore.Valid = 0;
    }
}

void UpdateAvatarAIData(AIAgent& agent) {
    PursuitInfo& pursuit = agent.AIEnvInfo.PursuitInfo;
    for (int32_t* countdown :
         {&agent.AIInfo.Response, &agent.AIEnvInfo.IgnoreInfo.IgnoreCheck, &pursuit.SampleFrame, &pursuit.MoveFrame,
          &pursuit.AimFrame, &pursuit.AttackInterval, &pursuit.LockAtkDir, &agent.AIContext.ActionFrame})
        if (*countdown > 0) *countdown -= UpdateInterval;
}

class System : public SlicedFilterSystem<Filter> {
  public:
    System() : SlicedFilterSystem<Filter>("AICoreSystem") {
        HandleAdded<AIAgent>([](Frame& frame, EntityHandle, AIAgent& agent) {
            ConfigUtils::InitConfig(frame);
            frame.Allocate(agent.FrameControlNodeData.Interval);
            frame.Allocate(agent.FrameControlNodeData.Delay);
        });
        HandleRemoved<AIAgent>([](Frame& frame, EntityHandle, AIAgent& agent) {
            AIFrameControlNode& memory = agent.FrameControlNodeData;
            frame.Free(memory.Interval);
            frame.Free(memory.Delay);
            frame.Free(memory.PropNodes);
            frame.Free(memory.Samples);
            frame.Free(agent.FallingBoxes);
        });
        HandleRemoved<GOAPAgent>(
            [](Frame& frame, EntityHandle entity, GOAPAgent&) { GOAPManager::Deinitialize(frame, entity); });
        HandleRemoved<AIBlackboardComponent>(
            [](Frame& frame, EntityHandle, AIBlackboardComponent& board) { board.Free(frame); });
    }
    int SlicesCount() const override { return 8; }

    void Update(ThreadFrameView frame, Filter& filter) override {
        if (frame->IsPredicted() || frame->Number() < AIStartFrame) return;
        AIAgent& agent = *filter.AIAgent;
        if (agent.AIType != AvatarAIType::Managed && agent.AIType != AvatarAIType::GOAP) return;
        {
            ProfilerScope scope("AvatarAISystem Update ResetAvatarAIData");
            ResetAvatarAIData(frame, agent); // even after the match has ended, or the last command would repeat
        }
        if (FrameExtensions::InEnd(frame)) {
            agent.AIInput = {}; // or a held trigger would keep firing
            return;
        }
        GameStatus status = frame->GameStatus();
        if (BirthConfig::GameModel1 == GameModel::Versus &&
            (status == GameStatus::Matching || status == GameStatus::Waiting))
            return;
        if (status == GameStatus::BanInteracting &&
            frame->Number() < frame->Global()->GameBanInteractTick + BirthConfig::BanWaitTime1)
            return;
        if (filter.Entity.Index % UpdateInterval != frame->Number() % UpdateInterval) return;
        if (IsIn(frame, filter.Entity, CombatState::Death)) return;
        if (frame->Has<Npc>(filter.Entity) &&
            NpcThreadUpdateSystem::GetNpcState(frame, filter.Entity, false) == NpcState::Remove)
            return;
        {
            ProfilerScope scope("AvatarAISystem Update UpdateAvatarAIData");
            UpdateAvatarAIData(agent);
        }
        ProfilerScope scope("AvatarAISystem Update GOAPManagerUpdate");
        GOAPManager::Update(frame, filter.Entity, agent, frame->DeltaTime());
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::AICoreSystem
