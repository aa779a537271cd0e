#include "client/hud/step_bar.h"

#include "client/framework/engine_object_extend.h"
#include "client/tables/battle_asset_config.h"
#include "client/widgets/duv_text.h"
#include "engine/animation/animation.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"

namespace client {

using engine::Object;

void StepBar::Show(int32_t cur, int32_t total) {
    m_next.reset();
    if (cur < 0 || cur > total || total < 1) return;
    if (MakeRoomFor(total))
        Draw(cur, total);
    else
        m_next = {cur, total};
}

bool StepBar::MakeRoomFor(int32_t total) {
    constexpr float StepWidth = 63;
    const int32_t count = int32_t(m_bar->Children().size()), surplus = count - (2 * total - 1);
    for (int32_t pair = 0; pair < surplus / 2; ++pair) {
        m_bar->Children()[size_t(pair)]->Destroy();
        m_bar->Children()[size_t(count - 1 - pair)]->Destroy();
    }
    for (int32_t pair = 0; pair < -surplus / 2; ++pair)
        for (const bool isEdge : {true, false}) {
            const Object& original = *(isEdge ? m_bar->Children().front() : m_bar->Children().back());
            Object& copy = Instantiate(original, m_bar.Get());
            if (isEdge) copy.SetSiblingIndex(0);
            copy.Rect->Position = original.Rect->Position + glm::vec2(StepWidth, 0);
        }
    return surplus <= 0;
}

void StepBar::Draw(int32_t cur, int32_t total) {
    const BattleAssetConfig& table = BattleAssetConfig::Instance();
    for (int32_t i = 0; i < total; ++i) {
        Object& node = *m_bar->Children()[size_t(total - 1 + i)];
        Object* mark = node.Children().front();
        SetSprite(*node.Get<engine::Image>(), table.GetSprite(i < cur ? NodeGreen : i == cur ? NodeYellow : NodeDark));
        SetShown(mark, i < cur);
        if (i == cur - 1)
            if (auto* animation = mark->Get<engine::Animation>()) {
                animation->Rewind();
                animation->Play();
            }
        if (i == total - 1) continue;
        Object& edge = *m_bar->Children()[size_t(total - 2 - i)];
        SetSprite(*edge.Get<engine::Image>(), table.GetSprite(i < cur ? EdgeGreen : EdgeDark));
    }
    SetShown(m_bar, true);
    SetShown(m_around, true);
    FitWidth();
}

void StepBar::FitWidth() {
    constexpr float End = 37;
    engine::SetWidth(*m_around, m_bar->IsActive() ? m_bar->Children().back()->Rect->Position.x + End : 0);
}

void StepBar::Update(bool isOwnerDead) {
    if (m_next) {
        const Steps steps = *m_next;
        Show(steps.Cur, steps.Total);
    }
    if (isOwnerDead && m_around && m_around->IsActive()) {
        m_isHidden = true;
        SetShown(m_around, false);
    } else if (!isOwnerDead && m_isHidden) {
        m_isHidden = false;
        SetShown(m_around, true);
    }
}

} // namespace client
