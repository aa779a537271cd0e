#include "client/setup/ui_common.h"

#include "client/screens/load_controller.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_loading.h"
#include "client/widgets/ui_message_controller.h"
#include "client/widgets/ui_net_work_loading.h"

namespace client {

void LoadCommonUI() {
    UIMessageController::Instance();
    UIDialogController::Instance();
    UILoading::Instance();
    UINetWorkLoading::Instance();
    LoadController::LoadGame(false);
}

} // namespace client
