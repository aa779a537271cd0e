#pragma once
#include "client/hud/ui_player_info.h"
#include "common/pools/object_pool.h"

// The panels over all other players on the screen. Player views take them from a pool and return them:
//     if (!m_info) { m_info = UIOtherPlayerInfo::GetInfo(); m_info->Init(*entityView); }
//     m_info->UpdatePos(position, height);      m_info->UpdateData();
namespace engine {
struct Group;
}
namespace client {

using engine::Object, engine::Ref;

class UIOtherPlayerInfo : public UIPlayerInfo {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Info/OtherPlayerInfo.prefab";
    using Item = Ref<UIOtherPlayerInfo>;
    static common::ObjectPool<Item>& InfoPool();
    static Item GetInfo();
    static Item CreateInfo();
    static void DestroyInfo(Item info);
    static void RecycleInfo(Item& info); // also clears the reference

    Ref<Object> assistNode, aimNode;     // aim assist targets the player; a shot would hit them
    engine::Color teamColor, enemyColor; // colours of the name

    void Init(EntityViewBase& view);
    void UpdatePos(glm::vec3 position, float height);
    void UpdateData();

    void OnEnable() override;
    void OnLateFrame() override;

  private:
    void Listen();
    bool IsBodyShown(const sim::Frame& frame, const RoomData* data) const;
    void UpdateStatus(sim::Frame& frame, const sim::CombatFsm& fsm);
    void UpdateInvisible(const RoomData& data);
    void UpdateTeam(int32_t flag);
    bool IsAssisted(sim::Frame& frame) const;

    const char* m_healthSprite = "";
    Ref<engine::Group> m_group;
};

} // namespace client
