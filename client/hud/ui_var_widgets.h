#pragma once
#include <string>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "common/record.h"
#include "engine/reflect/color.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

// Widgets that show values of an entity. The layout names the values; the panel around the widgets sets the entity:
//     EntityWidgets widgets;      widgets.Collect(Owner());      widgets.SetE(entity);
namespace engine {
struct Image;
}
namespace sim {
class Frame;
}
namespace client {

using engine::Object, engine::Ref;

class EntityWidget : public SimViewCallbacks {
  public:
    void SetE(lockstep::EntityHandle entity) { _entityRef = entity; }
    void OnUpdateView(sim::Frame& frame) override;

  protected:
    virtual void Refresh(sim::Frame* frame) = 0; // null: the entity doesn't exist
    lockstep::EntityHandle _entityRef;
};

// A variable of the entity's state graphs, found by its name.
struct NodeVariable {
    int32_t Key = -1;
    bool Find(const std::string& name);
    int32_t Read(sim::Frame& frame, lockstep::EntityHandle entity) const;
};

// Shows one of several nodes, selected by a state graph variable.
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

// A bar that is filled by one state graph variable and coloured by another.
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

// A node that shows either while the entity is in the poison or while it is safe.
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

// All entity widgets below a panel.
class EntityWidgets {
  public:
    void Collect(const Object& panel);
    void SetE(lockstep::EntityHandle entity);

  private:
    std::vector<Ref<EntityWidget>> m_widgets;
};

} // namespace client
