#pragma once
#include <string>
#include <unordered_map>

#include "common/pools/object_pool.h"
#include "common/task.h"
#include "engine/scene/object.h"

// Object pools for the models of views, one pool per id. Idle models are children of one inactive object, and are kept
// between battles.
//     Object* model = co_await pools.Get(skinId, &parent);      pools.Recycle(skinId, model);
namespace client {
using engine::Object, engine::Ref;

class ModelPools {
  public:
    using Make = common::Task<Object*> (*)(int32_t id, Object* parent);
    ModelPools(std::string name, int maxKept, Make make) : m_name(std::move(name)), m_maxKept(maxKept), m_make(make) {}

    common::Task<Object*> Get(int32_t id, Ref<Object> parent); // null: there is no such model
    void Recycle(int32_t id, Object* model);                   // null is ignored

  private:
    using Pool = common::ObjectPool<Ref<Object>, int32_t>;
    Pool& PoolOf(int32_t id);
    Object& Shelf();

    std::string m_name;
    int m_maxKept;
    Make m_make;
    Ref<Object> m_shelf;
    std::unordered_map<int32_t, std::unique_ptr<Pool>> m_pools;
};

} // namespace client
