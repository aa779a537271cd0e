#pragma once
#include "lockstep/assets/asset.h"
#include "lockstep/frame/component.h"

// A kind of entity as content describes it: its components with their first values.
namespace lockstep {

class FrameCore;

// What a template needs to know about the place it is used in.
struct TemplateContext {
    const std::vector<EntityHandle>* MapEntities = nullptr; // by index, for fields that name an entity of the map
};

// One component of a template. Lists and dictionaries are allocated on the frame when it is materialised, exactly as large
// as given; none for an empty one. A repeated dictionary key is logged and the first value kept.
class ComponentTemplateBase {
  public:
    virtual ~ComponentTemplateBase() = default;
    // Into the entity's component; true when it was new there.
    virtual bool AddToEntity(FrameCore& frame, EntityHandle entity, const TemplateContext& context) const = 0;
};

class EntityTemplate : public SimAsset {
  public:
    std::string_view ClassName() const override { return "EntityTemplate"; }
    void Read(const common::JsonValue& json) override; // {"Components": {"Pose3D": {}, "Damageable": {"MaxHealth": 50}}}
    // By component type, in order.
    void Materialize(FrameCore& frame, EntityHandle entity, const TemplateContext& context) const;

  private:
    std::vector<std::unique_ptr<ComponentTemplateBase>> m_components;
};

} // namespace lockstep
