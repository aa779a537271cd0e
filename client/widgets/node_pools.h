#pragma once
#include <map>
#include <memory>

#include "client/tables/lobby_asset_config.h"
#include "common/pools/object_pool.h"
#include "engine/scene/object.h"

namespace client {

// Pools of animated nodes by key. Unused nodes are kept below an object named "Pool".
template <class Key>
class NodePools {
    using Node = engine::Ref<engine::Object>;
    static constexpr int MaxKept = 21;

  public:
    common::Task<engine::Object*> Get(Key key, ModelAsset assetRef, engine::Object* home, engine::Object* parent,
                                      std::string name) {
        const Node under = parent; // may be destroyed while the node is loaded
        auto& pool = m_pools[key];
        if (!pool)
            pool = std::make_unique<common::ObjectPool<Node>>(
                MaxKept, typename common::ObjectPool<Node>::CtorAsync(
                             [assetRef, home = Node(home)] { return Make(assetRef, home); }));
        Node node = co_await pool->GetAsync();
        if (!node) co_return nullptr;
        if (parent && !under) {
            Recycle(key, node.Get(), nullptr);
            co_return nullptr;
        }
        if (parent) {
            node->SetParent(parent);
            node->Position = glm::vec3(0);
            if (node->Rect) node->Rect->Position = glm::vec2(0);
            node->Rotation = glm::quat(1, 0, 0, 0);
            node->Scale = glm::vec3(1);
            node->MoveToFront();
        }
        node->SetActive(true);
        node->Name = std::move(name);
        co_return node.Get();
    }
    void Recycle(const Key& key, engine::Object* node, engine::Object* home) {
        auto pool = m_pools.find(key);
        if (!node || pool == m_pools.end()) return;
        if (node->IsActive()) node->SetActive(false);
        if (home && node->Parent() != home) node->SetParent(home);
        pool->second->Recycle(node);
    }

  private:
    static common::Task<Node> Make(ModelAsset assetRef, Node home) {
        engine::Object* made = co_await LobbyAssetConfig::GetAssetRef(assetRef, home.Get());
        if (made) made->SetActive(false);
        co_return Node(made);
    }
    std::map<Key, std::unique_ptr<common::ObjectPool<Node>>> m_pools;
};

} // namespace client
