#pragma once
#include <functional>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <vector>

#include "engine/scene/object.h"

namespace client {

class AnimationEffectComponent;

// Animates batches of resource icons: each icon scatters, pauses and flies to the target.
// Times are in seconds.
class FlyResourceController : public engine::Component {
  public:
    engine::Ref<AnimationEffectComponent> flyResourceNode; // template to instantiate; needs three move steps
    glm::vec3 endPosition{0};
    int32_t flyNodeGenerateCount = 3; // number of batches
    float flyNodeGenerateIntervalMin = 0.1f, flyNodeGenerateIntervalMax = 0.2f;
    int32_t flyNodeMinCount = 2, flyNodeMaxCount = 5; // icons per batch; the maximum is exclusive
    float scatterMinRandomTime = 0.2f, scatterMaxRandomTime = 0.6f;
    glm::vec2 scatterMinRandomV2{-120}, scatterMaxRandomV2{120};
    float stopMinRandomTime = 0.3f, stopMaxRandomTime = 0.8f;
    float moveMinRandomTime = 1, moveMaxRandomTime = 1.5f;

    void PlayFlyResourceAnimation(glm::vec3 endPos, bool isPreview); // a zero vector keeps the previous target
    void SetOnCompleteCallback(std::function<void()> call) { m_onCompleteCallback = std::move(call); }
    void SetOnFirstCompleteCallback(std::function<void()> call) { m_onFirstCompleteCallback = std::move(call); }
    AnimationEffectComponent& GenerateFlyResourceNode();

  private:
    void SendBatch(int32_t batch, bool isPreview); // then schedules the remaining ones
    int32_t m_play = 0; // number of the current playback, which cancels the batches of earlier ones
    std::vector<engine::Ref<AnimationEffectComponent>> m_flyResourceNodes;
    std::function<void()> m_onCompleteCallback, m_onFirstCompleteCallback;
};

} // namespace client
