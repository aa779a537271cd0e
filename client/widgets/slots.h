#pragma once
#include <functional>

#include "common/routine.h"
#include "engine/scene/object.h"

namespace engine {
struct Text;
}
namespace client {

// A column that scrolls in a loop, as in a slot machine.
class Slots : public engine::Component {
  public:
    float speed = 0; // units per second; negative: downwards

    // Replaces a running animation, without calling its callback.
    void StartRoll(float dur, std::function<void()> callback);
    common::Routine Roll(float dur, std::function<void()> callback);

  private:
    int m_animation = 0;
};

// Scrolls through random prices and stops at the real one.
class UiFruitPriceItem : public engine::Component {
  public:
    engine::Ref<engine::Object> container; // the column, with a Slots component
    engine::Ref<engine::Text> price;
    int32_t itemCounts = 0;
    int32_t TargetPrice = 0;

    void PlaySlots(float dur, std::function<void()> callback);
};

} // namespace client
