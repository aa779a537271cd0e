#pragma once
#include <functional>

#include "client/widgets/loading_reasons.h"
#include "common/value.h"

namespace client {

class UIDialog;

// The overlay for pending network requests, with its own error dialog. It is hidden after a short delay, to avoid
// flicker between successive requests.
class UINetWorkLoading : public LoadingReasons {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Dialog/NetWorkLoadingNode.prefab";
    static UINetWorkLoading& Instance(); // created on first use; survives scene changes

    engine::Ref<UIDialog> dialogPage;

    void Open(Reason detail) { AddReason(std::move(detail)); }
    void Close(Reason detail) { RemoveReason(detail, HideDelay()); }
    void ShowDialog(const std::string& content, std::function<void()> confirmCb, const std::string& okBtnKey,
                    bool hideCancel, const std::vector<common::Value>& args = {});

    void OnAwake() override;

  protected:
    float HideDelay() const override { return 0.1f; }
};

} // namespace client
