#include <cstdlib>

#include "client/widgets/widget_sheet.h"
#include "engine/app/application.h"
#include "tests/client/widgets/widget_test.h"

namespace client {

// Saves images of all widgets for visual inspection:
//     PICTURES=/tmp build/tests/tests_client --gtest_filter='WidgetSheet.*'
TEST(WidgetSheet, IsSavedOnRequest) {
    const char* folder = std::getenv("PICTURES");
    if (!folder) GTEST_SKIP() << "PICTURES isn't set";
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    setenv("SDL_AUDIODRIVER", "dummy", 0);
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Title = "Widgets", .Width = 1600, .Height = 720, .Samples = 1});
    DrawWidgetSheet(folder);
}

} // namespace client
