#pragma once
#include <string>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "common/record.h"
#include "engine/reflect/color.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

// Small parts of panels that follow one entity by themselves. A layout only names what they show; the panel around them
// tells them whom:
//     EntityWidgets widgets;      widgets.Collect(Owner());      widgets.SetE(entity);
namespace engine {
struct Image;
}
namespace sim {
class Frame;
}
namespace client {

class EntityWidget : public SimViewCallbacks {
  public:
    void SetE(lockstep::EntityHandle entity) { _entityRef = entity; }
    void OnUpdateView(sim::Frame& frame) override;

  protected:
    virtual void Refresh(sim::Frame* frame) = 0; // null: there is no such entity
    lockstep::EntityHandle _entityRef;
};

// A number that the entity's state graphs count, found by its name.
struct NodeVariable {
    int32_t Key = -1;
    bool Find(const std::string& name);
    int32_t Read(sim::Frame& frame, lockstep::EntityHandle entity) const;
};

// One of several pictures, by a number of the entity.
class UIVarNode : public EntityWidget {
  public:
    std::string keyName;
    Ref<Object> node;
    std::vector<Ref<Object>> nodes;

    void SetNode(int32_t index);
    void OnEnable() override;

  protected:
    void Refresh(sim::Frame* frame) override;

  private:
    NodeVariable m_key;
    int32_t m_lastIndex = -1;
};

// A bar that a number of the entity fills, and another one tints.
class UIVarImg : public EntityWidget {
  public:
    int32_t maxVal = 100;
    std::string keyName, colorKeyName;
    Ref<Object> node;
    Ref<engine::Image> fillImg;
    std::vector<engine::Color> colorList;

    void SetColor(int32_t index);
    void OnEnable() override;

  protected:
    void Refresh(sim::Frame* frame) override;

  private:
    NodeVariable m_key, m_colorKey;
    int32_t m_preVal = -1, m_index = -1;
};

// What shows while the entity stands in the poison, and what while it is safe.
struct UIPoisonViewData {
    Ref<Object> node;
    bool inPoison = false;
    RECORD(UIPoisonViewData, 0, node, inPoison)
};
class UIPoisonView : public EntityWidget {
  public:
    std::vector<UIPoisonViewData> nodes;

  protected:
    void Refresh(sim::Frame* frame) override;
};

// All of them below a panel.
class EntityWidgets {
  public:
    void Collect(const Object& panel);
    void SetE(lockstep::EntityHandle entity);

  private:
    std::vector<Ref<EntityWidget>> m_widgets;
};

} // namespace client
