#pragma once
#include "engine/reflect/class_info.h"
#include "engine/scene/component.h"

namespace engine {
struct Camera;
struct Canvas;
} // namespace engine
namespace client {

using engine::Object, engine::Ref;

// Keeps its UI object above an object in the world.
struct EffectFollow : engine::Component {
    Ref<engine::Camera> Camera; // none: the main one
    Ref<engine::Canvas> Canvas; // none: that of the HUD's markers
    Ref<Object> View;           // the object to follow; none: it doesn't move
    void CheckParams();
    Object* Layer(); // the parent for its object on the canvas: HUD markers are drawn below the panels. Null: none yet

    void OnEnable() override { CheckParams(); }
    void OnFrame() override;
    void OnDisable() override { View = nullptr; }
};

} // namespace client
