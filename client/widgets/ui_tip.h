#pragma once
#include <array>
#include <string>

#include "engine/scene/component.h"

namespace engine {
struct Text;
}
namespace client {

// Short messages at three fixed positions.
//     UITip::Instance().ShowMiddleText("The backpack is full");
class UITip : public engine::Component {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Dialog/TipNode.prefab";
    static UITip& Instance(); // created on first use; survives scene changes

    engine::Ref<engine::Text> topText, middleText, bottomText;
    float showTopTime = 1, showMiddleTime = 1, showBottomTime = 1; // default durations in seconds

    void ShowTopText(const std::string& str, float time = 0);
    void ShowMiddleText(const std::string& str, float time = 0);
    void ShowBottomText(const std::string& str, float time = 0);
    void CloseText();

    void OnAwake() override;
    void OnFrame() override;

  private:
    void Show(engine::Text* line, float& left, const std::string& str, float time);
    float m_delayTopTime = 0, m_delayMiddleTime = 0, m_delayBottomTime = 0;
};

} // namespace client
