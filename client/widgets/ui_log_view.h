#pragma once
#include <cstdint>
#include <vector>

#include "engine/scene/object.h"

namespace engine {
struct ScrollView;
struct Text;
} // namespace engine
namespace client {

// Shows the latest lines of the log. It follows new lines unless the player has scrolled up.
class UILogView : public engine::Component {
  public:
    engine::Ref<engine::ScrollView> list;
    engine::Ref<engine::Text> row; // template of a line
    int32_t lines = 80;

    void OnFrame() override;

  private:
    std::vector<engine::Ref<engine::Text>> m_rows;
    int64_t m_shown = 0;    // number of log lines at the last update
    bool m_follows = false; // scrolls to the end in the next frame
};

} // namespace client
