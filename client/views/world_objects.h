#pragma once
#include <vector>

#include "client/framework/pool_base.h"
#include "engine/render/particles.h"
#include "engine/scene/object.h"

// Small components of the battle's scene.
namespace engine {
class Animator;
}
namespace client {

class EffectController;
class EntityViewBase;
class MachineView;

struct DilapidatedNode : engine::Component { // dust effects of a new wreck
    std::vector<engine::Ref<engine::ParticleSystem>> particles;
    void PlayParticles();
};
// Replaces an object with its wreck, once, when the object is deactivated.
class DilapidatedDamageable : public engine::Component {
  public:
    engine::Ref<engine::Object> intactNode, dilNode;
    void OnStart() override;
    void OnLateFrame() override;

  private:
    engine::Ref<DilapidatedNode> m_dilapidated;
    bool m_isDilNodeNull = false;
};

// Plays an effect at its own position whenever its entity takes damage.
class SufferHarmView : public engine::Component {
  public:
    engine::Ref<engine::Object> root;
    int32_t effectID = 0;
    void OnEnable() override;
    void OnDisable() override;

  private:
    engine::Ref<EntityViewBase> m_View;
    engine::Ref<EffectController> m_effectController;
};

// Plays a machine's animation from its trigger to the end of its cooldown.
class MoleView : public engine::Component {
  public:
    engine::Ref<MachineView> machineView; // none: the next one above
    engine::Ref<engine::Animator> animator;
    void OnEnable() override;
    void OnDisable() override;
    void OnLateFrame() override;

  private:
    // Ticks of the animation after the last use: then the simulation deletes the machine, and it has no cooldown.
    static constexpr int32_t LastRun = 60;
    bool m_isRunning = false;
    int32_t m_lastEnd = 0;
};

// Pooled models of falling props, by skin id; keys from 100000 are bottles.
class PropModelPool : public DictPoolBase<engine::Ref<engine::Object>, int32_t> {
  public:
    static PropModelPool& Instance();
    std::string RootName() const override { return "PropModel"; }
    engine::Ref<engine::Object> CreateItem(const int32_t& propId) override;
    void DeleteItem(const engine::Ref<engine::Object>& item, const int32_t& propId) override;
};

// Marks for editing maps. They have no effect in a battle.
enum class PropDotCreateType : int32_t { OnlyGaming, OnlyMatching, All };
ENUM_NAMES(PropDotCreateType, OnlyGaming, OnlyMatching, All)
struct PropBoxDotTest : engine::Component {
    int32_t id = 0;
    PropDotCreateType createType{};
};
struct PropDotTest : engine::Component {
    int32_t ResourceId = 0;
    PropDotCreateType createType{};
};
struct TeleporterOutPointTest : engine::Component {
    int32_t weight = 10;
};

} // namespace client
