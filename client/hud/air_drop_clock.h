#pragma once
#include <vector>

#include "client/effects/audio_source_info.h"
#include "engine/scene/component.h"

// Counts down to the next boss, as the map forecasts him.
namespace engine {
struct Image;
struct Text;
class Animation;
} // namespace engine
namespace client {

using namespace engine;

class AirDropClock : public Component {
  public:
    Ref<Object> airDropNode, airdropTipNode;
    Ref<AudioSourceInfo> airdropAudio;
    Ref<engine::Text> airdropText;
    Ref<engine::Image> airdropImage;
    Ref<engine::Animation> airDropAn;
    std::vector<int32_t> needPlayAirDropAn; // seconds left

    void UpdateAirDropTip(int32_t ticks); // until he comes

  private:
    int32_t m_lastNum = -1;
};

} // namespace client
