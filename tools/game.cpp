#include <SDL.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <new>

#include "client/input/control.h"
#include "client/hud/hud.h"
#include "client/util/measure.h"
#include "client/util/sounds.h"
#include "client/views/map_scene.h"
#include "client/views/views.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "lockstep/assets/asset.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

// Counts what the main thread allocates.
thread_local uint64_t client::Allocations;
#ifndef __SANITIZE_ADDRESS__
void* operator new(size_t size) {
    ++client::Allocations;
    if (void* at = std::malloc(size ? size : 1)) return at;
    throw std::bad_alloc();
}
void operator delete(void* at) noexcept { std::free(at); }
void operator delete(void* at, size_t) noexcept { std::free(at); }
#endif

namespace client {

// Stays behind the followed character.
struct FollowCamera : Component {
    glm::vec3 offset{0, 12.5f, -9.5f};
    glm::vec2 m_ahead{0};
    void OnLateFrame() override {
        if (auto* view = BattleScene::Instance->Find(Battle::Followed())) {
            glm::vec3 to = view->Owner().Position;
            m_at = glm::distance(m_at, to) > 25 ? to : glm::mix(m_at, to, 1 - std::exp(-12 * Time::Delta()));
        }
        Sounds::Listen(m_at);
        // It looks a little ahead to where the mouse points.
        glm::vec2 wish = Control::Pointer(*Canvas::Main) / Canvas::Main->Size * glm::vec2(7, 6);
        m_ahead += (wish - m_ahead) * (1 - std::exp(-5 * Time::Delta()));
        glm::vec3 at = m_at + glm::vec3(m_ahead.x, 0, m_ahead.y);
        Owner().Get<Camera>()->Aim(at + offset, at + glm::vec3(0, .4f, .6f), Canvas::Main->Size.x / Canvas::Main->Size.y);
    }
    glm::vec3 m_at{0};
};
COMPONENT(FollowCamera, Component)

Part ViewTicks{"   of that, views' ticks"};
static Part s_parts[] = {{"events"}, {"simulation and views' ticks"}, {"scene: frame and late steps"}, {"interface: layout and quads"}, {"picture: items"}, {"picture: commands"}, {"driver: scene"}, {"driver: interface, swap"}};
int Main() {
    auto number = [](const char* name, double otherwise) { const char* v = std::getenv(name); return v ? std::atof(v) : otherwise; };
    int W = int(number("WIDTH", 1280)), H = int(number("HEIGHT", 720)), samples = int(number("SAMPLES", 0));
    double scale = number("SCALE", 1), seconds = number("SECONDS", 1e9);
    if (SDL_Init(SDL_INIT_VIDEO | SDL_INIT_AUDIO)) throw common::InvalidOperationError(SDL_GetError());
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_Window* window = SDL_CreateWindow("Light", 0, 0, W, H, SDL_WINDOW_OPENGL);
    if (!window || !SDL_GL_CreateContext(window)) throw common::InvalidOperationError(SDL_GetError());
    SDL_ShowCursor(SDL_DISABLE);

    auto before = std::chrono::steady_clock::now();
    auto took = [&](const char* what) {
        auto now = std::chrono::steady_clock::now();
        std::printf("start: %-24s %6.0f ms\n", what, std::chrono::duration<double, std::milli>(now - before).count()), before = now;
    };
    
    
    SceneRenderer renderer(int(W * scale), int(H * scale), samples);
    took("shaders, patterns");
    Painter painter;
    painter.Init();
    painter.LoadSprites(common::ContentFile("UI/Look"));
    Fonts fonts(painter);
    std::string noto = "/usr/share/fonts/truetype/noto/NotoSans-";
    fonts.Add("Body", {noto + "CondensedSemiBold.ttf"}), fonts.Add("Bold", {noto + "CondensedExtraBold.ttf"}), fonts.Add("Title", {noto + "CondensedBlackItalic.ttf"});
    for (const char* font : {"Body", "Bold", "Title"}) fonts.Lay("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789,.:/-", {font, 20});
    took("interface's pictures");
    Sounds::Start();
    took("sounds");

    // Who needs whom: the camera before the display, the display before the first event.
    Object& cameraObject = NewObject("Camera");
    cameraObject.Add<Camera>();
    Object& ui = NewObject("Interface");
    ui.Rect = std::make_unique<Rect>();
    Canvas& canvas = ui.Add<Canvas>();
    canvas.Brush = &painter, canvas.Letters = &fonts;
    canvas.SetScreen(W, H);
    Battle::Start("Harbour", 22, int(number("SEED", 3)), int(number("THREADS", 1)));
    took("simulation");
    auto looks = common::JsonDocument::Load(common::ContentFile("Maps/Looks"));
    MapScene map(renderer.GetDevice(), renderer.Models(), *Battle::Frame().Map(), looks.Root());
    renderer.Show(&map);
    took("map's look");
    painter.SetPicture("Map", renderer.MapPicture(512));
    took("map's picture");
    Object& battle = NewObject("Battle");
    battle.Add<BattleScene>();
    battle.Add(*FindClass("BattleSound"));
    Instantiate(Template("UI/Hud|All"), &ui);
    cameraObject.Add<FollowCamera>();
    Control::Start();

    took("display, first ticks");
    using Clock = std::chrono::steady_clock;
    auto start = Clock::now(), last = start, reported = start;
    int frames = 0;
    Stats stats;
    double cpu = double(std::clock());
    auto report = [&](const char* when) {
        double real = std::chrono::duration<double>(Clock::now() - reported).count();
        std::printf("-- %s: %d frames in %.1f s, tick %d, %d alive, %zu renderers, %zu quads, %zu runs; cores used %.1f\n", when, frames, real, Battle::Frame().Number(), Battle::Frame().SurvivalTeamCount(), Renderer::Live.size(), painter.Count(), painter.Runs(), (double(std::clock()) - cpu) / CLOCKS_PER_SEC / real);
        auto line = [&](Part& p) { std::printf("   %-30s %8.1f us, at most %8.1f, %7.1f allocations\n", p.Name, p.Micros / frames, p.Most, double(p.Allocated) / frames), p = {p.Name}; };
        for (Part& p : s_parts) {
            line(p);
            if (&p == s_parts + 1) line(ViewTicks);
        }
        std::printf("   %d draws, %d states, %ld triangles, %ld instances\n", stats.Draws, stats.States, stats.Triangles, stats.Instances);
        std::fflush(stdout);
        frames = 0, reported = Clock::now(), cpu = double(std::clock());
    };
    double every = number("EVERY", 10);
    for (bool run = true; run;) {
        auto now = Clock::now();
        double dt = std::min(.25, std::chrono::duration<double>(now - last).count());
        last = now;
        { // 1. what the person does: the interface first, the rest is the battle's
            Measure m{s_parts[0]};
            SDL_Event e;
            while (SDL_PollEvent(&e)) {
                vec2 at(float(e.button.x) / float(W), float(e.button.y) / float(H));
                if (e.type == SDL_QUIT || (e.type == SDL_KEYDOWN && e.key.keysym.sym == SDLK_ESCAPE)) run = false;
                if (e.type == SDL_KEYDOWN && !e.key.repeat) Control::Key(e.key.keysym.sym);
                if (e.type == SDL_MOUSEMOTION) at = vec2(float(e.motion.x) / float(W), float(e.motion.y) / float(H)), Control::Move(at), canvas.Pointer(at, 1);
                if (e.type == SDL_MOUSEBUTTONDOWN && e.button.button == 1 && !canvas.Pointer(at, 0)) Control::Fire(true);
                if (e.type == SDL_MOUSEBUTTONUP && e.button.button == 1) canvas.Pointer(at, 2), Control::Fire(false);
            }
        }
        { // 2. the ticks that are due; views take them over, events are heard
            Measure m{s_parts[1]};
            Battle::Step(dt);
        }
        { // 3. everything moves on, the camera last
            Measure m{s_parts[2]};
            Scene::Step(float(dt));
        }
        { // 4. the interface, with the camera of this frame
            Measure m{s_parts[3]};
            canvas.Build(float(dt));
        }
        { Measure m{s_parts[4]}; renderer.List(); }
        { Measure m{s_parts[5]}; renderer.Command(Camera::Main->Eye, Camera::Main->Target, Camera::Main->ViewProjection, float(Time::Now())); }
        { Measure m{s_parts[6]}; stats = renderer.Run(); renderer.Present(W, H); }
        { Measure m{s_parts[7]}; painter.Flush(canvas.Size); SDL_GL_SwapWindow(window); }
        ++frames;
        double t = std::chrono::duration<double>(now - start).count();
        if (std::chrono::duration<double>(now - reported).count() > every) report("frame");
        if (t > seconds) run = false;
    }
    report("end");
    Sounds::Stop();
    return 0;
}
} // namespace client

int main() {
    try {
        return client::Main();
    } catch (const std::exception& e) {
        std::fprintf(stderr, "%s\n", e.what());
        return 1;
    }
}
