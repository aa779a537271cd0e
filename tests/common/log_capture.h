#pragma once
#include <string>
#include <vector>

#include "common/log.h"

// Captures the log's lines during its lifetime.
struct LogCapture {
    std::vector<std::string> Errors; // also warnings and exceptions

    LogCapture() {
        auto error = [this](std::string_view line) { Errors.emplace_back(line); };
        common::SimLog::Init(nullptr, error, error, error);
    }
    ~LogCapture() { common::SimLog::Reset(); }
};
