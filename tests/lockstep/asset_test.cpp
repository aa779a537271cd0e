#include "lockstep/assets/asset.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <random>

#include "common/file.h"
#include "common/log.h"
#include "common/ordered_map.h"
#include "lockstep/assets/entity_template.h"
#include "lockstep/assets/map.h"
#include "lockstep/assets/read.h"
#include "tests/content_folder.h"

namespace lockstep::tests {
namespace {

enum class Mood : uint8_t { Calm, Angry = 4, Loud = 8 };
ENUM_NAMES(Mood, Calm, Angry, Loud)

struct Part {
    int32_t Id = 7;
    std::string Text = "old";
    RECORD(Part, 0, Id, Text)
};
struct Everything {
    int8_t Small = 0;
    uint64_t Big = 0;
    bool Plain = false;
    Bool32 Wide;
    FixedNum Number, TextNumber;
    FixedVector3 Place;
    FixedQuaternion Turned, Exact;
    Mood First{}, Second{}, Third{};
    std::vector<Part> Parts;
    std::array<int32_t, 3> Three{1, 2, 3};
    std::map<int32_t, Part> ById;
    common::OrderedMap<std::string, int32_t> ByName;
    BitSet22 Bits;
    AssetRef<SimMap> Map;
    AssetLink Link;
    int32_t Absent = 42;
    RECORD(Everything, 0, Small, Big, Plain, Wide, Number, TextNumber, Place, Turned, Exact, First, Second, Third,
           Parts, Three, ById, ByName, Bits, Map, Link, Absent)
};

TEST(ReadValue, ReadsEveryTypeOfField) {
    auto document = common::JsonDocument::Parse(R"({
        "Small": -128, "Big": 18446744073709551615, "Plain": true, "Wide": true,
        "Number": 0.1, "TextNumber": "-1.5", "Place": [1, "2.5", -3],
        "Turned": [0, 90, 0], "Exact": [0, 0, 0, 1],
        "First": "Angry", "Second": 8, "Third": "Angry|Loud",
        "Parts": [{"Id": 1}, {"Text": "new"}], "Three": [9],
        "ById": {"-5": {"Id": 5}}, "ByName": [{"Key": "b", "Value": 2}, {"Key": "a", "Value": 1}],
        "Bits": [0, 21], "Map": "Resources/Maps/Small.json", "Link": 12
    })",
                                                "f");
    Everything v;
    ReadValue(document.Root(), v);
    EXPECT_EQ(v.Small, -128);
    EXPECT_EQ(v.Big, ~uint64_t(0));
    EXPECT_TRUE(v.Plain && v.Wide);
    EXPECT_EQ(v.Number.Raw, 6554);
    EXPECT_EQ(v.TextNumber.Raw, -98304);
    EXPECT_EQ(v.Place, (FixedVector3{1, FixedNum::FromRaw(163840), -3}));
    EXPECT_EQ(v.Turned, FixedQuaternion::Euler({0, 90, 0}));
    EXPECT_EQ(v.Exact, FixedQuaternion::Identity());
    EXPECT_EQ(common::Format("{0} {1} {2}", v.First, v.Second, v.Third), "Angry Loud 12");
    ASSERT_EQ(v.Parts.size(), 2u);
    EXPECT_EQ(v.Parts[0].Text + v.Parts[1].Text, "oldnew");
    EXPECT_EQ(v.Parts[1].Id, 7);
    EXPECT_EQ(v.Three, (std::array<int32_t, 3>{9, 2, 3}));
    EXPECT_EQ(v.ById.at(-5).Id, 5);
    std::string names;
    for (auto [name, number] : v.ByName) names += name + std::to_string(number);
    EXPECT_EQ(names, "b2a1");
    EXPECT_EQ(v.Bits.Words[0], 1u | 1u << 21);
    EXPECT_EQ(v.Map.Id, AssetIdOf("Maps/Small"));
    EXPECT_EQ(v.Link.Id.Value, 12u);
    EXPECT_EQ(v.Absent, 42);
}

