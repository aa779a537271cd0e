#pragma once
#include <glm/geometric.hpp>
#include <memory>

#include "common/pools/object_pool.h"
#include "engine/scene/object.h"

// Helpers for markers: small interface objects that are constantly shown, moved and rotated.
namespace engine {
struct Group;
}
namespace client::Marks {

using engine::Object, engine::Ref, glm::vec2;

inline vec2 Unit(vec2 vector) { // zero vector for lengths near zero
    const float length = glm::length(vector);
    return length > 1e-5f ? vector / length : vec2(0);
}
float Angle(vec2 direction);            // in degrees, counter-clockwise from the right
void Turn(Object& mark, float degrees); // about its pivot
void Ease(Object& mark, vec2 target, float rate = 10);

// Fades gradually, so that markers updated with every shot don't flicker.
void FadeTo(const Ref<engine::Group>& group, float alpha);

// A pool of copies of a template. Unused ones are hidden; those returned beyond the capacity are destroyed. All copies
// belong to the parent object.
class Pool {
  public:
    Pool(const Ref<Object>& original, Object* parent, int capacity);
    Object& Take() { return *m_pool.Get(); }
    void Recycle(Object& mark);

  private:
    common::ObjectPool<Ref<Object>> m_pool;
};

} // namespace client::Marks
