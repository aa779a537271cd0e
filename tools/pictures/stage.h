#pragma once
#include "client/setup/offline_battle_scene.h"
#include "engine/app/application.h"
#include "engine/scene/object.h"

// A small map without HUD panels, to take pictures of objects on it.
namespace tools {

struct Stage {
    explicit Stage(const std::string& title, int width = 1280, int height = 720);
    engine::Application App;
    client::OfflineBattleScene Battle;
    glm::vec3 Middle;                                               // the point that the battle's camera looks at
    static constexpr glm::vec3 Open{0, 0, 14};                      // middle of an empty area of 30 x 8 units
    void Look(glm::vec3 from, glm::vec3 at, float fieldOfView = 0); // moves the camera; 0: the battle's field of view
};

// Shows an icon with a name below it at the current screen position of `place`.
void Caption(glm::vec3 place, const std::string& sprite, const std::string& name, float size = 64);

// Creates a hero model without an entity. number: index in the table of heroes, wrapped around; skin: index of the
// skin.
engine::Object& MakeHero(glm::vec3 place, int number, size_t skin = 0);

} // namespace tools
