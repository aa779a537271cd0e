#include "client/widgets/slots.h"

#include "engine/reflect/register.h"
#include "engine/scene/random.h"
#include "engine/scene/routines.h"
#include "engine/scene/time.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text.h"

namespace client {

COMPONENT(Slots, engine::Component, speed)
COMPONENT(UiFruitPriceItem, engine::Component, container, price, itemCounts, TargetPrice)

void Slots::StartRoll(float dur, std::function<void()> callback) {
    if (m_animation) engine::StopRoutine(*this, m_animation);
    m_animation = engine::StartRoutine(*this, Roll(dur, std::move(callback)));
}

common::Routine Slots::Roll(float dur, std::function<void()> callback) {
    const auto tiles = Owner().Children();
    const float last = tiles.empty() ? 0 : engine::SizeOf(*tiles.back()).y;
    float start = 0, end = engine::SizeOf(Owner()).y - last;
    if (speed < 0) std::swap(start, end);
    float& y = Owner().Rect->Position.y;
    y = 0;
    const double begun = engine::Time::Now();
    co_await common::Frames();
    for (; engine::Time::Now() - begun <= dur; co_await common::Frames()) {
        y += speed * engine::Time::Delta();
        if ((y - end) * (speed < 0 ? -1.f : 1.f) > 0) y = start;
    }
    m_animation = 0;
    if (callback) callback();
}

void UiFruitPriceItem::PlaySlots(float dur, std::function<void()> callback) {
    const int32_t target = engine::Random::Range(0, itemCounts);
    while (int32_t(container->Children().size()) <= itemCounts)
        engine::Instantiate(*container->Children()[0], container.Get());
    std::string first;
    for (int32_t i = 0; i <= itemCounts; ++i) {
        auto* text = container->Children()[size_t(i)]->Get<engine::Text>();
        if (!text) continue;
        text->SetEnabled(true);
        const int32_t shown = i == target ? TargetPrice : engine::Random::Range(10, 100);
        // The last one repeats the first, for a seamless loop.
        text->text = i == itemCounts ? first : std::to_string(shown);
        if (i == 0) first = text->text;
    }
    if (auto* slots = container->Get<Slots>()) slots->StartRoll(dur, std::move(callback));
}

} // namespace client
