#pragma once
#include <vector>

#include "client/effects/effect_instances.h"
#include "engine/render/ground_mark.h"

// Effects whose time is over but whose marks still lie on the ground. Scorch and tar fade and the last flames burn out
// before the object goes back to its pool.
namespace client {

class FadingEffects {
  public:
    static float TimeFor(const engine::Object* effect);            // s that its marks take to fade; 0: it has none
    void Take(const EffectAssetData& record, EffectInstRef ended); // one without marks goes back at once
    void Step(float seconds);
    void Clear(); // all go back at once

  private:
    struct Mark {
        engine::Ref<engine::GroundMark> Shown;
        engine::Color Color, EdgeColor; // as they were
    };
    struct Fading {
        const EffectAssetData* Record;
        EffectInstRef Ended;
        std::vector<Mark> Marks;
        float Left; // s
    };
    static void Show(const Fading& fading, float part);
    static void GiveBack(Fading& fading);
    std::vector<Fading> m_all;
};

} // namespace client
