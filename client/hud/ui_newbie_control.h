#pragma once
#include <glm/vec3.hpp>
#include <optional>
#include <string>

#include "client/framework/battle_panel.h"
#include "client/hud/count_down.h"
#include "client/hud/step_bar.h"
#include "common/routine.h"
#include "lockstep/math/vector.h"

// The tutorial panel of a challenge. The challenge's graphs enable controls, point at them, and set the task and its
// progress. At the end the panel returns to the lobby.
namespace engine {
struct Image;
struct RawImage;
struct Text;
} // namespace engine
namespace client {

class DuvText;
class UINewbieTextControl;
using engine::Object, engine::Ref;

class UINewbieControl : public engine::Component, public BattlePanel<UINewbieControl> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/NewbieNode.prefab", *Layer = "UIGame38";
    static constexpr const char* TipLayer = "UIGame42";
    static void Show(); // only in the challenge mode
    static void Hide();
    static void Init(); // disables all controls and tips

    // The keys by which the graphs name the controls and tips.
    std::string moveKey = "移动摇杆", moveTipKey = "移动摇杆提示", reloadKey = "换弹按钮",
                reloadTipKey = "换弹按钮提示", attackKey = "攻击摇杆", attackTipKey = "攻击摇杆提示",
                switchKey = "换枪按钮", switchTipKey = "换枪按钮提示", abilityKey = "技能摇杆",
                abilityTipKey = "技能摇杆提示", tacKey = "Tac摇杆", tacTipKey = "Tac摇杆提示", healthKey = "血条",
                healthTipKey = "血条提示", weaponKey = "武器栏", bloodBottleKey = "血瓶",
                bloodBottleTipKey = "血瓶提示", pickKey = "拾取", pickTipKey = "拾取提示", endKey = "新手引导结束",
                progressFxKey = "进度特效", poisonCircleKey = "毒圈提示", jumpMapShowKey = "跳伞地图显示",
                jumpMapClickKey = "挑战跳伞点击", ShowDemoKey = "手机显示", progressUpdateKey = "更新进度";

    Ref<Object> tip2Node; // a second text line
    Ref<DuvText> tip2TextNode;
    Ref<Object> demoNode; // a demo animation
    Ref<UINewbieTextControl> tipText;
    Ref<Object> progress, progressRect; // step bar; box around the bar and its texts
    Ref<DuvText> progressText1, progressText3;
    Ref<engine::Text> progressText2;
    Ref<Object> check, progressTextFx;
    Ref<engine::Text> title, desc, win, lose; // introduction of the challenge
    Ref<engine::Image> img;
    Ref<Object> mask; // background of the introduction
    Ref<engine::Text> countDown;
    Ref<Object> birthNode; // map with the spawn points
    Ref<Object> tipsNode;  // parent of the tips; moved to TipLayer, above the controls
    Ref<Object> moveTipNode, reloadTipNode, attackTipNode, switchTipNode, abilityTipNode, tacTipNode,
        bloodBottleTipNode;
    Ref<Object> finishNode;
    Ref<DuvText> finishText;
    std::string newbieLogText; // empty: OnNewbieLogEvent sends nothing
    float delayTime = 1;       // seconds from the end of the challenge to the lobby

    void OnDemoClick();
    void OnMaskClick();
    void EndToMain();
    void OnSkip();
    void ToLobby();
    void SetLevelInfo(int32_t levelId);
    void LogNewbieLog(const std::string& name);

    void OnNewbieEvent(int32_t keyIndex, bool isOpen);
    void OnNewbieTxtEvent(int32_t textId);
    void ShowNextText();
    void OnNewbieTxt2Event(int32_t textId);
    void OnNewbieLogEvent(int32_t val);
    void ShowProgress(int32_t cur, int32_t total);
    void UpdateProgressText(int32_t textId, int32_t mainId, int32_t param1, int32_t param2);
    void OnNewBieCountDownEvent(int32_t time, bool animation); // time: ticks
    void OnHighLightWorldPos(lockstep::FixedVector3 pos, int32_t textKey);
    void OnFinishChallenge(bool result);

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnFrame() override;

  private:
    void Listen();
    void ShowFinish();
    // lesson_controls.cpp
    bool Switch(const std::string& key, bool isOpen);
    void ShowTips();
    // lesson_words.cpp
    void PlayTextFx();
    void ShowGuides(bool isOn); // the arrows on the ground, in the scene's object "Guides"
    common::Routine PointAt(glm::vec3 place, int32_t textKey);
    void ShowFilm(bool isOpen);

    StepBar m_steps;
    CountDown m_countDown;
    std::optional<int32_t> m_nextText; // shown when the player has closed the introduction
    float m_delayTime = 0;             // seconds until the return to the lobby; 0: the challenge goes on
};

} // namespace client
