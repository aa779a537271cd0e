#include <cstdio>
#include <filesystem>

#include "client/screens/offline_battle.h"
#include "client/tables/effect_asset_config.h"
#include "client/views/camera_follow.h"
#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "tools/pictures/pictures.h"

namespace tools {

// Twelve effects on each sheet, row by row in the order of the table, at three moments.
int TakeEffectPictures(const std::string& folder) {
    DrawInto(folder);
    engine::Application app({.Title = "Effects"});
    client::OfflineBattleScene battle({.Steered = true});
    app.DrawsPixels = false;
    for (int i = 0; i < 470; ++i) app.Frame(1 / 30.);
    const glm::vec3 middle = client::CameraFollow::Instance->PlayerPosition();
    const auto& effects = client::EffectAssetConfig::Instance().effects;
    constexpr int Columns = 4, Rows = 3;
    int sheet = 0, shown = 0;
    std::vector<engine::Object*> made;
    for (size_t i = 0; i < effects.size(); ++i) {
        if (!effects[i].NoModel()) {
            const int column = shown % Columns, row = shown / Columns;
            const float high = effects[i].Position == client::EffectMountPoint::Bottom ? 0.05f : 1;
            made.push_back(&engine::Instantiate(engine::Load<engine::Object>(effects[i].Model)));
            made.back()->Position = middle + glm::vec3((float(column) - 1.5f) * 3.7f, high, (1 - float(row)) * 3.2f);
            std::printf("sheet %d, %d-%d: %s\n", sheet + 1, row + 1, column + 1, effects[i].Name.c_str());
            ++shown;
        }
        if (shown < Columns * Rows && i + 1 < effects.size()) continue;
        ++sheet;
        for (const auto& [moment, frames] : {std::pair{"a", 2}, {"b", 6}, {"c", 12}}) {
            for (int frame = 0; frame < frames; ++frame) {
                app.DrawsPixels = frame + 2 >= frames;
                app.Frame(1 / 30.);
            }
            Save(app, std::filesystem::path(folder) / ("effects-" + std::to_string(sheet) + moment + ".png"));
        }
        for (engine::Object* each : made) each->Destroy();
        made.clear();
        shown = 0;
    }
    return 0;
}

} // namespace tools
