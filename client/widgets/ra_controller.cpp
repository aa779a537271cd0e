#include "client/widgets/ra_controller.h"

#include <algorithm>

#include "client/framework/object_tools.h"
#include "client/tables/game_asset_config.h"
#include "client/widgets/node_pools.h"
#include "client/widgets/ra_item.h"
#include "client/widgets/widget_tools.h"
#include "common/lifetimes.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/ui/group.h"
#include "engine/ui/rectangle.h"

namespace client {

using engine::Object;

COMPONENT(RAController, engine::Component, nodeCanvasGroup, rAList, Hide)

static auto& s_raAssets =
    // Kept when the controller is destroyed, to avoid loading them again.
    common::PerGame<std::map<std::string, ModelAsset>>();
static auto& s_raPools = common::PerGame<NodePools<std::string>>();
static engine::Ref<RAController> s_raController;
static engine::Ref<Object> s_raObject;

static Object* RAPoolNode() { return s_raController ? s_raController->Owner().Find("Pool") : nullptr; }

void RAController::Init() {
    if (!s_raObject) s_raObject = ObjectTools::AddUIGameObject(Path, "UITop2");
}

[[maybe_unused]] static const common::Connection s_applied =
    GameAssetConfig::Applied.Add([](const GameAssetConfig&) { RAController::Init(); });

void RAController::OnAwake() {
    if (!s_raController) s_raController = this;
    if (nodeCanvasGroup) nodeCanvasGroup->alpha = 0;
    Preload();
}
engine::ComponentTask<> RAController::Preload() {
    for (size_t i = 0; i < rAList.size(); ++i) {
        const RAData data = rAList[i];
        m_typeToKeyDict.try_emplace(data.type, data.key);
        if (!s_raAssets.try_emplace(data.key, data.assetRef).second) continue;
        RecycleNode(data.key, co_await GetNode(data.key, data.assetRef, nullptr));
    }
}

common::Task<Object*> RAController::GetNode(std::string key, ModelAsset assetRef, Object* parent) {
    return s_raPools.Get(key, assetRef, RAPoolNode(), parent, "RA_" + key);
}
void RAController::RecycleNode(const std::string& key, Object* node) { s_raPools.Recycle(key, node, RAPoolNode()); }

// --- Playing

void RAController::Play(int32_t num, const std::string& key, glm::vec3 start, glm::vec3 target,
                        ItemCallback itemCallback, EndCallback callback) {
    Init();
    if (s_raController) s_raController->PlayAc(num, key, start, target, std::move(itemCallback), std::move(callback));
}
void RAController::Play(int32_t num, int32_t type, glm::vec3 start, glm::vec3 target, ItemCallback itemCallback,
                        EndCallback callback) {
    Init();
    if (!s_raController) return;
    auto key = s_raController->m_typeToKeyDict.find(type);
    if (key != s_raController->m_typeToKeyDict.end())
        Play(num, key->second, start, target, std::move(itemCallback), std::move(callback));
}

engine::ComponentTask<> RAController::PlayAc(int32_t num, std::string key, glm::vec3 point, glm::vec3 target,
                                             ItemCallback itemCallback, EndCallback callback) {
    m_isHide = false;
    nodeCanvasGroup->alpha = 1;
    auto found = s_raAssets.find(key);
    if (found == s_raAssets.end()) co_return;
    engine::Ref<Object> node = co_await GetNode(key, found->second, &nodeCanvasGroup->Owner());
    if (!node) co_return;
    engine::SetCanvasPosition(*node, point);
    ++m_nodeDict[key];
    node->Get<RAItem>()->Play(
        num, target, [this, itemCallback](int32_t index, int32_t total) { ItemInvoke(itemCallback, index, total); },
        [this, key, node, callback] { EndPlay(key, node, callback); });
}

void RAController::EndPlay(const std::string& key, engine::Ref<Object> node, const EndCallback& callback) {
    int& running = m_nodeDict[key];
    running = std::max(0, running - 1);
    const bool isAllEnd = std::ranges::none_of(m_nodeDict, [](const auto& each) { return each.second > 0; });
    struct ReturnNode { // returns the node even if the callback throws
        const std::string& Key;
        const engine::Ref<Object>& Node;
        ~ReturnNode() { RecycleNode(Key, Node.Get()); }
    } returnNode{key, node};
    EndInvoke(callback, running == 0, isAllEnd);
}

void RAController::ItemInvoke(const ItemCallback& callback, int32_t index, int32_t total) const {
    if (callback && !m_isHide) callback(index, total);
}
void RAController::EndInvoke(const EndCallback& callback, bool isEnd, bool isAllEnd) const {
    if (callback && !m_isHide) callback(isEnd, isAllEnd);
}

void RAController::Hide() {
    Init();
    if (s_raController) s_raController->HideNode();
}
void RAController::HideNode() {
    m_isHide = true;
    nodeCanvasGroup->alpha = 0;
}

} // namespace client
