#include <filesystem>
#include <set>

#include "common/json.h"
#include "engine/assets/assets.h"
#include "tests/engine/ui/ui_test.h"

// Checks all UI templates of the content.
namespace engine {

static constexpr float MinSize = 18; // canvas units; smaller text is illegible on a phone

// Paths of all UI templates. Some files are a template, such as "UI/Panel", others contain several, such as "UI/Kit".
static std::vector<std::string> InterfaceTemplates() {
    std::vector<std::string> found;
    const std::filesystem::path folder = SourceContentFolder;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
        if (entry.path().extension() != ".json") continue;
        const std::string path = std::filesystem::relative(entry.path(), folder).replace_extension().string();
        const common::JsonDocument file = common::JsonDocument::Load(entry.path().string());
        auto isTemplate = [](const common::JsonValue& json) {
            return json.IsObject() && (json.Find("Rect") || (json.Find("Template") && !json.Find("Position")));
        };
        if (isTemplate(file.Root()))
            found.push_back(path);
        else if (file.Root().IsObject())
            for (const common::JsonValue& each : file.Root())
                if (isTemplate(each)) found.push_back(path + "|" + std::string(each.Name()));
    }
    return found;
}

struct ContentTest : InterfaceTest {
    static std::string PlaceOf(const std::string& path, const Component& component) {
        std::string place;
        for (const Object* it = &component.Owner(); it; it = it->Parent()) place = "/" + it->Name + place;
        return path + ": " + place;
    }
    static void CheckText(const std::string& path, Text& text) {
        const float scale = glm::length(text.Area().World.Y) * text.Scale();
        for (const PlacedGlyph& glyph : text.Layout().Glyphs)
            if (glyph.Size * scale < MinSize - 0.01f) {
                ADD_FAILURE() << PlaceOf(path, text) << ": text size of \"" << text.text << "\" is "
                              << glyph.Size * scale;
                return;
            }
    }
};

TEST_F(ContentTest, TextsAreLegibleAndSpritesExist) {
    const std::vector<std::string> paths = InterfaceTemplates();
    ASSERT_GT(paths.size(), 20u);
    std::set<std::string> missing;
    auto check = [&](const std::string& path, const Component& component, const std::string& sprite) {
        if (!sprite.empty() && !Sprites::Find(sprite) && !IsAsset(sprite))
            missing.insert(PlaceOf(path, component) + ": missing sprite " + sprite);
    };
    for (const std::string& path : paths) {
        // Reading a template validates its fields and colour names. It isn't part of the scene, so no component runs.
        Object* object = nullptr;
        try {
            object = const_cast<Object*>(&Template(path));
        } catch (const common::Error& error) {
            ADD_FAILURE() << error.what();
            continue;
        }
        if (!object->Rect) continue;
        LayOut(*object);
        for (Text* text : object->AllBelow<Text>(Which::All)) {
            SizeOf(text->Owner()); // updates the size of inactive objects, too
            CheckText(path, *text);
        }
        for (Image* image : object->AllBelow<Image>(Which::All)) check(path, *image, image->sprite);
        for (Button* button : object->AllBelow<Button>(Which::All)) {
            check(path, *button, button->pressedSprite);
            check(path, *button, button->disabledSprite);
        }
    }
    for (const std::string& each : missing) ADD_FAILURE() << each;
}

// Pages, and other templates that handle Enter, must also handle Escape.
TEST_F(ContentTest, PagesHandleEscape) {
    // The first two have no previous page. In a battle Escape opens the settings.
    const std::set<std::string> exceptions = {"LaunchView", "LoginView", "WatchNode"};
    auto hears = [](const Object& object, const char* key) {
        return object.GetBelow(*FindClass(key), Which::All) != nullptr;
    };
    for (const std::string& path : InterfaceTemplates()) {
        const std::string name = path.substr(path.rfind('/') + 1);
        if (!path.starts_with("Packages/Prefabs/UI/") || exceptions.contains(name)) continue;
        const Object& page = Template(path);
        const bool leadsOut = hears(page, "BackKey") || !(name.ends_with("View") || hears(page, "EnterKey"));
        EXPECT_TRUE(leadsOut) << path;
    }
}

} // namespace engine
