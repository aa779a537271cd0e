#include "client/widgets/fly_resource_controller.h"

#include "client/widgets/animation_effect_component.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/random.h"
#include "engine/scene/routines.h"

namespace client {

using engine::Random::Range;

COMPONENT(FlyResourceController, engine::Component, flyResourceNode, endPosition, flyNodeGenerateCount,
          flyNodeGenerateIntervalMin, flyNodeGenerateIntervalMax, flyNodeMinCount, flyNodeMaxCount,
          scatterMinRandomTime, scatterMaxRandomTime, scatterMinRandomV2, scatterMaxRandomV2, stopMinRandomTime,
          stopMaxRandomTime, moveMinRandomTime, moveMaxRandomTime, PlayFlyResourceAnimation, SetOnCompleteCallback,
          SetOnFirstCompleteCallback)

void FlyResourceController::PlayFlyResourceAnimation(glm::vec3 endPos, bool isPreview) {
    if (!flyResourceNode) return;
    for (const auto& node : m_flyResourceNodes)
        if (node) node->Owner().Destroy();
    m_flyResourceNodes.clear();
    if (glm::dot(endPos, endPos) >= 1e-10f) endPosition = endPos;
    ++m_play;
    SendBatch(0, isPreview);
}

void FlyResourceController::SendBatch(int32_t batch, bool isPreview) {
    if (batch >= flyNodeGenerateCount) return;
    const int32_t count =
        flyNodeMinCount == flyNodeMaxCount ? flyNodeMinCount : Range(flyNodeMinCount, flyNodeMaxCount);
    for (int32_t i = 0; i < count; ++i) {
        AnimationEffectComponent& node = GenerateFlyResourceNode();
        m_flyResourceNodes.push_back(&node);
        const bool isFirst = batch == 0 && i == 0, isLast = batch == flyNodeGenerateCount - 1 && i == count - 1;
        node.SetOnCompleteCallback([this, isFirst, isLast] {
            if (auto first = m_onFirstCompleteCallback; first && isFirst) first();
            if (auto last = m_onCompleteCallback; last && isLast) last();
        });
        node.PlayAnimationAndEffect(glm::vec3(0), 0, -1, isPreview);
    }
    const float wait = Range(flyNodeGenerateIntervalMin, flyNodeGenerateIntervalMax);
    engine::CallLater(*this, wait, [this, batch, isPreview, play = m_play] {
        if (play == m_play) SendBatch(batch + 1, isPreview);
    });
}

AnimationEffectComponent& FlyResourceController::GenerateFlyResourceNode() {
    auto& node = *engine::Instantiate(flyResourceNode->Owner(), &Owner()).Get<AnimationEffectComponent>();
    node.endPosition = endPosition;
    const float scatter = Range(scatterMinRandomTime, scatterMaxRandomTime);
    const float x = Range(scatterMinRandomV2.x, scatterMaxRandomV2.x);
    const float y = Range(scatterMinRandomV2.y, scatterMaxRandomV2.y);
    const float times[] = {scatter, Range(stopMinRandomTime, stopMaxRandomTime),
                           Range(moveMinRandomTime, moveMaxRandomTime)};
    for (size_t i = 0; i < std::min<size_t>(3, node.animationList.size()); ++i) {
        node.animationList[i].moveDuration = times[i];
        if (i < 2) node.animationList[i].endPosition = {x, y, 0}; // the last step moves to endPosition
    }
    return node;
}

} // namespace client
