#include "tests/client/hud/display_check.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdio>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/hud/map_avatars.h"
#include "client/hud/signal_items.h"
#include "client/hud/ui_health_view.h"
#include "client/hud/ui_info_control.h"
#include "client/hud/ui_main_player_info.h"
#include "client/hud/ui_mini_map.h"
#include "client/hud/ui_other_player_info.h"
#include "client/hud/ui_reward_info_control.h"
#include "client/hud/ui_status_widgets.h"
#include "client/hud/ui_versus_info.h"
#include "client/hud/ui_weapon_item.h"
#include "client/tables/battle_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/slots.h"
#include "engine/scene/scene.h"
#include "engine/ui/image.h"
#include "engine/ui/sprite.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/reward_game_config.h"
#include "sim/tables/versus_game_config.h"

namespace client {

using glm::vec2, lockstep::EntityHandle;

static bool Shows(const Ref<Object>& object) { return object && object->IsActiveInScene(); }
static std::string Plain(std::string name) {
    std::erase(name, '_');
    return name;
}
static vec2 GroundOf(sim::Frame& frame, EntityHandle entity) {
    const glm::vec3 at = ToScene(frame.Get<lockstep::Pose3D>(entity).Position);
    return {at.x, at.z};
}

void DisplayCheck::Look() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const EntityHandle followed = CameraFollow::Followed();
    if (!frame || !frame->Exists(followed)) return;
    SCOPED_TRACE("tick " + std::to_string(frame->Number()));
    CheckOwn();
    CheckWeapons(*frame);
    CheckNumbers(*frame);
    CheckReward(*frame);
    CheckVersus(*frame);
    CheckSides(*frame);
    m_followed = followed;
}

void DisplayCheck::CheckOwn() {
    const EntityHandle followed = CameraFollow::Followed();
    const UIMainPlayerInfo* panel = UIMainPlayerInfo::Instance.Get();
    const RoomData* data = RoomData::GetData(followed);
    const sim::Frame& verified = *VorlanTools::GetFrameVerified(); // bars don't show predicted values
    const auto* health = verified.Exists(followed) ? verified.TryGet<sim::Damageable>(followed) : nullptr;
    if (!panel || !Shows(panel->node) || !data || !health) return;
    EXPECT_EQ(panel->nameText->text, Plain(data->Name));
    const std::array<int32_t, 6> now{health->Health,    health->ReplyHealth,    health->Armor,
                                     health->MaxHealth, health->MaxReplyHealth, health->MaxArmor};
    if (followed == m_followed && now == m_health && panel->healthView->Owner().IsActive()) {
        const int32_t plain = health->MaxHealth + health->MaxReplyHealth,
                      held = health->Health + health->ReplyHealth + health->Armor;
        const float total = float(held <= plain ? plain : plain + health->MaxArmor);
        constexpr float Ahead = 0.02f;
        EXPECT_NEAR(panel->healthView->healthBar->fillAmount, float(health->Health) / total, Ahead);
        EXPECT_NEAR(panel->healthView->baseArmorBar->fillAmount, float(held) / total, Ahead);
        ++Health;
    }
    m_health = now;
}

void DisplayCheck::CheckWeapons(sim::Frame& frame) {
    const EntityHandle followed = CameraFollow::Followed();
    const UIEquipmentControl* panel = UIEquipmentControl::Instance.Get();
    const auto* hands = frame.TryGet<sim::WeaponContainer>(followed);
    if (!panel || !hands) return;
    const Ref<Object>* slots[] = {&panel->weapon0, &panel->weapon1, &panel->weapon2};
    for (int index : {0, 1, 2}) {
        const auto* slot = (*slots[index])->Get<UIWeaponItem>();
        if (!slot->Owner().IsActiveInScene()) continue;
        const sim::WeaponInst& weapon = sim::WeaponUtils::Weapon(frame, followed, index);
        EXPECT_EQ(slot->iconImg->Owner().IsActive(), !weapon.IsNull());
        EXPECT_EQ(slot->markImg->IsActive(),
                  !weapon.IsNull() && sim::WeaponUtils::WeaponIsCurrent(weapon, hands->CurIndex));
        if (weapon.IsNull() || weapon.ConsumeBulletNum < 1) continue;
        EXPECT_TRUE(slot->numText->text.ends_with(">" + std::to_string(weapon.BulletNum))) << slot->numText->text;
        EXPECT_EQ(slot->totalNumText->text, std::to_string(weapon.ClipSize));
        ++Clips;
    }
}

