#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/scene/object.h"

namespace engine {
struct Text;
}
namespace client {

// Base of the loading overlays UILoading and UINetWorkLoading. They are visible while there is at least one reason;
// their content appears after a delay.
class LoadingReasons : public engine::Component {
  public:
    using Reason = std::optional<std::string>;

    engine::Ref<engine::Object> imgNode;               // shown at once
    engine::Ref<engine::Object> node;                  // shown after half a second
    engine::Ref<engine::Object> slowNode;              // shown after some seconds: still waiting for a response
    engine::Ref<engine::Text> detailText, detail2Text; // the oldest reason, for testers

    void HideAll();
    void OnFrame() override;

  protected:
    void AddReason(Reason detail);
    void RemoveReason(const Reason& detail, float hideDelay); // nullopt: removes the oldest
    virtual float HideDelay() const { return 0; }

  private:
    void ShowDetail();
    void HideNow();
    std::vector<Reason> m_details;
    float m_delayTime = 0, m_hideDelayTime = 0, m_shownTime = 0;
};

} // namespace client
