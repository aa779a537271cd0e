#include "client/widgets/ui_log_view.h"

#include <utility>

#include "client/framework/console.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/color.h"
#include "engine/reflect/register.h"
#include "engine/ui/scroll_view.h"
#include "engine/ui/text.h"

namespace client {

COMPONENT(UILogView, engine::Component, list, row, lines)

void UILogView::OnFrame() {
    const int64_t count = Console::Count();
    if (!list || !row) return;
    if (std::exchange(m_follows, false)) list->SetNormalizedPosition({0, 0}); // after the layout of the new lines
    if (count == m_shown) return;
    m_follows = m_shown == 0 || list->NormalizedPosition().y < 0.01f;
    m_shown = count;
    const std::vector<Console::Line> last = Console::Last(size_t(lines));
    while (m_rows.size() < last.size()) {
        m_rows.push_back(engine::Instantiate(row->Owner(), row->Owner().Parent()).Get<engine::Text>());
        m_rows.back()->Owner().SetActive(true);
    }
    using engine::Color;
    static const Color problem = Color::Parse("FoeText");
    static const Color colors[] = {Color::Parse("Mist"), Color::Parse("Gold"), problem, problem}; // by log level
    for (size_t i = 0; i < last.size(); ++i) {
        m_rows[i]->text = last[i].Text;
        m_rows[i]->color = colors[size_t(last[i].Level)];
    }
}

} // namespace client
