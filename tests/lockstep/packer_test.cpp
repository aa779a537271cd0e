#include <gtest/gtest.h>

#include <random>

#include "lockstep/frame/bit_packer.h"

namespace lockstep {
namespace {

std::vector<std::byte> Bytes(std::initializer_list<int> values) {
    std::vector<std::byte> bytes;
    for (int v : values) bytes.push_back(std::byte(v));
    return bytes;
}

TEST(Packer, LowestBitFirst) {
    BitPacker out;
    bool yes = true;
    int32_t number = -2;
    uint64_t five = 5;
    out.Serialize(number);
    out.Serialize(yes);
    out.Bits(five, 3);
    out.Serialize(number);
    EXPECT_EQ(out.Take(), Bytes({0xFE, 0xFF, 0xFF, 0xFF, 0xEB, 0xFF, 0xFF, 0xFF, 0x0F}));
}

TEST(Packer, ReadsBackValuesOfAllWidths) {
    std::mt19937_64 random(4);
    for (int round = 0; round < 200; ++round) {
        std::vector<std::pair<uint64_t, int>> values;
        std::string text(random() % 20, 'x'), textRead;
        std::vector<std::byte> raw(random() % 20, std::byte(0x5A)), rawRead(raw.size());
        BitPacker out;
        for (int i = 0; i < 40; ++i) {
            int width = 1 + int(random() % 64);
            uint64_t value = random() >> (64 - width);
            values.emplace_back(value, width);
            out.Bits(value, width);
        }
        out.Serialize(text);
        out.Raw(raw.data(), raw.size());
        size_t bits = out.BitsUsed();
        auto data = out.Take();
        BitPacker in(data);
        for (auto [expected, width] : values) {
            uint64_t value = ~uint64_t(0);
            in.Bits(value, width);
            ASSERT_EQ(value, expected);
        }
        in.Serialize(textRead);
        in.Raw(rawRead.data(), rawRead.size());
        ASSERT_EQ(textRead, text);
        ASSERT_EQ(rawRead, raw);
        ASSERT_EQ(in.BitsUsed(), bits);
        ASSERT_LT(in.BitsLeft(), 8u);
    }
}

TEST(Packer, ReadingPastTheEndThrows) {
    auto data = Bytes({1, 2, 3});
    int32_t number = 77;
    std::string text = "kept";
    std::byte raw[4]{};
    for (int skip : {0, 5}) { // byte-aligned and not
        BitPacker in(data);
        uint64_t ignored = 0;
        if (skip) in.Bits(ignored, skip);
        EXPECT_THROW(in.Serialize(number), common::DataError);
        EXPECT_THROW(in.Raw(raw, 4), common::DataError);
        EXPECT_THROW(in.Serialize(text), common::DataError);
        EXPECT_EQ(in.BitsLeft(), size_t(24 - skip));
    }
    EXPECT_EQ(number, 77);
    EXPECT_EQ(text, "kept");
    // Lengths beyond the message are rejected before memory is allocated.
    for (uint32_t length : {5u, 0x7FFFFFFFu, 0x80000000u, 0xFFFFFFFFu}) {
        BitPacker out;
        out.Serialize(length);
        out.Serialize(length);
        auto message = out.Take();
        std::vector<std::byte> bytes;
        EXPECT_THROW(BitPacker(message).Serialize(text), common::DataError) << length;
        EXPECT_THROW(BitPacker(message).Serialize(bytes), common::DataError) << length;
        EXPECT_THROW(BitPacker(message).Count(0, 8), common::DataError) << length;
    }
}

} // namespace
} // namespace lockstep
