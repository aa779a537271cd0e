#pragma once
#include "sim/commands/command.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/perception.h"

namespace sim {

// A perception query for teleports or fruit nearby. Handled by EnvQuerySystem.
struct CommandEnvWidget : PlayerCommand<CommandEnvWidget, 19> {
    int32_t Range = 0;
    sim::EnvWidgetType EnvWidgetType{};
    RECORD(CommandEnvWidget, ClassId, Range, EnvWidgetType)

    bool IsWithinLimits() const { return EnvWidgetType <= sim::EnvWidgetType::Fruit; } // checked on receipt
    static const CommandEnvWidget* Check(ThreadFrameView frame, EntityHandle entity) {
        if (!FrameExtensions::InGaming(frame)) return nullptr;
        ProfilerScope scope("CommandEnvWidget.Check");
        return GetOfPlayer(frame, entity);
    }
};

} // namespace sim
