#include "common/text.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <limits>

#include "common/errors.h"
#include "common/file.h"
#include "common/format.h"
#include "common/value.h"
#include "tests/common/log_capture.h"

using namespace common;

namespace tests {

enum class Fruit { Apple, Pear };
std::string ToText(Fruit fruit) { return fruit == Fruit::Pear ? "Pear" : "Apple"; }

struct Point {
    int X = 0;
};
Value ToValue(const Point& point) { return Value::Handle{uint64_t(point.X)}; }
void FromValue(const Value& value, Point& point) { point.X = int(value.As<Value::Handle>().Raw); }

} // namespace tests

TEST(Format, ReplacesPlaceholders) {
    const std::pair<std::string, std::string> cases[] = {
        {Format("{1}-{0}-{1}", "a", std::string("b")), "b-a-b"},
        {Format("{{{0}}}", 5), "{5}"},
        {Format("{0:D2}:{1:D2}", 7, -7), "07:-07"},
        {Format("{0:X4} {1}", 255, true), "00FF True"},
        {Format("{0} {1}", std::numeric_limits<int64_t>::min(), std::numeric_limits<uint64_t>::max()),
         "-9223372036854775808 18446744073709551615"},
        {Format("{0} {1} {2}", 1.5f, 1.0 / 3, 1e20), "1.5 0.333333333333333 1E+20"},
        {Format("{0:F1} {1:F2} {2:F0}", 2.26, 3, 0.6), "2.3 3.00 1"},
        {Format("{0:N4} {1:N0} {2:N1}", -1234567.891, 999, 1000), "-1,234,567.8910 999 1,000.0"},
        {Format("{0} {1}", tests::Fruit::Pear, Value(3)), "Pear 3"},
    };
    for (const auto& [got, expected] : cases) EXPECT_EQ(got, expected);
    for (const char* broken : {"{1}", "{0", "}", "{}", "{a}", "{-1}", "{0:Q}"})
        EXPECT_THROW(Format(broken, 1), FormatError) << broken;
}

TEST(Log, NeverThrowsAndMayBeReentered) {
    LogCapture log;
    SimLog::Error("{0} {1}", 1); // one value too few
    SimLog::Error("as {it} stands");
    EXPECT_EQ(log.Errors, (std::vector<std::string>{"{0} {1}", "as {it} stands"}));

    std::vector<std::string> lines;
    auto receiver = [&](std::string_view line) {
        lines.emplace_back(line);
        if (lines.size() == 1) SimLog::Warn("again");
    };
    SimLog::Init(nullptr, receiver, receiver, receiver);
    SimLog::Error("once");
    EXPECT_EQ(lines, (std::vector<std::string>{"once", "again"}));
}

TEST(Value, KeepsItsType) {
    auto object = std::make_shared<tests::Point>();
    Value list = Value::List{3, 2.75, "text", true, tests::Point{9}, object, nullptr};
    const Value::List& items = list.AsList();
    EXPECT_EQ(items[0].As<int>(), 3);
    EXPECT_EQ(items[0].As<float>(), 3.0f);
    EXPECT_EQ(items[1].As<int>(), 2);
    EXPECT_EQ(items[2].As<std::string>(), "text");
    EXPECT_TRUE(items[3].As<bool>());
    EXPECT_EQ(items[4].As<tests::Point>().X, 9);
    EXPECT_EQ(items[5].As<std::shared_ptr<tests::Point>>(), object);
    EXPECT_EQ(items[6].As<std::shared_ptr<tests::Point>>(), nullptr);
    EXPECT_THROW(items[2].As<int>(), InvalidCastError);
    EXPECT_THROW(items[0].As<std::string>(), InvalidCastError);
    EXPECT_THROW(items[5].As<std::shared_ptr<int>>(), InvalidCastError);
}

TEST(Text, IsTrimmedSplitAndCompared) {
    const std::pair<std::string_view, std::string_view> trimmed[] = {
        {"  a b\r\n", "a b"}, {"a", "a"}, {" \t\v\f\n", ""}, {"", ""}};
    for (const auto& [text, expected] : trimmed) {
        EXPECT_EQ(Trim(text), expected);
        EXPECT_EQ(IsBlank(text), expected.empty());
    }
    using Pieces = std::vector<std::string>;
    EXPECT_EQ(Split("a,,b", ','), (Pieces{"a", "", "b"}));
    EXPECT_EQ(Split("a,", ','), (Pieces{"a", ""}));
    EXPECT_EQ(Split("", ','), Pieces{""});
    EXPECT_TRUE(EqualsIgnoringCase("Content-Type", "content-TYPE"));
    EXPECT_FALSE(EqualsIgnoringCase("Content", "Content-Type"));
}

TEST(File, IsReadWholeOrFails) {
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("file-" + std::to_string(getpid())) / "deeper";
    const std::string bytes("a\0\r\n\xff", 5);
    WriteFile(folder / "bytes", bytes);
    EXPECT_EQ(ReadFile(folder / "bytes"), bytes);
    EXPECT_EQ(TryReadFile(folder / "none"), std::nullopt);
    EXPECT_EQ(TryReadFile(folder), std::nullopt); // folders can be opened, but not read
    EXPECT_THROW(ReadFile(folder / "none"), DataError);
    EXPECT_THROW(WriteFile(folder, "a"), DataError);
    std::filesystem::remove_all(folder.parent_path());
}
