#pragma once
#include <glm/vec2.hpp>
#include <memory>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/framework/hook.h"
#include "client/widgets/marks.h"

// The elite NPCs on the maps. Each icon keeps its NPC's last position until the map is closed.
namespace sim {
class Frame;
struct GNpcSpawn;
} // namespace sim
namespace client {

using engine::Object, engine::Ref;

class UIMapAirdropControl : public SimViewCallbacks {
  public:
    Ref<Object> airdropRect; // template of the icons

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnUpdateView(sim::Frame& frame) override;

  protected:
    struct AirDropInfo {
        int32_t Key; // the NPC's entity index
        Ref<Object> Rect;
        glm::vec2 ExpectPos; // position on the map before it is clamped to the visible part
    };
    virtual const char* NameFormat() const { return "[Airdrop__{0}]"; }
    virtual glm::vec2 ToMap(glm::vec2 world) const;
    virtual void Place(const AirDropInfo& drop) const;
    std::vector<AirDropInfo> AirdropDict;

  private:
    void Clear();
    std::unique_ptr<Marks::Pool> m_airdropPool;
};

// The elite NPCs on the minimap. Also announces the next one.
class UIMiniAirdropControl : public UIMapAirdropControl {
  public:
    int32_t forecastTime = 300;                               // ticks before a spawn at which its countdown starts
    static inline Hook<void(int32_t ticks)> UpdateAirDropTip; // shows the countdown, in the info panel

    void OnUpdateView(sim::Frame& frame) override;

  protected:
    const char* NameFormat() const override { return "[Boss__{0}]"; }
    glm::vec2 ToMap(glm::vec2 world) const override;
    void Place(const AirDropInfo& drop) const override;

  private:
    void Forecast(sim::Frame& frame);
    std::vector<int32_t> m_SpawnList; // spawn times, in ticks after the battle's start; the next one first
    bool m_isListed = false;
    int32_t m_startTick = 0; // start tick of the battle that m_SpawnList belongs to
};

} // namespace client
