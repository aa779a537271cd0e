#include "client/widgets/money_text.h"

#include "common/format.h"
#include "engine/reflect/register.h"
#include "engine/ui/text.h"

namespace client {

COMPONENT(MoneyText, engine::Component, SetValue, Val, GetConvertText)

std::string MoneyText::GetConvertText(int32_t val) {
    if (val >= 1'000'000'000) return common::Format("{0}M", val / 1'000'000);
    if (val >= 1'000'000) return common::Format("{0}K", val / 1'000);
    return common::Format("{0}", val);
}

void MoneyText::SetValue(int32_t val) {
    m_val = val;
    if (!m_text) m_text = Owner().Get<engine::Text>();
    if (m_text) m_text->text = GetConvertText(val);
}

} // namespace client
