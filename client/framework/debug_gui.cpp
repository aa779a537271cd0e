#include "client/framework/debug_gui.h"

#include <vector>

#include "client/framework/object_tools.h"
#include "client/framework/ui_manager.h"
#include "engine/reflect/register.h"
#include "engine/scene/template.h"
#include "engine/ui/ui.h"

namespace client::DebugGui {

using engine::Object, engine::Ref;

namespace {

struct Item {
    Ref<Object> Node;
    Ref<engine::Text> Text;
    bool IsPressed = false;
};
std::vector<Item> s_items; // in the order of the calls
size_t s_used = 0;

struct DebugGuiNode : engine::Component { // hides the items that weren't requested in this frame
    void OnFrame() override {
        for (size_t i = s_used; i < s_items.size(); ++i)
            if (s_items[i].Node && s_items[i].Node->IsActive()) s_items[i].Node->SetActive(false);
        s_used = 0;
    }
    void OnDestroy() override { s_items.clear(); }
};
COMPONENT(DebugGuiNode, engine::Component)

Item& Next(float x, float y, float width, float height, std::string_view text) {
    static Ref<Object> root;
    if (!root) {
        s_items.clear();
        Object* layer = UIManager::Instance().Root("UITest");
        root = &engine::NewObject("DebugGui", layer);
        root->Rect = std::make_unique<engine::Rect>(*layer->Rect);
        root->Add<DebugGuiNode>();
    }
    if (s_used == s_items.size()) {
        Object& made = engine::Instantiate(engine::Template("UI/Kit|ButtonQuiet"), root.Get());
        Item& item = s_items.emplace_back();
        item.Node = &made;
        item.Text = made.GetBelow<engine::Text>();
        item.Text->size = 16;
        const size_t index = s_items.size() - 1;
        made.Get<engine::Button>()->onClick.Handlers.Add([index] { s_items[index].IsPressed = true; });
    }
    Item& item = s_items[s_used++];
    if (!item.Node->IsActive()) item.Node->SetActive(true);
    const float unit = engine::Screen::Unit();
    engine::Rect& rect = *item.Node->Rect;
    rect.AnchorMin = rect.AnchorMax = rect.Pivot = {0, 1};
    rect.Position = {x / unit, -y / unit};
    rect.SizeDelta = {width / unit, height / unit};
    if (item.Text->text != text) item.Text->text = text;
    return item;
}

} // namespace

void Label(float x, float y, float width, float height, std::string_view text) { Next(x, y, width, height, text); }
bool Button(float x, float y, float width, float height, std::string_view text) {
    return std::exchange(Next(x, y, width, height, text).IsPressed, false);
}
float Width() { return float(engine::Screen::Width()); }
float Height() { return float(engine::Screen::Height()); }

} // namespace client::DebugGui
