#include "common/json.h"

#include <gtest/gtest.h>

#include <random>

#include "common/errors.h"
#include "common/json_content.h"

namespace common {
namespace {

const char Sample[] = R"(// a weapon
{
  "Name": "R\u00e4der \ud83d\ude00\n\"x\"", // names may hold anything
  "Speeds": [1.50, -2e3, 0],
  "Parts": [
    {"Id": 1, "Big": 18446744073709551615},
    {"Id": 2, "On": true, "None": null}
  ]
})";

TEST(Json, KeepsTheOrderOfTheFile) {
    JsonDocument document = JsonDocument::Parse(Sample, "weapon.json");
    const JsonValue& root = document.Root();
    std::string names;
    for (const JsonValue& member : root) names += std::string(member.Name()) + " ";
    EXPECT_EQ(names, "Name Speeds Parts ");
    EXPECT_EQ(root.At("Name").AsText(),
              "R\xC3\xA4"
              "der \xF0\x9F\x98\x80\n\"x\"");
    EXPECT_EQ(root.At("Speeds")[0].Text(), "1.50"); // unchanged
    EXPECT_EQ(root.At("Speeds")[1].AsDouble(), -2000);
    const JsonValue& parts = root.At("Parts");
    EXPECT_EQ(parts.Count(), 2u);
    EXPECT_EQ(parts[0].At("Big").AsUInt(), ~uint64_t(0));
    EXPECT_TRUE(parts[1].At("On").AsBool());
    EXPECT_TRUE(parts[1].At("None").IsNull());
    EXPECT_EQ(parts[1].At("Id").Location(), "weapon.json:7: Parts[1].Id");
    EXPECT_EQ(root.Find("Absent"), nullptr);
}

std::string ErrorOf(auto&& step) {
    try {
        step();
    } catch (const DataError& error) {
        return error.what();
    }
    return "no error";
}

TEST(Json, ErrorsNameLineAndField) {
    struct {
        std::string Text, Error;
    } const cases[] = {
        {"", "f:1: a value is missing at the end"},
        {"{\n\"a\": 1,\n}", "f:3: the name of a member is missing before '}'"},
        {"{\"a\" 1}", "f:1: ':' is missing before '1}'"},
        {"[1\n2]", "f:2: ',' or ']' is missing before '2]'"},
        {"[1, 2", "f:1: ',' or ']' is missing at the end"},
        {"[01]", "f:1: a number is damaged"},
        {"[1.]", "f:1: a number is damaged"},
        {"[-]", "f:1: a number is damaged"},
        {"[tru]", "f:1: a value is missing before 'tru]'"},
        {"\"a", "f:1: a text has no end"},
        {"\"a\nb\"", "f:1: a text holds a line end or another control character"},
        {"\"\\q\"", "f:1: a text has an unknown escape"},
        {"\"\\ud800x\"", "f:1: half a surrogate pair in a text"},
        {"{\"a\": 1,\n\"b\": 2,\n\"a\": 3}", "f:3: a stands here twice"},
        {"1 2", "f:1: something stands behind the end"},
        {std::string(300, '['), "f:1: too many levels"},
    };
    for (const auto& c : cases) EXPECT_EQ(ErrorOf([&] { JsonDocument::Parse(c.Text, "f"); }), c.Error) << c.Text;

    JsonDocument document = JsonDocument::Parse("{\"a\": [300, 1.5, \"x\"]}", "f");
    const JsonValue& list = document.Root().At("a");
    EXPECT_EQ(ErrorOf([&] { list[0].AsInt(-128, 127); }), "f:1: a[0]: 300 is not between -128 and 127");
    EXPECT_EQ(ErrorOf([&] { list[1].AsInt(); }), "f:1: a[1]: a whole number is wanted");
    EXPECT_EQ(ErrorOf([&] { list[2].AsDouble(); }), "f:1: a[2]: a number is wanted");
    EXPECT_EQ(ErrorOf([&] { list.AsObject(); }), "f:1: a: an object is wanted");
    EXPECT_EQ(ErrorOf([&] { document.Root().At("b"); }), "f:1: b is missing");
}

void Copy(const JsonValue& from, JsonWriter& to) {
    switch (from.GetKind()) {
    case JsonValue::Kind::List:
    case JsonValue::Kind::Object:
        from.IsList() ? to.List(from.Count() < 3) : to.Object();
        for (const JsonValue& item : from) {
            if (from.IsObject()) to.Name(item.Name());
            Copy(item, to);
        }
        to.End();
        return;
    case JsonValue::Kind::Text:
        to.Value(from.Text());
        return;
    case JsonValue::Kind::Number:
        to.Literal(from.Text());
        return;
    case JsonValue::Kind::Bool:
        to.Value(from.AsBool());
        return;
    default:
        to.Null();
    }
}
std::string Rewritten(const JsonValue& value) {
    JsonWriter writer;
    Copy(value, writer);
    return writer.Text();
}

TEST(Json, WritesAndReadsTheSame) {
    JsonWriter writer;
    writer.Object().Name("Name").Value("a\"\\\n\x01").Name("At").List(true).Value(1).Value(2.5).End();
    writer.Name("Empty").List().End().Name("Rows").List().Object().Name("On").Value(true).End().End().End();
    EXPECT_EQ(writer.Text(), R"({
  "Name": "a\"\\\n\u0001",
  "At": [1, 2.5],
  "Empty": [],
  "Rows": [
    {
      "On": true
    }
  ]
}
)");
    std::string once = Rewritten(JsonDocument::Parse(Sample, "f").Root());
    EXPECT_EQ(Rewritten(JsonDocument::Parse(once, "f").Root()), once);
}

// Fuzz test: damaged files are read or rejected with a DataError.
TEST(Json, DamagedFilesDontCrash) {
    std::mt19937 random(5);
    const std::string pieces[] = {"{", "}", "[",  "]",  "\"", "\\u12", "\\",
                                  ",", ":", "//", "\n", "-",  "1e",    std::string(1, '\0')};
    for (int round = 0; round < 20000; ++round) {
        std::string text = Sample;
        for (uint32_t changes = 1 + random() % 4; changes > 0; --changes) {
            size_t at = random() % text.size(), size = random() % 8;
            switch (random() % 4) {
            case 0:
                text.erase(at, size);
                break;
            case 1:
                text[at] = char(random());
                break;
            case 2:
                text.insert(at, pieces[random() % std::size(pieces)]);
                break;
            default:
                text.resize(at + 1);
            }
            if (text.empty()) text = " ";
        }
        try {
            JsonDocument document = JsonDocument::Parse(text, "f");
            Rewritten(document.Root());
        } catch (const DataError&) {
        }
    }
}

TEST(Json, ListsConvertToPackedTexts) {
    for (auto [json, text] : {std::pair(R"("3,4|5")", "3,4|5"),
                              {"[3, 4.50]", "3,4.50"},
                              {"[[31001, 60], [-2]]", "31001,60,-2"},
                              {"[]", ""}})
        EXPECT_EQ(TextOf(JsonDocument::Parse(json, "list").Root()), text);
    for (const char* wrong : {"3", "[true]", "[[{}]]"})
        EXPECT_THROW(TextOf(JsonDocument::Parse(wrong, "list").Root()), DataError) << wrong;
}

} // namespace
} // namespace common
