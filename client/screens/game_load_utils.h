#pragma once
#include <string>

#include "common/lifetimes.h"

// Loads the battle's map in the background while the battle is being prepared; the scene opens once both are ready.
namespace client::GameLoadUtils {

constexpr float SceneLoadProgress = 0.9f; // progress of a loaded scene that waits for activation
inline auto& Map = common::PerGame<std::string>("BattleRoyaleGame"); // the scene of the next battle

void SetMapData(const std::string& map); // for the next battle
void LoadMap(bool allowSceneActivation); // starts loading once; later calls only set whether the scene may open
void OpenMatchScene();                   // lets the loaded scene open
void OpenScene(bool isAll);              // the same as OpenMatchScene
float LoadProgress();                    // 0 to 1; 1 when nothing loads

} // namespace client::GameLoadUtils
