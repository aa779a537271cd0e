#pragma once
#include <span>
#include <vector>

#include "sim/model/core.h"

// Loot boxes: where they stand and what is in them. They open in the match driver.
namespace sim {

struct PropBoxDotData;
struct PropInst;

namespace PropBoxUtils {

void InitPropBox(Frame& frame); // what belongs to this phase of the match
void ResetPropBox(Frame& frame);
void InitPropBoxDot(Frame& frame, const PropBoxDotData& dot);
// The new box's instance id; 0: it would be empty, or there are too many.
int32_t GeneratePropBox(Frame& frame, FixedVector3 point, int32_t id, std::span<const PropInst> otherProps,
                        int32_t skinId);
void GetProps(Frame& frame, int32_t boxId, std::vector<PropInst>& props); // appends the contents drawn
int32_t CheckPropBoxState(ThreadFrameView frame, int32_t instId);         // PropBox.Type; -1 without that box

} // namespace PropBoxUtils
} // namespace sim
