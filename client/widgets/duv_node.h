#pragma once
#include "client/widgets/animated_node.h"

namespace client {

// A part of a panel that opens and closes with an animation. The callback runs when it is closed:
//     DuvNode::Disable(&map, [&map] { map.SetActive(false); });
class DuvNode : public AnimatedNode {
  public:
    void Disable(Call call);
    static void Disable(DuvNode* panelAn, Call dc); // null: calls back at once
    static void Disable(engine::Object* go, Call dc);
    bool IsDisabling() const { return m_isDisabling; }
    static bool InDisabling(engine::Object* go);
    // On the object itself, otherwise the first active one below it; null: none.
    static DuvNode* Get(engine::Object* go);

    void OnDisable() override { m_isDisabling = false; }

  private:
    Clips SharedClips() const override;
    bool m_isDisabling = false;
};

} // namespace client
