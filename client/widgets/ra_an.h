#pragma once
#include <map>
#include <vector>

#include "client/tables/resource_asset_config.h"
#include "engine/animation/animation.h"

namespace client {

// Plays clips by purpose: an idle animation, and one for changes of a value.
class RAAn : public engine::Component {
  public:
    std::vector<RAAnData> raAnList; // overrides of the shared clips
    RAAnType defaultType = RAAnType::Default;

    void Play(RAAnType type, bool isForce); // isForce: restarts a clip that is already playing
    static void Play(engine::Object& target, RAAnType type, bool isForce);
    static void Restore(engine::Object& target);
    void OnChangePlayEnd(); // animation event at the end of the clip for changes

    void OnAwake() override;
    void OnEnable() override { Play(defaultType, true); }

  private:
    engine::Ref<engine::Animation> m_animation;
    RAAnType m_lastType = RAAnType::Default;
};

} // namespace client
