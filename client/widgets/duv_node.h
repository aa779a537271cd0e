#pragma once
#include "client/widgets/animated_node.h"

namespace client {

// A part of a panel that opens and closes with a short animation. Whoever closes it goes on when that has ended:
//     DuvNode::Disable(&map, [&map] { map.SetActive(false); });
class DuvNode : public AnimatedNode {
  public:
    void Disable(Call call);
    static void Disable(DuvNode* panelAn, Call dc); // null: at once
    static void Disable(engine::Object* go, Call dc);
    bool IsDisabling() const { return m_isDisabling; }
    static bool InDisabling(engine::Object* go);
    static DuvNode* Get(engine::Object* go); // its own, else the first one that shows below it; null: none

    void OnDisable() override { m_isDisabling = false; }

  private:
    Clips SharedClips() const override;
    bool m_isDisabling = false;
};

} // namespace client
