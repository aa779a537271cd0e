#pragma once
#include <string>
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/framework/battle_panel.h"
#include "engine/reflect/color.h"
#include "engine/ui/pointer.h"
#include "lockstep/frame/handles.h"
#include "sim/model/prop_type.h"

// The backpack with the player's weapons and items. A tap on an item shows its description. Dragging an item to the
// left, or the button below the description, discards it. For stacked items the player chooses the amount.
namespace engine {
struct Button;
struct Image;
struct Slider;
struct Text;
} // namespace engine
namespace sim {
class Frame;
}
namespace client {

using engine::Object, engine::Ref;

class DuvText;
class KnapsackDetail;
class KnapsackDiscard;
struct AssetPropData;

class KnapsackItem : public engine::Component, public engine::Pressable, public engine::Draggable {
  public:
    Ref<engine::Image> bgImg, markImage, icon;
    Ref<DuvText> nameText;
    Ref<Object> dragNode; // moves with the finger

    void OnClick();
    void OnPointerDown(engine::Pointer& pointer) override;
    void OnPointerUp(engine::Pointer& pointer) override;
    void OnPointerCancel(engine::Pointer&) override { EndDrag(); } // cancelled by the system: discards nothing
    void OnDrag(engine::Pointer& pointer) override;
    void OnEnable() override { EndDrag(); }
    void OnDisable() override { EndDrag(); }

  protected:
    virtual bool IsEmpty() const { return false; }
    virtual int32_t Slot() const { return 0; }
    virtual void BringToFront() {}
    virtual bool IsOut(float left) const { return left > OutAt; }
    virtual void Discard() {}
    void ShowProp(const AssetPropData& data);

    static constexpr float OutAt = 200; // UI units that an item must be dragged to the left to be discarded
    int32_t m_propId = -1, m_value = -1;

  private:
    void EndDrag();
    glm::vec2 m_offset{0}; // position of the press, relative to the item
    bool m_isDrag = false;
};

class KnapsackWeaponItem : public KnapsackItem {
  public:
    void UpdateItem(sim::Frame& frame, lockstep::EntityHandle entity, int32_t slot);

  protected:
    bool IsEmpty() const override { return m_propId <= 0; }
    int32_t Slot() const override { return m_index; }
    void BringToFront() override;
    void Discard() override;

  private:
    int32_t m_index = -1;
};

class KnapsackPropItem : public KnapsackItem {
  public:
    Ref<engine::Text> numText;
    sim::PropType propType = sim::PropType::Tactical;
    void UpdateItem(sim::Frame& frame, lockstep::EntityHandle entity);

  protected:
    void BringToFront() override;
    bool IsOut(float left) const override { return left >= OutAt; }
    void Discard() override;
};

class KnapsackDetail : public engine::Component {
  public:
    Ref<engine::Image> weaponImage, propImage, discardImage;
    Ref<DuvText> nameText, detailsText, discardText;
    Ref<engine::Button> discardBtn;
    engine::Color blue, blueTextColor;

    void UpdatePanel(int32_t propId, int32_t slot, int32_t value);
    void OnClickDiscard();

  private:
    int32_t m_propId = 0, m_index = 0, m_value = 0;
};

class KnapsackDiscard : public engine::Component {
  public:
    Ref<engine::Slider> slider;
    Ref<Object> addBtn, reduceBtn;
    Ref<engine::Text> numText;

    void UpdatePanel(int32_t propId, int32_t maximum);
    void OnSliderChange();
    void OnClickAddBtn() { Choose(m_tempVal + 1); }
    void OnClickReduceBtn() { Choose(m_tempVal - 1); }
    void OnClickDiscard();
    void OnCancel();

  private:
    void Choose(int32_t amount);
    int32_t m_propId = 0, m_tempVal = 1, m_maxVal = 1;
};

class KnapsackControl : public SimViewCallbacks, public BattlePanel<KnapsackControl> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/KnapsackNode.prefab", *Layer = "UIGame45";
    static inline Ref<KnapsackControl> Instance; // null while the panel is closed
    static void Show() {}                        // does nothing: only the player opens the backpack
    static void Open() { BattlePanel::Show(); }

    std::vector<Ref<KnapsackWeaponItem>> weaponItems; // by weapon slot
    std::vector<Ref<KnapsackPropItem>> propItems;
    Ref<KnapsackDetail> knapsackDetail;
    Ref<KnapsackDiscard> knapsackDiscard;
    Ref<Object> weaponTran, propTran;

    void OnClickCancelKnapsack();
    void ClickAction(int32_t propId, int32_t slot, int32_t value, const Ref<engine::Image>& mark);
    void DiscardAction(bool withDetail);
    void SplitAction(int32_t propId, int32_t amount);
    void UpdateDrag(sim::PropType kind);

    void OnEnable() override;
    void OnDisable() override;
    void OnUpdateView(sim::Frame& frame) override;
    void OnLateFrame() override;

  private:
    float m_tempTime = 1; // seconds since the last update
};

// The button that opens and closes the backpack. It shows while the camera follows the player's own hero.
class KnapsackButton : public SimViewCallbacks {
  public:
    Ref<Object> node;
    void OnClick();
    void OnUpdateView(sim::Frame& frame) override;
};

} // namespace client
