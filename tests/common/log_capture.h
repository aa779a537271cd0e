#pragma once
#include <string>
#include <vector>

#include "common/log.h"

// Takes the log's lines while it lives.
struct LogCapture {
    std::vector<std::string> Errors; // warnings and exceptions too

    LogCapture() {
        auto error = [this](std::string_view line) { Errors.emplace_back(line); };
        common::SimLog::Init(nullptr, error, error, error);
    }
    ~LogCapture() { common::SimLog::Reset(); }
};
