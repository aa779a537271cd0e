#pragma once
#include <glm/vec2.hpp>
#include <memory>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/framework/hook.h"
#include "client/widgets/marks.h"

// The strong monsters on the maps. An icon stays where its monster was seen last, until the map is closed.
namespace sim {
class Frame;
struct GNpcSpawn;
} // namespace sim
namespace client {

class UIMapAirdropControl : public SimViewCallbacks {
  public:
    Ref<Object> airdropRect; // to be copied

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnUpdateView(sim::Frame& frame) override;

  protected:
    struct AirDropInfo {
        int32_t Key; // the monster's entity index
        Ref<Object> Rect;
        glm::vec2 ExpectPos; // where it would stand on an endless map
    };
    virtual const char* NameFormat() const { return "[Airdrop__{0}]"; }
    virtual glm::vec2 ToMap(glm::vec2 world) const;
    virtual void Place(const AirDropInfo& drop) const;
    std::vector<AirDropInfo> AirdropDict;

  private:
    void Clear();
    std::unique_ptr<Marks::Pool> m_airdropPool;
};

// On the minimap; it also tells when the next one is about to come.
class UIMiniAirdropControl : public UIMapAirdropControl {
  public:
    int32_t forecastTime = 300;                               // ticks
    static inline Hook<void(int32_t ticks)> UpdateAirDropTip; // of the info bar

    void OnUpdateView(sim::Frame& frame) override;

  protected:
    const char* NameFormat() const override { return "[Boss__{0}]"; }
    glm::vec2 ToMap(glm::vec2 world) const override;
    void Place(const AirDropInfo& drop) const override;

  private:
    void Forecast(sim::Frame& frame);
    std::vector<int32_t> m_SpawnList; // ticks after the start, the next one first
    bool m_isListed = false;
    int32_t m_startTick = 0; // of the battle that the list is for
};

} // namespace client
