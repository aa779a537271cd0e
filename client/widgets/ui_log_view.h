#pragma once
#include <cstdint>
#include <vector>

#include "engine/scene/object.h"

namespace engine {
struct ScrollView;
struct Text;
} // namespace engine
namespace client {

// The last lines of the game's log, the newest at the end, where it stays unless one scrolls back.
class UILogView : public engine::Component {
  public:
    engine::Ref<engine::ScrollView> list;
    engine::Ref<engine::Text> row; // one line; to be copied
    int32_t lines = 80;

    void OnFrame() override;

  private:
    std::vector<engine::Ref<engine::Text>> m_rows;
    int64_t m_shown = 0;    // lines that there had been
    bool m_follows = false; // to the end, in the next frame
};

} // namespace client
