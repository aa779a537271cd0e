#pragma once
#include <functional>
#include <glm/vec2.hpp>
#include <memory>
#include <string>

#include "common/event.h"

// The program's window and its frames. One frame, in this order: window events and finished tasks; OnAdvance (the
// network, the running battle, its views); fixed steps and frame steps of the scene; layout, pictures, sound.
//     Application app({.Title = "Battle"});
//     app.OnAdvance.Add([](double seconds) { ... });
//     app.Run();
namespace engine {

class Pipeline;

struct ApplicationOptions {
    std::string Title = {};
    int Width = 1280, Height = 720;
    float RenderScale = 1; // of the scene; the interface is always sharp
    int Samples = 4;
    bool FitsScreen = false; // smaller where the screen is
    bool Headless = false;   // no window, GPU or sound card; the same in all else
};

// Where the processor's time of the last frame went, in seconds.
struct FrameTimes {
    double Events = 0, Advance = 0, Scene = 0, Interface = 0, Items = 0, Commands = 0, Driver = 0;
    double WithoutDriver() const { return Events + Advance + Scene + Interface + Items + Commands; }
};
struct FrameFigures {
    int Draws = 0, InterfaceDraws = 0;
    long Triangles = 0;
    uint64_t Allocations = 0; // of layout, items and commands, when somebody counts them
};

class Application {
  public:
    explicit Application(const ApplicationOptions& options);
    ~Application();
    Application(const Application&) = delete;
    static Application* Current(); // null: none runs

    void Run();                 // frames by the clock until somebody quits
    void Frame(double seconds); // one frame; whoever plays it gives the time
    void Quit();
    bool IsQuitting() const;

    common::Event<double> OnAdvance; // told the seconds of the frame
    common::Event<bool> OnPause;     // to the background, and back
    common::Event<> OnQuit;          // once, while all still stands

    glm::vec2 WindowSize() const;
    // The frame's speed limit; 0: the screen's own.
    int TargetFrameRate = 0;
    int RestFrameRate = 0;                    // the same while nobody touches anything; 0: no other
    bool DrawsPixels = true;                  // false: everything happens but the driver's part
    uint64_t (*CountAllocations)() = nullptr; // of this thread so far; for whoever measures

    Pipeline& GetPipeline(); // headless, it records all and draws nothing
    const FrameTimes& Times() const;
    const FrameFigures& Figures() const;
    // The whole window as it was last drawn, rows from the top, 4 bytes a point.
    std::vector<uint8_t> Picture();

  private:
    struct Data;
    std::unique_ptr<Data> m_data;
};

} // namespace engine
