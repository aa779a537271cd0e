#pragma once
#include <cstdint>

#include "engine/scene/object.h"

namespace engine {
struct Text;
}
namespace client {

class DuvText;

// Shown during matchmaking: the time and the number of players.
class UIMatchView : public engine::Component {
  public:
    engine::Ref<DuvText> numText;
    engine::Ref<engine::Text> timeText;
    engine::Ref<engine::Object> cancelNode;
    int64_t showNumMs = 4000; // ms until the number of players is shown

    void Show(bool isShow);
    void OnCancelBtn();

    void OnEnable() override;
    void OnFrame() override;

  private:
    void Refresh();
    bool m_isHost = false;
    int64_t m_showTime = 0; // when the view was opened, as TimeUtils::PassedTime()
    int32_t m_players = -1, m_needed = -1, m_seconds = -1;
};

} // namespace client
