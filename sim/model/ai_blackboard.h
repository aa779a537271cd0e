#pragma once
#include "sim/model/ai_values.h"
#include "sim/model/links.h"
#include "sim/model/record.h"

namespace sim {

// A bot's named values. An entry's key is the 32-bit hash of its name.
struct BlackboardEntry {
    FrameListRef<AssetRefBTDecorator> ReactiveDecorators; // only behaviour trees use them
    BlackboardValue Value;
    RECORD(BlackboardEntry, 1307, ReactiveDecorators, Value)
};

struct AIBlackboardComponent {
    int32_t GameEventKey = 0; // event for the entity's state graphs, told once; below 1: none
    FrameDictionaryRef<int32_t, BlackboardEntry> Entries;
    AssetRefAIBlackboard Board; // declares the entries
    RECORD(AIBlackboardComponent, 1319, GameEventKey, Entries, Board)

    void Initialize(Frame& frame, const AIBlackboard& board);
    void Free(Frame& frame);
};

} // namespace sim
