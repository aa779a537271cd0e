#pragma once
#include <cstdint>
#include <string>
#include <vector>

// Runs the battle program as from a terminal.
namespace tests {

struct ProgramResult {
    int Exit; // exit code; 128 + signal if it crashed
    std::string Out, Error;
};
ProgramResult RunBattle(const std::vector<std::string>& arguments);

// Path of a temporary file or folder of this process, removed on destruction.
class TemporaryPath {
  public:
    explicit TemporaryPath(const std::string& name);
    ~TemporaryPath();
    const std::string Text;
};
std::string ReadText(const std::string& path);

} // namespace tests
