#pragma once
#include <cstdint>
#include <optional>

#include "engine/scene/object.h"

namespace client {

// The steps of a challenge: edges in reverse order, then the steps, as its template has them.
class StepBar {
  public:
    static constexpr const char *EdgeGreen = "ProgressEdgeGreen", *EdgeDark = "ProgressEdgeDark",
                                *NodeGreen = "ProgressNodeGreen", *NodeYellow = "ProgressNodeYellow",
                                *NodeDark = "ProgressNodeDark";

    void Set(engine::Object& bar, engine::Object& around) { m_bar = &bar, m_around = &around; }
    void Show(int32_t cur, int32_t total);
    void FitWidth();               // of what is around it
    void Update(bool isOwnerDead); // in each frame; a dead player reads of his defeat there

  private:
    bool MakeRoomFor(int32_t total); // false: in the next frame, once the steps that are too many have gone
    void Draw(int32_t cur, int32_t total);

    struct Steps {
        int32_t Cur, Total;
    };
    engine::Ref<engine::Object> m_bar, m_around;
    std::optional<Steps> m_next;
    bool m_isHidden = false; // while the player lies dead
};

} // namespace client
