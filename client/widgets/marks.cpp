#include "client/widgets/marks.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/quaternion.hpp>

#include "client/framework/engine_object_extend.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/group.h"

namespace client {

struct SoftFade : engine::Component {
    float Target = 1;
    void OnFrame() override {
        constexpr float Rate = 5;
        float& alpha = Owner().Get<engine::Group>()->alpha;
        alpha += (Target - alpha) * std::min(1.f, engine::Time::Delta() * Rate);
    }
};
COMPONENT(SoftFade, engine::Component)

} // namespace client
namespace client::Marks {

void FadeTo(const Ref<engine::Group>& group, float alpha) {
    if (!group) return;
    auto* fade = group->Owner().Get<SoftFade>();
    if (!fade) {
        fade = &group->Owner().Add<SoftFade>();
        group->alpha = alpha;
    }
    fade->Target = alpha;
}

float Angle(vec2 direction) { return glm::degrees(std::atan2(direction.y, direction.x)); }
void Turn(Object& mark, float degrees) { mark.Rotation = glm::angleAxis(glm::radians(degrees), glm::vec3(0, 0, 1)); }
void Ease(Object& mark, vec2 target, float rate) {
    vec2& at = mark.Rect->Position;
    at += (target - at) * std::clamp(engine::Time::Delta() * rate, 0.f, 1.f);
}

Pool::Pool(const Ref<Object>& original, Object* parent, int capacity)
    : m_pool(
          capacity, 1,
          [original, parent = Ref<Object>(parent)] {
              Object& made = engine::Instantiate(*original, parent.Get());
              made.SetActive(false);
              return Ref<Object>(&made);
          },
          [](Ref<Object> mark) {
              if (mark) mark->Destroy();
          }) {}

void Pool::Recycle(Object& mark) {
    SetShown(&mark, false);
    m_pool.Recycle(Ref<Object>(&mark));
}

} // namespace client::Marks
