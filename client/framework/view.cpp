#include "client/framework/view.h"

#include "client/framework/ui_manager.h"

namespace client {

UICsView& UICsView::Open(const std::string& rootName) {
    UIManager::Instance().OpenUI(shared_from_this(), rootName);
    return *this;
}
void UICsView::Close() {
    if (UIManager* ui = UIManager::TryInstance()) ui->CloseUI(this);
}

} // namespace client
