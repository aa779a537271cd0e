#pragma once
#include <string>

#include "client/framework/battle_panel.h"

// The way out of the shooting ground.
namespace client {

class UITrainControl : public engine::Component, public BattlePanel<UITrainControl> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/TrainNode.prefab", *Layer = "UIGame38";
    static void Show(); // in a training battle

    std::string exitKey = "确定要退出吗？";
    void OnClickExitBtn();
    void OnExitEvent();

    void OnEnable() override;
    void OnDisable() override;
};

} // namespace client
