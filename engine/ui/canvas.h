#pragma once
#include "engine/ui/graphic.h"

// What holds an interface. Objects with a Rect show when they stand below a live canvas:
//     Object& ui = NewObject("Interface");  ui.Add<Canvas>();  Instantiate(Template("UI/Hud"), &ui);
namespace engine {

struct Canvas : Component {
    static Canvas* Main;          // the first live one that stands below no other
    int sortingOrder = 0;         // higher ones lie above
    bool overrideSorting = false; // one below another: it has an order of its own, and the masks above don't cut it
    vec2 Size{1280, 720};         // the same as Screen::Size()

    vec2 ToCanvas(vec2 window) const { return (vec2(window.x, 1 - window.y) - 0.5f) * Size; } // 0 to 1, y down

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
};

// The window, told by whoever owns it. Points on the screen are pixels from the lower left. The interface measures in
// units: at least 1280 x 720 fit on every screen; wide ones show more at the sides, others more above and below.
namespace Screen {
void Set(int width, int height);                               // pixels
void SetSafeArea(float x, float y, float width, float height); // pixels that no notch or round corner covers
void SetLandscapeLeft(bool isIt);                              // the phone's top is on the left
int Width();
int Height();
vec4 SafeArea(); // x, y, width, height
bool IsLandscapeLeft();
vec2 Size();                // in units
float Unit();               // pixels
vec2 ToCanvas(vec2 screen); // units from the middle, y up
vec2 FromCanvas(vec2 point);
} // namespace Screen

// Keeps its rectangle clear of notches and round corners: stands between the canvas and the panels.
struct SafeArea : Graphic {
    bool left = true, right = true, top = true, bottom = true;
    void Adapt() override;
};

// All canvases of the process.
namespace Interface {
void Step(float seconds); // once a frame, when the cameras have moved: layout, then the list of quads
Painter& Picture();       // what it shows
} // namespace Interface

} // namespace engine
