#include "engine/app/frame_skipper.h"

#include <gtest/gtest.h>

#include "engine/render/command_buffer.h"

namespace engine {

// Frames that look the same as the last one are skipped.
TEST(FrameSkipper, SkipsUnchangedFrames) {
    FrameSkipper still;
    CommandBuffer scene;
    Painter interface;
    auto shows = [&](float width) {
        interface.Begin();
        interface.BeginLayer(0);
        interface.Draw(Sprites::Get(""), {}, vec2(width), Color(), 1, Clip());
        interface.End();
        return still.IsUnchanged(scene, interface);
    };
    EXPECT_FALSE(shows(10));
    EXPECT_TRUE(shows(10));
    EXPECT_FALSE(shows(11));
    EXPECT_TRUE(shows(11));
    scene.DrawFullScreen(1, {}); // a 3D scene may be animated
    EXPECT_FALSE(shows(11));
    EXPECT_FALSE(shows(11));
    scene.Clear();
    int frames = 0; // redrawn now and then, since a window may lose its content
    while (shows(11) && frames < 100) ++frames;
    EXPECT_GT(frames, 5);
    EXPECT_LT(frames, 100);
}

} // namespace engine
