#pragma once
#include <glm/vec2.hpp>
#include <memory>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/widgets/marks.h"

// The places where fruit grows and where it is delivered, on the maps of the versus mode.
namespace client {

using engine::Object, engine::Ref;

class UIMapFruitControl : public SimViewCallbacks {
  public:
    Ref<Object> placeRect; // template of the icons; its first child shows the fruit or the basket

    void OnAwake() override;
    void OnUpdateView(sim::Frame& frame) override;

  protected:
    virtual void Place(Object& mark, glm::vec2 world) const;

  private:
    std::unique_ptr<Marks::Pool> m_pool;
    std::vector<Ref<Object>> m_marks;
};

class UIMiniFruitControl : public UIMapFruitControl {
  protected:
    void Place(Object& mark, glm::vec2 world) const override;
};

} // namespace client
