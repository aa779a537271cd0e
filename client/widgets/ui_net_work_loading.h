#pragma once
#include <functional>

#include "client/widgets/loading_reasons.h"
#include "common/value.h"

namespace client {

class UIDialog;

// The overlay while the network is waited for, with a dialog of its own for its errors. It stays for a moment, so that
// the next request doesn't make it flicker.
class UINetWorkLoading : public LoadingReasons {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Dialog/NetWorkLoadingNode.prefab";
    static UINetWorkLoading& Instance(); // made at first need; survives the change of scenes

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
