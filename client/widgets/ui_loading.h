#pragma once
#include "client/widgets/loading_reasons.h"

namespace client {

// The loading overlay. Whoever shows it names a reason, and takes that back:
//     UILoading::Instance().Show("Result");   ...   UILoading::Instance().Hide("Result");
class UILoading : public LoadingReasons {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Dialog/LoadingNode.prefab";
    static UILoading& Instance(); // made at first need; survives the change of scenes

    void Show(Reason detail) { AddReason(std::move(detail)); }
    void Hide(Reason detail) { RemoveReason(detail, 0); }

    void OnAwake() override;
};

} // namespace client
