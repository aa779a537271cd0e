#include "client/widgets/ui_color_item.h"

#include "engine/reflect/register.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"

namespace client {

COMPONENT(UIColorItem, engine::Component, textList, imgList, colorList, SetColor)

template <class T>
static void Paint(const std::vector<engine::Ref<T>>& list, const engine::Object& object, engine::Color color) {
    if (T* own = list.empty() ? object.Get<T>() : nullptr) own->color = color;
    for (const engine::Ref<T>& each : list)
        if (each) each->color = color;
}

void UIColorItem::SetColor(int32_t index) {
    if (index == m_index || index < 0 || index >= int32_t(colorList.size())) return;
    m_index = index;
    Paint(textList, Owner(), colorList[size_t(index)]);
    Paint(imgList, Owner(), colorList[size_t(index)]);
}

} // namespace client
