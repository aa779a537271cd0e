#pragma once
#include <vector>

#include "client/effects/audio_source_info.h"
#include "engine/scene/component.h"

// Shows the countdown to the next elite NPC.
namespace engine {
struct Image;
struct Text;
class Animation;
} // namespace engine
namespace client {

using engine::Object, engine::Ref;

class AirDropClock : public engine::Component {
  public:
    Ref<Object> airDropNode, airdropTipNode;
    Ref<AudioSourceInfo> airdropAudio;
    Ref<engine::Text> airdropText;
    Ref<engine::Image> airdropImage;
    Ref<engine::Animation> airDropAn;
    std::vector<int32_t> needPlayAirDropAn; // remaining seconds at which airDropAn plays

    void UpdateAirDropTip(int32_t ticks); // ticks until the NPC spawns

  private:
    int32_t m_lastNum = -1;
};

} // namespace client
