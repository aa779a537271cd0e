#pragma once
#include <functional>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <vector>

#include "engine/scene/object.h"

namespace client {

class AnimationEffectComponent;

// Sends batches of resources: each scatters, waits a moment and flies to the end.
class FlyResourceController : public engine::Component {
  public:
    engine::Ref<AnimationEffectComponent> flyResourceNode; // to be copied; has three steps that move
    glm::vec3 endPosition{0};
    int32_t flyNodeGenerateCount = 3; // batches
    float flyNodeGenerateIntervalMin = 0.1f, flyNodeGenerateIntervalMax = 0.2f;
    int32_t flyNodeMinCount = 2, flyNodeMaxCount = 5; // in a batch; the larger one is never reached
    float scatterMinRandomTime = 0.2f, scatterMaxRandomTime = 0.6f;
    glm::vec2 scatterMinRandomV2{-120}, scatterMaxRandomV2{120};
    float stopMinRandomTime = 0.3f, stopMaxRandomTime = 0.8f;
    float moveMinRandomTime = 1, moveMaxRandomTime = 1.5f;

    void PlayFlyResourceAnimation(glm::vec3 endPos, bool isPreview); // zero: where it was
    void SetOnCompleteCallback(std::function<void()> call) { m_onCompleteCallback = std::move(call); }
    void SetOnFirstCompleteCallback(std::function<void()> call) { m_onFirstCompleteCallback = std::move(call); }
    AnimationEffectComponent& GenerateFlyResourceNode();

  private:
    void SendBatch(int32_t batch, bool isPreview); // and the others after it
    int32_t m_play = 0;                            // counts them: batches of an older one don't start any more
    std::vector<engine::Ref<AnimationEffectComponent>> m_flyResourceNodes;
    std::function<void()> m_onCompleteCallback, m_onFirstCompleteCallback;
};

} // namespace client
