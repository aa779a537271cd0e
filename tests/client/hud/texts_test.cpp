#include <filesystem>

#include "client/hud/knapsack_control.h"
#include "client/hud/ui_weapon_item.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/tables/newbie_asset_config.h"
#include "client/tables/prop_asset_config.h"
#include "client/widgets/duv_text.h"
#include "engine/app/input.h"
#include "tests/engine/ui/ui_test.h"

// All texts of the battle's display must fit, in every language of the game.
namespace client {

using namespace engine;

struct HudTextsTest : InterfaceTest {
    static constexpr float LeastSize = 18;
    ~HudTextsTest() override { BaseConfig::SetLanguageKey(m_before); }

    void Check(const std::string& place, DuvText& text, const std::string& key) {
        for (const bool isByTouch : {true, false}) {
            Input::SetUsesTouch(isByTouch);
            CheckWords(place, text, MultilingualAssetConfig::GetContentByKey(key));
        }
    }
    void CheckWords(const std::string& place, DuvText& text, const std::string& words) {
        text.text = words;
        if (words.empty()) return;
        LayOut(*Panel);
        const std::string what = BaseConfig::languageKey() + " " + place + ": \"" + text.text + "\"";
        const vec2 size = SizeOf(text.Owner());
        EXPECT_GE(text.DrawnSize(), LeastSize) << what;
        if (!text.wrap && size.x > 0) { // may be scaled down, but not cut off
            EXPECT_LE(text.PreferredWidth() * (text.fit ? LeastSize / text.size : 1), size.x + 1) << what;
        }
        for (const vec2 corner : CornersOf(text.Owner())) {
            EXPECT_LE(std::abs(corner.x), 640) << what;
            EXPECT_LE(std::abs(corner.y), 360) << what;
        }
    }
    Object* Panel = nullptr;

  private:
    std::string m_before = BaseConfig::languageKey();
};

TEST_F(HudTextsTest, AllFitInEveryLanguage) {
    std::vector<std::string> tips, lessons, weapons;
    for (const AssetPropData& prop : PropAssetConfig::Instance().props)
        if (prop.triggerShot) weapons.push_back(prop.nameKey);
    for (const AssetTipData& tip : BattleAssetConfig::Instance().tipList) tips.push_back(tip.key);
    for (const AssetNewbieData& each : NewbieAssetConfig::Instance().targets) lessons.push_back(each.txt2Key);
    ASSERT_GT(tips.size(), 5u);

    int checked = 0;
    Root->SetActive(false); // keeps the components' code from running
    const std::filesystem::path folder = std::filesystem::path(SourceContentFolder) / "Packages/Prefabs/UI/Game";
    for (const auto& file : std::filesystem::directory_iterator(folder)) {
        if (file.path().extension() != ".json") continue;
        const std::string name = file.path().stem();
        if (name == "EmoteWheel" || name == "BuffIcons") continue; // parts of other panels
        Panel = &Instantiate(Template("Packages/Prefabs/UI/Game/" + name), Root.Get());
        for (const AssetOpenLanguageData& language : BaseConfig::OpenLanguages()) {
            BaseConfig::SetLanguageKey(language.languageKey);
            for (DuvText* text : Panel->AllBelow<DuvText>(Which::All)) {
                const std::string place = name + "/" + text->Owner().Name;
                if (!text->textKey.empty()) {
                    Check(place, *text, text->textKey);
                    ++checked;
                }
                if (text->Owner().Name == "GuideText")
                    for (const std::string& tip : tips) {
                        Check(place, *text, tip);
                        ++checked;
                    }
                if (text->Owner().Name == "Name" &&
                    (text->Owner().GetAbove<UIWeaponItem>() || text->Owner().GetAbove<KnapsackWeaponItem>()))
                    for (const std::string& weapon : weapons) {
                        Check(place, *text, weapon);
                        ++checked;
                    }
                if (text->Owner().Name == "SaysText" || text->Owner().Name == "Line")
                    for (const std::string& lesson : lessons) {
                        Check(place, *text, lesson);
                        ++checked;
                    }
            }
        }
        Panel->Destroy();
    }
    EXPECT_GT(checked, 150);
}

} // namespace client
