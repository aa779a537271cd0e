#include "sim/combat/combat_utils.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/interaction_utils.h"
#include "sim/match/interactions.h"
#include "sim/model/avatar_state.h"
#include "sim/model/frame.h"
#include "sim/model/machine.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/interaction_config.h"

// Machines count down while a character is near, then start a state graph: on all characters that are near at that
// time, on the nearest one, or on the poison circle. The use is stored before the graph starts, so a failing graph
// can't repeat it.
namespace sim {

using namespace FrameExtensions;

void InteractionUtils::InitMachine(Frame& frame) {
    auto machines = frame.Resolve(frame.Global()->MachineDict);
    machines.Clear();
    for (const MachineData& data : InteractionConfig::GetMachineDict())
        machines.Add(data.id, {0, 0, data.useCount == 0 ? 10000 : data.useCount});
}

void InteractionUtils::UpdateMachines(Frame& frame) {
    if (InBanInteracting(frame)) return;
    auto machines = frame.Resolve(frame.Global()->MachineDict);
    PooledList<EntityHandle> users;
    for (auto [key, machine] : machines) {
        if (machine.CanUseTick > frame.Number()) continue;
        const int32_t id = key;
        const MachineData& data = InteractionConfig::GetMachineData(id);
        users.clear();
        for (auto [entity, interaction] : frame.All<AvatarInteraction>()) {
            const Pose3D* pose = LivingPose(frame, entity);
            if (!pose || (pose->Position - data.point).XZ().SqrLength() >= data.radius * data.radius) continue;
            CombatUtils::PushToEntities(frame, users, entity, data.point);
        }
        if (machine.Tick == 0 || frame.Number() < machine.Tick) {
            if (users.empty())
                machine.Tick = 0;
            else if (machine.Tick == 0)
                machine.Tick = frame.Number() + data.time;
            continue;
        }
        EntityCommandBufferSystem::PushEvent<EventOnMachineTrigger>(frame, {}, id);
        machine = {frame.Number() + data.cd, 0, machine.UseCount - 1};
        if (machine.UseCount < 1) machines.Remove(id);
        if (data.graphId == 0) continue;
        if (data.actPoison) {
            StateDevSystem::AddStateDev(frame, frame.Global()->PoisonCircleEntity, data.graphId, data.graphDuration);
            continue;
        }
        if (data.isSingle && users.size() > 1) users.resize(1);
        for (EntityHandle user : users) StateDevSystem::AddStateDev(frame, user, data.graphId, data.graphDuration);
    }
}

} // namespace sim
