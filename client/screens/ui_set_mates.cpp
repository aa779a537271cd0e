#include "client/framework/engine_object_extend.h"
#include "client/net/battle_match_data.h"
#include "client/net/voice_chat.h"
#include "client/widgets/duv_text.h"
#include "engine/reflect/register.h"

namespace client {

using engine::Ref;

// In the settings during a battle: a switch for the voice of each teammate.
class UISetMates : public engine::Component {
  public:
    std::vector<Ref<Object>> rows, onNodes;

    void OnClick(int32_t row) { VoiceChatUtil::ShieldOther(m_mates.at(size_t(row))); }
    void OnFrame() override;

  private:
    std::vector<int32_t> m_mates; // user ids, by row
};
COMPONENT(UISetMates, engine::Component, rows, onNodes, OnClick)

void UISetMates::OnFrame() {
    m_mates = VoiceChatUtil::Others();
    for (size_t i = 0; i < rows.size(); ++i) {
        SetShown(rows[i], i < m_mates.size());
        if (i >= m_mates.size()) continue;
        const std::string name = BattleMatchData::GetName(m_mates[i]);
        rows[i]->GetBelow<DuvText>()->SetTextKey("Set_Hear", {name});
        SetShown(onNodes[i], !VoiceChatUtil::CheckShield(m_mates[i]));
    }
}

} // namespace client
