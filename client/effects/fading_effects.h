#pragma once
#include <vector>

#include "client/effects/effect_instances.h"
#include "engine/render/ground_mark.h"

// Effects that have ended while their ground marks are still visible. Scorch and tar fade, and the last flames burn
// out, before the object returns to its pool.
namespace client {

class FadingEffects {
  public:
    static float TimeFor(const engine::Object* effect);           // s that its marks take to fade; 0: it has none
    void Add(const EffectAssetData& record, EffectInstRef ended); // one without marks returns to its pool at once
    void Step(float seconds);
    void Clear(); // returns all to their pools at once

  private:
    struct Mark {
        engine::Ref<engine::GroundMark> Shown;
        engine::Color Color, EdgeColor; // original colours
    };
    struct Fading {
        const EffectAssetData* Record;
        EffectInstRef Ended;
        std::vector<Mark> Marks;
        float Left; // s until it returns to its pool
    };
    static void Show(const Fading& fading, float part);
    static void ReturnToPool(Fading& fading);
    std::vector<Fading> m_all;
};

} // namespace client
