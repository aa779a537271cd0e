#include "client/views/map_preparation.h"

#include <chrono>

#include "client/views/map_scene_builder.h"
#include "common/content.h"
#include "common/json.h"
#include "common/lifetimes.h"
#include "common/log.h"
#include "lockstep/assets/asset.h"
#include "lockstep/assets/map.h"
#include "lockstep/frame/component.h"
#include "sim/model/register_components.h"
#include "sim/setup/offline_battle.h"

namespace client {

namespace {

struct Building {
    const std::string Map;
    const common::JsonDocument Looks = common::JsonDocument::Load(common::ContentFile("Maps/Looks"));
    std::unique_ptr<MapScene> Scene = std::make_unique<MapScene>();
    MapSceneBuilder Builder;
    common::Routine Work = Builder.Build();

    Building(const std::string& map, const lockstep::SimMap& data)
        : Map(map), Builder(*Scene, engine::Pipeline::Main->Models(), data, Looks.Root()) {}
};
std::unique_ptr<Building>& Next() {
    static auto& next = common::PerBattle<std::unique_ptr<Building>>();
    return next;
}

} // namespace

void MapPreparation::Begin(const std::string& map) {
    Next() = nullptr;
    lockstep::ComponentRegistry::Initialize(&sim::RegisterComponents); // assets refer to components
    const auto* data = dynamic_cast<const lockstep::SimMap*>(sim::SharedAssets()->Find("Maps/" + map));
    if (data && engine::Pipeline::Main) Next() = std::make_unique<Building>(map, *data);
}

bool MapPreparation::Step(double seconds) {
    using Clock = std::chrono::steady_clock;
    const Clock::time_point end =
        Clock::now() + std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
    try {
        while (Next() && Next()->Work.Step(0))
            if (Clock::now() >= end) return true;
    } catch (const std::exception& error) { // not fatal: Finish builds the scene from the start
        common::SimLog::Exception(error);
        Next() = nullptr;
    }
    return false;
}

std::unique_ptr<MapScene> MapPreparation::Finish(const std::string& map) {
    if (!Next() || Next()->Map != map) Begin(map);
    if (!Next()) return nullptr;
    while (Next()->Work.Step(0)) {
    }
    return std::move(std::exchange(Next(), nullptr)->Scene);
}

} // namespace client
