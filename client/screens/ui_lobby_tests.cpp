// Buttons for testers in the lobby: chests and a result without a battle, message boxes, languages.
#include "client/framework/debug_gui.h"
#include "client/framework/lua_manager.h"
#include "client/screens/ui_lobby_control.h"
#include "client/tables/base_config.h"
#include "client/tables/game_asset_config.h"
#include "client/widgets/ui_message_controller.h"
#include "common/log.h"

namespace client {

namespace SimLog = common::SimLog;

void UILobbyControl::ShowTests() {
    if (!GameAssetConfig::apiData().openTest) return;
    constexpr float Width = 160, Height = 60;
    float x = 50;
    const std::pair<const char*, void (UILobbyControl::*)()> tests[] = {
        {"Chest", &UILobbyControl::OnClickTestChestOpen},
        {"Rare chest", &UILobbyControl::OnClickTestChestOpen2},
        {"Result", &UILobbyControl::OnClickTestEnterResult}};
    for (const auto& [name, run] : tests) {
        if (DebugGui::Button(x, DebugGui::Height() - Height, Width, Height, name)) (this->*run)();
        x += Width;
    }
    x = 50;
    auto small = [&](const std::string& name) {
        const float left = x;
        x += Height;
        return DebugGui::Button(left, DebugGui::Height() - 2 * Height, Height, Height, name);
    };
    for (const char* box : {"0", "1", "2", "3", "4", "5"})
        if (small(box)) OnClickTestBtn(box);
    for (const AssetOpenLanguageData& language : BaseConfig::OpenLanguages())
        if (small(language.languageKey)) return OnClickTestBtn2(language.languageKey);
}
static void Tell(const std::string& event) { LuaManager::Instance().DispatchLuaEvent(event); }
void UILobbyControl::OnClickTestChestOpen() { Tell("Test_Item_New_Collect"); }
void UILobbyControl::OnClickTestChestOpen2() { Tell("Test_Item_New_Collect2"); }
void UILobbyControl::OnClickTestEnterResult() { Tell("Test_Enter_Result"); }
void UILobbyControl::OnClickTestBtn2(std::string languageKey) { BaseConfig::SetLanguageKey(languageKey); }

void UILobbyControl::OnClickTestBtn(std::string keyName) {
    Tell(keyName);
    if (keyName.size() != 1 || keyName[0] < '0' || keyName[0] > '5') return;
    const int number = keyName[0] - '0';
    auto& boxes = UIMessageController::Instance();
    CostMessageBoxOption option;
    option.Force = number % 2 == 0;
    if (number < 2) {
        option.Message = number == 0 ? "测试消息框 true" : "测试消息框 false";
        return boxes.ShowMessageBox(option);
    }
    option.Message = keyName;
    option.ConfirmText = "Retry";
    option.CancelText = "Quit";
    option.ConfirmCb = [] { SimLog::Error("确认"); };
    option.CancelCb = [] { SimLog::Error("取消"); };
    if (number < 4) return boxes.ShowQuestionBox(option);
    option.Cost = "100";
    boxes.ShowCostQuestionBox(option);
}

} // namespace client
