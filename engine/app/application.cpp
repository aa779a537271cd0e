#include "engine/app/application.h"

#include <SDL.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <string_view>
#include <thread>

#include "common/lifetimes.h"
#include "common/log.h"
#include "common/safe_file.h"
#include "common/task.h"
#include "engine/app/credentials.h"
#include "engine/app/device.h"
#include "engine/app/frame_skipper.h"
#include "engine/app/input.h"
#include "engine/app/interface_events.h"
#include "engine/app/settings.h"
#include "engine/app/vibration.h"
#include "engine/audio/audio.h"
#include "engine/audio/speech.h"
#include "engine/render/pipeline.h"
#include "engine/scene/guard.h"
#include "engine/scene/scene.h"
#include "engine/ui/drawer.h"
#include "engine/ui/ui.h"

namespace engine {
namespace {

using Clock = std::chrono::steady_clock;
Application* Running;

double SecondsSince(Clock::time_point& from) {
    Clock::time_point now = Clock::now();
    double seconds = std::chrono::duration<double>(now - from).count();
    from = now;
    return seconds;
}

void Check(bool ok) {
    if (!ok) throw common::InvalidOperationError(SDL_GetError());
}

// Maps the system's finger ids to the lowest free pointer ids, counted from 0.
int PointerOf(const Press& press) {
    static std::vector<int64_t> held; // system id by pointer id; NoFinger: free
    constexpr int64_t NoFinger = INT64_MIN;
    if (press.Finger == MouseFinger) return int(MouseFinger);
    auto place = std::ranges::find(held, press.Finger);
    if (place == held.end()) place = std::ranges::find(held, NoFinger);
    if (place == held.end()) place = held.insert(held.end(), NoFinger);
    const bool isOver = press.Phase == PressPhase::Ended || press.Phase == PressPhase::Cancelled;
    *place = isOver ? NoFinger : press.Finger;
    return int(place - held.begin());
}

// Passes a press to the interface. A Press has its origin in the window's upper left corner, from 0 to 1; Pointers use
// the lower left corner and pixels.
void SendToInterface(Press& press) {
    const int id = PointerOf(press);
    const glm::vec2 at(press.At.x * float(Screen::Width()), (1 - press.At.y) * float(Screen::Height()));
    switch (press.Phase) {
    case PressPhase::Began:
        // SetUsesTouch may switch the controls between touch and mouse, so a press that hit none of the old ones is
        // tried on the new ones.
        press.Taken = Pointers::Down(id, at);
        if (Input::SetUsesTouch(press.Finger != MouseFinger) && !press.Taken) press.Taken = Pointers::Down(id, at);
        break;
    case PressPhase::Moved:
        press.Taken = Pointers::Move(id, at);
        break;
    case PressPhase::Ended:
        press.Taken = Pointers::Up(id, at);
        break;
    case PressPhase::Cancelled:
        press.Taken = Pointers::IsDown(id);
        Pointers::Cancel(id);
        break;
    }
}

void SaveAll() {
    Settings::Save();
    Credentials::Save();
    common::SafeFile::RetryPending(); // the player may have made room on a full device
}

} // namespace

struct Application::Data {
    ApplicationOptions Options;
    SDL_Window* Window = nullptr;
    std::unique_ptr<engine::Pipeline> Pipeline;
    std::unique_ptr<InterfaceDrawer> Interface; // null: headless
    FrameTimes Times;
    FrameFigures Figures;
    bool Quits = false;
    bool IsPaused = false; // in the background of a phone
    double IdleTime = 0;   // seconds since the last press
    FrameSkipper Skipper;

    void OpenWindow();
    void FitToScreen();
    void TakeEvents(Application& app);
    void RestoreGraphics();
    void Record(const Application& app);
    void Draw();
    bool IsHidden() const { return Window && SDL_GetWindowFlags(Window) & (SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED); }
    int FrameRate(const Application& app) const;
};

void Application::Data::FitToScreen() {
    SDL_PumpEvents(); // the system reports the borders only now
    SDL_Rect room;
    int top = 0, left = 0, bottom = 0, right = 0; // borders of the window, if the system reports them
    if (SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(Window), &room) != 0) return;
    SDL_GetWindowBordersSize(Window, &top, &left, &bottom, &right);
    const float width = float(room.w - left - right), height = float(room.h - top - bottom);
    const float share = std::min(width / float(Options.Width), height / float(Options.Height));
    // On 4K screens, twice the size: texts would be too small to read.
    const float scale = share < 1 ? share : std::floor(share);
    SDL_SetWindowSize(Window, int(float(Options.Width) * scale), int(float(Options.Height) * scale));
    int w = 0, h = 0;
    SDL_GetWindowSize(Window, &w, &h);
    SDL_SetWindowPosition(Window, room.x + (room.w + left - right - w) / 2, room.y + (room.h + top - bottom - h) / 2);
}

