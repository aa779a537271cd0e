#pragma once
#include "sim/commands/command.h"

namespace sim {

// Test commands of developers. Handled by UnitTestSystem, if the session's settings allow it.
struct CommandTest : PlayerCommand<CommandTest, 29, SentBy::Humans> {
    std::string Data;
    std::string Data1;
    RECORD(CommandTest, ClassId, Data, Data1)
};

} // namespace sim
