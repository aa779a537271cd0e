#include "client/hud/device_signs.h"

#include <algorithm>

#include "client/bridge/vorlan_constants.h"
#include "client/framework/engine_object_extend.h"
#include "common/format.h"
#include "engine/app/device.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "lockstep/session/runner.h"
#include "sim/tables/birth_config.h"

namespace client {

COMPONENT(ConnectionSign, engine::Component, wifiNode, wifi1Node, wifi2Node, wifi3Node, wifiText, wifiMin, wifiMax,
          wifiInterval, networkTipNode, normalLag, chaseFrameLag)
COMPONENT(BatterySign, engine::Component, batteryNode, battery1Node, battery2Node, battery1Img, battery2Img,
          batteryInterval, battery1Top, testBatteryValue)

void ConnectionSign::OnFrame() {
    const int32_t ping = VorlanConstants::Ping();
    const auto runner = lockstep::SessionRunner::Default();
    SetShown(networkTipNode, ping > (runner && runner->IsStalling() ? chaseFrameLag : normalLag));
    SetShown(wifiNode, !sim::BirthConfig::IsChallenge());
    if (sim::BirthConfig::IsChallenge() || (m_wifiTime += engine::Time::UnscaledDelta()) < wifiInterval) return;
    m_wifiTime = 0;
    const bool isGood = ping < wifiMin;
    const bool isBad = ping > wifiMax;
    SetShown(wifi1Node, isGood);
    SetShown(wifi2Node, !isGood && !isBad);
    SetShown(wifi3Node, isBad);
    constexpr const char *Wifi1Format = "<color=#2ADF2E>{0} <size=14>ms</color>",
                         *Wifi2Format = "<color=#FF8400>{0} <size=14>ms</color>",
                         *Wifi3Format = "<color=#CD2B00>{0} <size=14>ms</color>";
    wifiText->text = common::Format(isGood ? Wifi1Format : isBad ? Wifi3Format : Wifi2Format, ping);
}

float BatterySign::BatteryLevel() { return engine::Device::Battery(); }
void BatterySign::OnFrame() {
    SetShown(batteryNode, !sim::BirthConfig::IsChallenge());
    if (sim::BirthConfig::IsChallenge() || !battery1Node) return;
    if (m_batteryTime > 0) {
        m_batteryTime -= engine::Time::UnscaledDelta();
        return;
    }
    m_batteryTime = batteryInterval;
    float level = std::min(BatteryLevel(), 1.f);
    if (level < 0) level = testBatteryValue;
    SetShown(battery1Node, level >= 0 && level <= battery1Top);
    SetShown(battery2Node, level > battery1Top);
    if (level >= 0) battery1Img->fillAmount = battery2Img->fillAmount = level;
}

} // namespace client
