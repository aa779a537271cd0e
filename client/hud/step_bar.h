#pragma once
#include <cstdint>
#include <optional>

#include "engine/scene/object.h"

namespace client {

// The progress bar of a challenge's steps. Its template holds the edges between the steps in reverse order, then the
// steps.
class StepBar {
  public:
    static constexpr const char *EdgeGreen = "ProgressEdgeGreen", *EdgeDark = "ProgressEdgeDark",
                                *NodeGreen = "ProgressNodeGreen", *NodeYellow = "ProgressNodeYellow",
                                *NodeDark = "ProgressNodeDark";

    void Set(engine::Object& bar, engine::Object& around) {
        m_bar = &bar;
        m_around = &around;
    }
    void Show(int32_t cur, int32_t total);
    void FitWidth();               // fits the surrounding box to the steps
    void Update(bool isOwnerDead); // call it in each frame; a dead player sees the defeat text instead

  private:
    bool MakeRoomFor(int32_t total); // false: there are surplus steps, which are gone in the next frame
    void Draw(int32_t cur, int32_t total);

    struct Steps {
        int32_t Cur, Total;
    };
    engine::Ref<engine::Object> m_bar, m_around;
    std::optional<Steps> m_next;
    bool m_isHidden = false; // because the player is dead
};

} // namespace client
