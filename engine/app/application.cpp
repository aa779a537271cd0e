#include "engine/app/application.h"

#include <SDL.h>

#include <chrono>
#include <thread>

#include "common/content.h"
#include "common/log.h"
#include "common/task.h"
#include "engine/app/input.h"
#include "engine/audio/audio.h"
#include "engine/render/pipeline.h"
#include "engine/scene/scene.h"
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

void LoadFonts(Fonts& fonts) {
    const std::string noto = "/usr/share/fonts/truetype/noto/NotoSans-";
    fonts.Add("Body", {noto + "CondensedSemiBold.ttf"});
    fonts.Add("Bold", {noto + "CondensedExtraBold.ttf"});
    fonts.Add("Title", {noto + "CondensedBlackItalic.ttf"});
    // What every screen shows is drawn before the first one needs it.
    const char* usual = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789,.:/-";
    for (const char* font : {"Body", "Bold", "Title"}) fonts.Lay(usual, {font, 20});
}

} // namespace

struct Application::Data {
    ApplicationOptions Options;
    SDL_Window* Window = nullptr;
    SDL_GLContext Context = nullptr;
    std::unique_ptr<engine::Pipeline> Pipeline;
    std::unique_ptr<engine::Painter> Painter;
    std::unique_ptr<engine::Fonts> Fonts;
    FrameTimes Times;
    FrameFigures Figures;
    bool Quits = false;

    void OpenWindow();
    void TakeEvents(Application& app);
    void Draw(const Application& app);
};

void Application::Data::OpenWindow() {
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    Window = SDL_CreateWindow(Options.Title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, Options.Width,
                              Options.Height, SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE);
    Check(Window);
    Context = SDL_GL_CreateContext(Window);
    Check(Context);
}

Application::Application(const ApplicationOptions& options) : m_data(new Data) {
    if (Running) throw common::InvalidOperationError("an application runs already");
    m_data->Options = options;
    Check(SDL_Init(options.Headless ? SDL_INIT_EVENTS : SDL_INIT_VIDEO) == 0);
    if (!options.Headless) m_data->OpenWindow();
    const PipelineSettings settings{.RenderScale = options.RenderScale, .Samples = options.Samples};
    m_data->Pipeline = std::make_unique<Pipeline>(options.Headless ? Device::Nothing() : Device::OnContext(), settings);
    m_data->Painter = std::make_unique<Painter>();
    if (!options.Headless) m_data->Painter->Init();
    m_data->Painter->LoadSprites(common::ContentFile("UI/Look"));
    m_data->Fonts = std::make_unique<Fonts>(*m_data->Painter);
    LoadFonts(*m_data->Fonts);
    Audio::Start(options.Headless);
    Running = this;
}

Application::~Application() {
    Running = nullptr;
    Audio::Stop();
    m_data->Fonts.reset();
    m_data->Painter.reset();
    m_data->Pipeline.reset();
    if (m_data->Context) SDL_GL_DeleteContext(m_data->Context);
    if (m_data->Window) SDL_DestroyWindow(m_data->Window);
    SDL_Quit();
}

Application* Application::Current() { return Running; }
void Application::Quit() { m_data->Quits = true; }
bool Application::IsQuitting() const { return m_data->Quits; }
Painter& Application::GetPainter() { return *m_data->Painter; }
Fonts& Application::GetFonts() { return *m_data->Fonts; }
Pipeline& Application::GetPipeline() { return *m_data->Pipeline; }
const FrameTimes& Application::Times() const { return m_data->Times; }
const FrameFigures& Application::Figures() const { return m_data->Figures; }

glm::vec2 Application::WindowSize() const {
    int width = m_data->Options.Width, height = m_data->Options.Height;
    if (m_data->Window) SDL_GetWindowSize(m_data->Window, &width, &height);
    return {width, height};
}

void Application::Run() {
    Clock::time_point last = Clock::now();
    while (!IsQuitting()) {
        Clock::time_point start = Clock::now();
        Frame(std::min(0.25, SecondsSince(last))); // after a long stop the game goes on, it doesn't race
        if (TargetFrameRate > 0)
            std::this_thread::sleep_until(start + std::chrono::microseconds(1000000 / TargetFrameRate));
    }
    OnQuit.Raise();
}

void Application::Data::TakeEvents(Application& app) {
    Input::BeginFrame();
    glm::vec2 size = app.WindowSize();
    for (SDL_Event event; SDL_PollEvent(&event);) {
        if (event.type == SDL_QUIT) Quits = true;
        if (event.type == SDL_APP_WILLENTERBACKGROUND) app.OnPause.Raise(true);
        if (event.type == SDL_APP_DIDENTERFOREGROUND) app.OnPause.Raise(false);
        Input::Take(event, size);
    }
}

void Application::Frame(double seconds) {
    FrameTimes& times = m_data->Times;
    Clock::time_point mark = Clock::now();
    m_data->TakeEvents(*this);
    if (Canvas::Main) Canvas::Main->SetScreen(int(WindowSize().x), int(WindowSize().y));
    if (Canvas::Main)
        for (Press& press : Input::Presses()) {
            int phase = press.Phase == PressPhase::Began ? 0 : press.Phase == PressPhase::Moved ? 1 : 2;
            press.Taken = Canvas::Main->Pointer(press.At, phase);
        }
    common::MainThread::Pump();
    times.Events = SecondsSince(mark);
    OnAdvance.Raise(seconds);
    times.Advance = SecondsSince(mark);
    Scene::Step(float(seconds));
    times.Scene = SecondsSince(mark);
    if (Canvas::Main) Canvas::Main->Build(float(seconds));
    times.Interface = SecondsSince(mark);
    m_data->Draw(*this);
}

void Application::Data::Draw(const Application& app) {
    Clock::time_point mark = Clock::now();
    Pipeline->Resize(int(app.WindowSize().x), int(app.WindowSize().y));
    Pipeline->Collect();
    Times.Items = SecondsSince(mark);
    Pipeline->Record(Time::Now());
    Times.Commands = SecondsSince(mark);
    DrawStats stats = Pipeline->Run();
    Figures.Draws = stats.Draws;
    Figures.Triangles = stats.Triangles;
    if (!Window) return;
    if (Canvas::Main) {
        Painter->Flush(Canvas::Main->Size);
        Figures.InterfaceDraws = int(Painter->Runs());
    }
    SDL_GL_SwapWindow(Window);
    Times.Driver = SecondsSince(mark);
}

// Drawn once more: what a window has shown can't be read back.
std::vector<uint8_t> Application::Picture() {
    if (!m_data->Window) return {};
    m_data->Pipeline->Run();
    if (Canvas::Main) m_data->Painter->Flush(Canvas::Main->Size);
    return m_data->Pipeline->ReadWindow().Pixels;
}

} // namespace engine
