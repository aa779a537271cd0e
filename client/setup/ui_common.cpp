#include "client/framework/ui_manager.h"
#include "client/screens/load_controller.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_loading.h"
#include "client/widgets/ui_message_controller.h"
#include "client/widgets/ui_net_work_loading.h"
#include "engine/script/bind.h"

namespace client {

void UIManager::LoadCommon() {
    UIMessageController::Instance();
    UIDialogController::Instance();
    UILoading::Instance();
    UINetWorkLoading::Instance();
    LoadController::LoadGame(false);
}
SCRIPT_TYPE(UIManager).Functions(SCRIPT_MEMBERS(UIManager, LoadCommon));

} // namespace client
