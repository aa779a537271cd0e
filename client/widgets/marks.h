#pragma once
#include <glm/geometric.hpp>
#include <memory>

#include "common/pools/object_pool.h"
#include "engine/scene/object.h"

// Marks are small objects of the interface that are shown, moved and turned all the time.
namespace engine {
struct Group;
}
namespace client::Marks {

using engine::Object, engine::Ref, glm::vec2;

inline vec2 Unit(vec2 way) { // of next to nothing: no direction
    const float length = glm::length(way);
    return length > 1e-5f ? way / length : vec2(0);
}
float Angle(vec2 way);                  // degrees, counter-clockwise from the right
void Turn(Object& mark, float degrees); // about its pivot
void Ease(Object& mark, vec2 target, float rate = 10);

// Over a moment: what goes with every shot must not flicker.
void FadeTo(const Ref<engine::Group>& group, float alpha);

// Copies of a template, hidden while nobody has them. The parent owns them all; what comes back when enough are parked
// is destroyed.
class Pool {
  public:
    Pool(const Ref<Object>& original, Object* parent, int most);
    Object& Take() { return *m_pool.Get(0); }
    void Recycle(Object& mark);

  private:
    common::ObjectPool<Ref<Object>> m_pool;
};

} // namespace client::Marks
