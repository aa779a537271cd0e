#pragma once
#include <map>
#include <vector>

#include "client/tables/resource_asset_config.h"
#include "engine/animation/animation.h"

namespace client {

// Plays clips by what they are for: at rest, and when something has changed.
class RAAn : public engine::Component {
  public:
    std::vector<RAAnData> raAnList; // its own; others are those that all share
    RAAnType defaultType = RAAnType::Default;

    void Play(RAAnType type, bool isForce); // not forced: one that plays goes on
    static void Play(engine::Object& target, RAAnType type, bool isForce);
    static void Restore(engine::Object& target);
    void OnChangePlayEnd(); // called by the clip

    void OnAwake() override;
    void OnEnable() override { Play(defaultType, true); }

  private:
    engine::Ref<engine::Animation> m_animation;
    RAAnType m_lastType = RAAnType::Default;
};

} // namespace client
