#pragma once
#include "client/screens/offline_battle.h"
#include "engine/app/application.h"
#include "engine/scene/object.h"

// The small map without its panels, as the ground on which things are shown.
namespace tools {

struct Stage {
    explicit Stage(const std::string& title);
    engine::Application App;
    client::OfflineBattleScene Battle;
    glm::vec3 Middle;
};

// A hero without an entity. The number counts the table of heroes, again and again.
engine::Object& MakeHero(glm::vec3 place, int number, const char* skin = "");

} // namespace tools
