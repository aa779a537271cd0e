#pragma once
#include <span>

#include "lockstep/math/quaternion.h"
#include "sim/actors/avatar_utils.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/actors/npc_spawn_system.h"
#include "sim/bots/ai_data.h"
#include "sim/combat/combat_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/poison_circle_ex.h"
#include "sim/match/avatar_ex.h"
#include "sim/match/squad_utils.h"
#include "sim/model/core.h"
#include "sim/model/effect.h"
#include "sim/model/weapon.h"
#include "sim/tables/npc_spawn_config.h"

// What the tables call of rooms that are still being built. Each line gives way to an include of the real header.
namespace sim {

namespace AICoreSystem {
void EnableAIManage(Frame& f, EntityHandle entity, const IAIData& data);
}

} // namespace sim