void DisplayCheck::CheckNumbers(sim::Frame& frame) {
    const UIInfoControl* info = UIInfoControl::Instance.Get();
    const auto* numbers = info ? info->Owner().GetBelow<UIPlayerNumInfo>(engine::Which::All) : nullptr;
    const auto* own = frame.TryGet<sim::KdaRecord>(CameraFollow::Self());
    if (numbers && own && Shows(numbers->node)) {
        int alive = 0;
        for (auto [entity, fsm] : frame.All<sim::CombatFsm>())
            alive += frame.Has<sim::Avatar>(entity) && fsm->State != sim::CombatState::Death;
        EXPECT_EQ(numbers->liveNumText->text, std::to_string(alive));
        EXPECT_EQ(numbers->killNumText->text, std::to_string(own->CurrData.KillNum));
        ++Numbers;
    }
    if (info && own && Shows(info->rankNode)) {
        EXPECT_EQ(info->rankText->text, std::to_string(own->ResultData.Rank));
        ++Ranks;
    }
}

static std::string TimeLeft(const sim::Frame& frame, int start, int duration) {
    const int left = std::max(0, (start + duration - frame.Number()) / 30);
    char text[16];
    std::snprintf(text, sizeof text, "%d:%02d", left / 60, left % 60);
    return text;
}
void DisplayCheck::CheckReward(sim::Frame& frame) {
    const UIInfoControl* info = UIInfoControl::Instance.Get();
    const UIRewardInfoControl* panel = info ? info->rewardInfoControl.Get() : nullptr;
    if (!panel || !panel->IsLive()) return;
    if (Shows(panel->RewardTime)) {
        EXPECT_EQ(panel->countDown->text,
                  TimeLeft(frame, frame.Global()->GameStartTick, sim::RewardGameConfig::GameDuration));
        ++Times;
    }
    if (!Shows(panel->scoreBoard)) return; // hidden while the list of items to pick up takes its place
    std::vector<RewardScoreItem*> rows = panel->scoreBoard->AllBelow<RewardScoreItem>();
    for (auto [entity, kda] : frame.All<sim::KdaRecord>()) {
        const RoomData* data = RoomData::GetData(entity);
        if (!data || !frame.Has<sim::Avatar>(entity)) continue;
        auto row = std::ranges::find_if(rows, [&](auto* each) { return each->name->text == data->Name; });
        if (row == rows.end()) {
            constexpr int32_t AlwaysThere = 2; // ranks that are always listed, besides the player's own
            EXPECT_TRUE(kda->CurrData.RewardRank >= AlwaysThere && !CameraFollow::IsSelf(entity)) << data->Name;
            continue;
        }
        EXPECT_EQ((*row)->score->text, std::to_string(kda->CurrData.RewardScore)) << data->Name;
        const std::string key = "RewardRank" + std::to_string(kda->CurrData.RewardRank + 1);
        const engine::Sprite* rank = BattleAssetConfig::Instance().GetSprite(key);
        ASSERT_TRUE(rank) << key;
        EXPECT_EQ((*row)->rankImg->sprite, rank->Name) << data->Name;
        if (CameraFollow::IsSelf(entity)) {
            EXPECT_EQ(panel->currentRank->sprite, rank->Name);
        }
        ++Scores;
    }
}

