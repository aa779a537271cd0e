#include "client/widgets/highlight.h"

#include <cmath>

#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/render/material.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"

namespace client {

COMPONENT(Highlight, engine::Component, h, UpdateH, UpdateHighlight)
COMPONENT(HighlightNot, engine::Component)

void Highlight::Init() {
    auto collect = [this]<class T>(std::vector<Target>& targets, T*, const char* look) {
        if (!targets.empty()) return;
        for (T* found : Owner().AllBelow<T>()) {
            if (found->Owner().template Get<HighlightNot>()) continue;
            found->Material = std::make_shared<engine::Material>(engine::Load<engine::Material>(look));
            targets.push_back({found, found->Material});
        }
    };
    collect(m_images, static_cast<engine::Image*>(nullptr), "Prefabs/UI/Unlit_Highlight");
    collect(m_texts, static_cast<engine::Text*>(nullptr), "Prefabs/UI/Baloo2-Bold SDF");
}

void Highlight::UpdateH() {
    if (std::abs(h - m_h) >= 0.01f) UpdateHighlight();
}

void Highlight::UpdateHighlight() {
    static const engine::PropertyId Color = engine::Property("_Color"), FaceColor = engine::Property("_FaceColor");
    m_h = h;
    Init();
    const float factor = std::exp2(h);
    auto brighten = [factor](const Target& target, engine::PropertyId id, engine::Color own) {
        target.Material->Values.Set(id, glm::vec4(factor, factor, factor, float(own.A) / 255));
    };
    for (const Target& each : m_images)
        if (each.Shown) brighten(each, Color, static_cast<engine::Image&>(*each.Shown).color);
    for (const Target& each : m_texts)
        if (each.Shown) brighten(each, FaceColor, static_cast<engine::Text&>(*each.Shown).color);
}

} // namespace client
