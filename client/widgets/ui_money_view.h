#pragma once
#include <functional>
#include <glm/vec3.hpp>
#include <vector>

#include "common/lasting.h"
#include "engine/scene/object.h"

namespace engine {
struct Image;
}
namespace client {

class MoneyText;
class RANum;

// One balance: icon, amount, and what a press on it does.
class UIMoneyItemView : public engine::Component {
  public:
    engine::Ref<engine::Image> icon;
    engine::Ref<RANum> numText;
    engine::Ref<MoneyText> text;

    void SetVal(int32_t val);
    void Play(int32_t startVal, int32_t val, std::function<void()> callback); // rolls up by so much
    void SetClick(std::function<void()> action) { m_action = std::move(action); }
    void OnClick();

  private:
    std::function<void()> m_action;
};

// The player's balances, of which all views show the same. A balance is named by a number: 0 coins, 1 gems, 2 chips,
// 3 mastery coins, 4 cores. Setting one shows it nowhere yet; UpdateAll does.
class UIMoneyView : public engine::Component {
  public:
    using Call = std::function<void()>;
    static inline std::vector<engine::Ref<UIMoneyView>> List; // all there are, in the order in which they came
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
    static void UpdateAll(engine::Object* obj); // all but that object's view
    static void UpdateTarget(engine::Object* obj);
    static UIMoneyView* GetView(engine::Object* obj);
    static glm::vec3 GetTargetPoint(engine::Object* obj, int32_t type); // of the icon, on the canvas
    static void PlayAc(engine::Object* obj, int32_t type, int32_t startVal, int32_t val, Call callback);

    void InitMoney();
    void Play(int32_t type, int32_t startVal, int32_t val, Call callback);

    void OnAwake() override;
    void OnEnable() override { InitMoney(); }
    void OnDestroy() override;

  private:
    UIMoneyItemView* Item(int32_t type) const; // null: an unknown one, or it has none
};

} // namespace client
