#pragma once
#include <map>
#include <memory>
#include <string>

#include "common/pools/leased_pool.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"

template <class T>
struct std::hash<engine::Ref<T>> {
    size_t operator()(const engine::Ref<T>& ref) const { return ref.Slot * size_t(0x9E3779B97F4A7C15) + ref.Version; }
};

// Pools of scene objects, which are reused instead of created anew:
//     struct PropModels : DictPoolBase<Ref<Object>, int> { ... };     models.GetItem(propId, 5000);
// A pool must outlive its items.
namespace client {

// The parent of a pool's items: found by name, or created so that it survives scene changes.
engine::Object& PoolRoot(const std::string& name);

template <class T, class... P>
class PoolBase {
  public:
    using Pool = common::ObjectPoolInst<T, P...>;

    virtual ~PoolBase() = default;
    virtual std::string RootName() const = 0;
    virtual engine::Object* RootObj() const { return m_rootObj.Get(); }
    virtual T CreateItem(const P&... param) = 0;
    virtual void DeleteItem(const T& item, const P&... param) = 0;
    virtual T GetItem(const P&... param, int32_t timeout) { return Ready().GetItem(param..., timeout); }
    virtual void RecycleItem(const T& item, const P&... param) {
        Ready().RecycleItem(item, param..., common::ObjectPoolItemType::Temporary);
    }
    Pool& PoolInst() { return Ready(); }

  private:
    Pool& Ready() { // created on first use: constructors can't call the derived class
        if (!m_pool) {
            m_pool = std::make_unique<Pool>(-1, 2);
            m_pool->SetCtor([this](const P&... param) { return CreateItem(param...); });
            m_pool->SetDispose([this](const T& item, const P&... param) { DeleteItem(item, param...); });
            m_rootObj = &PoolRoot(RootName());
        }
        return *m_pool;
    }
    std::unique_ptr<Pool> m_pool;
    engine::Ref<engine::Object> m_rootObj;
};

template <class T, class P>
class DictPoolBase { // one pool for each key
  public:
    using Pool = common::ObjectPoolInst<T, P>;

    virtual ~DictPoolBase() = default;
    virtual std::string RootName() const = 0;
    virtual engine::Object* RootObj() const { return m_rootObj.Get(); }
    virtual T CreateItem(const P& key) = 0;
    virtual std::unique_ptr<Pool> CreatePool() {
        auto pool = std::make_unique<Pool>(-1, 2);
        pool->SetCtor([this](const P& key) { return CreateItem(key); });
        pool->SetDispose([this](const T& item, const P& key) { DeleteItem(item, key); });
        return pool;
    }
    virtual void DeleteItem(const T& item, const P& key) = 0;
    virtual T GetItem(const P& key, int32_t timeout) { return PoolOf(key).GetItem(key, timeout); }
    virtual void RecycleItem(const T& item, const P& key) {
        PoolOf(key).RecycleItem(item, key, common::ObjectPoolItemType::Temporary);
    }

  private:
    Pool& PoolOf(const P& key) {
        if (m_pools.empty()) m_rootObj = &PoolRoot(RootName());
        std::unique_ptr<Pool>& pool = m_pools[key];
        if (!pool) pool = CreatePool();
        return *pool;
    }
    std::map<P, std::unique_ptr<Pool>> m_pools;
    engine::Ref<engine::Object> m_rootObj;
};

} // namespace client
