#include "client/views/model_pools.h"

#include "engine/scene/scene.h"

namespace client {

Object& ModelPools::Shelf() {
    if (!m_shelf) {
        m_shelf = &engine::NewObject(m_name);
        m_shelf->SetActive(false);
        KeepOverLoads(*m_shelf);
    }
    return *m_shelf;
}

ModelPools::Pool& ModelPools::PoolOf(int32_t id) {
    std::unique_ptr<Pool>& pool = m_pools[id];
    if (!pool)
        pool = std::make_unique<Pool>(m_maxKept, Pool::CtorAsync([this](int32_t made) -> common::Task<Ref<Object>> {
                                          Object* model = co_await m_make(made, &Shelf());
                                          if (model) model->SetActive(false);
                                          co_return Ref<Object>(model);
                                      }),
                                      [](Ref<Object> model) {
                                          if (model) model->Destroy();
                                      });
    return *pool;
}

common::Task<Object*> ModelPools::Get(int32_t id, Ref<Object> parent) {
    const Ref<Object> model = co_await PoolOf(id).GetAsync(id);
    if (!model) co_return nullptr;
    if (parent) {
        model->SetParent(parent.Get());
        model->Position = glm::vec3(0);
        model->Rotation = glm::quat(1, 0, 0, 0);
        model->Scale = glm::vec3(1);
    }
    model->SetActive(true);
    co_return model.Get();
}

void ModelPools::Recycle(int32_t id, Object* model) {
    if (!model) return;
    model->SetActive(false);
    model->SetParent(&Shelf());
    PoolOf(id).Recycle(model);
}

} // namespace client