std::string ErrorOf(auto&& step) {
    try {
        step();
    } catch (const common::DataError& error) {
        return error.what();
    }
    return "no error";
}

TEST(ReadValue, ErrorsNameFileLineAndField) {
    struct {
        const char *Text, *Error;
    } const cases[] = {
        {"{\"Smal\": 1}", "f:1: Smal: there is no such field"},
        {"{\"Small\": 128}", "f:1: Small: 128 is not between -128 and 127"},
        {"{\"Small\": 1.5}", "f:1: Small: a whole number is wanted"},
        {"{\"Plain\": 1}", "f:1: Plain: true or false is wanted"},
        {"{\"Number\": \"1..5\"}", "f:1: Number: \"1..5\" is no number that fits"},
        {"{\"Number\": 1e30}", "f:1: Number: \"1e30\" is no number that fits"},
        {"{\"Place\": [1, 2]}", "f:1: Place: 3 numbers are wanted"},
        {"{\"First\": \"Angri\"}", "f:1: First: \"Angri\" is none of Calm, Angry, Loud"},
        {"{\"Parts\": [\n{\"Id\": 1},\n{\"Id\": \"1\"}]}", "f:3: Parts[1].Id: a whole number is wanted"},
        {"{\"Three\": [1, 2, 3, 4]}", "f:1: Three: at most 3 values fit"},
        {"{\"ById\": {\"x\": {}}}", "f:1: ById.x: the name must be a whole number"},
        {"{\"Bits\": [22]}", "f:1: Bits[0]: 22 is not between 0 and 21"},
        {"{\"Link\": \"../secret\"}", "f:1: Link: \"../secret\" is no path of the content folder"},
        {"[]", "f:1: an object is wanted"},
    };
    for (const auto& c : cases) {
        Everything value;
        EXPECT_EQ(ErrorOf([&] { ReadValue(common::JsonDocument::Parse(c.Text, "f").Root(), value); }), c.Error);
    }
}

// An asset that can link to another one, or fail to load.
class Linked : public SimAsset {
  public:
    AssetRef<Linked> Next;
    std::string Fault;
    RECORD(Linked, 0, Next, Fault)
    std::string_view ClassName() const override { return TypeName; }
    void Read(const common::JsonValue& json) override { ReadValue(json, *this); }
    void Loaded(AssetRegistry& assets) override {
        if (!Fault.empty()) throw common::ArgumentError(Fault);
        const Linked* next = assets.Find<Linked>(Next);
        Length = 1 + (next ? next->Length : 0);
    }
    int Length = 0;
};
REGISTER_ASSET(Linked);

class AssetTest : public ::testing::Test {
  protected:
    AssetTest() : Folder(std::filesystem::path(::testing::TempDir()) / ("assets" + std::to_string(getpid()))) {
        std::filesystem::create_directories(Folder);
        SetContentFolder(Folder);
        common::SimLog::Init(
            {}, [this](std::string_view line) { Log += std::string(line) + "\n"; },
            [this](std::string_view line) { Log += std::string(line) + "\n"; }, {});
    }
    ~AssetTest() override {
        common::SimLog::Reset();
        SetContentFolder(TestContentFolder);
        std::filesystem::remove_all(Folder);
    }
    void Write(const std::string& name, std::string_view text) {
        std::filesystem::create_directories((Folder / name).parent_path());
        std::ofstream(Folder / name) << text;
    }
    std::string FindError(std::string_view path) {
        std::string error = ErrorOf([&] { Assets.Find(path); });
        size_t folder = error.find(Folder.string() + "/");
        return folder == error.npos ? error : error.erase(folder, Folder.string().size() + 1);
    }

    std::filesystem::path Folder;
    std::string Log;
    AssetRegistry Assets;
};

