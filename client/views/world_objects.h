#pragma once
#include <vector>

#include "client/framework/pool_base.h"
#include "engine/render/particles.h"
#include "engine/scene/object.h"

// Small things of the battle's scene.
namespace engine {
class Animator;
}
namespace client {

class EffectController;
class EntityViewBase;
class MachineView;

struct DilapidatedNode : engine::Component { // the dust of a wreck
    std::vector<engine::Ref<engine::ParticleSystem>> particles;
    void PlayParticles();
};
// Puts a wreck in the place of what was switched off, once.
class DilapidatedDamageable : public engine::Component {
  public:
    engine::Ref<engine::Object> intactNode, dilNode;
    void OnStart() override;
    void OnLateFrame() override;

  private:
    engine::Ref<DilapidatedNode> m_dilapidated;
    bool m_isDilNodeNull = false;
};

// An effect at its own place whenever its entity is hurt.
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

// A machine's animation from its trigger until it can be used again.
class MoleView : public engine::Component {
  public:
    engine::Ref<MachineView> machineView; // none: the one that it belongs to
    engine::Ref<engine::Animator> animator;
    void OnEnable() override;
    void OnDisable() override;
    void OnLateFrame() override;

  private:
    static constexpr int32_t LastRun = 60; // ticks; the simulation forgets a machine that is used up
    bool m_isRunning = false;
    int32_t m_lastEnd = 0;
};

// Models of props, by prop id, for what falls from the sky.
class PropModelPool : public DictPoolBase<engine::Ref<engine::Object>, int32_t> {
  public:
    static PropModelPool& Instance();
    std::string RootName() const override { return "PropModel"; }
    engine::Ref<engine::Object> CreateItem(const int32_t& propId) override;
    void DeleteItem(const engine::Ref<engine::Object>& item, const int32_t& propId) override;
};

// Marks that maps are drawn up with; in a battle they do nothing.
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
