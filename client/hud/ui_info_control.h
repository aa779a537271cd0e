#pragma once
#include <array>
#include <string>
#include <vector>

#include "client/effects/audio_source_info.h"
#include "client/framework/battle_panel.h"
#include "client/hud/ui_var_widgets.h"

// The battle's display beside heroes and controls: who still lives, connection and battery, what comes next, messages
// to the team, voice, and the map and boards that it holds.
namespace engine {
struct Button;
struct Image;
struct Text;
class Animation;
} // namespace engine
namespace client {

class DuvButton;
class DuvText;
class UIMiniMap;
class UINodeItem;
class UIRewardInfoControl;
class UIVersusInfo;

class UIInfoControl : public SimViewCallbacks, public BattlePanel<UIInfoControl> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/InfoNode.prefab", *Layer = "UIGame45";
    static inline Ref<UIInfoControl> Instance;

    Ref<Object> showNode; // after the start's waiting screens
    Ref<UIRewardInfoControl> rewardInfoControl;
    Ref<UIVersusInfo> versusInfo;
    Ref<DuvText> tip;

    Ref<Object> wifiNode, wifi1Node, wifi2Node, wifi3Node; // good, middling, bad
    Ref<engine::Text> wifiText;
    int32_t wifiMin = 100, wifiMax = 500;         // milliseconds
    float wifiInterval = 3;                       // seconds between two looks
    Ref<Object> networkTipNode;                   // the battle lags
    int32_t normalLag = 200, chaseFrameLag = 200; // chaseFrameLag: while it catches up

    Ref<Object> batteryNode, battery1Node, battery2Node; // low, normal
    Ref<engine::Image> battery1Img, battery2Img;
    float batteryInterval = 30, battery1Top = 0.5f;
    float testBatteryValue = -1; // for devices that don't know theirs

    Ref<Object> rankNode; // of the watched player's side
    Ref<engine::Text> rankText, rank2Text;

    Ref<Object> airDropNode, airdropTipNode;
    Ref<AudioSourceInfo> airdropAudio;
    Ref<engine::Text> airdropText;
    Ref<engine::Image> airdropImage;
    Ref<engine::Animation> airDropAn;
    std::vector<int32_t> needPlayAirDropAn; // seconds left

    Ref<engine::Image> splashScreenImage;
    Ref<Object> causeHarmNode;
    float causeHarmDelayTime = 0.5f;

    Ref<UINodeItem> effItems;
    std::string effKeyName; // of a state graph's variable

    Ref<Object> teamEmoteNode;
    Ref<engine::Button> helpBtn, warnBtn, resBtn;
    Ref<engine::Image> helpImg, warnImg, resImg;
    Ref<Object> mapNode;
    Ref<DuvButton> voice1Btn, chat1Btn;
    Ref<Object> voice1LimitNode, voice1BlackNode, chat1LimitNode, chat1BlackNode; // switched off; there is none

    void UpdateAirDropTip(int32_t ticks); // until the next one
    static float BatteryLevel();          // 0 to 1; below 0: unknown
    void OnClickSetting();
    void OnClickEmoteBtn(int32_t type); // 0 help, 1 warning, 2 things to take
    void OnClickVoice();
    void OnClickMessage();

    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;
    void OnUpdateView(SimGame& game) override;
    void OnFrame() override;

  private:
    void Listen();
    void ShowTip(int32_t textId);
    void UpdateShowNode(const sim::Frame* frame);
    void UpdateMap();
    void UpdateRank();
    void UpdateEffect(sim::Frame& frame);
    void UpdateWifi();
    void UpdateBattery();
    void UpdateHarm();
    void UpdateSplash();
    void UpdateCues();
    void UpdateVoice();
    struct Cue {
        Ref<engine::Button> Button;
        Ref<engine::Image> Wait;
    };
    std::array<Cue, 3> Cues() const { return {{{helpBtn, helpImg}, {warnBtn, warnImg}, {resBtn, resImg}}}; }

    float m_wifiTime = 0, m_batteryTime = 0;
    int32_t m_rank = -1, m_totalRank = -1, m_lastNum = -1;
    float m_splashScreenTime = 0, m_splashScreenMaxTime = 0, m_splashScreenAlpha = 0;
    float m_causeHarmTime = 0;
    std::vector<Ref<UIPoisonView>> m_poisonViews;
};

} // namespace client
