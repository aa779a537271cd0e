#pragma once
#include <string>

#include "common/lasting.h"

// Loads the battle's map while the battle is still being prepared; it comes up once both are ready.
namespace client::GameLoadUtils {

constexpr float SceneLoadProgress = 0.9f;                            // where a load stands until its scene may come up
inline auto& Map = common::PerGame<std::string>("BattleRoyaleGame"); // the scene of the next battle

void SetMapData(const std::string& map); // for the next battle
void LoadMap(bool allowSceneActivation); // begins once; later calls only allow
void OpenMatchScene();                   // allows it
void OpenScene(bool isAll);              // so does this
float LoadProgress();                    // 0 to 1; 1 when nothing loads

} // namespace client::GameLoadUtils
