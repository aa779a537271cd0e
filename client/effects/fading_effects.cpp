#include "client/effects/fading_effects.h"

#include "client/tables/effect_asset_config.h"
#include "engine/render/particles.h"
#include "engine/scene/object.h"

namespace client {

static constexpr float FadeTime = 0.7f; // s

float FadingEffects::TimeFor(const engine::Object* effect) {
    return effect && effect->GetBelow<engine::GroundMark>() ? FadeTime : 0;
}

void FadingEffects::Show(const Fading& fading, float part) {
    for (const Mark& mark : fading.Marks) {
        if (!mark.Shown) continue;
        mark.Shown->color = mark.Color.Faded(part);
        mark.Shown->edgeColor = mark.EdgeColor.Faded(part);
    }
}
void FadingEffects::ReturnToPool(Fading& fading) {
    Show(fading, 1); // for the next use of the object
    EffectInstPools::RecycleEffectInstRef(*fading.Record, fading.Ended);
}

void FadingEffects::Add(const EffectAssetData& record, EffectInstRef ended) {
    Fading fading{&record, ended, {}, FadeTime};
    if (ended.Obj && ended.Obj->IsActiveInScene())
        for (engine::GroundMark* mark : ended.Obj->AllBelow<engine::GroundMark>())
            fading.Marks.push_back({mark, mark->color, mark->edgeColor});
    if (fading.Marks.empty()) return ReturnToPool(fading);
    for (engine::ParticleSystem* particles : ended.Obj->AllBelow<engine::ParticleSystem>()) particles->Stop(false);
    m_all.push_back(std::move(fading));
}

void FadingEffects::Step(float seconds) {
    std::erase_if(m_all, [seconds](Fading& each) {
        each.Left -= seconds;
        if (each.Left > 0) Show(each, each.Left / FadeTime);
        if (each.Left <= 0) ReturnToPool(each);
        return each.Left <= 0;
    });
}

void FadingEffects::Clear() {
    for (Fading& each : m_all) ReturnToPool(each);
    m_all.clear();
}

} // namespace client
