#include "sim/bots/ai_data.h"
#include "sim/model/frame.h"

// Functions that are not written yet: each gives way to the real one, wherever it stands.
namespace sim {

#define WEAK __attribute__((weak))

namespace AICoreSystem {
WEAK void EnableAIManage(Frame&, EntityHandle, const IAIData&) {}
} // namespace AICoreSystem

} // namespace sim
