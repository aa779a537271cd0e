#pragma once
#include <functional>

#include "engine/render/camera.h"
#include "engine/scene/object.h"
#include "engine/scene/ui_event.h"
#include "engine/ui/fonts.h"

// The interface: scene objects with a Rect, and components that paint. The canvas lays its tree out and lists its quads
// anew each frame, so fields are plain and anybody may set them at any time.
namespace engine {
using glm::vec3;

struct DrawState { // of a branch: what a component changes here counts for what is drawn after it and below
    Painter& Paint;
    Fonts& Letters;
    Clip Mask;
    float Alpha = 1;
};

struct Graphic : Component {
    virtual void Draw(DrawState&) {}
    virtual vec2 Preferred(Fonts&) { return vec2(0); } // 0: as the rectangle says
    virtual void Arrange(Fonts&) {}                    // places the children, just before the layout reads them
    engine::Rect& Area() const { return *Owner().Rect; }
};

struct Image : Graphic {
    std::string sprite = "White";
    Color color;
    float fillAmount = 1;
    Fill fillMethod = Fill::All;
    bool keepAspect = true; // for icons
    float outline = 0;      // a rim for icons
    Color outlineColor{10, 14, 24, 255};
    void Draw(DrawState& state) override;
    const Sprite* Shown = nullptr;
    std::string ShownName;
};
struct RawImage : Graphic { // a texture that code made: a rendered hero, a map
    std::string texture;
    vec4 uv{0, 1, 1, 0};
    float radius = 0;
    Color color;
    void Draw(DrawState& state) override;
};

enum class Align : uint8_t { Left, Center, Right };
ENUM_NAMES(Align, Left, Center, Right)
struct Text : Graphic {
    std::string text, font = "Body";
    float size = 24;
    Color color, color2{0, 0, 0, 0}; // color2: towards the bottom, when opaque
    Align align = Align::Center;
    bool wrap = false, fit = true; // fit: shrinks a line that is too long
    float outline = 0, shadow = 0;
    Color outlineColor{10, 14, 24, 255};
    void Draw(DrawState& state) override;
    vec2 Preferred(Fonts& fonts) override;
    const TextLayout& Lay(Fonts& fonts);
    TextLayout Layout;
    std::string LaidText;
    float LaidWidth = -1, LaidSize = 0;
};

struct Group : Graphic { // fades what is below
    float alpha = 1;
    void Draw(DrawState& state) override { state.Alpha *= alpha; }
};
struct Mask : Graphic { // cuts what is below to the rectangle, or to a rounder one
    float radius = 0;
    void Draw(DrawState& state) override;
};
struct Stack : Graphic { // a row or a column
    bool vertical = false, fit = false;
    float spacing = 0;
    vec4 padding{0};
    Align align = Align::Left, across = Align::Center;
    vec2 Preferred(Fonts& fonts) override;
    void Arrange(Fonts& fonts) override;
};
struct Button : Graphic {
    UIEvent<> onClick;
    bool interactable = true;
    float pressScale = 0.94f;
    bool Down = false;
    float Press = 0; // 0..1, eased
};

// Follows a point of the world. Its parent has a WorldLayer.
struct WorldPoint : Graphic {
    Ref<Object> target;
    vec3 offset{0};
    vec3 At{0};   // used without a target
    vec2 Shift{0}; // on the canvas
};
struct WorldLayer : Graphic {
    void Arrange(Fonts&) override;
};

struct Canvas : Component { // on the interface's root
    static Canvas* Main;
    Painter* Brush = nullptr;
    Fonts* Letters = nullptr;
    vec2 Size{1280, 720};
    void SetScreen(int width, int height) { Size = vec2(width, height) / std::min(float(width) / 1280.f, float(height) / 720.f); }
    void Build(float seconds); // lays out and lists the quads
    bool Pointer(vec2 screen01, int phase); // 0 down, 1 move, 2 up; true: something took it
    vec2 ToCanvas(vec2 screen01) const { return (vec2(screen01.x, 1 - screen01.y) - 0.5f) * Size; }
    void OnEnable() override { Main = this; }

  private:
    void Place(Object& o);
    void Paint(Object& o, DrawState state);
    Ref<Button> m_pressed;
    float m_seconds = 0;
};
} // namespace engine
