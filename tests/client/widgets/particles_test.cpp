#include "client/widgets/ui_particles.h"
#include "tests/client/widgets/widget_test.h"

namespace client {

// Masks beside each other have the same stencil id, nested ones the next higher id.
TEST_F(WidgetTest, ParticleMasksAreNumberedByDepth) {
    const Object& panel = Add(R"({"Rect": ["Fill", 0, 0, 0, 0], "UIParticlesManager": {"StencilID": 1}, "Children": [
        {"Name": "A", "Rect": ["Fill", 0, 0, 0, 0], "Image": "White", "UIParticlesMask": {}, "Children": [
            {"Name": "Plain", "Rect": ["Fill", 0, 0, 0, 0], "Children": [
                {"Name": "C", "Rect": ["Fill", 0, 0, 0, 0], "Image": "White", "UIParticlesMask": {"m_RenderType": "Mask"}}]}]},
        {"Name": "B", "Rect": ["Fill", 0, 0, 0, 0], "Image": "White", "UIParticlesMask": {"m_RenderType": "Mask"}}]})");
    Step(0);
    const std::pair<const char*, int> expected[] = {{"A", 1}, {"B", 0}, {"C", 1}};
    for (const auto& [name, number] : expected) {
        const auto* mask = panel.FindBelow(name)->Get<UIParticlesMask>();
        EXPECT_EQ(mask->StencilID, number) << name;
        ASSERT_TRUE(mask->OwnMaterial());
        EXPECT_EQ(mask->OwnMaterial()->Values.Float(engine::Property("_ParticlesMask")), float(number)) << name;
    }
}

} // namespace client
