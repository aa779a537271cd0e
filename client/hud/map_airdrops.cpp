#include "client/hud/map_airdrops.h"

#include "client/bridge/numbers.h"
#include "client/hud/ui_map.h"
#include "client/hud/ui_mini_map.h"
#include "common/format.h"
#include "engine/reflect/register.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/npc_spawn.h"
#include "sim/tables/npc_config.h"

namespace client {

using glm::vec2;

COMPONENT(UIMapAirdropControl, SimViewCallbacks, airdropRect)
COMPONENT(UIMiniAirdropControl, UIMapAirdropControl, forecastTime)

void UIMapAirdropControl::OnAwake() { m_airdropPool = std::make_unique<Marks::Pool>(airdropRect, &Owner(), 21); }
void UIMapAirdropControl::OnEnable() {
    SimViewCallbacks::OnEnable();
    Clear();
}
void UIMapAirdropControl::OnDisable() {
    SimViewCallbacks::OnDisable();
    Clear();
}
void UIMapAirdropControl::Clear() {
    for (const AirDropInfo& drop : AirdropDict)
        if (drop.Rect) m_airdropPool->Recycle(*drop.Rect);
    AirdropDict.clear();
}

void UIMapAirdropControl::OnUpdateView(sim::Frame& frame) {
    if (frame.GameStatus() != sim::GameStatus::Gaming) return;
    for (lockstep::EntityHandle elite : frame.Resolve(frame.Global()->NpcEliteList)) {
        const auto* pose = frame.TryGet<lockstep::Pose3D>(elite);
        if (!pose) continue;
        const auto key = int32_t(elite.Index);
        auto drop =
            std::find_if(AirdropDict.begin(), AirdropDict.end(), [&](const auto& each) { return each.Key == key; });
        if (drop == AirdropDict.end()) {
            Object& icon = m_airdropPool->Take();
            icon.Name = common::Format(NameFormat(), key);
            icon.SetActive(true);
            drop = AirdropDict.insert(drop, {key, &icon, {}});
        }
        drop->ExpectPos = ToMap({ToFloat(pose->Position.X), ToFloat(pose->Position.Z)});
    }
    for (const AirDropInfo& drop : AirdropDict)
        if (drop.Rect) Place(drop);
}

vec2 UIMapAirdropControl::ToMap(vec2 world) const { return UIMap::GetLocalPosition(world.x, world.y); }
void UIMapAirdropControl::Place(const AirDropInfo& drop) const {
    drop.Rect->Rect->Position = drop.ExpectPos;
    UIMap::UpdateViewLocalPosition(*drop.Rect);
}

vec2 UIMiniAirdropControl::ToMap(vec2 world) const { return UIMiniMap::GetLocalPosition(world.x, world.y); }
void UIMiniAirdropControl::Place(const AirDropInfo& drop) const {
    engine::Rect& rect = *drop.Rect->Rect;
    rect.Position = UIMiniMap::UpdateViewLocalPosition(rect.SizeDelta, drop.ExpectPos, -1);
}

void UIMiniAirdropControl::OnUpdateView(sim::Frame& frame) {
    UIMapAirdropControl::OnUpdateView(frame);
    if (frame.GameStatus() == sim::GameStatus::Gaming) Forecast(frame);
}

void UIMiniAirdropControl::Forecast(sim::Frame& frame) {
    const int32_t start = frame.Global()->GameStartTick;
    if (!m_isListed || m_startTick != start) { // the panel is kept between battles
        const auto spawns = frame.Resolve(frame.Global()->NpcSpawnList);
        m_SpawnList.clear();
        m_isListed = !spawns.Empty();
        m_startTick = start;
        for (const sim::GNpcSpawn& spawn : spawns)
            if (sim::NpcConfig::GetNpcData(spawn.NpcId).IsElite) m_SpawnList.push_back(spawn.Spawn);
        return;
    }
    if (m_SpawnList.empty()) return;
    const int32_t rest = m_SpawnList.front() + start - frame.Number();
    if (rest < forecastTime) UpdateAirDropTip(rest); // also below 0, in case a slow frame skips the last ticks
    if (rest < 1) m_SpawnList.erase(m_SpawnList.begin());
}

} // namespace client
