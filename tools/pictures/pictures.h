#pragma once
#include <filesystem>
#include <string>

namespace engine {
class Application;
}

namespace tools {

// The Take functions draw in software, without a display, save image files in the folder and return an exit code.

// A battle, and figures.json: draw calls, triangles, and frame times relative to the time to copy 1 MiB.
int TakePictures(const std::string& folder);
// All widgets in their states.
int TakeWidgetPictures(const std::string& folder);
// Each map from above, for the lobby: the files in content/UI/Maps.
int TakeMapPictures(const std::string& folder);
// Landmarks of the maps, as players see them.
int TakeSightPictures(const std::string& folder);
// The HUD in all modes and states, in three aspect ratios; `which` selects one by name.
int TakeHudPictures(const std::string& folder, const std::string& which);
// Each mode from start to end, in three aspect ratios; `which` selects a mode ("crew") or one moment ("crew-rescue").
int TakeModePictures(const std::string& folder, const std::string& which);
// The panels above heroes and the info bar, in states that seldom occur together.
int TakePanelPictures(const std::string& folder);
// The battle's controls idle, held, cancelled and cooling down, with their aim indicators.
int TakeControlPictures(const std::string& folder);
// All heroes with their skins.
int TakeHeroPictures(const std::string& folder);
// Objects on the maps, and the marks that heroes leave where they die.
int TakeThingPictures(const std::string& folder);
// All weapons: in a hero's hand, firing, lying on the ground, with icon and name.
int TakeWeaponPictures(const std::string& folder);
// Every effect at three moments.
int TakeEffectPictures(const std::string& folder);
// Every sound as waveform and spectrum, and recordings of whole battles.
int TakeSoundPictures(const std::string& folder);
// The heroes' animations with each weapon.
int TakeMovePictures(const std::string& folder);
// The background of the start screen, content/Prefabs/UI/Welcome.png.
int TakeWelcomePicture(const std::string& folder);
// Candidates for the README's picture.
int TakeReadmePicture(const std::string& folder);
// Image sequences. `which`: a map for the fights of the player's hero, "casts" for the heroes' abilities, "scenes" for
// all staged events or the name of one; empty: all maps and casts. The prefixes "online-", "online60-" and "online200-"
// add network latency.
int TakeFilms(const std::string& folder, std::string which);

void DrawInto(const std::string& folder); // creates the folder and selects software rendering without a display
void Save(engine::Application& app, const std::filesystem::path& file); // the current picture of the window

} // namespace tools
