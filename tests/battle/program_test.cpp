#include "tests/battle/program.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "tests/content_folder.h"

namespace tests {
namespace {

void ExpectOneLine(const ProgramResult& result, const std::string& part) {
    EXPECT_EQ(result.Exit, 1);
    EXPECT_EQ(result.Out, "");
    EXPECT_EQ(std::count(result.Error.begin(), result.Error.end(), '\n'), 1) << result.Error;
    EXPECT_NE(result.Error.find(part), std::string::npos) << result.Error;
}

TEST(BattleProgram, WrongArgumentsAreReportedInOneLine) {
    struct Case {
        std::vector<std::string> Arguments;
        const char* Line;
    };
    const Case cases[] = {
        {{"--frobnicate"}, "battle: unknown option --frobnicate; see --help"},
        {{"Harbour"}, "unknown option Harbour"},
        {{"--players"}, "--players needs a value"},
        {{"--players", "1"}, "--players takes a number from 2 to 22"},
        {{"--players", "23"}, "--players takes a number from 2 to 22"},
        {{"--players", "4x"}, "--players takes a number from 2 to 22"},
        {{"--players", ""}, "--players takes a number from 2 to 22"},
        {{"--team", "6"}, "--team takes a number from 1 to 5"},
        {{"--level", "5,11"}, "--level takes a number from 1 to 10"},
        {{"--level", "5,,6"}, "--level takes a number from 1 to 10"},
        {{"--level", ""}, "--level takes a number from 1 to 10"},
        {{"--seed", "99999999999"}, "--seed takes a number from"},
        {{"--threads", "5"}, "--threads takes a number from 1 to 4"},
        {{"--ticks", "0"}, "--ticks takes a number from 1"},
        {{"--rollback", "61"}, "--rollback takes a number from 1 to 60"},
        {{"--join", "-3"}, "--join takes a number from 1"},
        {{"--join", "50", "--ticks", "20", "--json"}, "no peer joined"},
        {{"--mode", "hide"}, "unknown mode hide"},
        {{"--map", "Nowhere"}, "there is no map Nowhere"},
        {{"--map", "Drill"}, "battles on Drill don't end"},
        {{"--map", "../Settings"}, "../Settings"},
        {{"--map", "HarbourNav"}, "HarbourNav is no map"},
        {{"--mode", "versus", "--map", "Harbour"}, "map Harbour is not for mode versus"},
        {{"--mode", "reward", "--players", "3", "--team", "3"}, "without a second team a reward battle doesn't end"},
        {{"--checksums", "/nowhere/sums"}, "can't write /nowhere/sums"},
        {{"--content", "/nowhere"}, "there is no map Harbour"},
    };
    for (const Case& c : cases) {
        std::string line;
        for (const std::string& argument : c.Arguments) line += " " + argument;
        SCOPED_TRACE("battle" + line);
        ExpectOneLine(RunBattle(c.Arguments), c.Line);
    }
}

// Errors in the content are reported with the name of the file.
TEST(BattleProgram, BrokenContentIsReportedInOneLine) {
    namespace fs = std::filesystem;
    struct Case {
        const char* File;
        const char *From, *To; // null: the file is removed
        const char* Line;
    };
    const Case cases[] = {
        {"Maps/Harbour.json", "{", "", "Maps/Harbour.json"},
        {"Maps/Harbour.json", "\"SceneName\"", "\"SceneNam\"", "SceneNam"},
        {"Maps/HarbourNav.json", nullptr, nullptr, "HarbourNav"},
        {"Settings.json", "2048", "\"many\"", "EntityCapacity"},
        {"DB/Combat/Invariant/AvatarConfig.json", nullptr, nullptr, "AvatarConfig"},
        {"DB/Combat/Invariant/AvatarConfig.json", "\"DamageableId\": 1", "\"DamageableId\": \"x\"", "AvatarConfig"},
        {"DB/Combat/Invariant/AvatarConfig.json", "\"FallDeductHealths\": [-40,", "\"FallDeductHealths\": [\"x\",",
         "AvatarConfig"},
        {"DB/Combat/Variable/Harbour/BirthConfig.json", "\"GameModel\": \"Battle\"", "\"GameModel\": \"Peace\"",
         "BirthConfig"},
        {"DB/Combat/Variable/Harbour/PoisonCircleConfig.json", nullptr, nullptr, "PoisonCircleConfig"},
        {"DB/Combat/Invariant/Prop/PropConfig.json", "\"EffectId\": 9001", "\"EffectId\": 9999",
         "Props[0].EffectId: there is no effect 9999"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(std::string(c.File) + ": " + (c.To ? c.To : "gone"));
        TemporaryPath content("content");
        fs::create_directory(content.Text);
        for (const auto& entry : fs::recursive_directory_iterator(SourceContentFolder)) {
            fs::path copy = content.Text / fs::relative(entry, SourceContentFolder);
            if (entry.is_directory())
                fs::create_directories(copy);
            else
                fs::create_symlink(entry, copy);
        }
        std::string file = content.Text + "/" + c.File, text = ReadText(file);
        fs::remove(file);
        if (c.To) {
            size_t at = text.find(c.From);
            ASSERT_NE(at, std::string::npos);
            std::ofstream(file) << text.replace(at, std::string_view(c.From).size(), c.To);
        }
        ExpectOneLine(RunBattle({"--content", content.Text, "--ticks", "3", "--json"}), c.Line);
    }
}

// A seed always gives the same battle, with any number of threads, with rollbacks, and for late joiners.
TEST(BattleProgram, TheSameSeedGivesTheSameBattle) {
    auto checksums = [](std::vector<std::string> how) {
        TemporaryPath file("checksums");
        how.insert(how.end(), {"--seed", "12", "--team", "2", "--ticks", "1500", "--json", "--checksums", file.Text});
        ProgramResult result = RunBattle(how);
        EXPECT_EQ(result.Exit, 0) << result.Error;
        EXPECT_NE(result.Out.find("\"errors\": 0"), std::string::npos) << result.Out.substr(0, 300) << result.Error;
        return ReadText(file.Text);
    };
    const std::string expected = checksums({});
    EXPECT_EQ(std::count(expected.begin(), expected.end(), '\n'), 50);
    EXPECT_EQ(checksums({"--threads", "4"}), expected);
    EXPECT_EQ(checksums({"--rollback", "8"}), expected);
    EXPECT_EQ(checksums({"--rollback", "8", "--threads", "4"}), expected);
    EXPECT_EQ(checksums({"--join", "500"}), expected);
}

} // namespace
} // namespace tests
