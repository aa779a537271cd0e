#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "client/framework/aes.h"
#include "client/framework/binary_serialize.h"
#include "client/framework/file_utility.h"
#include "client/framework/hash_util.h"
#include "client/framework/heap.h"
#include "client/framework/http_requests.h"
#include "client/framework/multi_key_dictionary.h"
#include "client/framework/small_helpers.h"
#include "engine/app/credentials.h"
#include "engine/app/device.h"

using namespace client;
namespace fs = std::filesystem;

namespace {

struct Files : testing::Test {
    const std::string Folder = (fs::temp_directory_path() / ("files_test" + std::to_string(getpid()))).string();
    std::string At(const std::string& name) const { return Folder + "/" + name; }
    ~Files() override { fs::remove_all(Folder); }
};

TEST_F(Files, AreWrittenMovedAndCopiedAsAWhole) {
    using namespace FileUtility;
    EXPECT_TRUE(SafeWriteAllText(At("a/b.txt"), "old"));
    fs::permissions(At("a/b.txt"), fs::perms::owner_read);
    EXPECT_TRUE(SafeWriteAllLines(At("a/b.txt"), {"one", "two"}));
    EXPECT_EQ(*SafeReadAllLines(At("a/b.txt")), (std::vector<std::string>{"one", "two"}));
    EXPECT_TRUE(SafeCopyFile(At("a/b.txt"), At("a/b.txt"))); // onto itself
    EXPECT_TRUE(SafeRenameFile(At("a/b.txt"), At("a/../a/b.txt")));
    EXPECT_EQ(*SafeReadAllText(At("a/b.txt")), "one\ntwo\n");
    EXPECT_TRUE(SafeCopyDir(Folder, Folder + "-copy", "*.txt"));
    EXPECT_EQ(*SafeReadAllText(Folder + "-copy/a/b.txt"), "one\ntwo\n");
    EXPECT_TRUE(SafeDeleteFiles(Folder + "-copy", "b.*"));
    EXPECT_EQ(GetFilesCount(Folder + "-copy"), 0);
    EXPECT_TRUE(SafeDeleteDir(Folder + "-copy"));
    EXPECT_TRUE(SafeRenameFile(At("a/b.txt"), At("c.txt")));
    EXPECT_EQ(GetFilesCount(Folder), 1);

    EXPECT_FALSE(SafeWriteAllText(At("c.txt/d"), "below a file"));
    EXPECT_EQ(*SafeReadAllText(At("c.txt")), "one\ntwo\n");
    EXPECT_TRUE(SafeDeleteFile(At("none")) && SafeRenameFile(At("none"), At("c.txt")));
    EXPECT_FALSE(SafeDeleteFile("") || SafeCopyFile(At("none"), At("c.txt")) || SafeReadAllText(At("none")));
    EXPECT_THROW(SafeReadAllBase64(At("none")), common::ArgumentNullError);
    EXPECT_EQ(GetFileNameFromUrl("a/b/c.txt"), "/c");
    EXPECT_EQ(GetFileNameFromUrl("a.b/c"), std::nullopt);
    for (const char* path : {"", "/etc/x", "../x", "a/../../x", "a\\..\\x", "a/.."})
        EXPECT_FALSE(StaysInside(path)) << path;
    for (const char* path : {"x", "a/b.c", "a/..b", "http://host/x"}) EXPECT_TRUE(StaysInside(path)) << path;
}

TEST_F(Files, HaveHashes) {
    FileUtility::SafeWriteAllBytes(At("abc"), "abc");
    EXPECT_EQ(HashUtil::GetCRC32(At("abc")), "352441c2");
    EXPECT_EQ(HashUtil::GetMD5(At("abc")), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(HashUtil::GetSHA1(At("abc")), "a9993e364706816aba3e25717850c26c9cd0d89d");
    EXPECT_EQ(HashUtil::GetMD5(At("none")) + HashUtil::GetSHA1(At("none")) + HashUtil::GetCRC32(At("none")), "");
    EXPECT_EQ(Crc32::Compute(0x82F63B78, Crc32::DefaultSeed, "123456789"), 0xE3069283u); // with a table of its own
}

TEST(Compression, RestoresTextsAndDetectsDamage) {
    for (const std::string& text : {std::string(), std::string("Привет\0, ñ", 18), std::string(100000, 'x')}) {
        std::string packed = GZipUtil::CompressString(text);
        EXPECT_EQ(GZipUtil::DecompressString(packed), text);
        for (size_t size = 0; size < std::min(packed.size(), size_t(60)); ++size)
            EXPECT_THROW(GZipUtil::DecompressString(packed.substr(0, size)), common::DataError) << size;
    }
}

struct Answer {
    int32_t Coins = 0;
    std::string Name;
    RECORD(Answer, 0, Coins, Name)
};

TEST(Encryption, MatchesTheBackend) {
    const std::string key = "0123456789abcdef0123456789abcdef", vector = "fedcba9876543210";
    EXPECT_THROW(AES::Encrypt("x"), common::ArgumentError); // no key is set
    AES::SetDefaults(key, vector);
    // As encrypted by another program with the same key.
    EXPECT_EQ(HTTPManager::EncodeParams({{"id", "7"}, {"name", "Zoë"}}), "D7g7MGy/pfTVUtAOZiGwnQ==");
    EXPECT_EQ(HTTPManager::EncodeParams({}).size(), 24u);
    for (int length = 0; length < 40; ++length) { // some contain a "+"
        std::string text(size_t(length), char('a' + length % 26)), cipher = AES::Encrypt(text);
        std::replace(cipher.begin(), cipher.end(), '+', ' ');
        EXPECT_EQ(AES::Decrypt(cipher), text);
    }
    EXPECT_EQ(AES::Decrypt(AES::Encrypt(std::string("a\0\0", 3))), "a");
    EXPECT_EQ(AES::DecryptBytes(AES::EncryptToBytes(std::string("a\0\0", 3))), std::string("a\0\0", 3));
    EXPECT_THROW(AES::Decrypt("no Base64"), common::FormatError);
    EXPECT_THROW(AES::Decrypt("AAAAAAAAAAAAAAAAAAAAAA=="), common::DataError);

    engine::WebReply reply;
    reply.Status = 200;
    reply.Body = '"' + AES::Encrypt(R"({"Coins": 5, "Name": "x"})") + '"';
    EXPECT_EQ(HTTPManager::DecodeResult<Answer>(reply).Coins, 5);
    reply.Status = 500;
    EXPECT_EQ(HTTPManager::DecodeResult<Answer>(reply).Coins, 0);
    reply = {200, "", {}, "\"", engine::WebError::None, ""};
    EXPECT_THROW(HTTPManager::DecodeResult<Answer>(reply), common::FormatError);
    AES::SetDefaults("", "");
}

TEST(ShortIds, ConvertBack) {
    for (int32_t id : {0, 1, 31, 32, 123456789, 1073741823})
        EXPECT_EQ(ShortIdUtils::FromShortId(ShortIdUtils::ToShortId(id)), id);
    EXPECT_EQ(ShortIdUtils::FromShortId(ShortIdUtils::ToShortId(-1)), 1073741823);
    EXPECT_EQ(ShortIdUtils::FromShortId("!!"), 0);
    EXPECT_EQ(BitUtil::SetBit(0, 33, 1), 2);
}

struct Saved {
    std::vector<Answer> Answers;
    double Share = 0;
    bool IsDone = false;
    RECORD(Saved, 0, Answers, Share, IsDone)
};

TEST_F(Files, HoldRecordsAndRejectTruncatedOnes) {
    std::string before = engine::Device::DataFolder();
    engine::Device::SetDataFolder(Folder);
    BinarySerialize::Serialize("a\\b.dat", Saved{{{-3, "x"}, {4, ""}}, 0.25, true});
    Saved read = BinarySerialize::Deserialize<Saved>("a/b.dat");
    EXPECT_EQ(read.Answers.at(0).Coins, -3);
    EXPECT_EQ(read.Share, 0.25);
    EXPECT_TRUE(read.IsDone);
    EXPECT_THROW(BinarySerialize::Deserialize<Answer>("a/b.dat"), common::DataError);
    std::string whole = *FileUtility::SafeReadAllBytes(At("a/b.dat"));
    for (size_t size = 0; size < whole.size(); ++size) {
        FileUtility::SafeWriteAllBytes(At("a/b.dat"), whole.substr(0, size));
        EXPECT_THROW(BinarySerialize::Deserialize<Saved>("a/b.dat"), common::DataError) << size;
    }
    EXPECT_THROW(BinarySerialize::Serialize("../b.dat", read), common::ArgumentError);
    engine::Device::SetDataFolder(before);
}

TEST(Reconnecting, KeepsTheRoomAsASecret) {
    engine::Credentials::SetStore(nullptr);
    EXPECT_FALSE(ReconnectInfo::Instance().IsValid());
    ReconnectInfo::Refresh({"Room7", "eu", "1.0", "42", "host"}, 60000);
    ReconnectInfo info = ReconnectInfo::Instance();
    EXPECT_TRUE(info.IsValid());
    EXPECT_EQ(info.Room, "Room7");
    info.AuthToken = "secret";
    EXPECT_EQ(info.ToString().find("secret"), std::string::npos);
    info.SetTimeout(info.Timeout() - 61000);
    EXPECT_FALSE(info.IsValid());
    ReconnectInfo::Reset();
    EXPECT_EQ(ReconnectInfo::Instance().Room, "");
}

struct Node : IHeapNode {
    int Key;
    explicit Node(int key) : Key(key) {}
    auto operator<=>(const Node& other) const { return Key <=> other.Key; }
    bool operator==(const Node&) const = default;
};

TEST(Heaps, KeepOrderWhileKeysChange) {
    std::vector<std::unique_ptr<Node>> nodes;
    auto heap = Heap<Node*>::CreateMinHeap();
    for (int key : {5, 3, 9, 1, 7, 1, 8}) {
        nodes.push_back(std::make_unique<Node>(key));
        heap.Insert(nodes.back().get());
    }
    auto change = [&](int node, int key) {
        nodes[size_t(node)]->Key = key;
        heap.ModifyValue(nodes[size_t(node)]->HeapIndex, nodes[size_t(node)].get());
    };
    change(2, 0); // up
    change(3, 6); // down
    change(4, 7); // stays
    std::vector<int> keys;
    while (heap.Size() > 0) keys.push_back(heap.ExtractTop()->Key);
    EXPECT_EQ(keys, (std::vector<int>{0, 1, 3, 5, 6, 7, 8}));
    try {
        heap.ExtractTop();
        FAIL();
    } catch (const common::Error& error) {
        EXPECT_STREQ(error.what(), "Heap underflow");
    }
}

TEST(MultiKeys, AreAddedOnFirstAccess) {
    MultiKeyDictionary<std::string, std::string, int> log;
    EXPECT_FALSE(log.ContainsKey("Net", "Port"));
    EXPECT_EQ(log.Count(), 0);
    log["Net"].Set("Port", 3);
    EXPECT_TRUE(log.ContainsKey("Net", "Port"));
    EXPECT_EQ(log.Count(), 1);
}

} // namespace