void DisplayCheck::CheckVersus(sim::Frame& frame) {
    const UIInfoControl* info = UIInfoControl::Instance.Get();
    const UIVersusInfo* panel = info ? info->versusInfo.Get() : nullptr;
    const auto* versus = frame.TryGet<sim::VersusInfo>(frame.Global()->PoisonCircleEntity);
    if (!panel || !panel->IsLive() || !versus) return;
    const int start = frame.Global()->GameStartTick; // 0: not started yet
    EXPECT_EQ(panel->timeLeft->text,
              TimeLeft(frame, start ? start : frame.Number(), sim::VersusGameConfig::GameDuration));
    const std::vector<int32_t>& fruits = sim::VersusGameConfig::FruitIDList;
    const auto slots = panel->priceboard->Children();
    ASSERT_GE(slots.size(), fruits.size());
    const auto prices = frame.Resolve(versus->FruitsPrice);
    for (size_t i = 0; i < fruits.size(); ++i) {
        const int32_t* price = prices.TryGet(fruits[i]);
        EXPECT_EQ(slots[i]->GetBelow<UiFruitPriceItem>(engine::Which::All)->price->text,
                  std::to_string(price ? *price : 0));
        ++Prices;
    }
    // The fruit that the followed player carries.
    const UIMainPlayerInfo* own = UIMainPlayerInfo::Instance.Get();
    const auto* bag = frame.TryGet<sim::Knapsack>(CameraFollow::Followed());
    if (!own || !bag || !Shows(own->versusStock)) return;
    for (size_t i = 0; i < std::min(fruits.size(), own->versusStock->Children().size()); ++i) {
        const Object& held = *own->versusStock->Children()[i];
        const int32_t* count = frame.Resolve(bag->Fruits).TryGet(fruits[i]);
        EXPECT_EQ(held.IsActive(), count && *count > 0);
        if (held.IsActive() && count) {
            EXPECT_EQ(held.GetBelow<engine::Text>()->text, std::to_string(*count));
        }
    }
}

// Panels and off-screen indicators must be on the same side of the screen as their players. So must icons on the map.
void DisplayCheck::CheckSides(sim::Frame& frame) {
    constexpr float Late = 3;  // world units that a player may move before the map shows it, after a slow frame
    constexpr float Clear = 7; // world units; indicators of nearer players may still be moving from the other side
    const EntityHandle followed = CameraFollow::Followed();
    const UIMainPlayerInfo* own = UIMainPlayerInfo::Instance.Get();
    const auto* pose = frame.TryGet<lockstep::Pose3D>(followed);
    if (!own || !Shows(own->node) || !pose || followed != m_followed) return;
    const vec2 self = GroundOf(frame, followed);
    const float middle = own->Owner().Rect->Position.x;
    auto check = [&](const Object& sign, vec2 source, const char* what) {
        const vec2 offset = source - self;
        if (std::abs(offset.x) < Clear || std::abs(offset.x) < std::abs(offset.y)) return;
        EXPECT_GT((sign.Rect->Position.x - middle) * offset.x, 0) << what;
        ++Sides;
    };
    for (const auto* panel : engine::Scene::Find("UIGameInfo50")->AllBelow<UIOtherPlayerInfo>())
        if (panel->View() && Shows(panel->node) && frame.Exists(panel->View()->EntityHandle))
            check(panel->Owner(), GroundOf(frame, panel->View()->EntityHandle), "panel");
    const Object* signals = engine::Scene::Find("Signals");
    if (signals && signals->IsActiveInScene()) {
        for (const auto* foot : signals->AllBelow<UIFootItem>())
            if (frame.Exists(foot->EntityRef)) check(foot->Owner(), GroundOf(frame, foot->EntityRef), "steps");
        for (const auto* shot : signals->AllBelow<UIShotItem>()) check(shot->Owner(), shot->ePoint, "shot");
    }

    const auto* marks = UIMiniMap::Instance ? UIMiniMap::Instance->Owner().GetBelow<UIMiniAvatarControl>() : nullptr;
    if (!marks) return;
    const vec2 center = UIMiniMap::CenterPoint;
    for (auto [entity, avatar] : frame.All<sim::Avatar>()) {
        const RoomData* data = RoomData::GetData(entity);
        if (!data || !data->InScoutRange || data->State == sim::CombatState::Death ||
            CameraFollow::IsFlag(data->Flag, false))
            continue;
        const vec2 offset = GroundOf(frame, entity) * UIMiniMap::MapScale - center;
        if (glm::length(offset) < 20) continue;
        float aside = FLT_MAX; // distance of the player's position from the direction of the nearest icon
        for (const Object* icon : marks->enemyParent->Children()) {
            const vec2 shown = icon->Rect->Position - center;
            if (icon->IsActive() && glm::dot(shown, offset) > 0)
                aside = std::min(aside, std::abs(shown.x * offset.y - shown.y * offset.x) / glm::length(shown));
        }
        EXPECT_LT(aside, std::max(0.24f * glm::length(offset), Late * UIMiniMap::MapScale))
            << data->Name << " isn't on the map, " << glm::length(offset) / UIMiniMap::MapScale << " from here";
        ++Sides;
    }
}

} // namespace client
