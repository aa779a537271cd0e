#pragma once
#include <filesystem>
#include <string>

namespace engine {
class Application;
}

namespace tools {

// Plays a battle in software, without a display, and writes pictures of it and figures.json into the folder: what a
// frame costs, in copies of 1 MiB made in the same run, and what it draws. 0: all went well.
int TakePictures(const std::string& folder);
// All widgets in their states, for people who build screens.
int TakeWidgetPictures(const std::string& folder);
// Each map from above, as the lobby shows it: content/UI/Maps holds these.
int TakeMapPictures(const std::string& folder);
// The maps' sights, as players see them.
int TakeSightPictures(const std::string& folder);
// The battle display in each mode, and the big map; or one of these by its name.
int TakeHudPictures(const std::string& folder, const std::string& which);
// Each mode from its start to its end, on every shape of screen; or one of them ("crew"), or one
// of its moments ("crew-rescue").
int TakeModePictures(const std::string& folder, const std::string& which);
// The panels over heroes and the info bar, in states that seldom come together.
int TakePanelPictures(const std::string& folder);
// The battle's controls at rest, held, called off and cooling down, with what they draw on the ground.
int TakeControlPictures(const std::string& folder);
// All heroes, as one sees them in a battle.
int TakeHeroPictures(const std::string& folder);
// What stands and lies on maps, and what heroes leave where they fall.
int TakeThingPictures(const std::string& folder);
// All weapons: in the hand, firing, alone, with icon and name.
int TakeWeaponPictures(const std::string& folder);
// Every effect at three moments of its life.
int TakeEffectPictures(const std::string& folder);
// Every sound as wave and spectrum, and battles as they are heard.
int TakeSoundPictures(const std::string& folder);
// Heroes from near: what they do with each weapon, and how they run.
int TakeMovePictures(const std::string& folder);
// What stands behind the game's name while it starts: content/Prefabs/UI/Welcome.png.
int TakeWelcomePicture(const std::string& folder);
// What the README shows, to choose from.
int TakeReadmePicture(const std::string& folder);
// Battles as strips: what the own hero lives through, five pictures a second; one map or "casts" alone, or all.
// "scenes": single moments, ten pictures a second; or one of them by its name. "online-" before a name: as players see
// it online.
int TakeFilms(const std::string& folder, std::string which);

void DrawInto(const std::string& folder);                               // without a display
void Save(engine::Application& app, const std::filesystem::path& file); // what the window shows now

} // namespace tools
