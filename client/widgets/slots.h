#pragma once
#include <functional>

#include "common/routine.h"
#include "engine/scene/object.h"

namespace engine {
struct Text;
}
namespace client {

// A column that rolls round and round, as in a slot machine.
class Slots : public engine::Component {
  public:
    float speed = 0; // units each second; negative: downwards

    void StartRoll(float dur, std::function<void()> callback); // replaces one that runs, of which nobody hears any more
    common::Routine Roll(float dur, std::function<void()> callback);

  private:
    int m_animation = 0;
};

// Rolls through random prices, the real one among them.
class UiFruitPriceItem : public engine::Component {
  public:
    engine::Ref<engine::Object> container; // the column, with Slots
    engine::Ref<engine::Text> price;
    int32_t itemCounts = 0;
    int32_t TargetPrice = 0;

    void PlaySlots(float dur, std::function<void()> callback);
};

} // namespace client
