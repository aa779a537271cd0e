#pragma once
#include "engine/ui/graphic.h"

// The root of an interface. Objects with a Rect are drawn if they are below a live canvas:
//     Object& ui = NewObject("Interface");  ui.Add<Canvas>();  Instantiate(Template("UI/Hud"), &ui);
namespace engine {

struct Canvas : Component {
    static Canvas* Main;          // the first live canvas without another one above it
    int sortingOrder = 0;         // higher canvases are drawn on top
    bool overrideSorting = false; // for a nested canvas: uses its own sortingOrder and ignores the masks above it
    vec2 Size{1280, 720};         // the same as Screen::Size()

    // From window coordinates: 0 to 1, y down.
    vec2 ToCanvas(vec2 window) const { return (vec2(window.x, 1 - window.y) - 0.5f) * Size; }

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
};

// The window's size and coordinates, set by the application. Screen positions are pixels from the lower left. The
// interface uses units scaled so that at least 1280 x 720 fit on every screen: wide screens show more at the sides,
// others more above and below.
namespace Screen {
void Set(int width, int height);                               // pixels
void SetSafeArea(float x, float y, float width, float height); // the area in pixels without notches and rounded corners
void SetLandscapeLeft(bool isIt);                              // the phone's top edge is on the left
int Width();
int Height();
vec4 SafeArea(); // x, y, width, height
bool IsLandscapeLeft();
vec2 Size();                // in units
float Unit();               // in pixels
vec2 ToCanvas(vec2 screen); // in units from the centre, y up
vec2 FromCanvas(vec2 point);
} // namespace Screen

// Keeps its rectangle within the screen's safe area. Put it between the canvas and the panels.
struct SafeArea : Graphic {
    bool left = true, right = true, top = true, bottom = true;
    void Adapt() override;
};

// Updates and draws all canvases.
namespace Interface {
void Step(float seconds); // once a frame, after the cameras have moved: layout, then the list of quads
Painter& Picture();       // the list of quads to draw
} // namespace Interface

} // namespace engine
