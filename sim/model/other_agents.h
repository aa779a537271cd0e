#pragma once
#include "sim/model/record.h"

namespace sim {

// Agents for other kinds of bot AI. The game's bots don't use them, but their component ids stay reserved.
struct BTAgent {
    RECORD(BTAgent, 1367)
};

struct HFSMAgent {
    RECORD(HFSMAgent, 1373)
};

struct UTAgent {
    RECORD(UTAgent, 1381)
};

} // namespace sim
