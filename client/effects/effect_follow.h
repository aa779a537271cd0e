#pragma once
#include "engine/reflect/class_info.h"
#include "engine/scene/component.h"

namespace engine {
struct Camera;
struct Canvas;
} // namespace engine
namespace client {

using namespace engine;

// Keeps its object of the interface over something in the world.
struct EffectFollow : Component {
    Ref<engine::Camera> Camera; // none: the main one
    Ref<engine::Canvas> Canvas; // none: that of the battle's signs
    Ref<Object> View;           // whom it follows; none: it stays
    void CheckParams();
    Object* Layer(); // where on its canvas its object belongs: the battle's signs lie below its panels. Null: none yet

    void OnEnable() override { CheckParams(); }
    void OnFrame() override;
    void OnDisable() override { View = nullptr; }
};

} // namespace client
