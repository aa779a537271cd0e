#include "client/hud/near_things.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "client/bridge/numbers.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/prop_config.h"

namespace client {

const sim::PropNode* NearestThing(sim::Frame& frame, glm::vec2 from, sim::PropType type, float& distance) {
    const sim::PropNode* found = nullptr;
    for (const auto& nodes : sim::FrameExtensions::AllPropNode(frame))
        for (auto&& [key, node] : nodes) {
            const float away = glm::distance(ToScene(node.Vector2), from);
            if (node.NodeId == 0 || away > distance) continue;
            const auto props = frame.Resolve(node.Props);
            const bool fits = std::any_of(props.begin(), props.end(), [type](const sim::PropInst& prop) {
                const sim::PropData* data = sim::PropConfig::TryGet(prop.PropId);
                return data && data->PropType == type;
            });
            if (fits) distance = away, found = &node;
        }
    return found;
}

} // namespace client
