#pragma once
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/framework/battle_panel.h"
#include "common/lifetimes.h"
#include "lockstep/frame/handles.h"
#include "sim/actors/prop_utils.h"

// The items within the player's reach, in rows of four: first those that the player can pick up, then the others. A tap
// picks an item up.
namespace engine {
struct Button;
struct Group;
struct Image;
struct Text;
} // namespace engine
namespace client {

using engine::Object, engine::Ref;

class ImageEffect;
class ScrollRectEx;
class UINodeItem;
struct AssetPropData;

class UIPickItem : public engine::Component {
  public:
    Ref<UINodeItem> bgItem, qualityItem;
    Ref<engine::Image> weaponImage, propImage;
    Ref<engine::Text> numText;
    Ref<Object> pickNode;
    Ref<engine::Image> xImg, progressImg;
    Ref<engine::Group> canvasGroup;
    Ref<ImageEffect> imageEffect; // replaces the progress image; may be null

    void InitData(lockstep::EntityHandle player, const sim::AutoPickPropData& data, bool canPick);
    void UpdateData(lockstep::EntityHandle player);
    void OnClick();
    void OnFrame() override { UpdateData(m_player); }

  private:
    void ShowProgress(sim::Frame& frame);
    void ShowProp(const AssetPropData& data);

    lockstep::EntityHandle m_player;
    sim::AutoPickPropData m_data;
    int32_t m_propId = 0, m_val = -1; // as displayed
};

class UIPickPropControl : public SimViewCallbacks, public BattlePanel<UIPickPropControl> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/PickPropNode.prefab", *Layer = "UIGame42";
    static inline auto& PickList = common::PerBattle<std::vector<sim::AutoPickPropData>>();
    static inline auto& NotPickList = common::PerBattle<std::vector<sim::AutoPickPropData>>();
    static bool IsOpen() { return Find() && Find()->pickNode->IsActive(); }
    static int32_t TotalCount() { return int32_t(PickList.size() + NotPickList.size()); }

    Ref<Object> pickNode, pickTipNode;
    Ref<engine::Group> nodeCanvasGroup;
    float canvasAlpha = 0.3f; // opacity while the player aims or attacks
    Ref<ScrollRectEx> scrollRectEx;
    Ref<Object> sreImgRect; // background of the list

    int32_t GetItemCount() const { return (TotalCount() + 3) / 4; } // rows
    void PickProp(int32_t nodeId, int32_t instId);

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnLateFrame() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    bool CanShow(sim::Frame& frame, lockstep::EntityHandle player) const;
    void UpdateProps(sim::Frame& frame, lockstep::EntityHandle player);
    void UpdateScrollRectItem(int32_t row, Object* rect);
    void Layout(bool isBusy);
    void ShowList(bool isShown, bool hasTip);
    void Reset();
    float m_tempTime = 1; // seconds since the last update
};

} // namespace client
