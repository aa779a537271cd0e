#include "client/effects/thing_sounds.h"

#include <algorithm>

#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/effects/hearing.h"
#include "client/framework/game_setting.h"
#include "client/tables/emote_asset_config.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/tactical_prop.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/tactical_prop_config.h"

namespace client {

using namespace Hearing;
using lockstep::EntityHandle, lockstep::SimEventDispatcher::Subscribe;

void ThingSounds::Listen(const void* owner) {
    Subscribe<sim::EventSelectProp>(owner, [](auto& event) {
        if (event.PropId <= 0) return;
        PlayAt(Sounds().GetPick(sim::PropConfig::GetPropDataById(event.PropId).PropType), event.Entity);
    });
    Subscribe<sim::EventTriggerThrow>(owner, [](auto& event) { PlayAt(Sounds().throws, event.Entity); });
    Subscribe<sim::EventTransfer>(owner, [](auto& event) { PlayAt(Sounds().flight, event.Entity); });
    Subscribe<sim::EventFallingPropItem>(owner, [this](auto& event) {
        const glm::vec3 end = ToScene(event.EndPoint);
        PlayAt(Sounds().propFalls, end);
        m_landings.push_back({float(event.Time) / float(GameSetting::UpdateFPS()), end});
    });
    Subscribe<sim::EventOnMsg>(owner, [](auto& event) {
        const auto& emotes = EmoteAssetConfig::Emotes();
        const auto emote = std::ranges::find_if(
            emotes, [&](const EmoteAssetData& each) { return each.type == event.Type && each.value == event.Value; });
        if (emote != emotes.end()) PlayAt(emote->audio, event.Entity);
    });
}

void ThingSounds::HearDrops() {
    for (Landing& landing : m_landings)
        if ((landing.Left -= engine::Time::Delta()) <= 0) PlayAt(Sounds().propLands, landing.Place);
    std::erase_if(m_landings, [](const Landing& landing) { return landing.Left <= 0; });
}

void ThingSounds::HearThrown(sim::Frame& frame) {
    std::erase_if(m_flying, [&](EntityHandle entity) { return !frame.Exists(entity); });
    for (auto [entity, prop] : frame.All<sim::TacticalProp>()) {
        if (!sim::TacticalPropConfig::GetData(prop->Id).IsThrow) continue;
        const auto known = std::ranges::find(m_flying, entity);
        const bool isFlying = frame.Number() <= prop->LandingTime2;
        if (isFlying == (known != m_flying.end())) continue;
        if (isFlying) {
            m_flying.push_back(entity);
            continue;
        }
        m_flying.erase(known);
        if (const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(entity))
            PlayAt(Sounds().thrownLands, view->Owner().WorldPosition());
    }
}

} // namespace client
