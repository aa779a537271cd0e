#include "client/hud/ui_toggle_backup.h"

#include "client/framework/engine_object_extend.h"
#include "client/tables/battle_asset_config.h"
#include "client/widgets/duv_text.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"

namespace client {

COMPONENT(UIToggleBackup, engine::Component, BackupNode, AnotherToggle, isOn, OnClick)

void UIToggleBackup::OnAwake() {
    m_image = Owner().Get<engine::Image>();
    m_on = BattleAssetConfig::Instance().GetSprite("BackupToggleOn");
    m_off = BattleAssetConfig::Instance().GetSprite("BackupToggleOff");
}
void UIToggleBackup::OnClick() {
    if (!isOn && AnotherToggle && AnotherToggle->isOn) AnotherToggle->OnClick();
    isOn = !isOn;
    SetShown(BackupNode, isOn);
    SetSprite(*m_image, isOn ? m_on : m_off);
}

} // namespace client
