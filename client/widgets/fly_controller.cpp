#include "client/widgets/fly_controller.h"

#include <algorithm>

#include "client/framework/object_tools.h"
#include "client/widgets/fly_item.h"
#include "client/widgets/node_pools.h"
#include "common/format.h"
#include "common/lifetimes.h"
#include "engine/reflect/register.h"
#include "engine/ui/group.h"
#include "engine/ui/rectangle.h"

namespace client {

using engine::Object;

COMPONENT(FlyController, engine::Component, flyList, nodeCanvasGroup, Hide)

static auto& s_flyAssets = common::PerGame<std::map<int32_t, ModelAsset>>();
static auto& s_flyPools = common::PerGame<NodePools<int32_t>>();
static engine::Ref<FlyController> s_flyController;
static engine::Ref<Object> s_flyObject;
static auto& s_isInit = common::PerGame<bool>();
static auto& s_isHide = common::PerGame<bool>();

static Object* FlyPoolNode() {
    Object* parent = s_flyController && s_flyController->nodeCanvasGroup
                         ? s_flyController->nodeCanvasGroup->Owner().Parent()
                         : nullptr;
    return parent ? parent->Find("Pool") : nullptr;
}

void FlyController::Init() {
    if (s_flyObject) return;
    s_flyObject = ObjectTools::AddUIGameObject(Path, "UITop2");
    s_flyController = s_flyObject ? s_flyObject->Get<FlyController>() : nullptr;
}
void FlyController::OnAwake() { s_flyController = this; }
void FlyController::OnDestroy() {
    if (s_flyController != this) return;
    s_flyController = nullptr;
    s_isInit = false;
}

common::Task<> FlyController::InitBase() {
    if (std::exchange(s_isInit, true)) co_return;
    Init();
    if (!s_flyController) co_return;
    s_flyController->nodeCanvasGroup->alpha = 0;
    s_flyAssets.clear();
    const std::vector<FlyData> list = s_flyController->flyList;
    for (const FlyData& data : list) {
        if (!s_flyController) co_return; // the scene was unloaded in the meantime
        if (!s_flyAssets.try_emplace(data.type, data.assetRef).second)
            throw common::ArgumentError(common::Format("Two prizes have the type {0}", data.type));
        RecycleNode(data.type, co_await GetNode(data.type, data.assetRef, &s_flyController->nodeCanvasGroup->Owner()));
    }
}

common::Task<Object*> FlyController::GetNode(int32_t type, ModelAsset assetRef, Object* parent) {
    return s_flyPools.Get(type, assetRef, FlyPoolNode(), parent, common::Format("Prize_{0}", type));
}
void FlyController::RecycleNode(int32_t type, Object* node) { s_flyPools.Recycle(type, node, FlyPoolNode()); }

common::Task<> FlyController::Play(int32_t type, glm::vec3 start, glm::vec3 target, Call firstCallback,
                                   EndCallback callback) {
    InitBase();
    s_isHide = false;
    if (s_flyController)
        co_await s_flyController->PlayAc(type, start, target, std::move(firstCallback), std::move(callback));
}
void FlyController::Hide() {
    InitBase();
    s_isHide = true;
    if (s_flyController) s_flyController->nodeCanvasGroup->alpha = 0;
}

engine::ComponentTask<> FlyController::PlayAc(int32_t type, glm::vec3 point, glm::vec3 target, Call firstCallback,
                                              EndCallback callback) {
    nodeCanvasGroup->alpha = 1;
    auto found = s_flyAssets.find(type);
    if (found == s_flyAssets.end()) co_return;
    engine::Ref<Object> node = co_await GetNode(type, found->second, &nodeCanvasGroup->Owner());
    if (!node) co_return;
    engine::SetCanvasPosition(*node, point);
    ++m_typeDict[type];
    node->Get<FlyItem>()->Play(
        target, [this, firstCallback] { FirstInvoke(firstCallback); },
        [this, type, node, callback] {
            int& running = m_typeDict[type];
            running = std::max(0, running - 1);
            struct ReturnNode { // returns the node even if the callback throws
                int32_t Type;
                const engine::Ref<Object>& Node;
                ~ReturnNode() { RecycleNode(Type, Node.Get()); }
            } returnNode{type, node};
            EndInvoke(callback, running == 0);
        });
}
void FlyController::FirstInvoke(const Call& callback) const {
    if (callback && !s_isHide) callback();
}
void FlyController::EndInvoke(const EndCallback& callback, bool isNone) const {
    if (callback && !s_isHide) callback(isNone);
}

} // namespace client
