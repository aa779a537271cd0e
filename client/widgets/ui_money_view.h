#pragma once
#include <functional>
#include <glm/vec3.hpp>
#include <vector>

#include "common/lifetimes.h"
#include "engine/scene/object.h"

namespace engine {
struct Image;
}
namespace client {

class MoneyText;
class RANum;

// The balance of one currency: icon, amount, and a click callback.
class UIMoneyItemView : public engine::Component {
  public:
    engine::Ref<engine::Image> icon;
    engine::Ref<RANum> numText;
    engine::Ref<MoneyText> text;

    void SetVal(int32_t val);
    void Play(int32_t startVal, int32_t val, std::function<void()> callback); // animates an increase by `val`
    void SetClick(std::function<void()> action) { m_action = std::move(action); }
    void OnClick();

  private:
    std::function<void()> m_action;
};

// The player's balances, shared by all instances. Currency types: 0 coins, 1 gems, 2 chips, 3 mastery coins, 4 cores.
// Changed values are shown only after UpdateAll.
class UIMoneyView : public engine::Component {
  public:
    using Call = std::function<void()>;
    static inline std::vector<engine::Ref<UIMoneyView>> List; // all instances, in the order of their creation
    static inline auto& MCoin = common::PerPlayer<int32_t>();
    static inline auto& Chip = common::PerPlayer<int32_t>();
    static inline auto& Coin = common::PerPlayer<int32_t>();
    static inline auto& Gem = common::PerPlayer<int32_t>();
    static inline auto& Core = common::PerPlayer<int32_t>();

    engine::Ref<UIMoneyItemView> mCoinItem, chipItem, coinItem, gemItem, coreItem;

    static void SetValue(int32_t mCoin, int32_t chip, int32_t coin, int32_t gem, int32_t core);
    static void SetProfileValue(int32_t coin, int32_t gem, int32_t mCoin);
    static void SetHeroValue(int32_t chip, int32_t core);
    static int32_t GetValue(int32_t type);
    static void UpdateAll(engine::Object* obj); // updates all views except that object's
    static void UpdateTarget(engine::Object* obj);
    static UIMoneyView* GetView(engine::Object* obj);
    static glm::vec3 GetTargetPoint(engine::Object* obj, int32_t type); // position of the currency's icon on the canvas
    static void PlayAc(engine::Object* obj, int32_t type, int32_t startVal, int32_t val, Call callback);

    void InitMoney();
    void Play(int32_t type, int32_t startVal, int32_t val, Call callback);

    void OnAwake() override;
    void OnEnable() override { InitMoney(); }
    void OnDestroy() override;

  private:
    UIMoneyItemView* Item(int32_t type) const; // null: unknown type, or not part of this view
};

} // namespace client
