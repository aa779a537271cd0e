#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/scene/object.h"

namespace engine {
struct Text;
}
namespace client {

// What the two loading overlays share: they show while there is any reason, and what is in them only after a moment.
class LoadingReasons : public engine::Component {
  public:
    using Reason = std::optional<std::string>;

    engine::Ref<engine::Object> imgNode;               // at once
    engine::Ref<engine::Object> node;                  // after half a second
    engine::Ref<engine::Object> slowNode;              // after some seconds: that somebody is still being waited for
    engine::Ref<engine::Text> detailText, detail2Text; // the first reason, for testers

    void HideAll();
    void OnFrame() override;

  protected:
    void AddReason(Reason detail);
    void RemoveReason(const Reason& detail, float hideDelay); // none: the oldest
    virtual float HideDelay() const { return 0; }

  private:
    void ShowDetail();
    void HideNow();
    std::vector<Reason> m_details;
    float m_delayTime = 0, m_hideDelayTime = 0, m_shownTime = 0;
};

} // namespace client
