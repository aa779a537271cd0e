#pragma once
#include "lockstep/assets/asset.h"

// A kind of entity as content describes it: its components with their first values.
namespace lockstep {

class FrameCore;
class ValueTemplate;

// What a template needs to know about the place it is used in.
struct TemplateContext {
    const std::vector<EntityHandle>* MapEntities = nullptr; // by index, for fields that name an entity of the map
};

// {"Class": "EntityTemplate", "Components": {"Pose3D": {}, "Damageable": {"MaxHealth": 50}}}
// A field that isn't named is zero. Lists stand as arrays, dictionaries as arrays of {"Key": ..., "Value": ...}, an
// entity of the map as its index + 1. Collections are made on the frame, exactly as large as given, and none for an
// empty one. A repeated dictionary key is logged and the first value kept.
class EntityTemplate : public SimAsset {
  public:
    EntityTemplate();
    ~EntityTemplate() override;
    std::string_view ClassName() const override { return "EntityTemplate"; }
    void Read(const common::JsonValue& json) override;
    // Gives the entity its components, by type; one that it has already gets the template's values.
    void Materialize(FrameCore& frame, EntityHandle entity, const TemplateContext& context) const;
    bool Holds(int componentType) const;

  private:
    std::vector<std::pair<int, std::unique_ptr<ValueTemplate>>> m_components;
};

} // namespace lockstep
