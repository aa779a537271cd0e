#pragma once
#include <map>
#include <memory>
#include <string>

#include "common/pools/leased_pool.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"

// Pools of scene objects that are lent instead of made anew:
//     struct PropModels : DictPoolBase<Ref<Object>, int> { ... };     models.GetItem(propId, 5000);
// One pool object for each pair of types: the next one takes the pools over.
namespace client {

// The object below which a pool's items stand: found by its name, or made to survive the change of scenes.
engine::Object& PoolRoot(const std::string& name);

template <class T, class... P>
class PoolBase {
  public:
    using Pool = common::ObjectPoolInst<T, P...>;

    virtual ~PoolBase() = default;
    virtual std::string RootName() const = 0;
    virtual engine::Object* RootObj() const { return s_rootObj.Get(); }
    virtual T CreateItem(const P&... param) = 0;
    virtual void DeleteItem(const T& item, const P&... param) = 0;
    virtual T GetItem(const P&... param, int32_t timeout) { return Ready().GetItem(param..., timeout); }
    virtual void RecycleItem(const T& item, const P&... param) {
        Ready().RecycleItem(item, param..., common::ObjectPoolItemType::Temporary);
    }
    Pool& PoolInst() { return Ready(); }

  private:
    Pool& Ready() { // made at first need: constructors can't ask the derived class
        if (!m_isReady) {
            m_isReady = true;
            s_pool = std::make_unique<Pool>(-1, 2);
            s_pool->SetCtor([this](const P&... param) { return CreateItem(param...); });
            s_pool->SetDispose([this](const T& item, const P&... param) { DeleteItem(item, param...); });
            s_rootObj = &PoolRoot(RootName());
        }
        return *s_pool;
    }
    bool m_isReady = false;
    static inline std::unique_ptr<Pool> s_pool;
    static inline engine::Ref<engine::Object> s_rootObj;
};

template <class T, class P>
class DictPoolBase { // one pool for each key
  public:
    using Pool = common::ObjectPoolInst<T, P>;

    virtual ~DictPoolBase() = default;
    virtual std::string RootName() const = 0;
    virtual engine::Object* RootObj() const { return s_rootObj.Get(); }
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
        if (!m_isReady) {
            m_isReady = true;
            s_pools.clear();
            s_rootObj = &PoolRoot(RootName());
        }
        std::unique_ptr<Pool>& pool = s_pools[key];
        if (!pool) pool = CreatePool();
        return *pool;
    }
    bool m_isReady = false;
    static inline std::map<P, std::unique_ptr<Pool>> s_pools;
    static inline engine::Ref<engine::Object> s_rootObj;
};

} // namespace client
