#pragma once
#include <string>
#include <vector>

#include "engine/scene/object.h"
#include "sim/model/game_model.h"

// Components that hide their object in some game modes or scenes: where hideList names the current one and showList
// doesn't.
namespace client {

class UIGameModel : public engine::Component {
  public:
    std::vector<sim::GameModel> showList, hideList;
    void CheckNode();
    static void CheckAllNodes(); // after a change of the mode
    void OnAwake() override;
    void OnDestroy() override;
};

class UIMapNode : public engine::Component {
  public:
    std::vector<std::string> showList, hideList;
    void CheckNode();
    static void CheckAllNodes();
    void OnAwake() override;
    void OnDestroy() override;
};

} // namespace client
