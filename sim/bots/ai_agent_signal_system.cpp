#include "sim/bots/ai_agent_signal_system.h"

#include "sim/bots/ai_blackboard_asset.h"
#include "sim/bots/goap_manager.h"
#include "sim/model/systems.h"

namespace sim::AIAgentSignalSystem {
namespace {

// Only planners and blackboards need a setup: agents of other kinds of bot AI have no data here.
class System : public SignalOnlySystem {
  public:
    System() : SignalOnlySystem("AIAgentSignalSystem") {
        HandleAdded<GOAPAgent>([](Frame& frame, EntityHandle entity, GOAPAgent& agent) {
            const GOAPRoot* root = agent.Roots[0].IsValid() ? frame.Assets().Find<GOAPRoot>(agent.Roots[0]) : nullptr;
            if (root) GOAPManager::Initialize(frame, entity, {&root, 1}, 0);
        });
        HandleRemoved<GOAPAgent>(
            [](Frame& frame, EntityHandle entity, GOAPAgent&) { GOAPManager::Deinitialize(frame, entity); });
        HandleAdded<AIBlackboardComponent>([](Frame& frame, EntityHandle, AIBlackboardComponent& component) {
            const auto* board =
                component.Board.IsValid() ? frame.Assets().Find<AIBlackboard>(component.Board) : nullptr;
            if (board) board->Initialize(frame, component);
        });
        HandleRemoved<AIBlackboardComponent>(
            [](Frame& frame, EntityHandle, AIBlackboardComponent& component) { component.Free(frame); });
    }
};

} // namespace

AIBlackboardComponent* GetBlackboardComponent(ThreadFrameView frame, EntityHandle entity, AIContext&) {
    return frame->TryGet<AIBlackboardComponent>(entity);
}
const AISettingsAsset* GetAIConfig(ThreadFrameView, EntityHandle, AIContext&) { return nullptr; }

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::AIAgentSignalSystem
