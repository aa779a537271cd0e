#include "common/json_record.h"

#include <gtest/gtest.h>

#include "common/errors.h"

using namespace common;

namespace {

enum class Mood : uint8_t { Bad, Good };
struct Entry {
    int32_t Id = 0;
    RECORD(Entry, 0, Id)
    static std::string JsonName(std::string_view field) { return LowerFirst(field); }
};
struct Message {
    std::string Name;
    std::optional<std::string> Note;
    Mood Felt = Mood::Bad;
    double Speed = 0;
    std::vector<Entry> List;
    std::map<int32_t, int32_t> Counts;
    JsonText Rest;
    RECORD(Message, 0, Name, Note, Felt, Speed, List, Counts, Rest)
};

TEST(JsonRecords, AreWrittenAndReadByTheirFields) {
    Message message{"a\"b", {}, Mood::Good, 1.5, {{7}, {8}}, {{3, 4}}, {R"({"x":[1,null]})"}};
    std::string text = R"({"Name":"a\"b","Note":null,"Felt":1,"Speed":1.5,"List":[{"id":7},{"id":8}],)"
                       R"("Counts":{"3":4},"Rest":{"x":[1,null]}})";
    EXPECT_EQ(ToJson(message), text);
    EXPECT_EQ(ToJson(FromJson<Message>(text)), text);
}

TEST(JsonRecords, ReadNestedAndTextualNumberLists) {
    const std::vector<int32_t> numbers = {1, 100, 3, 10};
    for (const char* text : {"[1, 100, 3, 10]", "[[1, 100], [3, 10]]", R"("1,100,3,10")", R"(" 1, 100, 3,10")"})
        EXPECT_EQ(FromJson<std::vector<int32_t>>(text), numbers) << text;
    EXPECT_TRUE(FromJson<std::vector<int32_t>>(R"("")").empty());
    for (const char* text : {R"("1,x")", R"("1,,2")", R"([1, "2"])", "7", "[1.5]", "[3000000000]"})
        EXPECT_THROW(FromJson<std::vector<int32_t>>(text), DataError) << text;
}

TEST(JsonRecords, ReadingIgnoresCaseAndUnknownMembers) {
    auto message = FromJson<Message>(R"({"NAME": null, "note": "n", "unknown": {"a": 1}, "list": [{"ID": 5}]})");
    EXPECT_EQ(message.Name, "");
    EXPECT_EQ(message.Note, "n");
    EXPECT_EQ(message.List.at(0).Id, 5);
    for (const char* wrong : {"", "<html>", "[]", R"({"Felt": 300})", R"({"List": 1})", R"({"Counts": {"a": 1}})"})
        EXPECT_THROW(FromJson<Message>(wrong), DataError) << wrong;
}

} // namespace
