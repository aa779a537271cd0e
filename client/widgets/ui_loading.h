#pragma once
#include "client/widgets/loading_reasons.h"

namespace client {

// The loading overlay, visible while any reason is registered:
//     UILoading::Instance().Show("Result");   ...   UILoading::Instance().Hide("Result");
class UILoading : public LoadingReasons {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Dialog/LoadingNode.prefab";
    static UILoading& Instance(); // created on first use; survives scene changes

    void Show(Reason detail) { AddReason(std::move(detail)); }
    void Hide(Reason detail) { RemoveReason(detail, 0); }

    void OnAwake() override;
};

} // namespace client
