#include "tests/battle/program.h"

#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace tests {

namespace fs = std::filesystem;

TemporaryPath::TemporaryPath(const std::string& name)
    : Text(fs::temp_directory_path() / ("battle_test_" + std::to_string(getpid()) + "_" + name)) {
    fs::remove_all(Text);
}
TemporaryPath::~TemporaryPath() { fs::remove_all(Text); }

std::string ReadText(const std::string& path) {
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

ProgramResult RunBattle(const std::vector<std::string>& arguments) {
    TemporaryPath out("out"), error("error");
    std::string command = "'" BATTLE_PROGRAM "'";
    for (const std::string& argument : arguments) command += " '" + argument + "'";
    int status = std::system((command + " >" + out.Text + " 2>" + error.Text).c_str());
    return {WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status), ReadText(out.Text), ReadText(error.Text)};
}

} // namespace tests
