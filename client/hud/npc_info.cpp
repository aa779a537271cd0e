#include "client/hud/npc_info.h"

#include "client/bridge/camera_follow.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/object_tools.h"
#include "client/hud/ui_health_view.h"
#include "client/tables/avatar_asset_config.h"
#include "engine/reflect/register.h"
#include "sim/match/squad_utils.h"
#include "sim/model/frame.h"

namespace client {

COMPONENT(NpcInfo, engine::Component, node, elite, assistNode, healthView, eliteScale)

static constexpr int MaxParkedInfos = 16;

static NpcInfo::Item Make() {
    Object* made = ObjectTools::AddUIGameObject(NpcInfo::Path, "UIGame/UIGameInfo50");
    return made ? made->Get<NpcInfo>() : nullptr;
}
common::ObjectPool<NpcInfo::Item>& NpcInfo::Pool() {
    static common::ObjectPool<Item> pool(MaxParkedInfos, &Make, [](Item info) {
        if (info) info->Owner().Destroy();
    });
    return pool;
}
NpcInfo::Item NpcInfo::Get() {
    Item info = Pool().Get();
    if (!info) info = Make(); // the pooled one was destroyed with its scene
    if (info) SetShown(info, true);
    return info;
}
void NpcInfo::Recycle(Item& info) {
    const Item old = std::exchange(info, nullptr);
    if (!old) return;
    SetShown(old, false);
    Pool().Recycle(old);
}

void NpcInfo::OnAwake() { m_widgets.Collect(Owner()); }

void NpcInfo::SetIsElite(bool isElite) {
    SetShown(elite, isElite);
    if (node) node->Scale = glm::vec3(isElite ? eliteScale : 1);
}
void NpcInfo::ShowAssistNode(bool isShown) { SetShown(assistNode, isShown); }

void NpcInfo::SetEntity(sim::Frame& frame, lockstep::EntityHandle entity) {
    m_widgets.SetE(entity);
    if (!healthView) return;
    healthView->InitEntity(entity, false);
    const char* sprite = sim::SquadUtils::Flag(frame, entity) == sim::SquadUtils::Flag(frame, CameraFollow::Followed())
                             ? "team_info_health"
                             : "enemy_info_health";
    if (m_healthSprite == sprite) return;
    m_healthSprite = sprite;
    healthView->ChangeHealthImg(AvatarAssetConfig::GetPlayerSprite(sprite));
}

} // namespace client
