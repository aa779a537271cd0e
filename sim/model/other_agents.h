#pragma once
#include "sim/model/record.h"

namespace sim {

// The agents of other kinds of bot AI. The game's bots never use them; they keep their component numbers.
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