void Application::Data::OpenWindow() {
    // SDL falls back to this driver if it can't reach the display. The game would run unseen.
    if (!SDL_GetHint(SDL_HINT_VIDEODRIVER) && std::string_view(SDL_GetCurrentVideoDriver()) == "offscreen")
        throw common::InvalidOperationError("The display can't be opened.");
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0); // SDL's default is 1, but older graphics cards have only 3.0
    Window = SDL_CreateWindow(Options.Title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, Options.Width,
                              Options.Height, SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE);
    // Some remote desktops have no GLX, which SDL uses by default on X11.
    if (!Window && !SDL_GetHint(SDL_HINT_VIDEO_X11_FORCE_EGL)) {
        SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");
        SDL_QuitSubSystem(SDL_INIT_VIDEO); // reads the hint only when it starts
        Check(SDL_InitSubSystem(SDL_INIT_VIDEO) == 0);
        return OpenWindow();
    }
    Check(Window);
    if (Options.FitsScreen) FitToScreen();
    if (!SDL_GL_CreateContext(Window))
        throw common::InvalidOperationError(std::string("OpenGL ES 3 can't be used: ") + SDL_GetError());
}

Application::Application(const ApplicationOptions& options) : m_data(new Data) {
    if (Running) throw common::InvalidOperationError("an application runs already");
    m_data->Options = options;
    SDL_SetHint(SDL_HINT_ANDROID_TRAP_BACK_BUTTON, "1"); // otherwise the back button ends the game
    SDL_SetHint(SDL_HINT_ORIENTATIONS, "LandscapeLeft LandscapeRight");
    Check(SDL_Init(options.Headless ? SDL_INIT_EVENTS : SDL_INIT_VIDEO) == 0);
    if (!options.Headless) m_data->OpenWindow();
    const PipelineSettings settings{.RenderScale = options.RenderScale, .Samples = options.Samples};
    m_data->Pipeline =
        std::make_unique<Pipeline>(options.Headless ? GraphicsDevice::Null() : GraphicsDevice::OnContext(), settings);
    if (!options.Headless) m_data->Interface = std::make_unique<InterfaceDrawer>();
    Screen::Set(options.Width, options.Height);
    LoadLook();
    Audio::Start(options.Headless);
    if (!options.Headless) StartVibration();
    Running = this;
}

Application::~Application() {
    Scene::Quit(); // objects that remain would live on in the next application
    Running = nullptr;
    Audio::Stop();
    StopVibration();
    SaveAll();
    m_data->Interface.reset();
    m_data->Pipeline.reset();
    if (m_data->Window) {
        SDL_GL_DeleteContext(SDL_GL_GetCurrentContext()); // may be a later one, see RestoreGraphics
        SDL_DestroyWindow(m_data->Window);
    }
    SDL_Quit();
    common::EndLifetime(common::Lifetime::Game);
}

Application* Application::Current() { return Running; }
void Application::Quit() { m_data->Quits = true; }
bool Application::IsQuitting() const { return m_data->Quits; }
Pipeline& Application::GetPipeline() { return *m_data->Pipeline; }
const FrameTimes& Application::Times() const { return m_data->Times; }
const FrameFigures& Application::Figures() const { return m_data->Figures; }

glm::vec2 Application::WindowSize() const {
    int width = m_data->Options.Width, height = m_data->Options.Height;
    if (m_data->Window) SDL_GetWindowSize(m_data->Window, &width, &height);
    return {width, height};
}

int Application::Data::FrameRate(const Application& app) const {
    constexpr int Hidden = 15;      // frames per second: the battle and the connections to the servers must go on
    constexpr double IdleDelay = 1; // seconds: lets scrolling lists come to rest at full rate
    if (IsHidden()) return Hidden;
    return app.IdleFrameRate > 0 && IdleTime > IdleDelay ? app.IdleFrameRate : app.TargetFrameRate;
}

void Application::Run() {
    Clock::time_point last = Clock::now();
    while (!IsQuitting()) {
        Clock::time_point start = Clock::now();
        Frame(std::min(0.25, SecondsSince(last))); // limits the time step after a long pause
        if (const int rate = m_data->FrameRate(*this); rate > 0)
            std::this_thread::sleep_until(start + std::chrono::microseconds(1000000 / rate));
    }
    Guarded("Quitting", [this] { OnQuit.Raise(); });
    Scene::Quit();
}

