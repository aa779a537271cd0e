#include "client/bridge/camera_follow.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/widgets/marks.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"

namespace client {

// Plays an effect whenever the player wins points in the reward mode.
class UIMainPlayerRewardEffect : public engine::Component {
  public:
    engine::Ref<engine::Animation> killAnimation;
    // Effects for 1, 2, ... points won at once; each plays when it is activated.
    std::vector<engine::Ref<engine::Object>> items;

    void OnEnable() override {
        m_score = -1;
        killAnimation->Rewind();
        killAnimation->Sample();
    }
    void OnFrame() override {
        sim::Frame* frame = VorlanTools::GetFrameVerified();
        const auto* kda = frame ? frame->TryGet<sim::KdaRecord>(CameraFollow::Self()) : nullptr;
        if (!kda || kda->CurrData.RewardScore == m_score) return;
        const int32_t before = std::exchange(m_score, kda->CurrData.RewardScore);
        if (before == -1 || m_score < before) return;
        killAnimation->Rewind();
        killAnimation->Play();
        if (items.empty()) return;
        const auto& burst = items[std::min(items.size(), size_t(m_score - before)) - 1];
        SetShown(burst, false);
        SetShown(burst, true);
    }

  private:
    int32_t m_score = -1; // -1: not known yet
};
COMPONENT(UIMainPlayerRewardEffect, engine::Component, killAnimation, items)

} // namespace client
