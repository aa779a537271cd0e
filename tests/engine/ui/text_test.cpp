#include <deque>

#include "tests/engine/ui/ui_test.h"

namespace engine {

struct TextTest : InterfaceTest {
    Text& Make(const std::string& fields) {
        return *Add(R"({"Rect": ["Center", 0, 0, 300, 100], "Text": {)" + fields + "}}").Get<Text>();
    }
};

TEST_F(TextTest, TagsSetColoursSizesAndIcons) {
    struct Case {
        const char* Text;
        size_t Glyphs;
        const char* Why;
    };
    const Case cases[] = {
        {"abc", 3, "plain"},
        {"a<color=#FF0000>b</color>c", 3, "closed"},
        {"a<color=Gold>b<size=30>c<size=50%>d", 4, "open to the end"},
        {"<sprite=Skull> 6", 3, "an icon is one glyph"},
        {"<sprite=42>", 2, "a number is its digits"},
        {"<sprite=7 color=#00FF00>", 1, "with a colour"},
        {"a < b", 5, "no tag"},
        {"<color=nothing>", 15, "a wrong tag is text"},
        {"</size></color>x", 1, "nothing to close"},
        {"\xff\xd0", 2, "broken bytes"},
        {"Привет, Ёж", 10, "Cyrillic"},
    };
    for (const Case& each : cases) {
        TextLayout layout;
        Fonts::LayOut(each.Text, {}, layout);
        EXPECT_EQ(layout.Glyphs.size(), each.Glyphs) << each.Text << ": " << each.Why;
    }
    TextLayout byPlayer;
    Fonts::LayOut("<size=900>me", {.Tags = false}, byPlayer);
    EXPECT_EQ(byPlayer.Glyphs.size(), 12u);
}

TEST_F(TextTest, LinesWrapOrEndWithAnEllipsis) {
    const char* const words = "one two three four five six";
    TextLayout layout;
    Fonts::LayOut(words, {.Size = 20, .Width = 100, .Wrap = true}, layout);
    ASSERT_GT(layout.Lines.size(), 2u);
    for (const TextLine& line : layout.Lines) EXPECT_LE(line.Width, 100.5f);
    Fonts::LayOut(words, {.Size = 20, .Width = 100, .Wrap = true, .MaxLines = 2}, layout);
    EXPECT_EQ(layout.Lines.size(), 2u);
    EXPECT_TRUE(layout.IsCut);
    EXPECT_LE(layout.Lines[1].Width, 100.5f);
    Fonts::LayOut(words, {.Size = 20, .Width = 100}, layout);
    EXPECT_TRUE(layout.IsCut && layout.Lines.size() == 1 && layout.Size.x <= 100.5f);
    Fonts::LayOut("Donaudampfschifffahrtsgesellschaft", {.Size = 20, .Width = 100, .Wrap = true}, layout);
    EXPECT_GT(layout.Lines.size(), 1u); // breaks within a word longer than a line
    Fonts::LayOut("<sprite=Coin> 50 <sprite=Gem> 20", {.Size = 20, .Width = 75, .Wrap = true}, layout);
    ASSERT_EQ(layout.Lines.size(), 2u);
    EXPECT_TRUE(layout.Glyphs[layout.Lines[0].End].Icon) << "no line break between an icon and its number";
    Fonts::LayOut("a\n\nb", {}, layout);
    EXPECT_EQ(layout.Lines.size(), 3u);
}

TEST_F(TextTest, PreferredSizesNeedNoFrameAndLongTextShrinks) {
    Text& label = Make(R"("text": "Спасибо", "size": 24)");
    const float width = label.PreferredWidth();
    EXPECT_GT(width, 60);
    label.text = "Спасибо, Спасибо";
    EXPECT_GT(label.PreferredWidth(), width * 2);
    EXPECT_EQ(label.Scale(), 1);
    SetWidth(label.Owner(), 50);
    SizeOf(label.Owner());
    EXPECT_LE(label.Layout().Size.x * label.Scale(), 50.01f);
    EXPECT_GE(label.DrawnSize(), 18); // not smaller than readable: ends with an ellipsis

    Text& lines =
        Make(R"("text": "all of this is far too long for a small box, whatever one does", "size": 40, "wrap": true)");
    EXPECT_GT(lines.PreferredHeight(300), 100);
    SizeOf(lines.Owner());
    EXPECT_LT(lines.DrawnSize(), 40);
    EXPECT_LE(lines.Layout().Size.y, 101);
}

TEST_F(TextTest, TheAtlasEvictsIdleShapesAndGrows) {
    Atlas atlas;
    std::vector<Shape> letters(1200);
    auto show = [&](size_t from, size_t to) {
        atlas.NextFrame();
        for (size_t i = from; i < to; ++i) {
            letters[i].Range = 6;
            letters[i].Lines = [i] { return Outline::FromPath("R0 0 " + std::to_string(30 + i % 9) + " 40 2"); };
            EXPECT_TRUE(atlas.Use(letters[i]));
        }
    };
    show(0, 1200); // all in one frame: it must grow
    EXPECT_EQ(atlas.ShapeCount(), 1200u);
    const int height = atlas.Height();
    std::deque<Shape> others(2400); // used one after the other: evicted, without growing
    for (size_t i = 0; i < others.size(); ++i) {
        if (i % 400 == 0)
            for (uint32_t frame = 0; frame <= Atlas::Idle; ++frame) atlas.NextFrame();
        others[i].Range = 6;
        others[i].Lines = [] { return Outline::FromPath("O20 20 24"); };
        EXPECT_TRUE(atlas.Use(others[i]));
    }
    EXPECT_EQ(atlas.Height(), height);
    const size_t count = atlas.ShapeCount();
    show(0, 100); // evicted shapes are rendered again
    EXPECT_EQ(atlas.ShapeCount(), count + 100);
}

} // namespace engine