TEST_F(AssetTest, LoadsLinkedAssets) {
    Write("A.json", R"({"Class": "Linked", "Next": "Sub/B|Two"})");
    Write("Sub/B.json",
          R"({"Assets": {"One": {"Class": "Linked"}, "Two": {"Class": "Linked", "Id": 77, "Next": "Sub/B|One"}}})");
    auto* a = Assets.Find<Linked>("Resources/A");
    ASSERT_TRUE(a);
    EXPECT_EQ(a->Length, 3); // each is loaded after what it links to
    EXPECT_EQ(a->Id, AssetIdOf("A"));
    EXPECT_EQ(a->Next.Id.Value, 77u); // the id given in the file
    EXPECT_EQ(Assets.Find<Linked>(a->Next), Assets.Find("Sub/B|Two"));
    EXPECT_EQ(Assets.All().size(), 3u);
    EXPECT_EQ(Log, "");

    EXPECT_EQ(Assets.Find<SimMap>("A"), nullptr);
    EXPECT_EQ(Assets.Find("Absent"), nullptr);
    EXPECT_EQ(Assets.Find("Sub/B|Three"), nullptr);
    EXPECT_EQ(Assets.Find(AssetId{5}), nullptr);
    EXPECT_EQ(std::count(Log.begin(), Log.end(), '\n'), 4) << Log;
}

TEST_F(AssetTest, ReplacesNamedConstants) {
    Write("A.json", R"({"Names": {"its twin": "B", "some id": 77}, "Class": "Linked", "Id": "$some id",
        "Next": "$its twin"})");
    Write("B.json", R"({"Class": "Linked"})");
    auto* a = Assets.Find<Linked>("A");
    ASSERT_TRUE(a);
    EXPECT_EQ(std::pair(a->Id.Value, a->Length), std::pair(uint64_t(77), 2));
}

TEST_F(AssetTest, SupportsCircularLinks) {
    Write("A.json", R"({"Class": "Linked", "Next": "B"})");
    Write("B.json", R"({"Class": "Linked", "Next": "A"})");
    EXPECT_EQ(Assets.Find<Linked>("A")->Next, AssetRef<Linked>(Assets.Find<Linked>("B")));
}

TEST_F(AssetTest, InvalidFilesLoadNothing) {
    struct {
        const char *Text, *Error;
    } const cases[] = {
        {"{\"Class\": \"Linkd\"}", "B.json:1: Class: there is no class Linkd"},
        {"{\"Next\": 1}", "B.json:1: Class is missing"},
        {"{\"Class\": \"Linked\",\n\"Nxt\": 1}", "B.json:2: Nxt: there is no such field"},
        {"{\"Class\": \"Linked\",\n\"Next\": \"C\"}", "B.json:2: Next: there is no asset C"},
        {"{\"Class\": \"Linked\", \"Id\": 0}", "B.json:1: Id: 0 stands for no asset"},
        {"{\"Class\": \"Linked\", \"Fault\": \"bad\"}", "B.json:1: bad"},
        {"{\"Class\": ", "B.json:1: a value is missing at the end"},
        {"[]", "B.json:1: an object is wanted"},
    };
    Write("A.json", R"({"Class": "Linked", "Next": "B"})");
    for (const auto& c : cases) {
        Write("B.json", c.Text);
        EXPECT_EQ(FindError("A"), c.Error);
        EXPECT_TRUE(Assets.All().empty());
    }
    Write("B.json", R"({"Class": "Linked"})");
    EXPECT_EQ(Assets.Find<Linked>("A")->Length, 2);
}

TEST_F(AssetTest, StaysInTheContentFolder) {
    for (const char* path : {"../A", "/etc/passwd", "A/../../B", "A//B", "", "./A", "C:\\A", "Resources/", "A/"})
        EXPECT_NE(ErrorOf([&] { ContentFile(path); }), "no error") << path;
    EXPECT_EQ(ContentFile("Resources/DB/Weapon"), Folder.string() + "/DB/Weapon.json");
    EXPECT_EQ(ContentFile("Lua/main.lua"), Folder.string() + "/Lua/main.lua");
}

