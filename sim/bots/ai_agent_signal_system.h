#pragma once
#include <memory>

#include "sim/model/ai_agent.h"
#include "sim/model/core.h"

// Sets up planners and blackboards as their components appear, from what entity templates preset. Not one of the
// battle's systems: there AICoreSystem does it, game mode by game mode.
namespace sim {

class AISettingsAsset;
struct AIBlackboardComponent;

namespace AIAgentSignalSystem {

AIBlackboardComponent* GetBlackboardComponent(ThreadFrameView frame, EntityHandle entity, AIContext& context);
const AISettingsAsset* GetAIConfig(ThreadFrameView frame, EntityHandle entity, AIContext& context); // always none
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace AIAgentSignalSystem
} // namespace sim
