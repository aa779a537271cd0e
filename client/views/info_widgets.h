#pragma once
#include <glm/vec3.hpp>

#include "client/framework/object_tools.h"
#include "common/pools/object_pool.h"
#include "engine/scene/object.h"

// Progress rings above interactables, castings and loot boxes, from object pools. A view takes one, and returns it with
// RecycleInfo:
//     if (!m_info) m_info = UIMachineInfo::GetInfo();
//     m_info->InitData(id, time);  m_info->UpdatePos(Owner().WorldPosition(), offset);
namespace engine {
struct Image;
}
namespace sim {
class Frame;
struct PropBox;
} // namespace sim
namespace client {

class InfoWidget : public engine::Component {
  public:
    engine::Ref<engine::Object> node; // visible while there is progress
    engine::Ref<engine::Image> fillImg;

    void InitData(int32_t id, int32_t time); // the interactable's id; ticks until the ring is full
    void UpdatePos(glm::vec3 position, glm::vec3 offset);
    void UpdateFillImg();
    void OnLateFrame() override;

  protected:
    virtual float Fill(sim::Frame& frame) const = 0; // progress from 0 to 1; below 0: none
    void ShowFill(float part);
    float PartOf(const sim::Frame& frame, int32_t endTick) const;
    // Makes an empty ring if the template is missing or has another class.
    static engine::Object& MakePlaceholder(engine::Object* made);
    int32_t m_id = 0, m_totalTick = 1;
    glm::vec3 m_pos{0}, m_v3{0};
};

template <class T, int MaxKept = 64>
class PooledInfo : public InfoWidget {
  public:
    using Item = engine::Ref<T>;
    static common::ObjectPool<Item>& InfoPool() {
        static common::ObjectPool<Item> pool(MaxKept, &CreateInfo, [](Item info) {
            if (info) info->Owner().Destroy();
        });
        return pool;
    }
    static Item CreateInfo() {
        engine::Object* made = ObjectTools::AddUIGameObject(T::Path, "UIGame/UIGameInfo50");
        T* info = made ? made->Get<T>() : nullptr;
        return info ? info : &MakePlaceholder(made).template Add<T>();
    }
    static Item GetInfo() {
        Item info = InfoPool().Get();
        return info ? info : CreateInfo(); // pooled rings may have been destroyed with their scene
    }
    static void RecycleInfo(Item& info) { // also clears the reference
        Item old = std::exchange(info, nullptr);
        if (!old) return;
        if (old->Owner().IsActive()) old->Owner().SetActive(false);
        InfoPool().Recycle(old);
    }
};

class UIMachineInfo : public PooledInfo<UIMachineInfo> {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Info/MachineInfo.prefab";
    int32_t minShowTick = 3; // ticks; shorter progress isn't shown
  protected:
    float Fill(sim::Frame& frame) const override;
};
class UITeleportInfo : public PooledInfo<UITeleportInfo> {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Info/TeleporterInfo.prefab";

  protected:
    float Fill(sim::Frame& frame) const override;
};
class UIBoosterInfo : public PooledInfo<UIBoosterInfo> {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Info/BoosterInfo.prefab";

  protected:
    float Fill(sim::Frame& frame) const override;
};
class UICastingInfo : public PooledInfo<UICastingInfo> { // returns to its pool by itself when the casting has ended
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Info/CastingInfo.prefab";
    void InitData(int32_t id, glm::vec3 position);
    void OnLateFrame() override;

  protected:
    float Fill(sim::Frame& frame) const override;
};
class UIPropBoxInfo : public PooledInfo<UIPropBoxInfo, 32> { // positioned by the loot box's view
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Info/PropBoxInfo.prefab";
    void UpdateFillImg(const sim::PropBox& box);
    void OnLateFrame() override {}

  protected:
    float Fill(sim::Frame&) const override { return -1; }
};

} // namespace client
