#include "client/framework/screen_host.h"
#include "client/framework/ui_manager.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_loading.h"
#include "client/widgets/ui_message_controller.h"
#include "client/widgets/ui_net_work_loading.h"

namespace client {

void UIManager::LoadCommon() {
    messageBox = &UIMessageController::Instance();
    dialog = &UIDialogController::Instance();
    loading = &UILoading::Instance();
    networkLoading = &UINetWorkLoading::Instance();
    Screens().HideLoading();
}

} // namespace client
