#pragma once
#include "engine/scene/component.h"

// Indicators of the network latency and the battery level. Hidden in challenges, which are played offline.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

using engine::Object, engine::Ref;

class ConnectionSign : public engine::Component {
  public:
    Ref<Object> wifiNode, wifi1Node, wifi2Node, wifi3Node; // the whole indicator; low, medium, high latency
    Ref<engine::Text> wifiText;
    int32_t wifiMin = 100, wifiMax = 500;         // ms; a ping below wifiMin is good, above wifiMax bad
    float wifiInterval = 3;                       // seconds between two updates
    Ref<Object> networkTipNode;                   // shows while the latency is too high for the battle
    int32_t normalLag = 200, chaseFrameLag = 200; // ms; chaseFrameLag applies while the session stalls

    void OnFrame() override;

  private:
    float m_wifiTime = 0;
};

class BatterySign : public engine::Component {
  public:
    Ref<Object> batteryNode, battery1Node, battery2Node; // battery1Node: low, battery2Node: normal
    Ref<engine::Image> battery1Img, battery2Img;
    float batteryInterval = 30, battery1Top = 0.5f; // seconds between two updates; highest level that counts as low
    float testBatteryValue = -1; // shown if the device doesn't report its battery level; below 0: nothing

    static float BatteryLevel(); // 0 to 1; below 0: unknown
    void OnFrame() override;

  private:
    float m_batteryTime = 0;
};

} // namespace client
