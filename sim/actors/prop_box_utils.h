#pragma once
#include <span>
#include <vector>

#include "sim/model/core.h"

// Places loot boxes and draws their contents.
namespace sim {

struct PropBoxDotData;
struct PropInst;

namespace PropBoxUtils {

void InitPropBox(Frame& frame); // places the boxes of the current match phase
void ResetPropBox(Frame& frame);
void InitPropBoxDot(Frame& frame, const PropBoxDotData& dot);
// Returns the new box's instance id; 0 if it would be empty or there are too many boxes.
int32_t GeneratePropBox(Frame& frame, FixedVector3 point, int32_t id, std::span<const PropInst> otherProps,
                        int32_t skinId);
void GetProps(Frame& frame, int32_t boxId, std::vector<PropInst>& props); // appends randomly drawn contents of the box
int32_t CheckPropBoxState(ThreadFrameView frame, int32_t instId);         // returns PropBox.Type; -1: no such box

} // namespace PropBoxUtils
} // namespace sim
