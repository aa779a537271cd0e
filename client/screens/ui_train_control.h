#pragma once
#include <string>

#include "client/framework/battle_panel.h"

// The exit button of training battles.
namespace client {

class UITrainControl : public engine::Component, public BattlePanel<UITrainControl> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/TrainNode.prefab", *Layer = "UIGame38";
    static void Show(); // only in training battles

    std::string exitKey = "确定要退出吗？";
    void OnClickExitBtn();
    void OnExitEvent();

    void OnEnable() override;
    void OnDisable() override;
};

} // namespace client
