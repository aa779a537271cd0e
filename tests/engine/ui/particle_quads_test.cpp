#include <numeric>

#include "engine/render/particles.h"
#include "engine/render/pipeline.h"
#include "tests/engine/ui/ui_test.h"

namespace engine {

// Images are 10, 20 and 30 units wide, so the widths of the quads reveal the drawing order.
struct PanelParticlesTest : InterfaceTest {
    static std::vector<int> Widths() {
        std::vector<int> widths;
        for (const Quad& quad : Interface::Picture().Quads()) widths.push_back(int(std::lround(quad.Box.z * 2)));
        return widths;
    }
    static constexpr const char* Sparks =
        R"("ParticleSystem": {"shape": "Disc", "bursts": [{"count": 3}], "lifetime": [9, 9], "speed": [0, 0], "size": [5, 5]})";
};

TEST_F(PanelParticlesTest, AreDrawnInHierarchyOrder) {
    Add(std::string(R"({"Rect": ["Center", 100, 50, 10, 10], "Image": "White", "Children": [
        {"Rect": ["Center", 0, 0, 20, 20], "Image": "White"},
        {"Rect": ["Center", 7, 0, 0, 0], )") +
        Sparks + R"(}, {"Rect": ["Center", 0, 0, 30, 30], "Image": "White"}]})");
    for (int i = 0; i < 3; ++i) Step();
    ASSERT_EQ(Widths(), (std::vector<int>{10, 20, 10, 10, 10, 30}));
    EXPECT_EQ(Interface::Picture().Quads()[2].Box.x, 107);
    EXPECT_EQ(Interface::Picture().Quads()[2].Box.y, 50);
    EXPECT_EQ(Interface::Picture().Batches().size(), 1u) << "textured particles and plain boxes share a draw call";
}

// An effect made for the 3D world, scaled by 100, in a panel that has moved.
TEST_F(PanelParticlesTest, WorldEffectsInPanelsAreDrawnOnlyThere) {
    Pipeline pipeline(GraphicsDevice::Null());
    Object& panel = Add(R"({"Rect": ["Center", 200, 0, 10, 10]})");
    Add(R"({"Position": [10, 0, 0], "Scale": [100, 100, 100], "ParticleSystem": {"shape": "Star", "loop": true,
         "rate": 100, "lifetime": [9, 9], "speed": [0, 0], "size": [0.2, 0.2], "worldSpace": false}})",
        &panel);
    for (int i = 0; i < 3; ++i) Step();
    pipeline.Collect();
    pipeline.Record(0);
    EXPECT_EQ(pipeline.Commands().Text().find("draw 2 triangles"), std::string::npos);
    ASSERT_FALSE(Widths().empty());
    for (const Quad& quad : Interface::Picture().Quads()) {
        EXPECT_NEAR(quad.Box.x, 210, 0.01);
        EXPECT_NEAR(quad.Box.z, 20, 0.01);
    }
    panel.Rect->Position.x = 0;
    Step();
    EXPECT_NEAR(Interface::Picture().Quads()[0].Box.x, 10, 0.01);
    panel.Rect->Visible = false;
    Step();
    EXPECT_TRUE(Widths().empty());
}

TEST_F(PanelParticlesTest, AStretchedParentDoesNotEnlargeParticles) {
    Add(std::string(R"({"Rect": ["Center", 0, 0, 2, 2], "Scale": [300, 1, 300], "Children": [
        {"Rect": ["Center", 0, 0, 0, 0], )") +
        Sparks + "}]}");
    for (int i = 0; i < 3; ++i) Step();
    EXPECT_EQ(Widths(), (std::vector<int>{10, 10, 10}));
}

// Only quads with a picture mask need draw calls of their own.
TEST_F(PanelParticlesTest, PictureMasksClipChildren) {
    const uint8_t texels[16] = {};
    Sprites::Add("Hole", MakeTexture({.Width = 2, .Height = 2}, texels));
    Add(std::string(R"({"Rect": ["Center", 0, 0, 100, 100], "Children": [
        {"Rect": ["Center", 0, 0, 10, 10], "Image": "White"},
        {"Rect": ["Center", 0, 0, 60, 60], "Mask": {"picture": "Hole"}, "Children": [
            {"Rect": ["Center", 0, 0, 20, 20], "Image": "White"},
            {"Rect": ["Center", 0, 0, 40, 40], "Mask": {"picture": "Hole", "threshold": 0.5}, "Children": [
                {"Rect": ["Center", 0, 0, 0, 0], )") +
        Sparks + R"(}]}]}, {"Rect": ["Center", 0, 0, 30, 30], "Image": "White"}]})");
    for (int i = 0; i < 3; ++i) Step();
    const Painter& picture = Interface::Picture();
    std::vector<int> masks, counts;
    for (const QuadBatch& batch : picture.Batches()) {
        masks.push_back(batch.Mask);
        counts.push_back(int(batch.Count));
    }
    ASSERT_EQ(masks, (std::vector<int>{0, 1, 2, 0}));
    EXPECT_EQ(counts, (std::vector<int>{1, 1, 3, 1}));
    EXPECT_EQ(picture.Mask(2).Around, 1);
    EXPECT_EQ(picture.Quads()[2].ClipBox.z, 20) << "the rectangle still clips";
}

} // namespace engine
