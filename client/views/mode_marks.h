#pragma once
#include <string>
#include <vector>

#include "engine/scene/object.h"
#include "sim/model/game_model.h"

// What shows only in some modes or some scenes. Named in both lists, or in none, it shows.
namespace client {

class UIGameModel : public engine::Component {
  public:
    std::vector<sim::GameModel> showList, hideList;
    void CheckNode();
    static void CheckAllNodes(); // the mode may have changed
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