// Phones may have taken the graphics context away in the background. SDL has replaced it then.
void Application::Data::RestoreGraphics() {
    Interface.reset(); // first, as the new context may use its ids again
    GraphicsDevice::Current().Restore();
    Interface = std::make_unique<InterfaceDrawer>();
    Skipper = {}; // the window is empty
}

void Application::Data::TakeEvents(Application& app) {
    Input::BeginFrame();
    // On phones SDL_PollEvent blocks until the game returns, but only some frames after the event.
    if (IsPaused) GraphicsDevice::Current().Save();
    glm::vec2 size = app.WindowSize();
    for (SDL_Event event; SDL_PollEvent(&event);) {
        if (event.type == SDL_QUIT) Quits = true;
        if (event.type == SDL_KEYDOWN && event.key.keysym.sym == SDLK_F11 && !event.key.repeat && Window)
            SDL_SetWindowFullscreen(
                Window, SDL_GetWindowFlags(Window) & SDL_WINDOW_FULLSCREEN_DESKTOP ? 0 : SDL_WINDOW_FULLSCREEN_DESKTOP);
        if (event.type == SDL_WINDOWEVENT) Speech::Pause(IsHidden()); // the sign of an open microphone can't be seen
        if (event.type == SDL_APP_WILLENTERBACKGROUND || event.type == SDL_APP_DIDENTERFOREGROUND) {
            IsPaused = event.type == SDL_APP_WILLENTERBACKGROUND;
            if (!IsPaused && Interface) RestoreGraphics();
            Guarded("Pausing", [&] { app.OnPause.Raise(IsPaused); });
            Scene::Pause(IsPaused);
            Audio::Pause(IsPaused);
            if (IsPaused) SaveAll(); // the system may kill the program in the background without notice
        }
        if (!HandleByInterface(event)) Input::HandleEvent(event, size);
    }
    // A forgotten game lets the screen lock and the computer sleep.
    if (Window) Device::KeepAwake(SDL_GetWindowFlags(Window) & SDL_WINDOW_INPUT_FOCUS);
}

void Application::Frame(double seconds) {
    FrameTimes& times = m_data->Times;
    Clock::time_point mark = Clock::now();
    m_data->TakeEvents(*this);
    if (glm::vec2 size = WindowSize(); int(size.x) != Screen::Width() || int(size.y) != Screen::Height())
        Screen::Set(int(size.x), int(size.y));
    m_data->IdleTime = Input::Presses().empty() ? m_data->IdleTime + seconds : 0;
    for (Press& press : Input::Presses()) SendToInterface(press);
    if (m_data->Window) ShowKeyboard(); // after the presses: letters typed during this frame reach a clicked text field
    common::MainThread::Pump();
    times.Events = SecondsSince(mark);
    Scene::BeginFrame(float(seconds)); // before OnAdvance: views of the battle use this frame's time
    Guarded("Advancing", [&] { OnAdvance.Raise(seconds); });
    times.Advance = SecondsSince(mark);
    Scene::Step(float(seconds));
    times.Scene = SecondsSince(mark);
    const uint64_t allocated = CountAllocations ? CountAllocations() : 0;
    Interface::Step(float(seconds));
    times.Interface = SecondsSince(mark);
    m_data->Record(*this);
    if (CountAllocations) m_data->Figures.Allocations = CountAllocations() - allocated;
    if (DrawsPixels && !m_data->IsHidden() &&
        !m_data->Skipper.IsUnchanged(m_data->Pipeline->Commands(), engine::Interface::Picture()))
        m_data->Draw();
}

void Application::Data::Record(const Application& app) {
    Clock::time_point mark = Clock::now();
    Pipeline->Resize(int(app.WindowSize().x), int(app.WindowSize().y));
    Pipeline->Collect();
    Times.Items = SecondsSince(mark);
    Pipeline->Record(Time::Now());
    Times.Commands = SecondsSince(mark);
}

void Application::Data::Draw() {
    Clock::time_point mark = Clock::now();
    DrawStats stats = Pipeline->Run();
    Figures.Draws = stats.Draws;
    Figures.Triangles = stats.Triangles;
    if (!Window) return;
    Interface->Draw(engine::Interface::Picture());
    Figures.InterfaceDraws = Interface->Draws();
    SDL_GL_SwapWindow(Window);
    Times.Driver = SecondsSince(mark);
}

// Renders again, since the window's back buffer is undefined after a swap.
std::vector<uint8_t> Application::Picture() {
    if (!m_data->Window) return {};
    m_data->Pipeline->Run();
    m_data->Interface->Draw(Interface::Picture());
    return m_data->Pipeline->ReadWindow().Pixels;
}

} // namespace engine
