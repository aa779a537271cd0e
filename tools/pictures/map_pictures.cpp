#include <cstdio>
#include <filesystem>

#include "client/views/map_scene.h"
#include "common/content.h"
#include "engine/app/application.h"
#include "engine/render/picture.h"
#include "lockstep/assets/asset.h"
#include "lockstep/assets/map.h"
#include "lockstep/frame/component.h"
#include "sim/model/register_components.h"
#include "tools/pictures/pictures.h"

namespace tools {

int TakeMapPictures(const std::string& folder) {
    DrawInto(folder);
    engine::Application app({.Title = "Maps"});
    engine::Pipeline& pipeline = app.GetPipeline();
    const auto looks = common::JsonDocument::Load(common::ContentFile("Maps/Looks"));
    lockstep::ComponentRegistry::Initialize(&sim::RegisterComponents);
    lockstep::AssetRegistry assets;
    for (const common::JsonValue& look : looks.Root()) {
        const std::string name(look.Name());
        if (!std::filesystem::exists(common::ContentFile("Maps/" + name))) continue; // settings shared by all maps
        const auto& map = *assets.Find<lockstep::SimMap>("Maps/" + name);
        client::MapScene scene(pipeline.Models(), map, looks.Root());
        pipeline.Show(&scene);
        const std::string file = folder + "/" + name + ".png";
        engine::SavePicture(file, pipeline.Read(*scene.PictureFromAbove(pipeline, 512)));
        std::printf("%s\n", file.c_str());
        pipeline.Show(nullptr);
    }
    return 0;
}

} // namespace tools
