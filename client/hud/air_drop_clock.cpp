#include "client/hud/air_drop_clock.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/effects/audio_manager.h"
#include "client/framework/engine_object_extend.h"
#include "client/net/battle_result_data.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "sim/tables/prototype_config.h"

namespace client {

COMPONENT(AirDropClock, engine::Component, airDropNode, airdropTipNode, airdropAudio, airdropText, airdropImage,
          airDropAn, needPlayAirDropAn)

void AirDropClock::UpdateAirDropTip(int32_t ticks) {
    constexpr int32_t MinTicks = 10;
    constexpr float TotalTicks = 300;
    const bool isShown = ticks >= MinTicks && !BattleResultData::IsEnd;
    if (isShown && !airDropNode->IsActive() && airdropAudio) AudioManager::Instance().PlaySound(*airdropAudio);
    SetShown(airDropNode, isShown);
    SetShown(airdropTipNode, isShown && CameraFollow::OpenNewbieTip());
    if (!isShown) return;
    airdropImage->fillAmount = float(ticks) / TotalTicks;
    const int32_t seconds = ticks / sim::PrototypeConfig::UpdateFPS() + 1;
    if (seconds == m_lastNum) return;
    m_lastNum = seconds;
    airdropText->text = std::to_string(seconds);
    if (airDropAn && std::ranges::find(needPlayAirDropAn, seconds) != needPlayAirDropAn.end()) {
        airDropAn->Rewind();
        airDropAn->Play();
    }
}

} // namespace client
