#include "common/errors.h"
#include "lockstep/frame/system.h"
#include "sim/model/ai_agent.h"
#include "sim/model/ai_blackboard.h"
#include "sim/model/qrandom.h"

// Makers of systems, and operations of records, that are not written yet: each gives way to the real one, wherever it
// stands.
namespace sim {
namespace {

class PendingSystem : public lockstep::SystemBase {
  public:
    using SystemBase::SystemBase;
};

} // namespace

#define PENDING(Name)                                                      \
    namespace Name {                                                       \
    __attribute__((weak)) std::unique_ptr<lockstep::SystemBase> Create() { \
        return std::make_unique<PendingSystem>(#Name);                     \
    }                                                                      \
    }
PENDING(AIControlSystem)
PENDING(PathFindSystem)
PENDING(AIPrepareSystem)
PENDING(AICoreSystem)
PENDING(AIMainSystem)
#undef PENDING

#define PENDING(Result, Name, ...)                                    \
    __attribute__((weak)) Result Name __VA_ARGS__ {                   \
        throw common::NotSupportedError(#Name " is not written yet"); \
    }
PENDING(AICommand, AICommand::CreateAICommandAttack, (FixedVector2))
PENDING(AICommand, AICommand::CreateAICommandSpell, (FixedVector2))
PENDING(AICommand, AICommand::CreateAICommandPickProp, (int32_t, int32_t))
PENDING(AICommand, AICommand::CreateAICommandReplenishBlood, ())
PENDING(AICommand, AICommand::CreateAICommandReload, ())
PENDING(AICommand, AICommand::CreateAICommandSwitch, (int32_t))
PENDING(AICommand, AICommand::CreateAICommandGameEvent, (GameEventType))
PENDING(AICommand, AICommand::CreateAICommandTacticalPropUse, (FixedVector2))
PENDING(const CommandBase*, AICommand::GetAICommand, (PlayerSlot) const)
PENDING(std::string, AICommand::TypeToString, () const)
PENDING(std::string, AICommand::ToString, () const)
PENDING(bool, AIAgent::SendAICommandAttack, (ThreadFrameView, EntityHandle, FixedVector2))
PENDING(bool, AIAgent::SendAICommandSpell, (ThreadFrameView, EntityHandle, FixedVector2))
PENDING(bool, AIAgent::SendAICommandPickProp, (ThreadFrameView, EntityHandle, int32_t, int32_t))
PENDING(bool, AIAgent::SendAICommandReplenishBlood, (ThreadFrameView, EntityHandle))
PENDING(bool, AIAgent::SendAICommandReload, (ThreadFrameView, EntityHandle))
PENDING(bool, AIAgent::SendAICommandSwitch, (ThreadFrameView, EntityHandle, int32_t))
PENDING(bool, AIAgent::SendAICommandGameEvent, (ThreadFrameView, EntityHandle, GameEventType))
PENDING(bool, AIAgent::SendAICommandTacticalPropUse, (ThreadFrameView, EntityHandle, FixedVector2))
PENDING(void, AIBlackboardComponent::Initialize, (Frame&, const AIBlackboard&))
PENDING(void, AIBlackboardComponent::Free, (Frame&))
#undef PENDING

} // namespace sim
