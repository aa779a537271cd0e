#include <cstdio>
#include <exception>
#include <string>

#include "client/framework/logger_manager.h"
#include "client/setup/hot_update_manager.h"
#include "engine/app/application.h"
#include "tools/training/scene/agent_components.h"
#include "tools/training/scene/training_scene.h"

// Learning agents in a window: agents [POLICY [RECORDING_FOLDER [SCENE]]]. A trainer or the stored policy controls
// them; without either the player does, whose observations and actions can be recorded.
int main(int count, char** arguments) {
    const auto argument = [&](int index, const char* otherwise) -> std::string {
        return count > index ? arguments[index] : otherwise;
    };
    try {
        client::LoggerManager::OpenConsole();
        client::HotUpdateManager::UseEarlierDownloads();
        engine::Application app({.Title = "Battle", .FitsScreen = true});
        training::BattleDemoRecorder::Folder = argument(2, "");
        training::OpenTrainingScene(argument(3, "AITrainingGame"), argument(1, ""));
        app.Run();
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}
