#pragma once
#include <memory>

#include "sim/model/ai_agent.h"
#include "sim/model/core.h"

// Initialises planners and blackboards when their components are added, from the assets set by entity prototypes.
// Battles don't run this system: there AICoreSystem does it, by game mode.
namespace sim {

class AISettingsAsset;
struct AIBlackboardComponent;

namespace AIAgentSignalSystem {

AIBlackboardComponent* GetBlackboardComponent(ThreadFrameView frame, EntityHandle entity, AIContext& context);
const AISettingsAsset* GetAIConfig(ThreadFrameView frame, EntityHandle entity, AIContext& context); // always null
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace AIAgentSignalSystem
} // namespace sim
