#include "sim/bots/falling_boxes.h"

#include "sim/actors/prop_box_utils.h"
#include "sim/model/ai_agent.h"
#include "sim/model/frame.h"
#include "sim/tables/prop_dot_config.h"

namespace sim::FallingBoxes {

void Add(ThreadFrameView frame, AIAgent& agent, const AIFallingBox& box) {
    if (!agent.FallingBoxes) frame->Allocate(agent.FallingBoxes, 1);
    frame->Resolve(agent.FallingBoxes).Add(box);
}

void Create(Frame& frame, EntityHandle entity) {
    AIAgent* agent = frame.TryGet<AIAgent>(entity);
    if (!agent || !agent->FallingBoxes) return;
    FrameList<AIFallingBox> boxes = frame.Resolve(agent->FallingBoxes);
    while (!boxes.Empty()) {
        AIFallingBox box = boxes[0];
        boxes.RemoveAt(0); // removed first, so that a box that fails isn't retried
        PropBoxUtils::InitPropBoxDot(frame, {box.Id, box.Point, box.Angles, PropDotCreateType::OnlyGaming});
    }
    frame.Free(agent->FallingBoxes);
}

} // namespace sim::FallingBoxes
