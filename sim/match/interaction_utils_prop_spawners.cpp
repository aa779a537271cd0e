/*
 * Cycles a spawner through placing a prop, waiting until it is gone and sitting out a cooldown.
 * PropSpawnerDict holds the tick from which it may act and PropSpawnerNodeDict the node of its
 * prop, under the same ids, so InitPropSpawners has to fill both before UpdatePropSpawners runs.
 */
#include "sim/match/frame_extensions.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/interaction_utils.h"
#include "sim/model/frame.h"
#include "sim/tables/interaction_config.h"

// Prop spawners, which place a new prop some time after the last one was taken.
namespace sim {

using namespace FrameExtensions;

void InteractionUtils::InitPropSpawners(Frame& frame) {
    auto ready = frame.Resolve(frame.Global()->PropSpawnerDict);
    auto nodes = frame.Resolve(frame.Global()->PropSpawnerNodeDict);
    ready.Clear();
    nodes.Clear();
    for (const PropSpawnerData& data : InteractionConfig::GetPropSpawnerDict()) {
        ready.Add(data.id, frame.Number() + data.initCoolDown);
        nodes.Add(data.id, 0);
    }
}

void InteractionUtils::UpdatePropSpawners(Frame& frame) {
    if (!InGaming(frame)) return;
    auto nodes = frame.Resolve(frame.Global()->PropSpawnerNodeDict);
    for (auto [id, ready] : frame.Resolve(frame.Global()->PropSpawnerDict)) {
        if (ready > frame.Number()) continue;
        int32_t& node = nodes[id];
        if (node != 0 && GetPropNode(frame, node)) continue;
        const PropSpawnerData& data = InteractionConfig::GetPropSpawnerData(id);
        // Noticed as gone at tick 900 with an interval of 600, the prop is replaced at tick 1500,
        // if props may be placed then.
        if (node != 0) {
            node = 0;
            ready = frame.Number() + data.interval;
            continue;
        }
        PropInst prop;
        prop.PropId = data.propId;
        prop.Value = data.val;
        node = AddPropNode(frame, data.position.XZ(), prop);
    }
}

} // namespace sim
