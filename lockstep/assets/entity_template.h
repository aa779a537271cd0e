#pragma once
#include "lockstep/assets/asset.h"

// An entity template from a content file: components with their initial values.
namespace lockstep {

class FrameCore;
class ValueTemplate;

// Context for creating an entity from a template.
struct TemplateContext {
    const std::vector<EntityHandle>* MapEntities = nullptr; // by index, for fields that refer to an entity of the map
};

// {"Class": "EntityTemplate", "Components": {"Pose3D": {}, "Damageable": {"MaxHealth": 50}}}
// Missing fields are zero. Lists are written as arrays, dictionaries as arrays of {"Key": ..., "Value": ...}, an entity
// of the map as its index + 1. Collections are allocated at exactly the given size, empty ones not at all. Of repeated
// dictionary keys the first value counts, and an error is logged.
class EntityTemplate : public SimAsset {
  public:
    EntityTemplate();
    ~EntityTemplate() override;
    std::string_view ClassName() const override { return "EntityTemplate"; }
    void Read(const common::JsonValue& json) override;
    // Adds the template's components to the entity, in order of type. Components that it has already are overwritten.
    void Materialize(FrameCore& frame, EntityHandle entity, const TemplateContext& context) const;
    bool Holds(int componentType) const;

  private:
    std::vector<std::pair<int, std::unique_ptr<ValueTemplate>>> m_components;
};

} // namespace lockstep
