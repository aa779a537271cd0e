#pragma once
#include "client/setup/offline_battle_scene.h"
#include "engine/app/application.h"
#include "engine/scene/object.h"

// The small map without its panels, as the ground on which things are shown.
namespace tools {

struct Stage {
    explicit Stage(const std::string& title, int width = 1280, int height = 720);
    engine::Application App;
    client::OfflineBattleScene Battle;
    glm::vec3 Middle;                          // where the game's camera looks
    static constexpr glm::vec3 Open{0, 0, 14}; // nothing stands 15 units to its sides and 4 before and behind it
    void Look(glm::vec3 from, glm::vec3 at, float fieldOfView = 0); // from now on; 0: the game's
};

// A picture and a name below it, at a point that the camera sees now.
void Caption(glm::vec3 place, const std::string& sprite, const std::string& name, float size = 64);

// A hero without an entity, in one of his skins. The number counts the table of heroes, again and again.
engine::Object& MakeHero(glm::vec3 place, int number, size_t skin = 0);

} // namespace tools
