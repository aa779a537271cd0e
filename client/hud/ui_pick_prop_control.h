#pragma once
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/framework/battle_panel.h"
#include "common/lasting.h"
#include "lockstep/frame/handles.h"
#include "sim/actors/prop_utils.h"

// What lies within the own player's reach, in rows of four: first what he can take, then what he can't. A tap takes it.
namespace engine {
struct Button;
struct Group;
struct Image;
struct Text;
} // namespace engine
namespace client {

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
    Ref<ImageEffect> imageEffect; // shown instead of the progress; may be missing

    void InitData(lockstep::EntityHandle player, const sim::AutoPickPropData& data, bool canPick);
    void UpdateData(lockstep::EntityHandle player);
    void OnClick();
    void OnFrame() override { UpdateData(m_player); }

  private:
    void ShowProgress(sim::Frame& frame);
    void ShowProp(const AssetPropData& data);

    lockstep::EntityHandle m_player;
    sim::AutoPickPropData m_data;
    int32_t m_propId = 0, m_val = -1; // last drawn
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
    float canvasAlpha = 0.3f; // while the player aims, attacks or throws
    Ref<ScrollRectEx> scrollRectEx;
    Ref<Object> sreImgRect; // behind the list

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
    float m_tempTime = 1; // since the last look
};

} // namespace client
