#include "engine/scene/scene.h"

#include <benchmark/benchmark.h>

#include <memory>

#include "engine/reflect/register.h"
#include "engine/scene/template.h"
#include "engine/script/script.h"

// Benchmark: instantiating a panel of 60 objects with 120 components, running a frame and destroying it. Target: less
// than 4 times as long as plain new and delete of the same data in the same run.
namespace engine {
namespace {

struct Label : Component {
    std::string text;
    Color color;
    float size = 24;
};
COMPONENT(Label, Component, text, color, size)

struct Widget : Component { // with fields like a typical component
    int index = 0;
    float width = 1, height = 2;
    Color color;
    bool big = false;
    std::string label;
    Ref<Object> node;
    Ref<Widget> next;
    std::vector<int> levels;
};
COMPONENT(Widget, Component, index, width, height, color, big, label, node, next, levels)

constexpr int Rows = 59;

Object& Panel() {
    static Object& panel = [&]() -> Object& {
        std::string text = R"({"Name": "Panel", "Label": "Panel", "Widget": {}, "Children": [)";
        for (int row = 0; row < Rows; ++row)
            text += (row ? ", " : "") + (R"({"Name": "Row)" + std::to_string(row)) +
                    R"(", "Position": [0, 10, 0], "Label": {"text": "Some words", "color": "#ffffff"},
                       "Widget": {"index": 3, "width": 20, "node": "#", "next": "#", "levels": [1, 2, 3]}})";
        return ReadTemplate(text + "]}", "panel");
    }();
    return panel;
}

void OpenPanel(benchmark::State& state) {
    for (auto _ : state) {
        Object& panel = Instantiate(Panel());
        Scene::Step(0);
        panel.Destroy();
        Scene::Step(0);
    }
}
BENCHMARK(OpenPanel)->Unit(benchmark::kMicrosecond);

void BareNewAndDelete(benchmark::State& state) { // with the same strings, lists and children
    for (auto _ : state) {
        std::vector<Object*> objects;
        std::vector<std::unique_ptr<Component>> components;
        for (int row = 0; row <= Rows; ++row) {
            objects.push_back(new Object("Row" + std::to_string(row)));
            auto label = std::make_unique<Label>();
            label->text = "Some words";
            auto widget = std::make_unique<Widget>();
            widget->levels = {1, 2, 3};
            components.push_back(std::move(label));
            components.push_back(std::move(widget));
        }
        for (Object* object : objects) delete object;
    }
}
BENCHMARK(BareNewAndDelete)->Unit(benchmark::kMicrosecond);

struct Stepper : Component {
    float Left = 1;
    void OnFrame() override { Left -= Time::Delta(); }
};
COMPONENT(Stepper, Component)

void Frame(benchmark::State& state) { // 5,000 components, a tenth of them with OnFrame
    Object& root = NewObject("root");
    for (int i = 0; i < 2500; ++i) {
        Object& object = NewObject("o", &root);
        object.Add<Widget>();
        object.Add(i % 5 == 0 ? ClassOf<Stepper> : ClassOf<Label>);
    }
    for (auto _ : state) Scene::Step(0.001f);
    Scene::Quit();
}
BENCHMARK(Frame)->Unit(benchmark::kMicrosecond);

void ScriptReadsAndWritesFields(benchmark::State& state) { // 1,000 of each
    Script script;
    NewObject("o").Add<Widget>();
    script.Run("local w = Scene.Find('o'):Get('Widget') function F() for i = 1, 1000 do w.width = w.width + 1 end end");
    ScriptValue function = script.Global("F");
    for (auto _ : state) function.Call();
    Scene::Quit();
}
BENCHMARK(ScriptReadsAndWritesFields)->Unit(benchmark::kMicrosecond);

} // namespace
} // namespace engine

BENCHMARK_MAIN();
