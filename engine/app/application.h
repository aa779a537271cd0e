#pragma once
#include <functional>
#include <glm/vec2.hpp>
#include <memory>
#include <string>

#include "common/event.h"

// The window and the main loop. Order within a frame: window events and finished tasks; OnAdvance (network, the running
// battle and its views); the scene's fixed and frame steps, with animation and sound; layout; rendering.
//     Application app({.Title = "Battle"});
//     app.OnAdvance.Add([](double seconds) { ... });
//     app.Run();
namespace engine {

class Pipeline;

struct ApplicationOptions {
    std::string Title = {};
    int Width = 1280, Height = 720;
    // Resolution of the 3D scene relative to the window; the interface always has full resolution.
    float RenderScale = 1;
    int Samples = 4;         // multisample anti-aliasing (MSAA) of the 3D scene; 1: none
    bool FitsScreen = false; // scales the window to fit the screen
    bool Headless = false;   // without window, GPU and sound card; all else runs as usual
};

// CPU time of the last frame by phase, in seconds.
struct FrameTimes {
    double Events = 0, Advance = 0, Scene = 0, Interface = 0, Items = 0, Commands = 0, Driver = 0;
    double WithoutDriver() const { return Events + Advance + Scene + Interface + Items + Commands; }
};
struct FrameFigures {
    int Draws = 0, InterfaceDraws = 0;
    long Triangles = 0;
    uint64_t Allocations = 0; // during layout, draw list and command recording; only with Application::CountAllocations
};

class Application {
  public:
    explicit Application(const ApplicationOptions& options);
    ~Application();
    Application(const Application&) = delete;
    static Application* Current(); // null: none

    void Run();                 // runs until Quit(), at the frame rates below
    void Frame(double seconds); // runs one frame of the given length
    void Quit();
    bool IsQuitting() const;

    common::Event<double> OnAdvance; // seconds of this frame
    common::Event<bool> OnPause;     // true: to the background; false: returned
    common::Event<> OnQuit;          // once, before anything is destroyed

    glm::vec2 WindowSize() const;
    // Frames per second; 0: the screen's refresh rate.
    int TargetFrameRate = 0;
    int IdleFrameRate = 0;                    // used after a second without presses; 0: TargetFrameRate
    bool DrawsPixels = true;                  // false: skips only the graphics driver's work, for measurements
    uint64_t (*CountAllocations)() = nullptr; // returns the allocations of this thread so far, for measurements

    Pipeline& GetPipeline(); // when headless, it records commands but draws nothing
    const FrameTimes& Times() const;
    const FrameFigures& Figures() const;
    // Pixels of the whole window: RGBA, top row first.
    std::vector<uint8_t> Picture();

  private:
    struct Data;
    std::unique_ptr<Data> m_data;
};

} // namespace engine
