#pragma once
#include <glm/vec3.hpp>
#include <string>
#include <vector>

#include "common/event.h"
#include "engine/scene/object.h"
#include "engine/scene/ui_event.h"

// Views of the lobby's guide for new players. GuideAssetConfig decides which step is current; the views follow it.
namespace engine {
struct Button;
}
namespace client {

class UIGuideDialogueView;

// Shows its object only during the listed steps; without a list, as long as the guide runs.
class UIGuideShowView : public engine::Component {
  public:
    std::string showString; // "Play|Hero"
    engine::Ref<UIGuideDialogueView> _dialogueView;

    void CheckShow();
    static void CheckAllShow();
    void OnAwake() override;
    void OnEnable() override { CheckShow(); }
    void OnDestroy() override;

  private:
    std::vector<std::string> m_showList;
};

// Hides its object during the listed steps; without a list, as long as the guide runs.
class UIGuideHideView : public engine::Component {
  public:
    std::string hideString;

    void CheckHide();
    static void CheckAllHide();
    void OnAwake() override;
    void OnEnable() override { CheckHide(); }
    void OnDestroy() override;

  private:
    std::vector<std::string> m_hideList;
};

struct GuideTargetData { // an element of the screen that is raised above the mask for a while
    engine::Ref<engine::Object> parent;
    std::string name;                   // of an object below the parent
    engine::Ref<engine::Object> target; // used instead of the name
    int32_t index = 0;
    engine::Ref<engine::Button> btn;
    std::string btnName;
    engine::UIEvent<> onClick; // called in addition to the button's own handlers
    bool clearClick = false;   // removes the button's own handlers
    RECORD(GuideTargetData, 0, parent, name, target, index, btn, btnName, onClick, clearClick)
};

// Raises elements of the screen above the mask, and puts them back.
class UIGuideTargetNodeView : public engine::Component {
  public:
    std::vector<engine::Ref<engine::Object>> _otherNodes; // shown and hidden with this one
    std::vector<GuideTargetData> targets;
    float delayGetTime = 0.3f, delayBackTime = 0.1f; // seconds

    void ShowNode();
    void HideNode();
    void OnClickTargetBtn(engine::Button& btn, GuideTargetData& t);
    void OnEnable() override;
    void OnFrame() override;
    void OnDestroy() override { Back(); }

  private:
    struct Lifted {
        engine::Ref<engine::Object> What, Parent;
        int Index;
        glm::vec3 Position;
    };
    struct Hooked {
        engine::Ref<engine::Button> Button;
        common::Connection Click;
    };
    void Get();
    void Back();
    void Hook(GuideTargetData& data, engine::Object& lifted);
    std::vector<Lifted> m_lifted;
    std::vector<Hooked> m_hooked;
    float m_showTime = 0, m_hideTime = 0;
};

struct UIGuideDialogueData {
    engine::Ref<engine::Object> node;
    float delayTime = 0; // seconds
    RECORD(UIGuideDialogueData, 0, node, delayTime)
};

// Shows the guide's sentences one after the other, over a dark mask.
class UIGuideDialogueView : public engine::Component {
  public:
    // When the guide's step ends. nextIsEnd: with a press on the last sentence; lastShowIsEnd: as soon as it is shown.
    bool nextIsEnd = false, lastShowIsEnd = false;
    engine::Ref<engine::Object> blackNode;
    std::vector<UIGuideDialogueData> nodes;

    void Init();
    void HideInit();
    void OnClickNext();
    void OnClickEnd();
    void OnClickAvatarUpgrade();
    void OnEnable() override { Init(); }
    void OnFrame() override;

  private:
    void ShowCurr();
    void HideCurr();
    float m_time = 0;
    int32_t m_index = -1;
    bool m_isEnd = false;
};

// Moves its object to the position of another one.
class UIGuideFindPointView : public engine::Component {
  public:
    engine::Ref<engine::Object> target, targetParent;
    std::string targetName;
    void OnEnable() override;
};

} // namespace client
