#include "client/widgets/scroll_view_demo.h"

#include "client/framework/logger_manager.h"
#include "client/widgets/scroll_rect_ex.h"
#include "client/widgets/ui_scroll_control.h"
#include "common/format.h"
#include "engine/reflect/register.h"
#include "engine/scene/random.h"
#include "engine/ui/button.h"
#include "engine/ui/text.h"

namespace client {

COMPONENT(ScrollViewDemo, engine::Component, mixed, sized, pages, pagesDown, dots, dotsDown, AddMixed, AddSized,
          AddPage)

static vec2 SizeOfWord(const std::string& word) {
    if (word == "XXL") return {300, 150};
    if (word == "XL") return {250, 130};
    if (word == "L") return {200, 100};
    if (word == "M") return {150, 70};
    return {100, 50};
}
static void SetLabel(Object& item, const std::string& text) {
    if (auto* label = item.GetBelow<engine::Text>()) label->text = text;
}

void ScrollViewDemo::OnStart() {
    mixed->SetItemCountFunc([this] { return int32_t(m_words.size()); });
    mixed->SetItemNameFunc([](int32_t index) { return index % 2 == 0 ? "Cell_1" : "Cell_2"; });
    mixed->SetItemSizeFunc(
        [this](int32_t index) { return index % 2 == 0 ? SizeOfWord(m_words[size_t(index)]) : vec2(200, 100); });
    mixed->SetUpdateFunc([this](int32_t index, Object* item) {
        if (index % 2 == 0) return SetLabel(*item, common::Format("{0}_{1}", m_words[size_t(index)], index));
        auto* button = item->GetBelow<engine::Button>();
        if (!button) return;
        button->onClick.Handlers.RemoveOwner(this);
        button->onClick.Handlers.Add(
            [index] { LoggerManager::UInfo(common::Format("This is Cell_{0} Button Clicked", index)); }, this);
    });
    mixed->SetLayoutFunc([](int32_t index, Object* item) {
        if (Object* image = index % 2 == 0 ? item->Find("Image") : nullptr)
            image->Rect->SizeDelta = item->Rect->SizeDelta;
    });
    mixed->UpdateData(false, true);

    sized->SetItemCountFunc([this] { return int32_t(m_rows.size()); });
    sized->SetItemSizeFunc([](int32_t) { return vec2(562, 100); });
    sized->SetUpdateFunc([this](int32_t index, Object* item) {
        const auto& [first, second] = m_rows[size_t(index)];
        SetLabel(*item, common::Format("{0}:{1}", first, second));
    });
    sized->UpdateData(false, true);

    for (const auto& view : {pages, pagesDown}) {
        view->SetItemCountFunc([this] { return m_pages; });
        view->SetItemNameFunc([](int32_t) { return "Cell"; });
        view->SetUpdateFunc([](int32_t index, Object* item) { SetLabel(*item, std::to_string(index)); });
        view->UpdateData(false, true);
    }
    dots->UpdateDots();
    dotsDown->UpdateDots();
}

std::string ScrollViewDemo::RandomSize() {
    const float drawn = engine::Random::Value();
    return drawn > 0.8f ? "XXL" : drawn > 0.6f ? "XL" : drawn > 0.4f ? "L" : drawn > 0.2f ? "M" : "S";
}
void ScrollViewDemo::AddMixed() {
    LoggerManager::UInfo("ScrollView_1 ClickAdd");
    m_words.push_back(RandomSize());
    mixed->UpdateData(false, true);
}
void ScrollViewDemo::AddSized() {
    m_rows.emplace_back("Row", std::to_string(m_rows.size() + 1));
    sized->UpdateData(false, true);
}
void ScrollViewDemo::AddPage() {
    LoggerManager::UInfo("ScrollView_1 ClickAdd");
    ++m_pages;
    for (const auto& view : {pages, pagesDown}) view->UpdateData(false, true);
    dots->UpdateDots();
    dotsDown->UpdateDots();
}

} // namespace client
