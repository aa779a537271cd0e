#include "client/widgets/ui_money_view.h"

#include <algorithm>

#include "client/framework/game_event.h"
#include "client/widgets/money_text.h"
#include "client/widgets/ra_num.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"

namespace client {

using engine::Object;

COMPONENT(UIMoneyItemView, engine::Component, icon, numText, text, SetVal, Play, SetClick, OnClick)
COMPONENT(UIMoneyView, engine::Component, mCoinItem, chipItem, coinItem, gemItem, coreItem, SetValue, SetProfileValue,
          SetHeroValue, GetValue, UpdateAll, UpdateTarget, GetView, GetTargetPoint, PlayAc, InitMoney, Play)

// --- UIMoneyItemView

void UIMoneyItemView::SetVal(int32_t val) {
    if (text) text->SetValue(val);
}
void UIMoneyItemView::Play(int32_t startVal, int32_t val, std::function<void()> callback) {
    numText->Play(startVal, val, 0, [self = engine::Ref<UIMoneyItemView>(this), startVal, val, callback] {
        if (self) self->SetVal(startVal + val);
        if (callback) callback();
    });
}
void UIMoneyItemView::OnClick() {
    if (auto action = m_action) action();
}

// --- UIMoneyView

void UIMoneyView::SetValue(int32_t mCoin, int32_t chip, int32_t coin, int32_t gem, int32_t core) {
    SetProfileValue(coin, gem, mCoin);
    SetHeroValue(chip, core);
}
void UIMoneyView::SetProfileValue(int32_t coin, int32_t gem, int32_t mCoin) {
    Coin = coin;
    Gem = gem;
    MCoin = mCoin;
}
void UIMoneyView::SetHeroValue(int32_t chip, int32_t core) {
    Chip = chip;
    Core = core;
}

int32_t UIMoneyView::GetValue(int32_t type) {
    const int32_t values[] = {Coin, Gem, Chip, MCoin, Core};
    return type >= 0 && type < 5 ? values[type] : 0;
}
UIMoneyItemView* UIMoneyView::Item(int32_t type) const {
    const engine::Ref<UIMoneyItemView> items[] = {coinItem, gemItem, chipItem, mCoinItem, coreItem};
    return type >= 0 && type < 5 ? items[type].Get() : nullptr;
}

void UIMoneyView::OnAwake() { List.push_back(this); }
void UIMoneyView::OnDestroy() {
    GameEvent::UnRegAllEvent(this);
    std::erase(List, this);
}
void UIMoneyView::InitMoney() {
    for (int32_t type = 0; type < 5; ++type)
        if (UIMoneyItemView* item = Item(type)) item->SetVal(GetValue(type));
}
void UIMoneyView::Play(int32_t type, int32_t startVal, int32_t val, Call callback) {
    if (UIMoneyItemView* item = Item(type))
        item->Play(startVal, val, std::move(callback));
    else if (callback)
        callback();
}

void UIMoneyView::UpdateAll(Object* obj) {
    for (size_t i = List.size(); i-- > 0;)
        if (List[i] && &List[i]->Owner() != obj) List[i]->InitMoney();
}
void UIMoneyView::UpdateTarget(Object* obj) {
    if (UIMoneyView* view = obj ? obj->Get<UIMoneyView>() : nullptr) view->InitMoney();
}
UIMoneyView* UIMoneyView::GetView(Object* obj) { return obj ? obj->GetBelow<UIMoneyView>() : nullptr; }

glm::vec3 UIMoneyView::GetTargetPoint(Object* obj, int32_t type) {
    const UIMoneyView* view = GetView(obj);
    const UIMoneyItemView* item = view ? view->Item(type) : nullptr;
    return item && item->icon ? glm::vec3(engine::CanvasPosition(item->icon->Owner()), 0) : glm::vec3(0);
}
void UIMoneyView::PlayAc(Object* obj, int32_t type, int32_t startVal, int32_t val, Call callback) {
    if (UIMoneyView* view = GetView(obj))
        view->Play(type, startVal, val, std::move(callback));
    else if (callback)
        callback();
}

} // namespace client
