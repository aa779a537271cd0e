#pragma once
#include <string>
#include <variant>
#include <vector>

#include "client/net/platform_services.h"
#include "common/errors.h"
#include "common/format.h"

namespace client {

// App services that record the events that they get.
struct RecordingApp : AppServices {
    DependencyStatus Status = DependencyStatus::Missing;
    std::string Events;
    common::Task<DependencyStatus> CheckDependencies() override { co_return Status; }
    common::Task<> FixDependencies() override {
        Status = DependencyStatus::Available;
        throw common::Error("reports failure, but has succeeded");
        co_return;
    }
    void CreateApp() override {}
    void ReportUncaughtErrors(bool) override {}
    void LogEvent(const std::string& name, const std::vector<AnalyticsParameter>& parameters) override {
        Events += name + "(";
        for (const AnalyticsParameter& each : parameters)
            std::visit([&](const auto& value) { Events += common::Format(" {0}={1}", each.Name, value); }, each.Value);
        Events += ")";
    }
    common::Task<std::string> GetPushToken() override { co_return "push"; }
};

} // namespace client
