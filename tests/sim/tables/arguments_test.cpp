#include "sim/tables/arguments.h"

#include <gtest/gtest.h>

#include "common/errors.h"

namespace sim::tests {
namespace {

using namespace CombatUtils;

TEST(TablesArguments, Integers) {
    const struct {
        const char* Text;
        std::vector<int32_t> List;
    } cases[] = {{"", {}},
                 {"  ", {}},
                 {" 3 , 4 ", {3, 4}},
                 {"1,,2", {1, 0, 2}},
                 {"5,", {5, 0}},
                 {"2.9,-1.5", {2, -2}},
                 {"1,2,3", {1, 2, 3}}};
    for (const auto& each : cases) EXPECT_EQ(ParseIntArguments(each.Text), each.List) << each.Text;
    EXPECT_EQ(ParseIntArguments(" ", {7}), std::vector<int32_t>{7});
    std::vector<int32_t> list{1};
    ParseIntArguments("2,3", &list);
    EXPECT_EQ(IntArgumentsToString(list), "1,2,3");
    for (const char* wrong : {"1.2.3", "a", ".", "1;2"})
        EXPECT_THROW(ParseIntArguments(wrong), common::FormatError) << wrong;
}

TEST(TablesArguments, NumbersAndVectors) {
    using V = std::vector<ArgumentValue>;
    const FixedNum n1 = 1, n5 = 5, n7 = 7, n8 = 8;
    const struct {
        const char* Text;
        V List;
    } cases[] = {{"", {}},
                 {"7,8", {n7, n8}},
                 {"(1,2)", {FixedVector2{1, 2}}},
                 {"(1,2,3)", {FixedVector3{1, 2, 3}}},
                 {"(1)", {}},
                 {"(1,2),(3,4)", {FixedVector2{1, 2}, FixedVector2{3, 4}}},
                 {"5,(1, 2),(3,4,5),7", {n5, FixedVector2{1, 2}, FixedVector3{3, 4, 5}, n7}},
                 {"1,(2,3", {n1, FixedVector2{2, 3}}},
                 {"(", {}},
                 {"1.25", {FixedNum::FromRaw(81920)}}};
    for (const auto& each : cases) EXPECT_EQ(ParseArguments(each.Text), each.List) << each.Text;
    EXPECT_EQ(ToInt(ParseArguments("-1.5")[0]), -2);
    EXPECT_THROW(ToInt(ParseArguments("(1,2)")[0]), common::InvalidCastError);
}

TEST(TablesArguments, AssetIdsAndOtherTypes) {
    AssetId ids[] = {{9}, {9}, {9}, {9}};
    ParseAssetGuidArguments("12,x,34", std::span(ids, 2));
    EXPECT_EQ(ids[0].Value, 12u);
    EXPECT_EQ(ids[1].Value, 0u);
    EXPECT_EQ(ids[2].Value, 9u);
    std::vector<float> floats;
    ParseArguments("1.5, 2", &floats);
    EXPECT_EQ(floats, (std::vector<float>{1.5f, 2}));
    EXPECT_THROW(ParseArguments("1,,2", &floats), common::FormatError);
}

} // namespace
} // namespace sim::tests
