#pragma once
#include "client/tables/game_mode_asset_config.h"
#include "engine/scene/object.h"

namespace client {

class DuvText;
class UITabControl;

GameModeData EnteredMode(); // mode of the battle or the search; empty in training and tutorial

// Shows the rules of the mode one after the other.
class UIRuleView : public engine::Component {
  public:
    engine::Ref<engine::Object> node;
    engine::Ref<UITabControl> tab;
    engine::Ref<DuvText> text;

    void Init(); // returns at once while the mode stays the same

  private:
    void Fill(int32_t index, engine::Object& item) const;
    void ShowText(int32_t index);
    int32_t m_mode = 0;
    ModeRuleAssetData m_ruleData;
};

} // namespace client
