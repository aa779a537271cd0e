#pragma once
#include "engine/scene/component.h"

// What the display tells of the player's device. Challenges, which need no network, show none of it.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

using namespace engine;

class ConnectionSign : public Component {
  public:
    Ref<Object> wifiNode, wifi1Node, wifi2Node, wifi3Node; // good, middling, bad
    Ref<engine::Text> wifiText;
    int32_t wifiMin = 100, wifiMax = 500;         // milliseconds
    float wifiInterval = 3;                       // seconds between two looks
    Ref<Object> networkTipNode;                   // the battle lags
    int32_t normalLag = 200, chaseFrameLag = 200; // chaseFrameLag: while it catches up

    void OnFrame() override;

  private:
    float m_wifiTime = 0;
};

class BatterySign : public Component {
  public:
    Ref<Object> batteryNode, battery1Node, battery2Node; // low, normal
    Ref<engine::Image> battery1Img, battery2Img;
    float batteryInterval = 30, battery1Top = 0.5f;
    float testBatteryValue = -1; // for devices that don't know theirs

    static float BatteryLevel(); // 0 to 1; below 0: unknown
    void OnFrame() override;

  private:
    float m_batteryTime = 0;
};

} // namespace client
