#pragma once
#include <cstdint>
#include <string>
#include <vector>

// Runs the battle program as a person at a terminal does.
namespace tests {

struct ProgramResult {
    int Exit; // its code; 128 + signal when it crashed
    std::string Out, Error;
};
ProgramResult RunBattle(const std::vector<std::string>& arguments);

// A file or folder of this process's own; gone when the guard is.
class TemporaryPath {
  public:
    explicit TemporaryPath(const std::string& name);
    ~TemporaryPath();
    const std::string Text;
};
std::string ReadText(const std::string& path);

} // namespace tests