TEST_F(AssetTest, RejectsInvalidMaps) {
    struct {
        const char *Fields, *Error;
    } const cases[] = {
        {"", "M.json:1: Min must lie below Max"},
        {"\"StaticColliders\": [{}]", "M.json:1: StaticColliders[0]: a box needs HalfExtents above 0"},
        {"\"StaticColliders\": [{\"Shape\": \"Sphere\", \"Radius\": 1, \"Layer\": \"X\"}]",
         "M.json:1: StaticColliders[0]: the map has no layer X"},
        {"\"StaticColliders\": [{\"Shape\": \"Sphere\", \"Radius\": 1, \"Position\": [0, 0, 6]}]",
         "M.json:1: StaticColliders[0]: the collider lies outside the map"},
        {"\"Entities\": [{\"Template\": \"T\"}]", "M.json:1: Entities[0].Template: there is no asset T"},
        {"\"Layers\": [\"A\", \"A\"]", "M.json:1: two layers have the same name, or one has none"},
    };
    for (const auto& c : cases) {
        std::string fields = c.Fields;
        Write("M.json", "{\"Class\": \"SimMap\"" +
                            (fields.empty() ? "" : ", \"Min\": [-5, 0, -5], \"Max\": [5, 5, 5], " + fields) + "}");
        EXPECT_EQ(FindError("M"), c.Error);
    }
}

// Fuzz test: damaged files are loaded whole or rejected with a DataError.
TEST_F(AssetTest, DamagedFilesDontCrash) {
    ComponentRegistry::Initialize(nullptr);
    std::mt19937 random(3);
    std::map<std::string, std::string> files;
    for (const char* name : {"Maps/Small.json", "Templates/Framework.json", "Settings.json"})
        files[name] = common::ReadFile(TestContentFolder + "/" + name);
    int loaded = 0;
    for (int round = 0; round < 80; ++round) {
        for (const auto& [name, text] : files) {
            std::string damaged = text;
            for (uint32_t changes = random() % 3; changes > 0; --changes) {
                size_t from = random() % damaged.size(), to = random() % damaged.size(), size = random() % 12;
                if (random() % 2)
                    damaged.replace(to, size, damaged, from, size);
                else
                    damaged[to] = "0\"{}[],:-9e."[random() % 12];
            }
            Write(name, damaged);
        }
        AssetRegistry assets;
        for (const char* path : {"Maps/Small", "Settings"}) try {
                size_t before = assets.All().size();
                bool found = assets.Find(path) != nullptr;
                loaded += found;
                EXPECT_EQ(found, assets.All().size() > before);
            } catch (const common::DataError&) {
            }
    }
    EXPECT_GT(loaded, 15);
}

TEST(SmallMap, IsComplete) {
    SetContentFolder(TestContentFolder);
    ComponentRegistry::Initialize(nullptr);
    AssetRegistry assets;
    const auto* map = assets.Find<SimMap>("Maps/Small");
    ASSERT_TRUE(map);
    EXPECT_EQ(map->LayerMask("Fov"), 4);
    EXPECT_EQ(map->LayerMask("Nothing"), 0);
    EXPECT_EQ(map->StaticColliders[5].LayerIndex, map->LayerIndex("Fov"));
    EXPECT_EQ(map->StaticColliders[3].Orientation, FixedQuaternion::Euler({0, 45, 0}));
    EXPECT_EQ(map->EntityTemplateAt(0), assets.Find("Templates/Framework|Barrel"));
    EXPECT_EQ(assets.Find<SimulationSettings>("Settings")->EntityCapacity, 512);
}

} // namespace
} // namespace lockstep::tests
